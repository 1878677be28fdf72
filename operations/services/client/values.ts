/*
 * Turns loosely shaped input into forms that the client can work with. `parseTyped` takes a value
 * through fixed stages, picking a member, reading JSON, the caller's parser and then the schema,
 * and names the stage that failed in its result. `normaliseHistory` flattens chat messages into
 * typed items and drops those whose role it doesn't know. The functions share no changing state.
 */
import { isRecord } from '#core/readers'
import { type Issue, validateSchema } from '#operations/services/client/schema'
import { textOf } from '#rules/text'

const unsafeKeys = ['__proto__', 'prototype', 'constructor']

/** Lays a caller's further parameters over a request, except those that the request must keep. */
export function applyExtraParams(
  base: unknown,
  extra: unknown,
  protectedKeys: readonly string[] = [],
): Record<string, unknown> {
  const result: Record<string, unknown> = isRecord(base) ? { ...base } : {}
  for (const [key, value] of Object.entries(isRecord(extra) ? extra : {})) {
    // Assigning to `__proto__` would swap the result's prototype instead of adding a member, so
    // that name is skipped whatever `protectedKeys` holds.
    if (!unsafeKeys.includes(key) && !protectedKeys.includes(key)) result[key] = value
  }
  return result
}

/** Tells a member that is missing from one that is there without a value. */
export function field(record: unknown, key: string): { present: boolean; value: unknown } {
  // Own members only: { a: undefined } has `a` present, while an inherited `toString` counts as
  // missing.
  const present = isRecord(record) && Object.hasOwn(record, key)
  return { present, value: present ? record[key] : undefined }
}

export interface ParseOptions {
  /** With `key`: the value is this record's member. */
  parent?: unknown
  key?: string
  /** False leaves a text as it is. */
  parseJson?: boolean
  parser?: (value: unknown) => unknown
  schema?: unknown
}

export type Parsed =
  | { ok: true; missing: false; value: unknown; isNull: boolean }
  | { ok: false; missing: true; error: 'missing' }
  | { ok: false; missing: false; error: 'invalid-json' | 'parse-failed'; cause: unknown }
  | { ok: false; missing: false; error: 'schema-invalid'; issues: Issue[] }

export function parseTyped(given: unknown, { parent, key, parseJson, parser, schema }: ParseOptions = {}): Parsed {
  let value = given
  if (parent !== undefined && key !== undefined) {
    const member = field(parent, key)
    if (!member.present) return { ok: false, missing: true, error: 'missing' }
    value = member.value
  }
  // Names the step that is running. It changes once the JSON is read, so that the one catch can
  // tell a bad text from a parser that threw.
  let error: 'invalid-json' | 'parse-failed' = 'invalid-json'
  try {
    // A bare hello fails here as `invalid-json`, and the text 12 comes out as a number, unless
    // `parseJson` is false.
    if (typeof value === 'string' && parseJson !== false) value = JSON.parse(value)
    error = 'parse-failed'
    if (parser) value = parser(value)
  } catch (cause) {
    return { ok: false, missing: false, error, cause }
  }
  const { valid, issues } = schema === undefined ? { valid: true, issues: [] } : validateSchema(value, schema)
  if (!valid) return { ok: false, missing: false, error: 'schema-invalid', issues }
  return { ok: true, missing: false, value, isNull: value === null }
}

export type HistoryItem =
  | { type: 'message'; role: string; content: [{ type: 'input_text' | 'output_text'; text: string }] }
  | { type: 'function_call'; call_id: string; name: string; arguments: string }
  | { type: 'function_call_output'; call_id: string; output: string }

/** Chat messages in the form of typed items, where a tool's call and its answer are items of their own. */
export function normaliseHistory(messages: unknown): HistoryItem[] {
  return (Array.isArray(messages) ? messages : []).filter(isRecord).flatMap(itemsOf)
}

const speakers = ['system', 'developer', 'user', 'assistant']

function itemsOf(message: Record<string, unknown>): HistoryItem[] {
  const role = textOf(message.role).toLowerCase()
  const text = contentText(message.content)
  if (role === 'tool' || role === 'function') {
    // `||` also passes over an empty id, so the name is the last thing that can tie the answer to
    // its call.
    const id = message.tool_call_id || message.call_id || message.name
    return [{ type: 'function_call_output', call_id: textOf(id), output: text }]
  }
  if (!speakers.includes(role)) return []
  const isAssistant = role === 'assistant'
  const items: HistoryItem[] = []
  // Text goes ahead of the calls. An assistant message that has calls but no text gives call items
  // alone.
  if (text) items.push({ type: 'message', role, content: [{ type: isAssistant ? 'output_text' : 'input_text', text }] })
  if (isAssistant && Array.isArray(message.tool_calls)) {
    items.push(...message.tool_calls.filter(isRecord).map(callItem))
  }
  return items
}

function callItem(call: Record<string, unknown>): HistoryItem {
  // Takes the nested shape, with `name` and `arguments` under `function`, as well as the flat one,
  // where they sit beside the id.
  const { name, arguments: given } = isRecord(call.function) ? call.function : call
  return {
    type: 'function_call',
    call_id: textOf(call.id || call.call_id),
    name: textOf(name),
    arguments: textOf(given) || '{}',
  }
}

function contentText(content: unknown): string {
  if (!Array.isArray(content)) return textOf(content)
  const parts = content.map((part) => (isRecord(part) ? textOf(part.text || part.content) : textOf(part)))
  // Parts whose text comes out empty are dropped before joining, so they leave no blank lines.
  return parts.filter(Boolean).join('\n')
}
