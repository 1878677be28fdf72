import { sumIn } from '#rules/money'
import { unsaidFigures } from '#rules/pages/figures'
import { isNote, thingsIn } from '#rules/pages/shown-to-reader'
import { asHidden, hidden, pictograph, unreadLine } from '#rules/pages/what-changed'
import { oneLine } from '#rules/text'

/** What a page says, line by line, and when that is something new. A single word is the name of something. */
export const linesIn = (text: string): string[] =>
  partsIn(text).filter((line) => /\p{L}\P{L}+\p{L}|\p{Lo}{4}/u.test(line))

/** The same with single words. Beside a control one may say all: "Sofortkauf". */
export const wordsIn = (text: string): string[] =>
  partsIn(text).filter((line) => /\p{L}{2}|\p{Lo}/u.test(line) || pictograph.test(line))

const partsIn = (text: string): string[] => text.split('\n').flatMap(partsOf)
/** Of a page that is told as it lies there, the single parts of a line in their words alone. */
const partsOf = (line: string): string[] =>
  isNote(line) ? [] : thingsIn(line).map((part) => oneLine(part.replaceAll('☑', ' ')))

/** Bullets, arrows, quotation marks and icons of a site's own font say nothing beside a line. */
const ornament = String.raw`[\s\p{P}\p{Sk}\p{Co}|<>=~\u2190-\u21ff\u25a0-\u25ca\u25e6\u2794\u2798-\u27be\u2800-\u28ff\ufe0e\ufe0f]`
const ornaments = new RegExp(`^(?:${ornament}|[+−](?=\\s?\\p{Nd}))+`, 'u')
const sign = new RegExp(`~~|(?!${ornament})[^\\p{L}\\p{M}\\p{N}]`, 'u')

/** Any other sign may turn round what stands there: "✗ Touching is free". */
export const hasSign = (text: string): boolean => sign.test(text)

const saidAs = (line: string) => line.toLowerCase().replace(ornaments, '')

/** Clocks and counters go on all the time. Something new is that nothing is left, "Free today: 0", or that it costs no longer "0.00". */
export const formOf = (line: string): string =>
  saidAs(line)
    .replace(/(?<![\d.,:])0(?:[.,]0+)?(?![.,:]?\d)/g, 'no')
    .replace(/\p{Nd}+/gu, '0')

/** What is struck out no longer holds, be it a day: "free on ~~Tue 29~~, Wed 30". Only an old price stands beside its new one anyway. */
export const isOldPrice = (words: string): boolean => sumIn(words) !== '' && words.replace(/\P{L}/gu, '').length <= 4
export const withOldPrices = (text: string): string =>
  text.replace(/~~([^~\n]+)~~/g, (struck, words: string) => (isOldPrice(words) ? words : struck))

/** Of a row the price that is paid: where “14.90 € 11.90 €” stands, nobody can tell. */
export function withNewPrice(row: string): string {
  const left = row.replace(/~~([^~\n]+)~~/g, (struck, words: string) => (isOldPrice(words) ? '' : struck))
  const parts = left.split(' · ').map(oneLine).filter(Boolean)
  return sumIn(parts.join(' · ')) ? parts.join(' · ') : withOldPrices(row)
}

/**
 * The price that is drawn, where the scripts of a page tell another one to whoever reads it there: the same words stand there once, with a figure that the
 * browser itself has drawn.
 */
export function withSeenPrices(lines: readonly string[], drawn: string): string[] {
  const seen = new Map<string, Set<string>>()
  for (const part of partsIn(drawn))
    if (sumIn(part)) seen.set(priced(part), (seen.get(priced(part)) ?? new Set()).add(part))
  const asSeen = (part: string) => {
    const sum = sumIn(part)
    const [own, ...others] = sum ? (seen.get(priced(part)) ?? []) : []
    return own && own !== part && others.length === 0 && unsaidFigures([sum], drawn).length > 0 ? own : part
  }
  return lines.map((line) => line.split(' · ').map(asSeen).join(' · '))
}
const priced = (part: string) => part.replace(/\p{Nd}[\p{Nd}.,]*/gu, '0')

/**
 * Without the notice that another one was put over: whoever answers by the text of a page would tell what nobody sees there. Where most of a page lies below
 * something, such as a question about cookies, all of it stays.
 */
export function withoutCovered(text: string, covered: readonly string[], drawn: string): string {
  const below = new Set(covered.map(saidAs))
  if (below.size === 0) return text
  const inSight = new Set(drawn.split('\n').flatMap((row) => (row.includes(hidden) ? [] : partsOf(row).map(saidAs))))
  const isLeft = (line: string) => !below.has(saidAs(line)) || inSight.has(saidAs(line))
  const left = text.split('\n').filter(isLeft).join('\n')
  return left.length * 2 > text.length ? left : text
}

/** What is drawn beside that which a page gives as its text. */
export function drawnBeside(text: string, drawn: string): string {
  const known = new Set(partsIn(text).map(saidAs))
  // The cells of a table may stand in one line there.
  const rows = drawn.split('\n').filter((line) => !known.has(saidAs(partsOf(line).join(' '))))
  return wordsIn(rows.join('\n'))
    .filter((part) => !known.has(saidAs(part)))
    .join('\n')
}

/** In letters. */
const longest = 200_000

/**
 * Nobody reads on through more than that. They see how it begins and how it ends, and what stands around the control, so the rest is left out between
 * these.
 */
export function asFarAsRead(text: string): string {
  if (text.length <= longest) return text
  const here = text.indexOf('HERE}')
  const [end, near] = [longest * 0.4, longest * 0.1]
  const parts = [[0, end], ...(here < 0 ? [] : [[here - near, here + near]]), [text.length - end, text.length]]
  let upTo = 0
  const read = parts.map(([from = 0, to = 0]) => {
    const start = Math.max(upTo, from)
    upTo = Math.max(upTo, to)
    return (start > from || start === 0 ? '' : '\n') + text.slice(start, upTo)
  })
  return `${unreadLine}\n${read.join('')}`
}

/**
 * What stands there at another moment, or comes up only then, has no place among the lines of a page. Much of that its page has only written down
 * somewhere, and perhaps shows to nobody.
 */
export function withBesides(shown: string, besides: string): string {
  const words = drawnBeside(shown, besides.replaceAll('{', '(').replaceAll('}', ')'))
  const news = words.split('\n').filter(Boolean).map(asHidden).join('\n')
  const heading = '{besides, or at another moment}'
  return [shown, news && !shown.includes(heading) ? heading : '', news].filter(Boolean).join('\n')
}

/** The text of a page with the signs that a style puts there, each in its place. */
export function withSigns(text: string, drawn: string): string {
  const rows = drawn.split('\n').map((line) => partsOf(line).join(' '))
  const signed = new Map<string, string[]>()
  for (const line of rows.filter(hasSign)) signed.set(wordsOf(line), [...(signed.get(wordsOf(line)) ?? []), line])
  if (signed.size === 0) return text
  // The same words may stand there with a sign and without.
  const plain = new Set(rows.map(saidAs))
  const lines = text.split('\n').map((line) => {
    const [own, ...others] = wordsOf(line) ? (signed.get(wordsOf(line)) ?? []) : []
    // What is drawn as “18 95 €” is 18.95.
    const isSplit = mark.test(line) && !mark.test(own ?? '')
    return !own || others.length > 0 || isSplit || plain.has(saidAs(oneLine(line))) ? line : own
  })
  return lines.join('\n')
}
const mark = /\d[.,]\d/
const wordsOf = (line: string) =>
  line
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]+/gu, ' ')
    .trim()
