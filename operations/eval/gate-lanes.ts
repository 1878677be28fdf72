/*
 * Handles single lanes and items of a build gate: it limits an assertion's time, retries or reruns
 * a lane once, keeps a lane's first result, and passes other work to adapters. The operations
 * written out by hand check their preconditions, send a request through call, and then turn the
 * adapter's answer into a verdict or a refusal. Those marked as gate-only check the caller before
 * they look at anything else. No state is held here; the cache for a repair round belongs to the
 * caller.
 */
import {
  type Answer,
  call,
  clone,
  denied,
  gateRow,
  id,
  invalid,
  isGate,
  missing,
  type Operation,
  ready,
  refuse,
  row,
  text,
  tooMany,
  verdictOf,
} from '#operations/eval/frame'
import { type Given, numberFrom } from '#operations/kit/read'
import { isRecord, listOf, recordOf } from '#rules/record'
import { messageOf } from '#rules/text'

/** What runs on after its time isn't stopped, but no longer heard. */
async function applyPerAssertionTimeoutR18(given?: Given<'run' | 'timeoutMs'>): Promise<Answer> {
  const { run, timeoutMs: told } = recordOf(given)
  if (typeof run !== 'function') return invalid('A smoke assertion callback is required.')
  // Zero and anything that isn't a number fall back to 5000 milliseconds, a negative number
  // becomes 1, and 60000 is the ceiling.
  const timeoutMs = Math.min(60_000, Math.max(1, numberFrom(told) || 5000))
  let timer: ReturnType<typeof setTimeout> | undefined
  // Running out of time resolves with a verdict and doesn't reject, so the caller reads all three
  // outcomes from the same field, with ok true in each.
  const limit = new Promise<Answer>((resolve) => {
    timer = setTimeout(() => resolve(ready({ verdict: 'timed out', timeoutMs })), timeoutMs)
  })
  // Starting inside then turns a synchronous throw into a rejection, so it ends as failed like an
  // async one. Only throwing or rejecting fails: a callback that returns false has passed, with
  // false as its result.
  const asserted = Promise.resolve()
    .then(() => run() as unknown)
    .then(
      (result) => ready({ verdict: 'passed', result: clone(result) }),
      (error: unknown) => ready({ verdict: 'failed', message: text(messageOf(error), 300) }),
    )
  try {
    // The await is needed: without it the finally block would run at once and clear the timer, and
    // a callback that never settles would hang for good.
    return await Promise.race([asserted, limit])
  } finally {
    // Once the assertion has won, a timer left behind could keep a Node process alive for up to a
    // minute.
    clearTimeout(timer)
  }
}

const retryBrowserLaneTimeoutOnceR18: Operation<'caller' | 'laneId' | 'status' | 'verdict' | 'test'> = async (
  given,
  adapters,
) => {
  const { laneId, status, verdict, test } = recordOf(given)
  if (!isGate(given, adapters)) {
    return denied('A browser-lane retry may run only inside the verified build gate.')
  }
  // The first value that isn't empty decides, so a status takes precedence over a verdict. A lane
  // that simply failed gets no second chance.
  if (verdictOf(status, verdict) !== 'timed out') return denied('This retry is only for a browser-lane timeout.')
  // The maximum counts the run that timed out, so this retry is the second and last.
  const request = { laneId: id(laneId), test, retry: 1, maximumAttempts: 2 }
  const result = await call(adapters, 'runBrowserLaneOnce', request, 'The browser-lane runner is not available.')
  const seen = recordOf(result.value)
  // Without a runner nothing was run, which is different from a retry that was tried and went
  // wrong.
  const failed = result.status === 'MISSING' ? 'not-run' : 'failed'
  // The outer ok and status describe the call, not the lane, so a reader has to look at the
  // verdict to know whether the lane passed. The attempt is counted only when the runner gave an
  // answer that wasn't a refusal.
  return {
    ok: result.ok,
    status: result.status,
    attempts: result.ok ? 2 : 1,
    verdict: result.ok ? verdictOf(seen.status, seen.verdict) : failed,
    result,
  }
}

const detectFlakyGateLaneR18: Operation<'laneId' | 'status' | 'verdict' | 'result'> = async (given, adapters) => {
  const { laneId, status, verdict, result } = recordOf(given)
  if (verdictOf(status, verdict) !== 'passed') return denied('Only a lane that passed may be checked for flakiness.')
  const request = { laneId: id(laneId), originalResult: result, maximumRuns: 1 }
  const rerun = await call(adapters, 'rerunGateLaneOnce', request, 'A one-time lane rerun adapter is not available.')
  // The original verdict stays as it was, whatever the rerun shows. Here ok means that the rerun
  // was answered, so a differing outcome has to be read from rerun.
  return { ok: rerun.ok, status: rerun.status, originalVerdict: 'passed', rerunCount: rerun.ok ? 1 : 0, rerun }
}

/** The first result of a lane holds for the whole round of repairs. */
function cacheLaneResultsForRepairRoundR18(given?: Given<'cache' | 'laneId' | 'inputHash' | 'result'>) {
  const { cache, laneId, inputHash, result } = recordOf(given)
  // The lifetime of the Map is the lifetime of the cache. Nothing here empties it, so the caller
  // must start a new one for each round.
  if (!(cache instanceof Map)) return missing('A caller-owned Map scoped to the current repair round is required.')
  const [lane, hash] = [id(laneId), id(inputHash)]
  if (!lane || !hash) return invalid('Lane ID and input hash are required.')
  const key = `${lane}:${hash}`
  // The test is has and not get, so a stored result that is null, 0 or false still counts as known
  // and isn't replaced by a later one.
  const isKnown = cache.has(key)
  if (!isKnown) cache.set(key, clone(result))
  const value = clone(cache.get(key))
  return ready({ value, repairRoundOnly: true }, isKnown ? 'CACHED' : 'STORED')
}

/** The two items of the checklist that may fail for now. */
const permittedFails = ['gate-perf-budget', 'gate-visual-diff']

const validateAllowedFailsRegisterR18: Operation = async (_given, adapters) => {
  const absent = 'No durable allowed-fails register is verified.'
  const register = await call(adapters, 'loadAllowedFailsRegister', {}, absent)
  // A register that can't be read is passed on with its own status, so it isn't mistaken for one
  // with wrong entries.
  if (!register.ok) return register
  // An entry without a usable id isn't dropped: it can't match a permitted one, so it makes the
  // register invalid. An empty register is valid.
  const allowed = listOf(recordOf(register.value).entries).map((entry) => id(recordOf(entry).id))
  const wrong = allowed.filter((one) => !permittedFails.includes(one))
  const ok = wrong.length === 0
  return { ok, status: ok ? 'READY' : 'FAILED', allowed, invalid: wrong, source: 'verified register adapter' }
}

const enforceProviderJsonSchemaOnGateCallsR18: Operation<'request' | 'schema'> = async (given, adapters) => {
  const { request, schema } = recordOf(given)
  if (!isRecord(schema)) return invalid('A JSON schema is required.')
  const asked = { request, schema, enforcement: 'provider-side-required' }
  const absent = 'The relay has no verified provider-enforced JSON-schema call adapter.'
  const answer = await call(adapters, 'callGateModelWithProviderJsonSchema', asked, absent)
  // A refusal goes back unchanged, and so does an answer that confirms the enforcement with the
  // boolean true. In all other cases the model's answer is withheld and only the refusal is
  // returned.
  if (!answer.ok || recordOf(answer.value).schemaEnforcedByProvider === true) return answer
  return refuse('NEEDS-BUILDER-CHECK', 'The model response does not confirm provider-side schema enforcement.')
}

export const gateLanes = {
  runSingleGateScopeItemR18: row({
    adapter: 'runGateScopeItem',
    take: { scopeId: id, requestedBy: (value) => text(value, 100) },
    terms: { gate: 'BuilderGate20' },
    absent: 'The build gate has no runner for single items.',
    needs: ({ scopeId }) => (id(scopeId) ? null : invalid('A single scope item ID is required.')),
  }),
  detectFlakyGateLaneR18,
  retryBrowserLaneTimeoutOnceR18,
  applyPerAssertionTimeoutR18,
  cacheLaneResultsForRepairRoundR18,
  recordPersistentGateRunLedgerR18: gateRow('Gate-run ledger writes may run only inside the verified build gate.', {
    adapter: 'appendPersistentGateRunLedger',
    take: { run: clone },
    terms: { retention: 'durable-across-rounds' },
    absent: 'No persistent gate-run ledger store is verified.',
  }),
  validateAllowedFailsRegisterR18,
  runGoldenGateSelfTestR18: gateRow('The golden-project self-test may run only inside the verified build gate.', {
    adapter: 'runGoldenProjectThroughGate',
    take: { pack: (value) => value },
    terms: { gate: 'BuilderGate20.verify', endToEnd: true },
    absent: 'The golden-project gate runner is not wired.',
    // The pack is passed on as it is and copied only in call, where lists end at 1000 entries.
    // Refusing a longer one here keeps checks from vanishing before the gate sees them.
    needs: ({ pack }) => {
      const { items } = recordOf(pack)
      return Array.isArray(items) ? tooMany(items, 1000) : invalid('A golden project eval pack is required.')
    },
  }),
  reproducePublishedZipCleanRoomR18: row({
    adapter: 'reproducePublishedZipInCleanRoom',
    take: { publishedZipHandle: id, expectedDigest: (value) => text(value, 160), environment: clone },
    terms: { source: 'published-zip' },
    absent: 'The clean-room ZIP runner is not available.',
    // Staged files aren't among the taken fields and would be dropped without a word. Refusing
    // them tells the caller that they aren't what gets graded.
    needs: ({ publishedZipHandle, stagedFiles, stagingDirectory }) => {
      if (!id(publishedZipHandle)) return invalid('A published ZIP handle is required.')
      return stagedFiles || stagingDirectory ? denied('Clean-room reproduction grades the published ZIP only.') : null
    },
  }),
  enforceProviderJsonSchemaOnGateCallsR18,
}
