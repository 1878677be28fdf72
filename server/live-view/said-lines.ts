import { oneLine } from '#rules/text'

/** What a page says, line by line, and when that is something new. A single word is the name of something. */
export const linesIn = (text: string): string[] =>
  text
    .split('\n')
    .map(oneLine)
    .filter((line) => /\p{L}\P{L}+\p{L}|\p{Lo}{4}/u.test(line))

/** Clocks and counters go on all the time. Something new is that nothing is left, "Free today: 0", or that it costs no longer "0.00". */
export const formOf = (line: string): string =>
  line
    .toLowerCase()
    .replace(/^[^\p{L}\p{N}]+/u, '')
    .replace(/(?<![\d.,:])0(?:[.,]0+)?(?![.,:]?\d)/g, 'no')
    .replace(/\p{Nd}+/gu, '0')

/**
 * How that which is drawn differs from what a page gives as its text, which its scripts can change: what stands there besides, and lines that nobody
 * can see, though they may say that all is harmless.
 */
export function comparedWith(text: string, drawn: string | null): { painted?: string; unseen?: string[] } {
  if (drawn === null) return {}
  const known = new Set(linesIn(text).map(formOf))
  const letters = lettersOf(drawn)
  const painted = linesIn(drawn).filter((line) => !known.has(formOf(line)))
  const unseen = linesIn(text).filter((line) => !letters.includes(lettersOf(line)))
  return { ...(painted.length > 0 && { painted: painted.join('\n') }), ...(unseen.length > 0 && { unseen }) }
}
const lettersOf = (text: string) => text.toLowerCase().replace(/\P{L}+/gu, '')
