import { adapterOf, ask } from '#capability/kit/adapters'
import { copier } from '#capability/kit/copy'
import { textFrom, withoutControls } from '#capability/kit/read'
import type { Operation, Result } from '#capability/kit/result'
import { type Frame, rowsOf } from '#capability/kit/row'
import { isRecord, recordOf } from '#rules/record'
import { cut } from '#rules/text'
import { hideSecrets, isSecretName } from '#tools/guard/secrets'

export type { Operation, Result }

/** Masked before it is cut, so that no half of a key is left. */
export const clean = (value: unknown, most = 500): string =>
  cut(hideSecrets(withoutControls(textFrom(value))), most).trim()

/** Readers for the fields of a row. */
export const short =
  (most: number) =>
  (value: unknown): string =>
    clean(value, most)
export const id = short(180)

export const longestText = 1_000_000

/** What is stored goes out with its last word; masked, but never shortened. */
export const whole = (value: unknown): string => hideSecrets(textFrom(value))
export const redact = (value: unknown): string => cut(hideSecrets(textFrom(value)), 40_000)

const copy = copier({
  levels: 20,
  items: 5000,
  fields: 400,
  text: redact,
  isSecret: (name) => isSecretName(name) || /ssh.?key/i.test(name),
})
export const clone = (value: unknown): unknown => copy(value).value
export const cloneRecord = (value: unknown): unknown => clone(value || {})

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

export async function call(
  adapters: unknown,
  name: string,
  payload: unknown,
  fixed: object = {},
  absent = `verified adapter: ${name}`,
): Promise<Result> {
  const adapter = adapterOf(adapters, name)
  if (!adapter) return missing(absent)
  const given = clone(payload || {})
  const request = isRecord(given) ? { ...given, ...fixed } : given
  return ask(adapter, [request], readAnswer, () => refuse('adapter-failed', 'The operation failed closed.'))
}

function readAnswer(answer: unknown): Result {
  const { ok, status, data, reason, error } = recordOf(answer)
  if (typeof ok !== 'boolean') {
    return refuse('invalid-adapter-result', 'The adapter did not return a checked result envelope.')
  }
  const said = textFrom(reason) || (ok ? '' : textFrom(error) || 'The operation was not completed.')
  return result(ok, textFrom(status) || (ok ? 'complete' : 'denied'), clone(data), said)
}

const frame: Frame<Result> = { refuse, call }
export const row = rowsOf(frame)

/** A record that proves the user's yes to a step that can't be taken back. Who issued it, the adapter checks. */
export const hasReceipt = (value: unknown): boolean =>
  isRecord(value) && value.approved === true && clean(value.id || value.receiptId, 180) !== ''

/** For rows: the user's own press or click. */
export const byUser = (_: unknown, input: Record<string, unknown>): boolean => input.userGesture === true
