/*
 * Builds eval packs, related case lists and two summaries from records the caller supplies. The
 * pack builders share one path: `packOf` fills in a title, `createDeclarativeEvalPackR18` checks
 * the items and forms the pack, and `packOf` then adds what marks its kind. `runPack` is a
 * separate step that hands a finished pack to an adapter. The other builders bring records into a
 * fixed form, giving an ID to entries that have none, and the summaries report results and build
 * jobs without running anything.
 */
import {
  type Answer,
  amount,
  call,
  clone,
  counted,
  type Input,
  id,
  invalid,
  list,
  missing,
  type Operation,
  ready,
  records,
  refuse,
  stableId,
  text,
  tooMany,
  verdictOf,
} from '#operations/eval/frame'
import { type Given, numberFrom, textFrom } from '#operations/kit/read'
import { isRecord, listOf, recordOf } from '#rules/record'

type PackField = 'id' | 'title' | 'description' | 'items'

function createDeclarativeEvalPackR18(given?: Given<PackField | 'version'>) {
  const input = recordOf(given)
  // Checked on the raw list, before `records` applies the same limit; otherwise a pack of 1200
  // checks could quietly become one of 1000.
  const refusal = tooMany(input.items, 1000)
  if (refusal) return refusal
  // The fallback ID includes the position, so two checks with the same title don't collide. It
  // also means that moving an unnamed check changes its ID.
  const items = records(input.items, 1000).map((item, index) => ({
    id: id(item.id) || stableId({ index, title: item.title }),
    title: text(item.title, 180),
    description: text(item.description, 600),
    kind: text(item.kind || 'check', 60),
    input: clone(item.input),
    expected: clone(item.expected),
    rubric: clone(item.rubric),
    source: text(item.source, 160),
  }))
  if (items.length === 0) return invalid('At least one check is required to create an eval pack.')
  // An ID is a repeat when its first place lies before its own. For a, b, a the last one stands at
  // 2 but is first found at 0, so a is reported. Only the first repeat is named.
  const [duplicateId] = items.map((item) => item.id).filter((one, index, all) => all.indexOf(one) < index)
  if (duplicateId) return refuse('CONFLICT', 'Eval item IDs must be unique.', { duplicateId })
  // Without an ID of its own the pack gets one from its items, so a new title alone doesn't change
  // it. A version that is unreadable, 0 or negative becomes 1.
  const pack = {
    id: id(input.id) || stableId(items),
    title: text(input.title || 'Eval pack', 160),
    description: text(input.description, 500),
    version: Math.max(1, numberFrom(input.version) || 1),
    items,
  }
  return ready({ pack })
}

/** A pack of checks, run by whoever can. */
export async function runPack(pack: unknown, adapters: unknown, mode = 'standard'): Promise<Answer> {
  const { items } = recordOf(pack)
  if (!Array.isArray(items)) return invalid('A pack with an item list is required.')
  const refusal = tooMany(items, 1000)
  if (refusal) return refusal
  // Only the exact word `offline` picks the offline runner; any other mode goes to the standard
  // one, which still receives the mode it was given.
  const name = mode === 'offline' ? 'runOfflineEvalPack' : 'runEvalPack'
  const absent = 'The eval-pack runner is not available; no evaluation was started.'
  return call(adapters, name, { pack, mode }, absent)
}

/** A pack of its own kind. */
function packOf<More extends object>(input: Input, title: string, more: More) {
  const made = createDeclarativeEvalPackR18({ ...input, title: input.title || title })
  // A refusal is passed on as it is. `more` is spread last, so its fields win over those of the
  // pack.
  return made.ok ? ready({ pack: { ...made.pack, ...more } }) : made
}

function buildGoldenRegressionCanarySuiteR18(given?: Given<PackField | 'version'>) {
  const note = 'No surface of an open delivery milestone is inferred.'
  return packOf(recordOf(given), 'Golden regression suite', { kind: 'golden-regression-canary', note })
}

function buildBrowsingRegressionPackR18(given?: Given<PackField>) {
  // `version` comes after the spread, so a version in the input is overridden and this pack stays
  // at 1.
  const input = { ...recordOf(given), version: 1 }
  return packOf(input, 'Browsing regression pack', { kind: 'browsing-regression' })
}

function buildRubricGradedEvalPackR18(given?: Given<PackField | 'rubric'>) {
  const input = { ...recordOf(given), version: 1 }
  const { rubric } = recordOf(given)
  // Checked before the pack is built, so a missing rubric is reported ahead of any trouble with
  // the items.
  if (listOf(rubric).length === 0) return invalid('A supplied rubric is required.')
  return packOf(input, 'Rubric-graded eval pack', { kind: 'rubric-graded', rubric: clone(rubric) })
}

function classifyEvalItemResultR18(given?: Given<'id' | 'status' | 'verdict' | 'durationMs' | 'message' | 'attempt'>) {
  const { id: told, status, verdict, durationMs, message, attempt } = recordOf(given)
  if (!id(told)) return invalid('An eval item ID is required.')
  // The attempt count starts at 1: an absent, unreadable, zero or negative one is recorded as the
  // first.
  const result = {
    id: id(told),
    verdict: verdictOf(status, verdict),
    durationMs: amount(durationMs),
    message: text(message, 500),
    attempt: Math.max(1, numberFrom(attempt) || 1),
  }
  return ready({ result })
}

function planNegativeEdgeCaseStepsR18(given?: Given<'edgeCases'>) {
  const cases = records(recordOf(given).edgeCases, 500)
  if (cases.length === 0) return missing('The planner must supply its negative and edge-case steps.')
  // The position is part of the fallback ID, so two steps with the same label stay distinct.
  const steps = cases.map(({ id: told, label, action, expected, category }, i) => ({
    id: id(told) || stableId({ i, label }),
    label: text(label, 160),
    action: clone(action),
    expected: clone(expected),
    category: text(category, 80),
  }))
  return ready({ steps })
}

function createBuildQaCasePlansR18(given?: Given<'buildRef' | 'cases'>) {
  const input = recordOf(given)
  // Here the fallback ID comes from the whole entry and not from its position, so putting the
  // cases in another order leaves their IDs alone.
  const cases = list(input.cases, 500).map((entry) => {
    const { id: told, description, title, expected, source } = recordOf(entry)
    return {
      id: id(told) || stableId(entry),
      description: text(description || title, 500),
      expected: clone(expected),
      source: text(source, 120),
    }
  })
  if (cases.length === 0) return missing('Builder-supplied QA cases are required.')
  return ready({ buildRef: id(input.buildRef), cases })
}

function buildProcessErrorGateEvalSetR18(given?: Given<'processErrors'>) {
  const errors = records(recordOf(given).processErrors, 1000)
  if (errors.length === 0) return missing('Build-gate process-error records are required.')
  const items = errors.map(({ id: told, kind, message, expectedHandling }, i) => ({
    id: id(told) || stableId({ i, kind, message }),
    kind: text(kind, 80),
    message: text(message, 500),
    expectedHandling: text(expectedHandling, 250),
  }))
  return ready({ items })
}

/** A score that nobody gave stays empty. */
const scoreOf = (value: unknown): number | null => {
  // Blank text is sorted out before the number is read, so it can't come back as a 0 that would
  // look like a real, bad score. Infinite values become null too.
  const score = textFrom(value).trim() ? numberFrom(value) : Number.NaN
  return Number.isFinite(score) ? score : null
}

function buildAgentEvalResultsViewerR18(given?: Given<'title' | 'results'>) {
  const { title, results } = recordOf(given)
  const items = records(results, 1000).map((one) => ({
    id: id(one.id),
    title: text(one.title || one.name, 180),
    verdict: verdictOf(one.verdict, one.status),
    score: scoreOf(one.score),
    transcript: clone(one.transcript),
    calls: clone(one.calls),
    tools: clone(one.tools),
    artifacts: clone(one.artifacts),
  }))
  if (items.length === 0) {
    return missing('Completed evaluation results are required; this viewer does not create scores.')
  }
  return ready({ viewer: { title: text(title || 'Evaluation results', 120), items } })
}

const succeeded = ['complete', 'completed', 'success']
/**
 * Built on `succeeded`, so a status added there counts as finished as well. If it were missing
 * here, such jobs would drop out of the success rate altogether.
 */
const done = [...succeeded, 'failed', 'incomplete']

function buildBuildAnalyticsReportR18(given?: Given<'jobs'>) {
  const jobs = records(recordOf(given).jobs, 3000)
  if (jobs.length === 0) return missing('Build job records from the existing build surface are required.')
  const stateOf = ({ status }: Input) => text(status, 40).toLowerCase()
  // Jobs in any other state count towards `totalJobs` and nothing else.
  const finished = jobs.filter((job) => done.includes(stateOf(job)))
  const times = finished.flatMap((job) => {
    const start = numberFrom(job.startedAt || job.createdAt) || 0
    const end = numberFrom(job.finishedAt || job.updatedAt) || 0
    // Jobs without both times, or whose end is not after their start, give no time at all rather
    // than a 0 that would pull the average down.
    return start && end > start ? [end - start] : []
  })
  // A failure may be a plain lane name or a record with `lane` or `name`. One without a usable
  // name is still counted, as `Unlabelled`.
  const lanes = finished
    .flatMap(({ failures, failedLanes }) => list(failures || failedLanes, 300))
    .map((entry) => text(isRecord(entry) ? entry.lane || entry.name : entry, 100) || 'Unlabelled')
  const topFailingLanes = counted(lanes)
    .map(([lane, failures]) => ({ lane, failures }))
    .sort((one, other) => other.failures - one.failures)
  // Nothing to divide by gives null, not NaN or a misleading 0. With one success from 100 to 400,
  // one failure from 200 to 300 and one job still running, the rate is 1 / 2 = 0.5 and the average
  // is (300 + 100) / 2 = 200.
  const share = (count: number, all: number) => (all > 0 ? count / all : null)
  return ready({
    totalJobs: jobs.length,
    completedJobs: finished.length,
    successRate: share(finished.filter((job) => succeeded.includes(stateOf(job))).length, finished.length),
    averageTimeToDoneMs: share(
      times.reduce((sum, time) => sum + time, 0),
      times.length,
    ),
    topFailingLanes: topFailingLanes.slice(0, 10),
  })
}

const convertFailedBrowserTasksToRegressionCasesR18: Operation<'failedTasks'> = async (given, adapters) => {
  const failedTasks = list(recordOf(given).failedTasks, 300)
  if (failedTasks.length === 0) return invalid('Failed browser-task records are required.')
  const absent = 'The browser failure-to-regression adapter is not available.'
  // The same word that `buildBrowsingRegressionPackR18` sets as its kind; keep the two in step.
  const request = { failedTasks, targetPack: 'browsing-regression' }
  return call(adapters, 'convertFailedBrowserTasksToRegressionCases', request, absent)
}

/**
 * `runPack` is not listed here: it is exported by itself and takes a pack, the adapters and a mode
 * instead of one input record.
 */
export const packs = {
  createDeclarativeEvalPackR18,
  buildGoldenRegressionCanarySuiteR18,
  buildBrowsingRegressionPackR18,
  buildRubricGradedEvalPackR18,
  classifyEvalItemResultR18,
  planNegativeEdgeCaseStepsR18,
  createBuildQaCasePlansR18,
  buildProcessErrorGateEvalSetR18,
  buildAgentEvalResultsViewerR18,
  buildBuildAnalyticsReportR18,
  convertFailedBrowserTasksToRegressionCasesR18,
}
