/*
 * Gives the composer operations one shape of result and one way to their adapters. `call` looks
 * the adapter up, hands it a copy of the payload and reads the answer back into `{ ok, status,
 * data, reason }`; a missing adapter ends in a refusal. Data is copied on its way in and out, by a
 * bounded copier unless the caller asks for `whole`. `row` turns a read function into such an
 * operation, and `edit` does the same for editor commands.
 */
import { adapterOf, ask } from '#operations/kit/adapters'
import { copier, endless } from '#operations/kit/copy'
import { maskedText, textFrom, withoutControls } from '#operations/kit/read'
import type { Input, Operation, Result } from '#operations/kit/result'
import { isPlainRecord, listOf, recordOf } from '#rules/record'
import { hideSecrets } from '#tools/guard/secrets'

export type { Input, Operation, Result }

export const clean = maskedText

/**
 * Lifts the length limit but keeps the masking, for text that is to be counted to its end.
 */
export const entire = (value: unknown): string => clean(value, Number.POSITIVE_INFINITY)

export const longestText = 24_000

/** What is stored or sent is so to its last word, or not at all. */
export const isTooLong = (value: unknown): boolean => textFrom(value).length > 1_000_000
export const tooLong = (): Result => invalid('This text is too long.')

/**
 * NaN and the infinities have no form in JSON, so they become null here.
 */
const number = (value: number) => (Number.isFinite(value) ? value : null)
const copy = copier({ levels: 14, items: 500, fields: 500, text: (text) => clean(text, longestText), number })
const copyAll = copier({ ...endless, text: (text) => hideSecrets(withoutControls(text)), number })
export const clone = (value: unknown): unknown => copy(value).value
const cloneAll = (value: unknown): unknown => copyAll(value).value
/**
 * The cut comes before the copying, so entries beyond `most` cost nothing.
 */
export const cloneList = (value: unknown, most = 500): unknown[] => listOf(value).slice(0, most).map(clone)

/**
 * Data left out or undefined ends as null, while 0, false and an empty string stay as they are.
 */
export const result = (
  ok: boolean,
  status: string,
  data: unknown = null,
  reason: unknown = '',
  copyOf = clone,
): Result => ({ ok, status: clean(status, 64), data: copyOf(data) ?? null, reason: clean(reason) })
export const ready = (status: string, data: unknown): Result => result(true, status, data)
export const refuse = (status: string, reason: string, data?: unknown): Result => result(false, status, data, reason)
export const invalid = (reason = 'The supplied input is not valid.'): Result => refuse('invalid-input', reason)

/** The marker says what whoever supplies the adapter still has to settle. */
export function missing(name: string, marker = 'NEEDS-BUILDER-CHECK.'): Result {
  const denied = 'is unavailable; the operation is denied until its verified adapter is supplied.'
  return refuse('MISSING', `${clean(name, 120)} ${denied} ${clean(marker, 120)}`)
}

export const check = (note: string): string => `NEEDS-BUILDER-CHECK — ${note}`

interface Options {
  extra?: unknown
  /** What is written, stored or counted goes out and comes back to its end, blanks included. */
  whole?: boolean
}

export async function call(
  adapters: unknown,
  name: string,
  payload: object,
  marker?: string,
  { extra = null, whole = false }: Options = {},
): Promise<Result> {
  const adapter = adapterOf(adapters, name)
  // This stands before the copying, so without an adapter the payload is not even read.
  if (!adapter) return missing(name, marker)
  const copyOf = whole ? cloneAll : clone
  const failed = () => refuse('adapter-failed', 'The verified adapter failed; no operation was completed.')
  // Only the payload is copied here; `extra` is handed on as it is.
  return ask(adapter, [copyOf(payload), extra], (answer) => readAnswer(answer, copyOf), failed)
}

function readAnswer(answer: unknown, copyOf: typeof clone): Result {
  const told = recordOf(answer)
  // Only a strict `false` refuses. The refusal goes through `refuse`, which has no `copyOf`, so
  // its data is copied within bounds even when `whole` was asked for.
  if (told.ok === false) {
    const reason = textFrom(told.reason) || 'The operation was not accepted.'
    return refuse(textFrom(told.status) || 'operation-denied', reason, told.data || null)
  }
  // An answer is unpacked only if it has both `ok: true` and a `data` field. `{ ok: true, count: 5
  // }` has no `data`, so the whole object becomes the data under the status "ready".
  return told.ok === true && 'data' in told
    ? result(true, textFrom(told.status) || 'ready', told.data, told.reason, copyOf)
    : result(true, 'ready', answer, '', copyOf)
}

/** One command of the rich-text editor. The plain text box is never touched. */
export async function edit(operation: string, input: unknown, adapters: unknown): Promise<Result> {
  const given = input ?? {}
  if (!isPlainRecord(given)) return invalid('A plain input object is required.')
  const demands = { requireEditorIdentity: true, requireSelectionBounds: true, doNotMutateExistingTextarea: true }
  const marker = check('the rich-text editor runtime and its editor-state adapter are to be confirmed')
  // The input stays under its own key, so a field in it named like one of the demands cannot
  // replace that demand.
  return call(adapters, 'lexicalCommand', { operation, input: given, ...demands }, marker, { whole: true })
}

/** An operation that reads its input into a payload, or says what is wrong with it, and asks one adapter. */
export interface Row {
  adapter: string
  read: (input: Input) => object | Result
  whole?: boolean
  note: string
}

/**
 * A refusal is known by these two fields alone, so a payload built by `read` must not carry both
 * `ok` and `reason`, or it would be returned instead of sent.
 */
const isRefusal = (value: object): value is Result => 'ok' in value && 'reason' in value

export const row =
  ({ adapter, read, note, ...options }: Row): Operation =>
  async (given, adapters) => {
    const payload = read(recordOf(given))
    return isRefusal(payload) ? payload : call(adapters, adapter, payload, check(note), options)
  }

export const opaqueId = (value: unknown): string => {
  const id = clean(value, 128)
  return /^[A-Za-z\d][\w.:-]*$/.test(id) ? id : ''
}

/**
 * The limit of 80 lies above the 64 characters of the pattern, so a name of 70 letters is turned
 * down rather than shortened into another one. "set-bold" passes; "Bold" gives an empty string.
 */
export const commandName = (value: unknown): string => {
  const name = clean(value, 80)
  return /^[a-z][a-z\d-]{0,63}$/.test(name) ? name : ''
}
