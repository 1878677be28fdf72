import { siblingOf } from '#operations/kit/adapters'
import { connection, settled } from '#operations/kit/connection'
import { copier } from '#operations/kit/copy'
import { textFrom } from '#operations/kit/read'
import { isRefused, type Refusal, refuse, secureAddress } from '#operations/ui-r16/frame'
import { UiCoreR16 } from '#operations/ui-r16/library'
import { cut, safely } from '#rules/text'

/**
 * This library is built on `UiCoreR16`: tokens and components are those, and so are the rules for texts and ids. What
 * belongs to the app, as the language that is set, is reached through the adapters.
 */

const usual = 'This option is not available yet.'

const notDone = refuse('ERROR', 'The requested change could not be completed.')

export const { ask, inSteps } = connection(
  (adapter) => refuse('MISSING', usual, { adapter }),
  () => ({ ...notDone }),
)

/** For an operation that ends with what the adapter answers. */
export function passOn(adapters: unknown, name: string, ...given: unknown[]): unknown {
  return settled(ask(adapters, name, ...given), notDone)
}

const shared = connection(
  (component) => refuse('MISSING', 'The shared design components are not available yet.', { component }),
  (component) => refuse('ERROR', 'The shared design component could not be opened.', { component }),
)

/** One of the other library's operations. Callers can bring a library of their own. */
export function askShared(adapters: unknown, name: keyof typeof UiCoreR16, ...given: unknown[]): unknown {
  return shared.ask(siblingOf(adapters, 'uiCoreR16', UiCoreR16), name, ...given)
}

/** For what an operation can't do without. */
export function needed<Answer>(answer: unknown): Answer | Refusal {
  return isRefused(answer) ? answer : ((answer as Answer | null | undefined) ?? refuse('MISSING', usual))
}

/** For a component that is only an addition: without it, all else still works. */
export function optional(answer: unknown): HTMLElement | null {
  return isRefused(answer) ? null : ((answer as HTMLElement | undefined) ?? null)
}

/** Longer texts, whose blanks count. */
export function plain(value: unknown, most: number = Number.POSITIVE_INFINITY): string {
  return cut(textFrom(value).replaceAll('\0', ''), most)
}

const copied = copier({ levels: 8, items: 2000, fields: 2000, text: (text) => plain(text) })

export const clean = <Value>(value: Value): Value => copied(value).value as Value

/** "pt-BR": a language in small letters, and what sets it apart. It is stored as it is, so each of its signs counts. */
export function isLocale(value: unknown): value is string {
  const isWritten = typeof value === 'string' && /^(?=.{2,40}$)[a-z]{2,3}(?:-[A-Za-z\d]{2,8})*$/.test(value)
  return isWritten && safely(() => Intl.getCanonicalLocales(value).length === 1, false)
}

/** An https address that was written in full, without its fragment and without anything like a key. */
export function publicAddress(value: unknown): string {
  const address = URL.canParse(textFrom(value)) ? secureAddress(value) : ''
  return /\?.*(?:token|secret|key|auth|signature|sig)=/i.test(address) ? '' : address
}
