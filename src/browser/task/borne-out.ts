import { lineOf, type PageLine, wordsIn } from '#browser/task/page-lines'
import { yesOrNo } from '#rules/answers/yes-or-no'
import { cut } from '#rules/text'

/**
 * Of what somebody tells of a page, words alone prove two kinds: what stands there to the letter, and what adds nothing but
 * figures to the question. All else may say the opposite of its line, as "dogs are welcome" does of "dogs aren't welcome".
 */

/** But for "the 18. of May", "kl. 18" and "Dr. Brandt", which "€ 50." and "320 Kč." are none of. */
const sentenceEnd =
  /(?<=[.!?…]["”“»)]?)(?<!(?<![\d:.,]|\p{Sc}\s?)\d{1,2}\.|(?<!\p{L}|\d\s?)\p{Lu}\p{L}{0,2}\.|(?<!\p{L}|\d\s?)\p{Ll}{1,3}\.(?=\s\d))(?=\s)|(?<=[。！？]["”」]?)(?!["”」])|(?=\n)/u

/** With the blanks and line breaks before them, so that what is left of an answer reads as it did. */
export const sentencesIn = (answer: string): string[] => answer.split(sentenceEnd).filter((one) => isWord.test(one))

const isWord = /[\p{L}\p{N}]/u
/** But for those in "7.20", "10:30" and "1,204". */
const clauseEnd = /[.,:](?!\d)|[;!?…·|()[\]–—"“”„«»<>\n。，！？；：、]|\s-\s/gu
const clausesOf = (text: string): string =>
  `|${lineOf(text)
    .form.split(clauseEnd)
    .map((clause) => clause.replace(/[^\p{L}\p{M}\p{N}\p{Sc}%.,:]+/gu, ' ').trim())
    .filter(Boolean)
    .join('|')}|`

/**
 * What stands in other lines may be about something else: "Tomorrow: the choir" doesn't tell who sings today. A question claims
 * nothing. Where something was refused, each single word counts: "It is yours" has none but short ones.
 */
export const isProven = (sentence: string, asked: string, quotes: readonly string[], isStrict = false): boolean =>
  /[?？]\P{L}*$/u.test(sentence) ||
  isQuoted(sentence, quotes) ||
  (yesOrNo(sentence) === null && addsOnlyFigures(sentence, asked, quotes, isStrict))

/** Whole clauses of a line, one after another. A word or two may belong to anything. */
function isQuoted(sentence: string, quotes: readonly string[]): boolean {
  const said = clausesOf(sentence)
  const signs = said.match(/[\p{L}\p{N}]/gu) ?? []
  const isLong = said.split(/[ |]/).filter(Boolean).length > 2 || (signs.length > 5 && /\p{scx=Han}/u.test(said))
  return isLong && quotes.some((quote) => clausesOf(quote).includes(said))
}

const figure = /\d+(?:[.,:'’]\d+)*/g
const isAlike = (one: string, other: string) => one.startsWith(other.slice(0, Math.max(4, other.length - 2)))
const isAmong = (word: string, others: Iterable<string>) =>
  [...others].some((other) => word === other || (other.length > 3 && isAlike(word, other) && isAlike(other, word)))

const eachWordIn = (form: string) => new Set(form.match(/[\p{L}\p{M}]+/gu))

/**
 * Figures of one of these lines, each with the word beside it there, and nothing else that wasn't asked about. Where none of them
 * is new, it says something else of what was asked.
 */
function addsOnlyFigures(sentence: string, asked: string, lines: readonly string[], isStrict: boolean): boolean {
  const said = lineOf(sentence).form
  const figures = said.match(figure) ?? []
  const read = isStrict ? eachWordIn : wordsIn
  const known = read(lineOf(asked).form)
  const says = (word: string) => isStrict || (!/\d/.test(word) && (word.length > 3 || /\p{scx=Han}/u.test(word)))
  const rest = [...read(said)].filter(says)
  const isKnown = (word: string, others: Set<string>) => (isStrict ? others.has(word) : isAmong(word, others))
  return (
    figures.some((one) => !lineOf(asked).form.includes(one)) &&
    lines.some((line) => {
      const { form } = lineOf(line)
      const there = new Set(form.match(figure))
      const near = [...form.matchAll(/([\p{L}\p{M}]*)\W{0,2}\d[\d.,:'’]*\W?([\p{L}\p{M}]*)/gu)]
        .flatMap(([, ...words]) => words)
        .join(' ')
      const beside = read(near)
      return (
        figures.every((one) => there.has(one)) && rest.every((word) => isKnown(word, known) || isKnown(word, beside))
      )
    })
  )
}

/** Its words, and "19:00" besides "19" and "00". */
export function tokensIn(form: string): Set<string> {
  return new Set([...wordsIn(form), ...(form.match(figure) ?? [])])
}

/** The others stand in any text. */
export const isTelling = (word: string): boolean => word.length > 3 || /\d|\p{scx=Han}/u.test(word)

/** The lines that share most with a text, the first of them first: it may come from there. In a list, a word or two are a line. */
export function linesLike(text: string | Set<string>, lines: readonly PageLine[], count: number): string[] {
  const said = typeof text === 'string' ? tokensIn(lineOf(text).form) : text
  const words = [...said].filter(isTelling)
  const isWhole = (form: string) => [...wordsIn(form)].every((word) => said.has(word))
  // "1 GB" has nothing to do with the number of a phone.
  const weightIn = (form: string, word: string) =>
    !form.includes(word) ? 0 : !/\d/.test(word) ? 1 : tokensIn(form).has(word) ? 2 : 0
  const shared = ({ form }: PageLine) => words.reduce((sum, word) => sum + weightIn(form, word), 0)
  return lines
    .map((line) => ({ ...line, score: shared(line) }))
    .filter(({ score, form }) => score > 1 || (score > 0 && isWhole(form)))
    .sort((one, other) => other.score - one.score)
    .slice(0, count)
    .map((line) => cut(line.text, longestLine))
}
const longestLine = 300

/** Enough to tell it where nobody can say more: half of its longer words, and all figures. */
export function standsIn(text: string, known: string): boolean {
  const all = lineOf(known).form
  const words = [...wordsIn(lineOf(text).form)].filter((word) => word.length > 4 || /\d|\p{scx=Han}/u.test(word))
  const missing = words.filter((word) => !all.includes(word))
  return missing.length * 2 <= words.length && !missing.some((word) => /\d/.test(word))
}
