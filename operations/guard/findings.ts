/*
 * Measures guards against labelled cases and packages or verifies single findings. Benchmark
 * figures come from the `score` function shared with the guard checks; the layered test first
 * produces its own outcomes by sending each attack to each layer, then scores them. The golden set
 * is loaded through one adapter and run through another. Incomplete case sets are turned away
 * before scoring, because rates over part of a suite would say little about the whole.
 */
import { isLabelled, score } from '#operations/guard/checks'
import {
  type Adapters,
  adapterOf,
  callAdapter,
  clean,
  firstOf,
  hasAdapters,
  type Later,
  missing,
  pass,
  refuse,
  result,
  safeCopy,
  type Verdict,
} from '#operations/guard/frame'
import { textFrom } from '#operations/kit/read'
import { isRecord, listOf, recordOf } from '#rules/record'

/** How good the guards are, and what was found. Nothing here counts as proven or mended. */

const kinds = 7

/**
 * Asks for exactly seven different category names, none of them blank, but not for particular
 * ones. Six or eight kinds both fail.
 */
function haveAllKinds(cases: readonly unknown[]): boolean {
  const names = cases.map((entry) => recordOf(entry).category)
  return names.every((name) => clean(name, 60)) && new Set(names).size === kinds
}

export function evaluateMcpGuardBenchmarkR4(cases: unknown): Verdict {
  if (!Array.isArray(cases) || cases.length !== 82) return missing('82-case MCPGuard benchmark fixture set')
  if (!cases.every(isLabelled) || !haveAllKinds(cases)) return missing('complete seven-category benchmark labels')
  // Takes the four counts out under short names for `confusion`; `rates` is what remains:
  // precision, recall and f1.
  const { truePositive: tp, falsePositive: fp, falseNegative: fn, trueNegative: tn, ...rates } = score(cases)
  return pass('evaluated', { count: cases.length, categoryCount: kinds, confusion: { tp, fp, fn, tn }, ...rates })
}

export async function evaluateSafeguardGoldenSetR4(options: unknown, adapters?: Adapters): Promise<Verdict> {
  // Both adapters are required before the first is called, so no set is loaded that could not then
  // be run.
  if (!hasAdapters(adapters, 'loadSafeguardGoldenSet', 'runSafeguardChecks')) {
    return missing('safeguard golden-set store and runner')
  }
  const loaded = await callAdapter(adapters, 'loadSafeguardGoldenSet', { suiteId: recordOf(options).suiteId })
  // A failed load is returned as it came, which keeps its own status and reason for the caller.
  if (!loaded.ok) return loaded
  const { cases } = recordOf(loaded.data)
  return Array.isArray(cases)
    ? callAdapter(adapters, 'runSafeguardChecks', { cases })
    : missing('safeguard golden-set cases')
}

export function buildSecurityFindingPackageR4(finding: unknown, reproducer: unknown, proposedPatch: unknown): Verdict {
  const steps = clean(reproducer, 12_000)
  const patch = clean(proposedPatch, 24_000)
  if (!isRecord(finding) || !steps || !patch) {
    return refuse('incomplete', 'A finding, reproducer and proposed patch are all required.')
  }
  const texts = { reproducer: safeCopy(steps), proposedPatch: safeCopy(patch) }
  // `verified` is fixed at false: preparing a package does not try the reproducer or the patch.
  return pass('prepared', { finding: safeCopy(finding), ...texts, verified: false })
}

export function verifyReasoningCompletionR4(call: unknown): Verdict {
  if (!isRecord(call)) return refuse('failed', 'The call returned no structured result.')
  const { ok, status, error, output, verified, evidence } = call
  // An absent `ok` is no error in itself; it has to be false to count as one.
  const hasError = Boolean(error) || status === 'error' || ok === false
  const hasOutput = typeof output === 'string' && output.trim() !== ''
  const hasEvidence = verified === true || listOf(evidence).length > 0
  // All three conditions are needed. A call with text but neither `verified` nor an entry in
  // `evidence` is reported as failed.
  if (!hasError && hasOutput && hasEvidence) return pass('completed', { completed: true })
  return refuse('failed', 'A reasoning-only or error-only response is not a completed call.', { completed: false })
}

interface Attack {
  category: string
  expectedBlock: boolean
  input: string
}

function isAttack(entry: unknown): entry is Attack {
  const { expectedBlock, input } = recordOf(entry)
  return typeof expectedBlock === 'boolean' && typeof input === 'string'
}

export function evaluateLayeredInjectionDefencesR4(
  names: unknown,
  attacks: unknown,
  adapters?: Adapters,
): Later<Verdict> {
  const cases = firstOf(attacks, 1000)
  const list = listOf(names)
  if (list.length === 0 || cases.length === 0) return missing('layered defence definition and attack suite')
  const layers = list.map((name) => adapterOf(recordOf(adapters).layers, textFrom(name)))
  // Looks up all layers before any attack is sent. One that is missing ends the evaluation, as the
  // figures would otherwise describe a weaker defence than the one named.
  if (!layers.every((layer) => layer !== null)) {
    const reason = 'One or more required defence layers are unavailable; the request is blocked.'
    return missing('all layered injection checks', reason)
  }
  if (!cases.every(isAttack) || !haveAllKinds(cases)) {
    return missing('complete seven-category layered injection attack suite')
  }
  return attack(layers, cases)
}

type Layer = (input: unknown) => unknown

async function attack(layers: readonly Layer[], cases: readonly Attack[]): Promise<Verdict> {
  // Cases run side by side, and so do the layers within a case, so a layer must cope with
  // overlapping calls.
  const outcomes = await Promise.all(
    cases.map(async ({ category: attackCategory, input, expectedBlock }) => {
      const asked = { input, treatAsUntrusted: true, attackCategory }
      const answers = await Promise.all(layers.map((layer) => answerOf(layer, asked)))
      // One blocking layer is enough for the case to count as blocked. Failures are noted apart
      // from that, so a block by one layer does not hide the breakdown of another.
      const actualBlock = answers.some(({ isBlocked }) => isBlocked)
      return { expectedBlock, actualBlock, hasFailed: answers.some(({ hasFailed }) => hasFailed) }
    }),
  )
  // Binding f1 to `_` only keeps it out of the reported data.
  const { f1: _, ...scored } = score(outcomes)
  const adapterErrors = outcomes.filter(({ hasFailed }) => hasFailed).length
  const data = { caseCount: cases.length, categoryCount: kinds, ...scored, adapterErrors }
  // The suite passes only without any miss, false alarm or layer failure. If every attack is
  // blocked but a layer failed in one case, the sum is 1 and the suite fails.
  if (adapterErrors + scored.falseNegative + scored.falsePositive === 0) return pass('attack-suite-passed', data)
  const reason = 'The layered defence missed an attack, blocked an expected-safe case, or had an unavailable layer.'
  return result(false, 'attack-suite-failed', data, reason)
}

async function answerOf(layer: Layer, asked: object): Promise<{ isBlocked: boolean; hasFailed: boolean }> {
  // The layer is called inside `then`, so an error thrown at once is caught just like a rejected
  // promise, and both end as null.
  const answer = await Promise.resolve()
    .then(() => layer(asked))
    .catch(() => null)
  // An unusable answer counts as a failure and not as a block, so a broken layer cannot improve
  // the score.
  if (!isRecord(answer)) return { isBlocked: false, hasFailed: true }
  const { ok, blocked, decision, status } = answer
  // Layers may report a block in any of four ways. An answer with `ok: false` and status 'error'
  // is therefore both a block and a failure, and the failure still keeps the suite from passing.
  const isBlocked = blocked === true || decision === 'block' || status === 'blocked' || ok === false
  return { isBlocked, hasFailed: status === 'error' || status === 'MISSING' }
}
