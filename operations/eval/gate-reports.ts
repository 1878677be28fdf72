/*
 * Builds the reports and verdicts of a build gate from results the caller supplies: pass rates per
 * section, difficulty tiers, a reduced selection, checklist ids, and checks of checkpoints,
 * assertions and source files. Most of it is plain computation that answers at once; the audit
 * runs its packs through runPack, and installing an observability pack goes through an adapter.
 * The tiered report builds on the section report, and checkpoints and assertions share one way of
 * being judged. Lists whose entries decide a pass are read whole or refused when too long, because
 * a dropped entry would look like a passed one.
 */
import {
  type Answer,
  call,
  clone,
  denied,
  type Input,
  id,
  invalid,
  isGate,
  list,
  missing,
  type Operation,
  ready,
  records,
  stableId,
  text,
  tooMany,
  verdictOf,
} from '#operations/eval/frame'
import { runPack } from '#operations/eval/packs'
import { type Adapters, adapterOf } from '#operations/kit/adapters'
import { type Given, textFrom } from '#operations/kit/read'
import { isRecord, listOf, recordOf } from '#rules/record'

/**
 * Each item adds one to total and one to exactly one of the four outcome counts, so these always
 * sum to total. The rate is a fraction from 0 to 1.
 */
interface Section {
  section: string
  total: number
  passed: number
  timedOut: number
  failed: number
  notRun: number
  passRate: number
}

/**
 * Maps each verdict to its count field. The lookup below uses a cast, so the compiler won't notice
 * a new verdict without an entry here: it would raise the total but none of the four counts.
 */
const counts = { passed: 'passed', 'timed out': 'timedOut', failed: 'failed', 'not-run': 'notRun' } as const

function reportGateSectionPassRatesR18(given?: Given<'items'>) {
  const items = records(recordOf(given).items, 5000)
  if (items.length === 0) return missing('Gate item results are required.')
  const sections = new Map<string, Section>()
  for (const { section: told, status, verdict } of items) {
    // Names are trimmed but keep their case, so b and B stay apart, and items without a section
    // are gathered under one label.
    const section = text(told || 'Unlabelled', 100)
    const none = { section, total: 0, passed: 0, timedOut: 0, failed: 0, notRun: 0, passRate: 0 }
    const row = sections.get(section) ?? none
    row.total += 1
    row[counts[verdictOf(status, verdict) as keyof typeof counts]] += 1
    // Items that timed out or never ran still count in the total, so skipping a check lowers the
    // rate: one passed and one skipped give 0.5. The total is at least 1 by now, so there is no
    // division by zero.
    row.passRate = row.passed / row.total
    sections.set(section, row)
  }
  // Comparing with < follows character codes and not a locale, so the order is the same on every
  // machine. Names are Map keys and can't be equal.
  const sorted = [...sections.values()].sort((one, other) => (one.section < other.section ? -1 : 1))
  return ready({ sections: sorted })
}

/** How hard a section is, whoever knows it says; it is never read from how much has passed. */
function buildDifficultyTieredGateReportR18(given?: Given<'items' | 'difficultyBySection'>) {
  const report = reportGateSectionPassRatesR18(given)
  if (!report.ok) return report
  const tiers = recordOf(recordOf(given).difficultyBySection)
  const tierOf = (section: string) => {
    // Only the object's own keys count, so a section called constructor doesn't pick up an
    // inherited property. The match keeps to case: " High " is trimmed and accepted, but high is
    // Unclassified.
    const tier = Object.hasOwn(tiers, section) ? text(tiers[section], 20) : ''
    return ['Low', 'Medium', 'High'].includes(tier) ? tier : 'Unclassified'
  }
  const sections = report.sections.map((row) => ({ ...row, difficultyTier: tierOf(row.section) }))
  const unclassified = sections.filter(({ difficultyTier }) => difficultyTier === 'Unclassified')
  const unclassifiedSections = unclassified.map(({ section }) => section)
  // One section without a tier is enough to hold back the whole report. The sections are still
  // returned, so the caller can see which tiers to supply.
  const isWhole = unclassifiedSections.length === 0
  const message = 'Supply the agreed difficulty tier for each section; no tier is inferred from pass rate.'
  return {
    ok: isWhole,
    status: isWhole ? 'READY' : 'NEEDS-BUILDER-CHECK',
    sections,
    unclassifiedSections,
    message: isWhole ? '' : message,
  }
}

function selectLiteGateItemsR18(given?: Given<'items'>) {
  const items = listOf(recordOf(given).items).filter(isRecord)
  if (items.length === 0) return invalid('Gate items are required.')
  // Any one of the three marks is enough. The flags have to be the boolean true, while the tier is
  // matched whatever its case.
  const isCore = ({ core, lite, tier }: Input) =>
    core === true || lite === true || text(tier, 30).toLowerCase() === 'core'
  const selected = items.filter(isCore)
  // An empty selection is refused, since a gate run with nothing to check would find no failures.
  if (selected.length === 0) return missing('No gate items are marked as core.')
  // The limit applies to what was selected, not to what was given: 3000 items with 800 core ones
  // are fine, but 1001 core ones are refused because the copy below holds only 1000.
  const refusal = tooMany(selected, 1000)
  if (refusal) return refusal
  return ready({ mode: 'lite', items: clone(selected), excludedCount: items.length - selected.length })
}

/** A check keeps its id as long as it says the same. */
function buildContentDerivedChecklistIdsR18(given?: Given<'items'>) {
  const items = records(recordOf(given).items, 2000)
  if (items.length === 0) return invalid('Checklist items are required.')
  // Only these three fields make up the id, and their order in the object is part of it, because
  // the hash is taken over the JSON text. Items that agree in all three share an id. The hash sees
  // more than the shortened title and description shown beside it, so texts that differ only
  // beyond the cut still get different ids.
  const named = items.map(({ title, description, assertion }) => ({
    id: stableId({ title, description, assertion }),
    title: text(title, 180),
    description: text(description, 500),
    assertion: clone(assertion),
  }))
  return ready({ items: named })
}

/** All are read: what nobody has looked at hasn't passed. */
function verifyIntermediateGateCheckpointsR18(given?: Given<'checkpoints'>) {
  const checkpoints = listOf(recordOf(given).checkpoints).filter(isRecord)
  if (checkpoints.length === 0) return missing('Intermediate build checkpoints are required.')
  // Only the boolean true passes; a checkpoint with no result, or with 1, is listed as failed.
  const failed = checkpoints
    .filter(({ passed }) => passed !== true)
    .map((one) => ({
      id: id(one.id),
      label: text(one.label, 120),
      message: text(one.message, 240) || 'A checkpoint did not pass.',
    }))
  return judged(checkpoints.length, { failed })
}

/**
 * The lists in found hold what went wrong, under whatever names the caller gives them; a single
 * entry in one of them makes the outcome FAILED. It can't tell an empty check from a good one, so
 * callers refuse empty input first.
 */
function judged<Found extends Record<string, unknown[]>>(checked: number, found: Found) {
  const ok = Object.values(found).flat().length === 0
  return { ok, status: ok ? 'PASSED' : 'FAILED', checked, ...found }
}

function assertBuildGateInvariantR18(given?: Given<'caller' | 'assertions'>, adapters?: Adapters | null): Answer {
  if (!isGate(given, adapters)) {
    const terms = { requiredCaller: 'BuilderGate20.verify', requiredAdapter: 'isBuildGateInvocation' }
    return denied('These checks may run only during a verified build-gate call.', terms)
  }
  // Entries that aren't records are kept on purpose: they have no passed field and so come out as
  // failures, where filtering would let them vanish.
  const assertions = listOf(recordOf(given).assertions)
  if (assertions.length === 0) return invalid('At least one gate assertion is required.')
  // The index comes from the full list, so the fallback name tells the position: a nameless
  // failure at index 600 becomes assertion-601.
  const failures = assertions.flatMap((assertion, index) => {
    const { passed, id: told, message } = recordOf(assertion)
    const said = text(message, 300) || 'A build check did not pass.'
    return passed === true ? [] : [{ id: id(told) || `assertion-${index + 1}`, message: said }]
  })
  return judged(assertions.length, { failures })
}

/**
 * None of the patterns has the g flag, so test keeps no position from one file to the next. A
 * credential counts only as a quoted value of at least eight characters after a colon or an equals
 * sign.
 */
const leaks = {
  'bearer-token': /\bbearer\s+[\w.~+/-]+=*/i,
  'private-key-block': /-----BEGIN (?:(?:RSA|EC|OPENSSH) )?PRIVATE KEY-----/,
  'credential-assignment': /(?:api[_-]?key|access[_-]?token|client[_-]?secret|password)\s*[:=]\s*['"][^'"]{8,}['"]/i,
}

/** Tells where something lies, never what. */
function runGateSecretScanLaneR18(given?: Given<'caller' | 'files'>, adapters?: Adapters | null): Answer {
  if (!isGate(given, adapters)) return denied('The secret-scan lane may run only inside the verified build gate.')
  const files = listOf(recordOf(given).files).filter(isRecord)
  if (files.length === 0) return missing('A gate source-file inventory is required.')
  // The content is read with textFrom because text would mask secrets before the patterns could
  // see them. Each kind is reported once per file, however often it occurs there.
  const findings = files.flatMap(({ path, content }) => {
    const source = textFrom(content)
    const kinds = Object.entries(leaks).filter(([, pattern]) => pattern.test(source))
    return kinds.map(([kind]) => ({ path: text(path, 300), kind }))
  })
  const ok = findings.length === 0
  return { ok, status: ok ? 'CLEAR' : 'FINDINGS', inspected: files.length, findings }
}

/** Only its installation takes time. */
function buildObservabilityEvidencePackR18(
  given?: Given<'id' | 'title' | 'metrics' | 'panels' | 'alerts'>,
  adapters?: Adapters | null,
): Answer | Promise<Answer> {
  const input = recordOf(given)
  // Without a usable id, one is derived from the title, so preparing the same title again gives
  // the same id.
  const pack = {
    id: id(input.id) || stableId(input.title || 'observability-pack'),
    title: text(input.title, 120) || 'Observability checks',
    metrics: list(input.metrics, 80)
      .map((metric) => text(metric, 100))
      .filter(Boolean),
    panels: list(input.panels, 80).map(clone),
    alerts: list(input.alerts, 80).map(clone),
    source: 'user-supplied definition',
    installation: 'not available',
  }
  const name = 'installObservabilityPack'
  // The adapter is looked up here, although call would do so too, because the refusal from call
  // has no preview. This way a caller without an installer still gets the prepared pack.
  if (adapterOf(adapters, name)) return call(adapters, name, { pack }, 'The plugin marketplace is not verified.')
  const message = 'The pack definition is prepared, but the plugin marketplace and install path are not verified.'
  return missing(message, { preview: pack, adapter: name })
}

const runOfflineEvalAuditorR18: Operation<'packs'> = async (given, adapters) => {
  const packs = listOf(recordOf(given).packs)
  if (packs.length === 0) return invalid('At least one eval pack is required.')
  const results: Answer[] = []
  // Each pack is awaited before the next begins, so their adapter calls don't overlap and the
  // results keep the order of the packs. One that isn't ok doesn't stop the rest; it only turns
  // the whole into PARTIAL.
  for (const pack of packs) results.push(await runPack(pack, adapters, 'offline'))
  const ok = results.every((result) => result.ok)
  return { ok, status: ok ? 'READY' : 'PARTIAL', results }
}

export const gateReports = {
  buildObservabilityEvidencePackR18,
  runOfflineEvalAuditorR18,
  assertBuildGateInvariantR18,
  reportGateSectionPassRatesR18,
  verifyIntermediateGateCheckpointsR18,
  buildDifficultyTieredGateReportR18,
  selectLiteGateItemsR18,
  buildContentDerivedChecklistIdsR18,
  runGateSecretScanLaneR18,
}
