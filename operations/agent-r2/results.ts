/*
 * Checks what a run gives back, shapes it into fixed forms and tries failed work again. The
 * validator walks a value and its schema side by side and gathers a sentence for each fault, led
 * by a path that starts at `$`. The builders for results, events and contexts take loose input,
 * pass ids through `clean` and contents through `redact`, and fill gaps with defaults. The retry
 * and the scripted model work with functions that the caller hands in. No state outlives a call,
 * except the script and the log that each scripted model keeps for itself.
 */
import { newId } from '#core/ids'
import {
  callable,
  clean,
  copy,
  functionFrom,
  mostTurns,
  type Refusal,
  redact,
  refuse,
  timeFrom,
  wholeNumber,
} from '#operations/agent-r2/frame'
import { isListed, type Kind, kindOf, kinds, type Rule } from '#operations/agent-r2/kinds'
import { formatToolErrorR2, type ToolError } from '#operations/agent-r2/tools'
import { classifyRunFailureR2 } from '#operations/agent-r2/traces'
import type { Given } from '#operations/kit/read'
import { listOf, recordOf } from '#rules/record'
import { isSecretName } from '#tools/guard/secrets'

export type StructuredOutput = { ok: true; value: unknown } | Refusal<{ errors: string[] }>

/** Whether a result has the form that was asked for. What the schema doesn't name stays in the copy. */
export function validateStructuredOutputR2(value: unknown, schema: unknown): StructuredOutput {
  const errors = faults(value, schema, '$')
  if (errors.length === 0) return { ok: true, value: copy(value) }
  const message = 'The result did not match the required format.'
  // All faults are gathered first and then cut: 80 wrong items make 80 faults, of which the first
  // 50 are handed on.
  return refuse('structured_output_invalid', message, { errors: errors.slice(0, 50) })
}

/**
 * Keyed by `Kind`, so that a kind added to `kinds` doesn't compile until it has a sentence here.
 */
const sentences: Readonly<Record<Kind, string>> = {
  object: 'must be an object',
  array: 'must be an array',
  string: 'must be a valid string',
  number: 'must be a valid number',
  integer: 'must be an integer',
  boolean: 'must be a boolean',
}
const everyKind = Object.keys(sentences) as Kind[]

/**
 * Calls itself through the two helpers below, with a path that grows at each step, as in `$.name`
 * or `$[1]`. A schema that isn't a record asks for nothing, so 7 passes under a mere string.
 */
function faults(value: unknown, given: unknown, path: string): string[] {
  const rule = recordOf(given)
  const kind = kindOf(rule, everyKind)
  const isOther = kind && !kinds[kind](value, rule)
  const found = isOther ? [`${path} ${sentences[kind]}`] : []
  // A value of the wrong shape has nothing inside to look at, so the walk ends before the list of
  // allowed values is asked. A wrong plain value goes on and may have two faults: 5 under type
  // string with enum `['a']` gets both.
  if (isOther && (kind === 'object' || kind === 'array')) return found
  // Only a named type opens the inside: `properties` or `items` without their `type` are not
  // looked at.
  const within =
    kind === 'object'
      ? faultsOfMembers(recordOf(value), rule, path)
      : kind === 'array'
        ? faultsOfItems(listOf(value), rule, path)
        : []
  return [...found, ...within, ...(isListed(value, rule) ? [] : [`${path} is not an allowed value`])]
}

function faultsOfMembers(value: Rule, { required, properties }: Rule, path: string): string[] {
  const absent = listOf(required).filter((name) => !Object.hasOwn(value, String(name)))
  // A missing member is left out here, so it is reported once as required, or not at all when it
  // is optional. One that is present but null counts as there and fails by its type instead.
  const members = Object.entries(recordOf(properties)).filter(([name]) => Object.hasOwn(value, name))
  return [
    ...absent.map((name) => `${path}.${name} is required`),
    ...members.flatMap(([name, rule]) => faults(value[name], rule, `${path}.${name}`)),
  ]
}

function faultsOfItems(list: readonly unknown[], { maxItems, items }: Rule, path: string): string[] {
  // Too long a list is still checked item by item, so both sorts of fault show up together.
  const tooMany = typeof maxItems === 'number' && list.length > maxItems ? [`${path} has too many items`] : []
  return [...tooMany, ...(items ? list.flatMap((item, index) => faults(item, items, `${path}[${index}]`)) : [])]
}

export interface RunResult {
  id: string
  status: string
  output: unknown
  startedAt: number | null
  /**
   * The moment at which the result is built; no end time is read from the run.
   */
  endedAt: number
  turnCount: number
  error: unknown
  traceId: string | null
}

export function buildRunResultR2(
  run: Given<'id' | 'status' | 'startedAt' | 'turnCount' | 'error' | 'traceId'>,
  output?: unknown,
): RunResult {
  const { id, status, startedAt, turnCount, error, traceId } = recordOf(run)
  return {
    id: clean(id, 180) || newId('run-', 8),
    status: clean(status, 40) || 'completed',
    output: redact(output),
    startedAt: timeFrom(startedAt),
    endedAt: Date.now(),
    turnCount: wholeNumber(turnCount, 0, 0, mostTurns),
    error: redact(error || null),
    traceId: clean(traceId, 180) || null,
  }
}

/**
 * Also the source of the type in `RunStreamEvent`, so a name added here is known to both at once.
 */
const eventTypes = [
  'run_started',
  'turn_started',
  'model_delta',
  'tool_call',
  'tool_result',
  'handoff',
  'approval_required',
  'run_paused',
  'run_resumed',
  'turn_completed',
  'run_completed',
  'run_failed',
] as const

export interface RunStreamEvent {
  type: (typeof eventTypes)[number]
  runId: string
  at: number
  payload: unknown
}

/**
 * An unknown type is not an error but becomes `turn_completed`. A payload of 0 or an empty string
 * is kept, as only null and undefined turn into an empty record.
 */
export function createRunStreamEventR2(type: unknown, runId: unknown, payload?: unknown): RunStreamEvent {
  return {
    type: eventTypes.find((name) => name === type) ?? 'turn_completed',
    runId: clean(runId, 180),
    at: Date.now(),
    payload: redact(payload ?? {}),
  }
}

/** What always holds, and what holds for one run. They are never merged, so that a run can't loosen a rule. */
export function splitLocalAndRunContextR2(
  local: unknown,
  run: unknown,
): { local: Record<string, unknown>; run: Record<string, unknown> } {
  return { local: redact(recordOf(local)), run: redact(recordOf(run)) }
}

export function formatRunToolErrorR2(error: unknown, tool: unknown, runId: unknown): ToolError & { runId: string } {
  return { ...formatToolErrorR2(error, tool), runId: clean(runId, 180) }
}

/** Each wait is twice as long as the one before. In the end, the operation's own failure is thrown. */
export function retryRunOperationR2(
  operation: unknown,
  policy?: Given<'attempts' | 'delayMs' | 'maxDelayMs'>,
  mayRetry?: (error: unknown, attempt: number) => boolean,
): Promise<unknown> {
  const run = functionFrom(operation, 'A retry operation')
  const given = recordOf(policy)
  const attempts = wholeNumber(given.attempts, 1, 1, 5)
  const delay = wholeNumber(given.delayMs, 250, 0, 10_000)
  // The first wait is the lower bound for the longest one, so that the cap can't be set beneath
  // it.
  const longestDelay = wholeNumber(given.maxDelayMs, 2000, delay, 15_000)
  const judge = callable(mayRetry) ?? ((error) => classifyRunFailureR2(error).retryable)
  const attempt = async (count: number): Promise<unknown> => {
    try {
      return await run(count)
    } catch (error) {
      // Only a literal true allows another try. A judge that is async answers with a promise and
      // so ends the tries at the first failure.
      if (judge(error, count) !== true || count >= attempts) throw error
    }
    // With the defaults for both waits, five attempts are parted by 250, 500, 1000 and 2000 ms.
    await new Promise((goOn) => setTimeout(goOn, Math.min(longestDelay, delay * 2 ** (count - 1))))
    return attempt(count + 1)
  }
  return attempt(1)
}

/** What a model may see. A credential is left out whole, even when it is asked for. */
export function filterModelCallInputR2(
  input: unknown,
  options?: Given<'allowKeys' | 'dropKeys'>,
): Record<string, unknown> {
  const { allowKeys, dropKeys } = recordOf(options)
  // A name in both lists is dropped. An empty `allowKeys` lets nothing through, while a missing
  // one lets through all that isn't dropped or secret.
  const isKept = (name: string) =>
    !isSecretName(name) && !listOf(dropKeys).includes(name) && (!Array.isArray(allowKeys) || allowKeys.includes(name))
  return redact(Object.fromEntries(Object.entries(recordOf(input)).filter(([name]) => isKept(name))))
}

export interface ScriptedModel {
  call: (input?: unknown) => Promise<unknown>
  calls: { at: number; input: unknown; index: number }[]
  remaining: () => number
}

/** Stands in for a model: each call gets the next answer of the script, an error fails it, a function makes its own. */
export function createScriptedModelR2(script: unknown): ScriptedModel {
  // A copy, because answers are shifted off it and the caller's own script should stay whole.
  const left = [...listOf(script)]
  const calls: ScriptedModel['calls'] = []
  return {
    calls,
    remaining: () => left.length,
    call: async (input) => {
      // Logged before anything can fail, so that calls past the end of the script are counted too.
      // The index is read before the push and starts at 0.
      calls.push({ at: Date.now(), input: redact(input), index: calls.length })
      if (left.length === 0) throw new Error('The scripted model has no remaining response.')
      const next = left.shift()
      if (next instanceof Error) throw next
      const answer = callable(next)
      return answer ? answer(input) : copy(next)
    },
  }
}
