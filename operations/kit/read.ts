import { listOf } from '#rules/record'
import { cut, safely, textOf } from '#rules/text'
import { hideSecrets } from '#tools/guard/secrets'

/** A record from outside of which only these fields are read. Each may be anything. */
export type Given<Names extends string> = Readonly<Partial<Record<Names, unknown>>> | null | undefined

/** Whatever a caller hands in, as text. Nothing that it holds can make this throw. */
export function textFrom(value: unknown): string {
  return safely(() => textOf(value), '')
}

/** Without the control characters that nobody types; tabs and line breaks stay. */
export function withoutControls(text: string): string {
  return text.replace(/[\u0000-\u0008\u000B\u000C\u000E-\u001F]/g, '')
}

/** Cut first and trimmed then, so that blanks at the start count. */
export function cleanText(value: unknown, most: number): string {
  return cut(withoutControls(textFrom(value)), most).trim()
}

/** For whatever is shown or handed on. Masked before it is cut, so that no half of a key is left. */
export function maskedText(value: unknown, most = 500): string {
  return cut(hideSecrets(withoutControls(textFrom(value))), most).trim()
}

/** The first entries that are there, so that positions count what is. */
export function present(value: unknown, most = 500): unknown[] {
  return listOf(value)
    .filter((entry) => entry !== null && entry !== undefined)
    .slice(0, most)
}

/** An opaque id: the text itself, or nothing when it can't be one. */
export function idFrom(value: unknown, most: number): string {
  const id = cleanText(value, most)
  return /^[A-Za-z\d][\w.:-]*$/.test(id) ? id : ''
}

/** "12" and true are numbers as well; a list or a record is none. */
export function numberFrom(value: unknown): number {
  return typeof value === 'object' && value !== null
    ? Number.NaN
    : safely(() => Number(value ?? Number.NaN), Number.NaN)
}

/** 0 and whatever is no number count as not given. */
export function numberWithin(value: unknown, least: number, most: number, otherwise: number): number {
  return Math.min(most, Math.max(least, numberFrom(value) || otherwise))
}

/** One of the words that are allowed, however it is written; else nothing. */
export function wordFrom<Word extends string>(value: unknown, words: readonly Word[]): Word | undefined {
  const given = textFrom(value).trim().toLowerCase()
  return words.find((word) => word.toLowerCase() === given)
}
