import { adapterOf, ask } from '#operations/kit/adapters'
import { publicAddress } from '#operations/kit/address'
import { copier } from '#operations/kit/copy'
import { present as first, numberWithin, textFrom } from '#operations/kit/read'
import type { Result } from '#operations/kit/result'
import { type Frame, rowsOf } from '#operations/kit/row'
import { listOf, recordOf } from '#rules/record'
import { cut } from '#rules/text'

export type { Result }
export { first }

/** As much as is read of one document. */
export const mostText = 2_000_000

/** Cut, but not trimmed. */
export const text = (value: unknown, most: number): string => cut(textFrom(value).replaceAll('\u0000', ''), most)

export const texts = (value: unknown, most: number, characters: number): string[] =>
  first(value, most).map((entry) => text(entry, characters))

/** For everybody to open, and short enough to be copied whole. */
export const address = (value: unknown): string => (textFrom(value).trim().length > 2048 ? '' : publicAddress(value))

const copy = copier({ levels: 8, items: 500, fields: 300, text: (value) => text(value, 20_000) })
export const clone = (value: unknown): unknown => copy(value).value

export const result = <Data>(ok: boolean, status: string, data?: Data | null, reason = ''): Result<Data> => ({
  ok,
  status: text(status, 80),
  data: data ?? null,
  reason: text(reason, 500),
})
export const ready = <Data>(status: string, data: Data): Result<Data> => result(true, status, data)
export const refuse = (status: string, reason: string): Result<never> => result<never>(false, status, null, reason)
export const invalid = (reason: string): Result<never> => refuse('invalid-input', reason)

/** Documents and drafts go out whole: only what is nested in the caller's records is cut, where no document stands there. */
function payloadOf(payload: object, copyNested: typeof clone): object {
  const own = Object.entries(payload).filter(([, value]) => typeof value === 'string')
  return { ...recordOf(copyNested(payload)), ...Object.fromEntries(own) }
}

/** Something isn't there: a store or an index of the user, or somebody to do the work. */
type Absence = 'MISSING' | 'NEEDS-BUILDER-CHECK'

const frameOf = (absence: Absence, copyData = clone): Frame<Result> => ({
  refuse,
  call: async (adapters, name, payload, fixed, absent = `The ${name} adapter is not wired.`) => {
    const given = { ...payloadOf(payload, copyData), ...fixed }
    // Nothing is begun before the caller has its promise.
    await null
    const adapter = adapterOf(adapters, name)
    if (!adapter) return refuse(absence, absent)
    const failed = () => refuse('adapter-failed', `The ${name} adapter failed; no fallback request was sent.`)
    return ask(adapter, [given], (answer) => readAnswer(answer, copyData), failed)
  },
})

function readAnswer(answer: unknown, copyAnswer: typeof clone): Result {
  const { ok, status, data, reason } = recordOf(answer)
  if (ok === false) {
    const said = textFrom(reason) || 'The adapter refused the operation.'
    return result(false, textFrom(status) || 'adapter-refused', copyAnswer(data), said)
  }
  return result(true, textFrom(status) || 'completed', copyAnswer(data === undefined ? answer : data))
}

const store = frameOf('MISSING')
const work = frameOf('NEEDS-BUILDER-CHECK')

/** A table that was read from a document has all its rows, and a report its end. */
const endless = Number.POSITIVE_INFINITY
const copyAll = copier({ levels: 64, items: endless, fields: endless, text: (value) => value })
const read = frameOf('NEEDS-BUILDER-CHECK', (value) => copyAll(value).value)

/** Operations that rest on what is stored, those that need somebody to work, and those whose work is to read all. */
export const storeRow = rowsOf(store)
export const workRow = rowsOf(work)
export const readRow = rowsOf(read)
export const askStore = store.call
export const askReader = read.call

/** For rows: this field has to say something. */
export const needs = <Name extends string>(name: Name, reason: string) =>
  [(fields: Readonly<Record<Name, string>>) => fields[name].trim() !== '', 'invalid-input', reason] as const

/** For rows: this list must not be empty. */
export const needsList = (name: string, reason: string) =>
  [(_: unknown, input: Record<string, unknown>) => listOf(input[name]).length > 0, 'invalid-input', reason] as const

export const tooLong = 'This text is too long.'

/** For rows: a document is taken in to its end, and a name leads to just one thing, or nothing is done. */
export const fits = (name: string, most: number = mostText) =>
  [
    (_: unknown, input: Record<string, unknown>) => textFrom(input[name]).length <= most,
    'invalid-input',
    tooLong,
  ] as const

export const upTo = (most: number) => (value: unknown) => text(value, most)
export const upToEntries = (most: number) => (value: unknown) => first(value, most)
export const upToTexts = (most: number, characters: number) => (value: unknown) => texts(value, most, characters)
export const within = (least: number, most: number, otherwise: number) => (value: unknown) =>
  numberWithin(value, least, most, otherwise)
export const textOr = (otherwise: string, most: number) => (value: unknown) => text(textFrom(value) || otherwise, most)
