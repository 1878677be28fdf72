/*
 * Carries the shared way from an R6 operation to an adapter and back. `call` looks up one adapter
 * by name, and `callR5` looks up one operation of the R5 library and hands it a single part of the
 * adapters. Both refuse over-long text, copy the request, lay the fixed fields over the copy, and
 * turn the answer into a Result. What goes wrong comes back as a refusal made by `refuse` or
 * `missing`, so an operation checks `ok` before it takes the next step.
 */
import { adapterOf, ask, siblingOf } from '#operations/kit/adapters'
import { copier, holdsLongText } from '#operations/kit/copy'
import { maskedText, textFrom } from '#operations/kit/read'
import type { Operation, Result } from '#operations/kit/result'
import { McpCoreR5 } from '#operations/mcp-r5/library'
import { recordOf } from '#rules/record'

export type { Operation, Result }

export const text = maskedText

/**
 * A name that breaks the pattern becomes '' and is not repaired: '-b' fails at its first
 * character, 'a:b' at the colon. Callers read '' as no name.
 */
export function safeName(value: unknown): string {
  const name = text(value, 96)
  return /^[A-Za-z\d][\w.-]*$/.test(name) ? name : ''
}

/**
 * Unfit names drop out silently, so the list may be shorter than what was given; order and
 * duplicates stay.
 */
export const namesFrom = (list: readonly unknown[]): string[] => list.map(safeName).filter(Boolean)

const longestText = 24_000

const copy = copier({ levels: 14, items: 120, fields: 160, text: (value) => text(value, longestText) })
export const clone = (value: unknown): unknown => copy(value).value

/**
 * An empty status falls back to a word that fits `ok`. Data of 0 or false survives, because `??`
 * replaces just null and undefined.
 */
export function result(ok: boolean, status: unknown, data?: unknown, reason: unknown = ''): Result {
  const word = text(status, 64) || (ok ? 'completed' : 'failed')
  return { ok, status: word, data: clone(data) ?? null, reason: text(reason, 600) }
}

export const refuse = (status: string, reason: string, data?: unknown): Result => result(false, status, data, reason)

/** A skill without its end is another skill. */
const tooLong = refuse('invalid-request', 'This text is too long.')

/**
 * A given reason replaces the whole sentence, and the name is then unused; that is why several
 * callers pass ''.
 */
export const missing = (name: string, reason?: string): Result =>
  refuse(
    'MISSING',
    reason ?? `${text(name, 160)} is not available through a verified adapter. The operation is denied.`,
  )

/** What the operation itself says (`fixed`) is set on the copy: no name of a secret drops it. */
export async function call(
  adapters: unknown,
  name: string,
  payload: unknown,
  fixed: object = {},
  absent?: string,
): Promise<Result> {
  const adapter = adapterOf(adapters, name)
  if (!adapter) return missing(name, absent)
  // Looked at before the copy, since the copier holds texts to this same limit. What stands in
  // `fixed` is not measured.
  if (holdsLongText(payload, longestText)) return tooLong
  // `fixed` is spread last, so a request that carries `readOnly: false` can't undo an operation's
  // `readOnly: true`.
  return ask(adapter, [{ ...recordOf(clone(payload ?? {})), ...fixed }], readAnswer, () =>
    refuse('adapter-failed', 'The verified adapter failed. No completion is assumed.'),
  )
}

function readAnswer(answer: unknown): Result {
  const { ok, status, data, reason } = recordOf(answer)
  if (ok === false) {
    return result(false, status, data || null, textFrom(reason) || 'The verified adapter denied the operation.')
  }
  // An answer without `data` becomes the data itself, so { ok: true, found: 1 } is kept whole. A
  // bare `true` has no `ok` field and ends as MISSING.
  return ok === true
    ? result(true, status, data ?? answer, reason)
    : missing('', 'The adapter did not return the required { ok: true } result. No action is treated as complete.')
}

type Sibling = typeof McpCoreR5
/**
 * Maps each member to its own name if it is a function giving a promise and to `never` otherwise;
 * the lookup at the end leaves a union of the callable names.
 */
type Step = {
  [Name in keyof Sibling]: Sibling[Name] extends (...given: never[]) => Promise<unknown> ? Name : never
}[keyof Sibling]

/** One operation of the library below, with the part of the adapters that is meant for it. */
export async function callR5(
  name: Step,
  request: unknown,
  adapters: unknown,
  part: 'om6' | 'om16' | 'pd35',
  fixed: object = {},
): Promise<Result> {
  const library = siblingOf(adapters, 'mcpCoreR5', McpCoreR5)
  const run = adapterOf(library, name)
  if (!run) return missing(name)
  if (holdsLongText(request, longestText)) return tooLong
  const given = { ...recordOf(clone(request ?? {})), ...fixed }
  return ask(
    run,
    [given, recordOf(recordOf(adapters)[part])],
    (answer) => {
      const { ok, status, data, reason } = recordOf(answer)
      // On success `result` gets null and the data is set afterwards, so the limits of the copy
      // don't cut it here. Data of a refusal does go through the copy.
      if (typeof ok !== 'boolean') return missing(`The result contract of ${name}`)
      // What has passed there was cleaned there.
      return ok ? { ...result(ok, status, null, reason), data: data ?? null } : result(ok, status, data, reason)
    },
    () => refuse('r5-call-failed', 'The R5 entry point failed. No action is treated as complete.'),
  )
}

/** There is no place to install from, and none is made up. */
export const noMarketplace = missing(
  '',
  'Marketplace mechanics are not provided. This capability remains unavailable until a separately approved, verified install source exists; no marketplace, registry or install path is created here.',
)

/**
 * The yes must be the literal true, so 'true' or 1 fails, and a receipt without text fails too.
 */
export const isApproved = (approved: unknown, receipt: unknown): boolean =>
  approved === true && text(receipt, 180) !== ''

/** An operation that hands its whole input to one adapter, with what holds for it. */
export const handOn =
  (adapter: string, fixed: object, absent: string): Operation =>
  (input, adapters) =>
    call(adapters, adapter, { request: input ?? {} }, fixed, absent)

/**
 * Gives its argument back unchanged; it is there for the types, checking each entry as an
 * Operation while keeping the exact names.
 */
export const operations = <Name extends string>(all: Record<Name, Operation>): Record<Name, Operation> => all
