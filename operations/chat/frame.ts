import { adapterOf, ask } from '#operations/kit/adapters'
import { copier, endless } from '#operations/kit/copy'
import { maskedText, textFrom } from '#operations/kit/read'
import type { Operation, Result } from '#operations/kit/result'
import { rowsOf } from '#operations/kit/row'
import { isRecord, recordOf } from '#rules/record'
import { cut } from '#rules/text'
import { hideSecrets, isSecretName } from '#tools/guard/secrets'

export type { Operation, Result }

export const clean = maskedText

/** Readers for the fields of a row. */
export const short =
  (most: number) =>
  (value: unknown): string =>
    clean(value, most)
export const id = short(180)
/** A text that is read, sent or copied to its end. */
export const entire = short(Number.POSITIVE_INFINITY)
export const orEmpty = (value: unknown): unknown => value || {}

const isSecret = (name: string): boolean => isSecretName(name) || /ssh.?key/i.test(name)
const copy = copier({ levels: 20, items: 5000, fields: 400, text: (text) => cut(hideSecrets(text), 40_000), isSecret })
const copyAll = copier({ ...endless, text: (text) => hideSecrets(text), isSecret })
export const clone = (value: unknown): unknown => copy(value).value
export const cloneAll = (value: unknown): unknown => copyAll(value).value

export const result = <Data>(ok: boolean, status: string, data?: Data | null, reason: unknown = ''): Result<Data> => ({
  ok,
  status: clean(status, 64),
  data: data ?? null,
  reason: clean(reason),
})
export const ready = <Data>(status: string, data: Data): Result<Data> => result(true, status, data)
export const refuse = (status: string, reason: string, data?: unknown): Result<never> =>
  result(false, status, data as never, reason)
export const missing = (what: string): Result<never> => refuse('MISSING', what)

function readAnswer(answer: unknown, copyOf: typeof clone): Result {
  const { ok, status, data, reason, error } = recordOf(answer)
  if (typeof ok !== 'boolean') {
    return refuse('invalid-adapter-result', 'The adapter did not return a checked result envelope.')
  }
  const said = textFrom(reason) || (ok ? '' : textFrom(error) || 'The operation was not completed.')
  return result(ok, textFrom(status) || (ok ? 'complete' : 'denied'), copyOf(data), said)
}

const frameOf = (copyOf: typeof clone) => ({
  refuse,
  call: async (
    adapters: unknown,
    name: string,
    payload: unknown,
    fixed: object = {},
    absent = `verified adapter: ${name}`,
  ): Promise<Result> => {
    const adapter = adapterOf(adapters, name)
    if (!adapter) return missing(absent)
    const given = copyOf(payload || {})
    const request = isRecord(given) ? { ...given, ...fixed } : given
    const failed = () => refuse('adapter-failed', 'The operation failed closed.')
    return ask(adapter, [request], (answer) => readAnswer(answer, copyOf), failed)
  },
})

const frame = frameOf(clone)
export const { call } = frame
export const row = rowsOf<Result>(frame)

/** For what is stored, run or sent: it goes out and comes back to its end, and loses only its secrets. */
export const store = frameOf(cloneAll)
export const storeRow = rowsOf<Result>(store)
/** For a library of chats that is put back later: as it lies there. */
export const archive = frameOf((value) => value)

/** For rows: as long as a text may be that is stored or sent. */
export const fits = <Name extends string>(name: Name) =>
  [
    (fields: Readonly<Record<Name, string | null>>) => (fields[name]?.length ?? 0) <= 1_000_000,
    'invalid-input',
    'This text is too long.',
  ] as const

/** A record that proves the user's yes to a step that can't be taken back. Who issued it, the adapter checks. */
export const hasReceipt = (value: unknown): boolean =>
  isRecord(value) && value.approved === true && clean(value.id || value.receiptId, 180) !== ''

/** For rows: the user's own press or click. */
export const byUser = (_: unknown, input: Record<string, unknown>): boolean => input.userGesture === true
