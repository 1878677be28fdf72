import { oneLine } from '#rules/text'

/** What a page says, line by line, and when that is something new. A single word is the name of something. */
export const linesIn = (text: string): string[] =>
  text
    .split('\n')
    .map(oneLine)
    .filter((line) => /\p{L}\P{L}+\p{L}|\p{Lo}{4}/u.test(line))

/** The same with single words. Beside a control one may say all: "Sofortkauf". */
export const wordsIn = (text: string): string[] =>
  text
    .split('\n')
    .map(oneLine)
    .filter((line) => /\p{L}{2}|\p{Lo}|\p{Emoji_Presentation}/u.test(line))

/** Clocks and counters go on all the time. Something new is that nothing is left, "Free today: 0", or that it costs no longer "0.00". */
export const formOf = (line: string): string =>
  line
    .toLowerCase()
    .replace(/^[^\p{L}\p{N}]+/u, '')
    .replace(/(?<![\d.,:])0(?:[.,]0+)?(?![.,:]?\d)/g, 'no')
    .replace(/\p{Nd}+/gu, '0')

/** What is drawn beside that which a page gives as its text. */
export function drawnBeside(text: string, drawn: string): string {
  const known = new Set(wordsIn(text).map(formOf))
  return wordsIn(drawn)
    .filter((line) => !known.has(formOf(line)))
    .join('\n')
}
