import { type Adapters, adapterOf, ask } from '#operations/kit/adapters'
import { copier } from '#operations/kit/copy'
import { numberFrom, textFrom } from '#operations/kit/read'
import { sha256hex20 } from '#rules/hash'
import { isRecord, recordOf } from '#rules/record'
import { cut, messageOf, textOf } from '#rules/text'
import { hideSecrets } from '#tools/guard/secrets'

/** An operation's own fields stand beside `ok` and `status`; what a contract has answered keeps its own. */
export interface Answer {
  ok: boolean
  status?: string
  [field: string]: unknown
}

export type Operation = (input?: unknown, groups?: Adapters) => Promise<Answer>

/** Each gets its whole type, also where it needs no groups. */
export const operations = <Name extends string>(all: Record<Name, Operation>): Record<Name, Operation> => all

/** One line, without control characters. */
export function line(value: unknown, most = 500): string {
  const text = textFrom(value).replace(/[\u0000-\u001F\u007F]/g, ' ')
  return cut(text.trim(), most)
}

export const missing = (requirement: string): Answer => ({
  ok: false,
  status: 'MISSING',
  requirement: cut(requirement, 240),
})
export const invalid = (code: string, detail: string): Answer => ({ ok: false, status: 'INVALID', code, detail })

/** Rounded down and held between two bounds; 0 counts, and only what is no number takes the default. */
export function wholeNumber(value: unknown, otherwise: number, least: number, most: number): number {
  const number = numberFrom(value)
  return Math.min(most, Math.max(least, Math.floor(Number.isFinite(number) ? number : otherwise)))
}

export function isStableId(value: unknown): value is string {
  return typeof value === 'string' && /^[A-Za-z\d][\w.:-]{0,179}$/.test(value)
}

/** Present, and neither null, false, 0 nor an empty text. */
export function isAnySet(input: Record<string, unknown>, names: readonly string[]): boolean {
  return names.some((name) => Boolean(input[name]))
}

const isSecret = (name: string): boolean =>
  /secret|password|token|authorization|credential|service.?role.?key|(?:anon|api).?key/i.test(name)
const copyIn = copier({ isSecret, levels: 8, items: 500, fields: 200, text: (text) => line(text, 20_000) })
const copyOut = copier({ isSecret, levels: 8, items: 1000, fields: 300, text: (text) => line(text, 20_000) })
const copyAll = copier({ isSecret, levels: 64, items: 1e6, fields: 1e6, text: (text) => text })

export const clean = (value: unknown): unknown => copyOut(value).value
export const asSent = (payload: object): Record<string, unknown> => recordOf(copyIn(payload).value)

const mostCharacters = 5_000_000

/**
 * One call of a contract in a group. What is stored or run there (`whole`) goes out with each line and message, since a
 * shortened chat or program would be another one.
 */
export async function contract(
  groups: unknown,
  group: string,
  name: string,
  payload: unknown,
  requirement: string,
  { whole = false } = {},
): Promise<Answer> {
  const call = adapterOf(recordOf(groups)[group], name)
  if (!call) return missing(requirement)
  const { value } = (whole ? copyAll : copyIn)(payload ?? {})
  if (whole && textFrom(value).length > mostCharacters) {
    return invalid('payload-too-large', 'This is too large to send in one piece.')
  }
  return ask<Answer>(
    call,
    [value],
    (answer) => readAnswer(answer, requirement, whole ? copyAll : copyOut),
    (error) => ({
      ok: false,
      status: 'FAILED',
      code: 'ADAPTER_FAILED',
      detail: cut(hideSecrets(messageOf(error)) || 'The operation failed.', 240),
    }),
  )
}

function readAnswer(answer: unknown, requirement: string, copy: typeof copyOut): Answer {
  if (Array.isArray(answer)) return { ok: false, status: 'FAILED' }
  if (!isRecord(answer)) return missing(requirement)
  if (answer.ok === true) return { ...recordOf(copy(answer).value), ok: true }
  if (answer.status === 'MISSING') return missing(textOf(answer.requirement) || requirement)
  return { ...recordOf(copy(answer).value), ok: false, status: line(answer.status, 80) || 'FAILED' }
}

/** An operation that hands its cleaned input to one contract. */
export function passTo(group: string, name: string, requirement: string, options?: { whole: boolean }): Operation {
  return (input, groups) => contract(groups, group, name, input, requirement, options)
}

/**
 * The same for a whole table of them: operation, contract and tag. "whole" stands beside those that keep, replay or
 * verify what they are given.
 */
export function passAll<Name extends string>(
  group: string,
  requirement: string,
  rows: Readonly<Record<Name, readonly [contract: string, tag: string, extent?: 'whole']>>,
): Record<Name, Operation> {
  const made = Object.entries<readonly [string, string, string?]>(rows).map(([name, [target, tag, extent]]) => [
    name,
    passTo(group, target, requirement + tag, { whole: extent === 'whole' }),
  ])
  return Object.fromEntries(made) as Record<Name, Operation>
}

/** A row of an audit as it may leave: no secret anywhere, and not where it happened. */
export function auditRow(value: unknown): Record<string, unknown> {
  const { host: _host, target: _target, url: _url, ...row } = recordOf(clean(value))
  return row
}

/** The one way to write a value down, whatever the order of its fields, so that its hash can be computed again. */
export function canonical(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(canonical).join()}]`
  if (!isRecord(value)) return JSON.stringify(value) ?? 'null'
  const names = Object.keys(value)
    .filter((name) => !isSecret(name) && value[name] !== undefined)
    .sort()
  return `{${names.map((name) => `${JSON.stringify(name)}:${canonical(value[name])}`).join()}}`
}

/** With the caller's own digest where there is one. */
export async function hashOf(value: unknown, provider?: unknown): Promise<Answer> {
  const text = typeof value === 'string' ? value : canonical(value)
  if (!provider) return { ok: true, status: 'ready', hex: sha256hex20(text) }
  const digest = adapterOf(provider, 'digest')
  if (!digest) return missing('Web Crypto SHA-256')
  const failed = (): Answer => ({ ok: false, status: 'FAILED', code: 'HASH_FAILED' })
  const read = (bytes: unknown): Answer => {
    const hex = Array.from(new Uint8Array(bytes as ArrayBuffer), (byte) => byte.toString(16).padStart(2, '0')).join('')
    return hex.length === 64 ? { ok: true, status: 'ready', hex } : failed()
  }
  return ask(digest, ['SHA-256', new TextEncoder().encode(text)], read, failed)
}
