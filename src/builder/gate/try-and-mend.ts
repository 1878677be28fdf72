import { type BadFile, repairAll } from '#builder/check/repair-pool'
import { modeOf, planAndReviewScope } from '#builder/gate/checklist'
import { readBack116 } from '#builder/gate/read-back'
import { runCodeSmoke } from '#builder/gate/smoke'
import { runFileSteps } from '#builder/gate/steps'
import { type CodeResult, tryCode } from '#builder/gate/try-code'
import { runBrowserAcceptance, tryPage } from '#builder/gate/try-page'
import { buildLog, buildRefresh } from '#builder/job/activity'
import type { BuildJob, ChecklistItem, GateOutcome, LaneResult } from '#builder/job/job-record'
import { stillWanted } from '#builder/job/still-wanted'
import type { Chat } from '#core/records'
import { save } from '#core/storage'
import { hasOneModel } from '#models/small-calls'

/** Each costs a model call, and some faults show only when another is gone. */
const mostMends = 2

/**
 * The last look at a finished project. First it is tried out, which needs no model; what plainly fails is mended, and
 * holds the project back if it can't be. Then a model looks for what was asked for: what it finds is proven in the files
 * and in the page, and what it can't prove is told to the user, who gets the project all the same.
 */
export async function verifyBuild20(chat: Chat, job: BuildJob, stop?: AbortSignal): Promise<GateOutcome> {
  const isWanted = stillWanted(job, stop)
  const enter = (phase: string) => {
    if (isWanted()) job.verifyPhase75 = phase
    buildRefresh(chat.id)
  }
  const mended = async <Tried extends CodeResult>(
    phase: string,
    attempt: (round: number) => Promise<Tried>,
  ): Promise<Tried> => {
    enter(phase)
    let tried = await attempt(0)
    for (let mends = 0; mends < mostMends && tried.bad.length > 0 && isWanted(); mends += 1) {
      enter('repair')
      if (!(await mend(chat, job, tried.bad, isWanted, stop))) break
      enter(phase)
      tried = await attempt(mends + 1)
    }
    return tried
  }
  const page = await mended('runtime', () => tryPage(job, stop))
  const code =
    page.lane.status === 'fail' || !isWanted() ? notTried : await mended('code', (round) => tryCode(job, stop, round))
  job.readBack116 = readBack116(job)
  const runtime = together(page.lane, code.lane)
  job.runtimeChecks20 = runtime
  if (runtime.status === 'fail' || !isWanted()) {
    // Another round would only try the same again.
    job.autoRepairCount81 = Math.max(1, job.autoRepairCount81 ?? 0)
    job.scopeChecklist20 = null
    const reason = isWanted() ? runtime.reason : 'The build was stopped.'
    return { ...outcome(job, runtime, [], ''), pass: false, runtime: { ...runtime, reason } }
  }

  enter('scope')
  const { items, error } = await planAndReviewScope(job, page.trial?.outline ?? null, stop)
  enter('runtime')
  const tested = items.filter(({ testSteps, status }) => status === 'pass' && testSteps.length > 0)
  const rows = await rowsOf(job, tested, page.lane, code.lane, stop)
  const proven = items.map((item) => afterTest(item, rows))
  job.scopeChecklist20 = proven
  job.runtimeChecks20 = { ...runtime, status: statusOf(runtime, rows), items: rows }
  for (const { text, reason } of proven.filter(({ status }) => status !== 'pass').slice(0, 5)) {
    buildLog(job, '❔', `Not confirmed: ${text} — ${reason}`)
  }
  save(chat)
  return outcome(job, job.runtimeChecks20, proven, error)
}

const notTried: CodeResult = { lane: { status: 'not-applicable', items: [], reason: '' }, bad: [] }

/** What a project has of both: a fault in one is a fault, and what could not be tried in one may be seen in the other. */
function together(page: LaneResult, code: LaneResult): LaneResult {
  const order: LaneResult['status'][] = ['fail', 'pass', 'not-run', 'not-applicable']
  const [first, second] = [page, code].toSorted((one, other) => order.indexOf(one.status) - order.indexOf(other.status))
  if (first!.status !== second!.status) return first!
  return { ...second, ...first!, reason: [first!.reason, second!.reason].filter(Boolean).join(' ') }
}

function outcome(job: BuildJob, runtime: LaneResult, items: ChecklistItem[], error: string): GateOutcome {
  const isProven = items.length > 0 && items.every(({ status }) => status === 'pass')
  return {
    pass: runtime.status !== 'fail',
    failedPaths: [],
    checklist: { pass: isProven, items, error },
    runtime,
    readBack: job.readBack116,
  }
}

/** A later look at the same files goes on with what an earlier one has mended. */
async function mend(
  chat: Chat,
  job: BuildJob,
  bad: readonly BadFile[],
  isWanted: () => boolean,
  stop?: AbortSignal,
): Promise<boolean> {
  const { repairedFiles = [] } = job
  const stillBad = await repairAll(chat, job, bad, isWanted, stop)
  job.repairedFiles = [...new Set([...repairedFiles, ...(job.repairedFiles ?? [])])]
  return stillBad.length < bad.length
}

async function rowsOf(
  job: BuildJob,
  items: readonly ChecklistItem[],
  page: LaneResult,
  code: LaneResult,
  stop?: AbortSignal,
): Promise<LaneResult['items']> {
  if (page.status === 'pass') return runBrowserAcceptance(job, items, stop)
  // One slow model would be at it for minutes, and the program has been started already.
  const smoke = (code.status === 'pass' || code.wants) && !hasOneModel() ? await runCodeSmoke(job, items, stop) : null
  return smoke ?? fileRows(job, items)
}

function fileRows(job: BuildJob, items: readonly ChecklistItem[]): LaneResult['items'] {
  // The steps for a page that could not be opened prove nothing in its files.
  if (modeOf(job) === 'browser') return []
  return items.map(({ id, testSteps }) => {
    const { ok, detail } = runFileSteps(job, testSteps)
    return { id, status: ok ? 'pass' : 'uncertain', detail }
  })
}

function afterTest(item: ChecklistItem, rows: LaneResult['items']): ChecklistItem {
  const row = rows.find(({ id }) => id === item.id)
  if (item.status !== 'pass' || row?.status === 'pass') return item
  return { ...item, status: 'uncertain', reason: row?.detail ?? 'It stands in the files, but could not be tried out.' }
}

/** A project without a page counts as tried when something in it was looked for and found. */
function statusOf({ status }: LaneResult, rows: LaneResult['items']): LaneResult['status'] {
  if (status !== 'not-applicable') return status
  return rows.some((row) => row.status === 'pass') ? 'pass' : 'not-run'
}
