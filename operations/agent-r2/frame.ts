import type { Adapter } from '#operations/kit/adapters'
import { type CopyRules, copier, endless, hasFields, Refused } from '#operations/kit/copy'
import { idFrom, numberFrom, textFrom } from '#operations/kit/read'
import { isRecord, recordOf } from '#rules/record'
import { cut, messageOf } from '#rules/text'
import { hidden, hideSecrets } from '#tools/guard/secrets'

/**
 * What the operations of this library share. Each has arguments of its own. One that is missing is a mistake of whoever
 * wrote the call and is thrown, before anything is done; all else that goes wrong is answered as a `Refusal`.
 */

export interface Refusal<Details = unknown> {
  ok: false
  code: string
  /** For the user. */
  message: string
  details: Details
}

/** What an error says of itself, without the secrets that adapters may put into it. */
export function reasonOf(error: unknown, most = 500): string {
  return clean(hideSecrets(messageOf(error)), most)
}

export function refuse<Details = null>(code: string, reason: unknown, details?: Details): Refusal<Details> {
  const message = reasonOf(reason) || 'The operation could not be completed.'
  return { ok: false, code, message, details: redact(details ?? null) as Details }
}

/** For an adapter that throws: in its own words. */
export const failing = (code: string) => (error: unknown) => refuse(code, error)

/** An answer that doesn't say so in as many words is no confirmation. */
export const isConfirmed = (answer: unknown): boolean => recordOf(answer).ok === true

/** Only `true` is a yes. */
export const isApproved = (decision: unknown): boolean => recordOf(decision).approved === true

export function demand(isThere: boolean, what: string): asserts isThere {
  if (!isThere) throw new Refused(`${what} is required.`)
}

/** A function that the caller hands in by itself, not as a member of a set. */
export function callable(value: unknown): Adapter | null {
  return typeof value === 'function' ? (value as Adapter) : null
}

export function functionFrom(value: unknown, what: string): Adapter {
  const given = callable(value)
  demand(given !== null, what)
  return given
}

export function recordFrom(value: unknown, what: string): Record<string, unknown> {
  demand(isRecord(value), what)
  return value
}

export function safeId(value: unknown, what: string): string {
  const id = idFrom(clean(value, 180), 180)
  demand(id !== '', `A valid ${what}`)
  return id
}

/** Of code, it is refused instead of cut: half a program is another one. */
export const longestText = 12_000

/** For what is kept or done. */
export const tooLong = 'This text is too long.'

export function clean(value: unknown, most: number = longestText): string {
  return cut(textFrom(value).trim(), most)
}

/** The name of a model is opaque; only white space can't be part of it. */
export function modelId(value: unknown): string {
  const id = clean(value, 180)
  return /\s/.test(id) ? '' : id
}

/** Between two bounds; what is no number counts as not given, and 0 is one. */
export function wholeNumber(value: unknown, otherwise: number, least: number, most: number): number {
  const given = numberFrom(value)
  return Math.min(most, Math.max(least, Math.floor(Number.isFinite(given) ? given : otherwise)))
}

/** A moment in milliseconds; 0 stands for none. */
export const timeFrom = (value: unknown): number | null => numberFrom(value) || null

/** "constructor" is a name like any other. */
export function memberOf<Member>(members: Readonly<Record<string, Member>>, name: string): Member | undefined {
  return Object.hasOwn(members, name) ? members[name] : undefined
}

/** Of a history, a queue or a list of runs: the newest are kept. */
export const mostEntries = 100

/** Of tools, in one sequence. */
export const mostCalls = 32

export const mostTurns = 100

export const newest = <Entry>(entries: readonly Entry[], most: number = mostEntries): Entry[] => entries.slice(-most)

/** Everything is taken in whole. Functions, dates and files go on as they are. */
export const wholeCopy: CopyRules = {
  ...endless,
  text: (text) => text,
  secret: hidden,
  isData: hasFields,
  other: (value) => value,
}

/** The same without its secrets. An error has its message in no field of its own, so a copy would lose it. */
export const maskedCopy: CopyRules = {
  ...wholeCopy,
  text: hideSecrets,
  other: (value) => (value instanceof Error ? { name: value.name, message: hideSecrets(value.message) } : value),
}

const copied = copier({ ...wholeCopy, isSecret: () => false })
const redacted = copier({ ...maskedCopy, unsafe: [] })

/** It shares nothing with what was handed in except its functions. */
export const copy = <Value>(value: Value): Value => copied(value).value as Value

/** A copy in which each secret is masked. */
export const redact = <Value>(value: Value): Value => redacted(value).value as Value
