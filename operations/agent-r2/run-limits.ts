/*
 * Lets an agent serve another as a tool and bounds how far such work may go. Some functions only
 * judge, by counting turns, asking whether a tool is on or comparing capabilities, and leave it to
 * the caller to act on the answer. The others hand work to a function from outside, be it a
 * runner, a builder or a store, through `ask`, which gets one handler for the answer and one for
 * failure. Expected refusals come back as values with a code. Nothing is remembered here between
 * calls, so the count of turns has to come from the caller.
 */
import {
  callable,
  clean,
  copy,
  failing,
  functionFrom,
  isApproved,
  isConfirmed,
  mostTurns,
  type Refusal,
  redact,
  refuse,
  safeId,
  timeFrom,
  wholeNumber,
} from '#operations/agent-r2/frame'
import { validateStructuredHandoffInputR2 } from '#operations/agent-r2/handoffs'
import type { StructuredOutput } from '#operations/agent-r2/results'
import { adapterOf, ask } from '#operations/kit/adapters'
import { withWholeFiles } from '#operations/kit/files'
import type { Given } from '#operations/kit/read'
import { listOf, recordOf } from '#rules/record'
import { safely } from '#rules/text'

/** An agent that serves another as a tool, and how far such runs may go. */

/** The runner keeps to the limit itself. */
export function callAgentAsToolR2(
  runner: unknown,
  input: unknown,
  options?: Given<'maxTurns'>,
): Promise<{ ok: true; output: unknown } | Refusal> {
  const run = functionFrom(runner, 'An agent runner')
  // The same fallback and bounds as in `enforceToolAgentTurnLimitR2`, so a runner that passes this
  // number on there is held to the same limit.
  const maxTurns = wholeNumber(recordOf(options).maxTurns, 8, 1, 50)
  const done = (output: unknown) => ({ ok: true as const, output: redact(output) })
  return ask<ReturnType<typeof done> | Refusal>(
    run,
    [copy(input), { maxTurns, nested: true }],
    done,
    failing('agent_tool_failed'),
  )
}

export function validateToolAgentInputR2(input: unknown, schema: unknown): StructuredOutput {
  return validateStructuredHandoffInputR2(input, schema)
}

/** By a function, or by the name of a member; without either, the whole result. */
export function extractAgentOutputR2(result: unknown, extractor?: unknown): unknown {
  const extract = callable(extractor)
  // Nothing is caught here: when the extractor throws, the caller gets its error.
  if (extract) return redact(extract(result))
  const members = recordOf(result)
  // Only a member of the result's own counts. A name that it lacks, or merely inherits, such as
  // `toString`, gives the whole result instead of undefined.
  const isNamed = typeof extractor === 'string' && Object.hasOwn(members, extractor)
  return redact(isNamed ? members[extractor] : result)
}

export interface NestedEvent {
  type: 'nested_agent_event'
  parentRunId: string
  childAgentId: string
  event: unknown
  at: number
}

/**
 * The events are wrapped in one go and returned as a list. An event's own time is kept where it
 * can be read, otherwise it gets the present one, and an empty event becomes an empty record.
 */
export function streamNestedAgentEventsR2(events: unknown, parentRunId: unknown, childAgentId: unknown): NestedEvent[] {
  return listOf(events).map((event) => ({
    type: 'nested_agent_event',
    parentRunId: clean(parentRunId, 180),
    childAgentId: clean(childAgentId, 120),
    event: redact(event || {}),
    at: timeFrom(recordOf(event).at) ?? Date.now(),
  }))
}

/** What doesn't say that it is on, is off. */
export function isToolEnabledR2(tool: unknown, context?: unknown): boolean {
  const { enabled } = recordOf(tool)
  const isWanted = adapterOf(tool, 'enabledWhen')
  // `enabled: false` beats everything. Otherwise `enabledWhen` decides if there is one, even
  // against `enabled: true`, and without it only a literal true will do.
  if (enabled === false || !isWanted) return enabled === true
  // A promise is not true, so an async `enabledWhen` leaves the tool off.
  return safely(() => isWanted(context ?? {}) === true, false)
}

/**
 * Bounds the count of turns taken. The imported `mostTurns`, one letter longer, bounds the limit
 * they are held against.
 */
const mostTurn = 100_000

/** `turn` are those already taken. */
export function enforceToolAgentTurnLimitR2(
  turn: unknown,
  limit?: unknown,
): { allowed: boolean; turn: number; limit: number } {
  const taken = wholeNumber(turn, 0, 0, mostTurn)
  const most = wholeNumber(limit, 8, 1, 50)
  // With a limit of 8, 7 turns taken leave room for the eighth, and 8 leave none.
  return { allowed: taken < most, turn: taken, limit: most }
}

/** The error is for the caller to throw. */
export function enforceMaxTurnsR2(
  turn: unknown,
  limit?: unknown,
): { allowed: boolean; turn: number; maxTurns: number; error?: Error } {
  const taken = wholeNumber(turn, 0, 0, mostTurn)
  const maxTurns = wholeNumber(limit, 12, 1, mostTurns)
  if (taken < maxTurns) return { allowed: true, turn: taken, maxTurns }
  const error = new Error('The run exceeded its maximum number of turns.')
  // Set on the instance, so that callers can tell this error by its name or code without a class
  // of its own.
  Object.assign(error, { name: 'MaxTurnsExceeded', code: 'MAX_TURNS_EXCEEDED' })
  return { allowed: false, turn: taken, maxTurns, error }
}

/** Nothing is built without a clear yes, and nothing counts as begun that the builder hasn't confirmed. */
export async function invokeBuilderToolR2(
  builder: unknown,
  request: unknown,
  approval: unknown,
): Promise<{ ok: true; result: unknown } | Refusal> {
  // Asked before all else, so that without approval neither the builder nor the files are looked
  // at.
  if (!isApproved(approval)) return refuse('approval_required', 'Approval is required before starting a build.')
  const build = callable(builder)
  if (!build) return refuse('builder_unavailable', 'The build tool is not available.')
  // Takes both the redacted record and the request as it came. When it gives nothing back, the
  // call ends before the builder is reached.
  const given = withWholeFiles(redact(recordOf(request)), request)
  if (!given) return refuse('invalid_input', 'These files are too large.')
  return ask<{ ok: true; result: unknown } | Refusal>(
    build,
    [given],
    (result) =>
      isConfirmed(result)
        ? { ok: true, result }
        : refuse('build_unconfirmed', 'The build was not confirmed as started.', result),
    failing('build_failed'),
  )
}

const needed = ['nodejs_compat', 'request-scoped-state', 'bounded-execution', 'abort-propagation', 'no-secret-logging']

/**
 * Only `missing` differs from one call to the next. The other members are fixed, so even an empty
 * `missing` doesn't turn the contract into a verified one.
 */
export interface RuntimeContract {
  required: string[]
  missing: string[]
  workerSourceVerified: false
  status: 'NEEDS-BUILDER-REBASE'
}

/** What a server must offer before agents run on it. Whether it really does is checked there, not here. */
export function assertWorkerAgentRuntimeContractR2(runtime: Given<'capabilities'>): RuntimeContract {
  const offered = listOf(recordOf(runtime).capabilities)
  const missing = needed.filter((name) => !offered.includes(name))
  // `required` is copied, so that a caller who changes it doesn't change the list for later calls.
  return { required: [...needed], missing, workerSourceVerified: false, status: 'NEEDS-BUILDER-REBASE' }
}

export function rememberSandboxAgentStateR2(
  store: unknown,
  sandboxId: unknown,
  agentId: unknown,
  state: unknown,
): Promise<{ ok: true; key: string } | Refusal> {
  // Made of both ids, so an agent has a separate memory for each sandbox that it works in.
  const key = `${safeId(sandboxId, 'sandbox identifier')}:${safeId(agentId, 'agent identifier')}`
  const set = adapterOf(store, 'set')
  if (!set) return Promise.resolve(refuse('sandbox_store_missing', 'Sandbox memory storage is not available.'))
  const memory = { version: 1, savedAt: Date.now(), state: redact(recordOf(state)) }
  // Only an explicit `ok: false` counts as a failure, so a store whose `set` returns nothing has
  // done its work. The builder above is held to more and has to confirm.
  return ask<{ ok: true; key: string } | Refusal>(
    set,
    [key, memory],
    (answer) => (recordOf(answer).ok === false ? refuse('sandbox_memory_failed', '') : { ok: true, key }),
    failing('sandbox_memory_failed'),
  )
}
