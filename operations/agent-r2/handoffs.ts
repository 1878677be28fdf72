import { newId } from '#core/ids'
import {
  callable,
  clean,
  copy,
  failing,
  functionFrom,
  memberOf,
  newest,
  type Refusal,
  recordFrom,
  redact,
  refuse,
  safeId,
} from '#operations/agent-r2/frame'
import { type StructuredOutput, validateStructuredOutputR2 } from '#operations/agent-r2/results'
import { type Adapter, ask } from '#operations/kit/adapters'
import { type Given, textFrom } from '#operations/kit/read'
import { isRecord, listOf, recordOf } from '#rules/record'
import { isSecretName } from '#tools/guard/secrets'

/** One agent passes its work on to another. The registry of who takes it belongs to the caller. */

export interface Handoff {
  name: string
  description: string
  enabled: boolean
  inputSchema: unknown
  inputFilter: Adapter | null
  onHandoff: Adapter | null
  run: Adapter
}

export function registerHandoffToolR2(registry: unknown, definition: Given<keyof Handoff>): Handoff {
  const handoffs = recordFrom(registry, 'A handoff registry')
  const { name, description, enabled, inputSchema, inputFilter, onHandoff, run } = recordOf(definition)
  const handoff = {
    name: safeId(name, 'handoff name'),
    description: clean(description, 500),
    enabled: enabled !== false,
    inputSchema: inputSchema ?? null,
    inputFilter: callable(inputFilter),
    onHandoff: callable(onHandoff),
    run: functionFrom(run, 'A handoff runner'),
  }
  handoffs[handoff.name] = handoff
  return handoff
}

function handoffFrom(registry: unknown, name: unknown): Record<string, unknown> | null {
  const handoff = memberOf(recordOf(registry), textFrom(name))
  return isRecord(handoff) ? handoff : null
}

/** Checks and filters the input, tells the caller, and only then lets the other agent begin. */
export async function invokeHandoffToolR2(
  registry: unknown,
  name: unknown,
  input: unknown,
  context?: unknown,
): Promise<{ ok: true; value: unknown; handoff: string } | Refusal> {
  const handoff = handoffFrom(registry, name)
  const run = callable(handoff?.run)
  if (!run || handoff?.enabled !== true) return refuse('handoff_unavailable', 'That handoff is not available.')
  const checked = validateStructuredHandoffInputR2(input, handoff.inputSchema)
  if (!checked.ok) return checked
  const filtered = filterHandoffInputR2(checked.value, handoff.inputFilter, context)
  if (!filtered.ok) return filtered
  const transfer = async () => {
    await invokeHandoffCallbackR2(handoff.onHandoff, filtered.value, context)
    return run(filtered.value, context ?? {})
  }
  const done = (value: unknown) => ({ ok: true as const, value, handoff: textFrom(name) })
  return ask<ReturnType<typeof done> | Refusal>(transfer, [], done, failing('handoff_failed'))
}

/** It gets a copy, so that nothing it changes reaches the other agent. */
export async function invokeHandoffCallbackR2(
  callback: unknown,
  input: unknown,
  context?: unknown,
): Promise<{ ok: true; skipped: true } | { ok: true; value: unknown }> {
  const tell = callable(callback)
  return tell ? { ok: true, value: await tell(copy(input), context ?? {}) } : { ok: true, skipped: true }
}

export function validateStructuredHandoffInputR2(input: unknown, schema: unknown): StructuredOutput {
  return validateStructuredOutputR2(input, schema)
}

/** A filter changes the copy, answers another record or refuses. What it lets through carries no secret. */
export function filterHandoffInputR2(
  input: unknown,
  filter?: unknown,
  context?: unknown,
): { ok: true; value: Record<string, unknown> } | Refusal {
  const value = copy(recordOf(input))
  const run = callable(filter)
  if (!run) return { ok: true, value }
  try {
    const answer = run(value, context ?? {}) ?? false
    // An answer that comes later may still be a no.
    if (answer === false || answer instanceof Promise) {
      return refuse('handoff_filtered', 'The handoff details were not accepted.')
    }
    return { ok: true, value: redact({ ...(isRecord(answer) ? answer : value) }) }
  } catch (error) {
    return refuse('handoff_filtered', error)
  }
}

export function setHandoffEnabledR2(registry: unknown, name: unknown, enabled: unknown): boolean {
  const handoff = handoffFrom(registry, name)
  if (!handoff) return false
  handoff.enabled = enabled === true
  return enabled === true
}

export interface HandoffRow {
  id: string
  parentId: string
  from: string
  to: string
  at: number
  outcome: string
}

/** Who passed on to whom; what was said stays out of it. */
export function appendNestedHandoffHistoryR2(
  history: unknown,
  record: Given<'parentId' | 'from' | 'to' | 'outcome'>,
): HandoffRow[] {
  const { parentId, from, to, outcome } = recordOf(record)
  const row: HandoffRow = {
    id: newId('handoff-', 8),
    parentId: clean(parentId, 180),
    from: clean(from, 180),
    to: clean(to, 180),
    at: Date.now(),
    outcome: clean(outcome, 80),
  }
  return newest([...(listOf(history) as HandoffRow[]), row])
}

/** For the model that goes on with the work. */
export function buildHandoffPromptPrefixR2(prefix?: unknown, name?: unknown): string {
  const as = clean(name, 120)
  return [
    clean(prefix, 1000),
    as ? `You are continuing work handed to you as: ${as}.` : 'You are continuing delegated work.',
    'Use the supplied handoff details; do not assume actions from the previous agent succeeded.',
  ]
    .filter(Boolean)
    .join('\n\n')
}

/** A filter that is always there: no credentials, no callbacks and nothing that the caller wants dropped. */
export function applyHandoffFiltersR2(input: unknown, options?: Given<'dropKeys'>): Record<string, unknown> {
  const dropped = listOf(recordOf(options).dropKeys)
  const isKept = ([name, value]: [string, unknown]) =>
    value !== undefined && !callable(value) && !dropped.includes(name) && !isSecretName(name) && !/^on[A-Z]/.test(name)
  return redact(Object.fromEntries(Object.entries(recordOf(input)).filter(isKept)))
}
