import { adapterOf, ask } from '#operations/kit/adapters'
import { copier, hasFields, leftOut } from '#operations/kit/copy'
import { numberFrom, textFrom } from '#operations/kit/read'
import type { Operation as Asks } from '#operations/kit/row'
import { isRecord, listOf, recordOf } from '#rules/record'
import { cut, messageOf } from '#rules/text'
import { hideSecrets } from '#tools/guard/secrets'

/** An operation's own fields stand beside `ok` and `status`; what an adapter has answered is the `value`. */
export interface Answer {
  ok: boolean
  status?: string
  [field: string]: unknown
}

export type Input = Record<string, unknown>
export type Operation<Names extends string = string> = Asks<Names, Answer>

/** Masked, trimmed and cut, in this order. */
export const text = (value: unknown, most = 2000): string => cut(hideSecrets(textFrom(value)).trim(), most)

export function id(value: unknown): string {
  const given = text(value, 128)
  return /^[A-Za-z\d][\w.:-]*$/.test(given) ? given : ''
}

export const list = (value: unknown, most = 1000): unknown[] => listOf(value).slice(0, most)

/** Of the first entries, those that are records. */
export const records = (value: unknown, most: number): Input[] => list(value, most).filter(isRecord)

export const amount = (value: unknown): number => Math.max(0, numberFrom(value) || 0)

const isSecretName = (name: string): boolean =>
  /api.?key|(?:access|refresh).?token|private.?key|client.?secret|auth|password|passwd|secret|cookie|credential/i.test(
    name,
  )

const copy = copier({
  levels: 9,
  items: 1000,
  fields: 1000,
  text: (value) => text(value, 12_000),
  isSecret: isSecretName,
  below: '[depth limit]',
  isData: hasFields,
  other: (value) => (typeof value === 'function' ? leftOut : textFrom(value)),
  unsafe: ['__proto__'],
})
export const clone = (value: unknown): unknown => copy(value).value

export const ready = <Fields extends object>(fields: Fields, status = 'READY') => ({
  ok: true as const,
  status,
  ...fields,
})

/** Why nothing was done. */
export interface Refusal extends Answer {
  ok: false
}

export const refuse = (status: string, message: string, extra: object = {}): Refusal => ({
  ok: false,
  status,
  message: text(message, 500),
  ...recordOf(clone(extra)),
})
export const missing = (message: string, extra?: object): Refusal => refuse('MISSING', message, extra)
export const invalid = (message: string): Refusal => refuse('INVALID', message)
export const denied = (message: string, extra?: object): Refusal => refuse('DENIED', message, extra)

export async function call(adapters: unknown, name: string, payload: object, absent: string): Promise<Answer> {
  const adapter = adapterOf(adapters, name)
  if (!adapter) return missing(absent, { adapter: name })
  return ask<Answer>(
    adapter,
    [clone(payload)],
    (answer) =>
      recordOf(answer).ok === false ? { ...recordOf(clone(answer)), ok: false } : ready({ value: clone(answer) }),
    (error) => {
      const detail = text(messageOf(error), 300)
      return refuse('FAILED', 'The requested check could not be completed.', { adapter: name, detail })
    },
  )
}

const verdicts = new Map([
  ['passed', 'passed'],
  ['pass', 'passed'],
  ['ok', 'passed'],
  ['timed out', 'timed out'],
  ['timeout', 'timed out'],
  ['timed_out', 'timed out'],
  ['not-run', 'not-run'],
  ['not_run', 'not-run'],
  ['skipped', 'not-run'],
])

/** What isn't plainly passed has failed. */
export const verdictOf = (...given: unknown[]): string =>
  verdicts.get(text(given.find(Boolean), 40).toLowerCase()) ?? 'failed'

/** Told by the gate itself, and confirmed by whoever knows it: neither alone is enough. */
export function isGate(input: unknown, adapters: unknown): boolean {
  if (recordOf(input).caller !== 'BuilderGate20.verify') return false
  try {
    return adapterOf(adapters, 'isBuildGateInvocation')?.(input) === true
  } catch {
    return false
  }
}

/** The same for the same content, whoever asks and whenever. Nothing secret depends on it. */
export function stableId(value: unknown): string {
  const written = typeof value === 'string' ? value : (JSON.stringify(clone(value)) ?? '')
  let hash = 0x811c9dc5
  for (let index = 0; index < written.length; index += 1) {
    hash = Math.imul(hash ^ written.charCodeAt(index), 0x01000193)
  }
  return `ev-${(hash >>> 0).toString(16).padStart(8, '0')}`
}

/** The nearest rank: a value that was really measured. */
export function percentile(values: readonly unknown[], share: number): number | null {
  const sorted = values
    .slice(0, 1000)
    .map(numberFrom)
    .filter((value) => Number.isFinite(value) && value >= 0)
    .sort((one, other) => one - other)
  const place = Math.ceil((share / 100) * sorted.length) - 1
  return sorted[Math.min(sorted.length - 1, Math.max(0, place))] ?? null
}

/** How often each is there. */
export function counted(texts: readonly string[]): [text: string, count: number][] {
  const counts = new Map<string, number>()
  for (const text of texts) counts.set(text, (counts.get(text) ?? 0) + 1)
  return Object.entries(Object.fromEntries(counts))
}

/** Which fields of the input go to the adapter, and how: so many entries of a list, so many characters of a text, or a copy. */
export type Take = Readonly<Record<string, (value: unknown) => unknown>>

export const first = (most: number) => (value: unknown) => list(value, most)
export const upTo = (most: number) => (value: unknown) => text(value, most)

/** An evaluation that is wholly its adapter's work. */
export interface Row<Taken extends Take> {
  adapter: string
  take: Taken
  /** What holds for every run. */
  terms?: object
  absent: string
  /** What is needed first: the refusal, when it isn't there. */
  needs?: (input: Input, adapters: unknown) => Answer | null
}

export const row =
  <Taken extends Take>({ adapter, take, terms, absent, needs }: Row<Taken>): Operation<Extract<keyof Taken, string>> =>
  async (given, adapters) => {
    const input = recordOf(given)
    const refusal = needs?.(input, adapters)
    if (refusal) return refusal
    const taken = Object.entries(take).map(([name, read]) => [name, read(input[name])])
    return call(adapters, adapter, { ...Object.fromEntries(taken), ...terms }, absent)
  }

/** For the build gate alone, which says who it is. */
export function gateRow<Taken extends Take>(
  refusal: string,
  rest: Row<Taken>,
): Operation<Extract<keyof Taken, string> | 'caller'> {
  const run = row(rest)
  return async (given, adapters) => (isGate(given, adapters) ? run(given, adapters) : denied(refusal))
}

export const needsEntries = (name: string, refusal: Answer) => (input: Input) =>
  listOf(input[name]).length > 0 ? null : refusal

export const tooLong = 'This text is too long.'

/** More would be left out of every copy, and count as passed. */
export const tooMany = (entries: unknown, most: number): Refusal | null =>
  listOf(entries).length > most ? invalid(`Up to ${most} checks can be made at once.`) : null
