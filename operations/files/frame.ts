import { adapterOf, ask } from '#operations/kit/adapters'
import { copier, endless } from '#operations/kit/copy'
import { cleanText, idFrom, numberWithin, present, textFrom } from '#operations/kit/read'
import type { Result } from '#operations/kit/result'
import { type Frame, rowsOf } from '#operations/kit/row'
import { isRecord, recordOf } from '#rules/record'
import { cut } from '#rules/text'
import { hideSecrets } from '#tools/guard/secrets'

export type { Result }
export { present }

/** As much as a file holds that is written here. */
export const mostContent = 240_000

export const id = (value: unknown): string => idFrom(value, 180)
export const text = (value: unknown, most = 500): string => cleanText(value, most)
export const isYes = (value: unknown): boolean => value === true

export const records = (value: unknown, most?: number): Record<string, unknown>[] => present(value, most).map(recordOf)
export const ids = (value: unknown, most: number): string[] => present(value, most).map(id).filter(Boolean)

/** 0 and what is no number count as not given. */
export const numberOr = <Other>(value: unknown, otherwise: Other): number | Other =>
  numberWithin(value, Number.NEGATIVE_INFINITY, Number.POSITIVE_INFINITY, 0) || otherwise

const copy = copier({
  levels: 10,
  items: 500,
  fields: 500,
  text: (value) => hideSecrets(cut(value, 12_000)),
})
const copyAll = copier({ ...endless, text: (value) => hideSecrets(value) })
export const clone = (value: unknown): unknown => copy(value).value
/** Loses only its secrets: a list that lost its end would pass for all there is. */
export const cloneAll = (value: unknown): unknown => copyAll(value).value
export const clones = (value: unknown, most: number): unknown[] => present(value, most).map(clone)

export const result = <Data>(ok: boolean, status: string, data?: Data | null, reason = ''): Result<Data> => ({
  ok,
  status: text(status, 80),
  data: data ?? null,
  reason: text(reason, 600),
})
export const ready = <Data>(data: Data, status = 'ready'): Result<Data> => result(true, status, data)
export const refuse = (status: string, reason: string): Result<never> => result<never>(false, status, null, reason)
export const invalid = (reason: string): Result<never> => refuse('invalid-input', reason)
export const unapproved = (reason: string): Result<never> => refuse('approval-required', reason)

function readAnswer(answer: unknown, readData: (data: unknown) => unknown): Result {
  const told = recordOf(answer)
  if (typeof told.ok !== 'boolean') {
    return refuse('invalid-adapter-result', 'The adapter did not return an explicit result.')
  }
  const status = textFrom(told.status) || (told.ok ? 'ready' : 'blocked')
  const data = readData(Object.hasOwn(told, 'data') ? told.data : told)
  return result(told.ok, status, data, textFrom(told.reason || told.error))
}

const frameOf = (readData: (data: unknown) => unknown): Frame<Result> => ({
  refuse,
  call: async (adapters, name, payload, fixed, absent = 'The required verified adapter or store is not available.') => {
    const adapter = adapterOf(adapters, name) ?? adapterOf(recordOf(adapters).runtime, name)
    if (!adapter) return refuse('MISSING', absent)
    const failed = () => refuse('adapter-failed', 'The operation could not be completed.')
    const given = { ...recordOf(clone(payload)), ...fixed }
    return ask(adapter, [given], (answer) => readAnswer(answer, readData), failed)
  },
})
const frame = frameOf(cloneAll)
export const row = rowsOf(frame)
export const { call } = frame

/** What a store holds comes back as it lies there: whoever changes a part of it stores all of it again. */
export const store = frameOf((data) => data)
export const storeRow = rowsOf(store)

type Check<Fields> = readonly [holds: (fields: Fields, input: Record<string, unknown>) => boolean, string, string]

/** For rows: these fields have to say something, and blanks say nothing. */
export const needs = <Name extends string>(names: readonly Name[], reason: string): Check<Record<Name, unknown>> => [
  (fields) => names.every((name) => textFrom(fields[name]).trim() !== ''),
  'invalid-input',
  reason,
]

/** For rows: the user has to have said yes, in as many fields. */
export const needsYes = (names: readonly string[], reason: string): Check<object> => [
  (_, input) => names.every((name) => input[name] === true),
  'approval-required',
  reason,
]

export const upTo = (most: number) => (value: unknown) => text(value, most)
export const upToIds = (most: number) => (value: unknown) => ids(value, most)
export const within = (least: number, most: number, otherwise: number) => (value: unknown) =>
  numberWithin(value, least, most, otherwise)
export const textOr = (otherwise: string, most: number) => (value: unknown) => text(value || otherwise, most)
export const record = (value: unknown): Record<string, unknown> => (isRecord(value) ? value : {})

export const tooLong = 'This text is too long.'
export const noSecrets = 'Commands cannot contain secrets.'

/** For rows: what is stored or run is so to its end, or not at all. */
export const fits = (name: string, most: number): Check<object> => [
  (_, input) => textFrom(input[name]).length <= most,
  'invalid-input',
  tooLong,
]
