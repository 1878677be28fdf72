import { wordsOf103 } from '#rules/language/words'
import { listed } from '#rules/phrases'
import { ungrouped } from '#rules/text'

/** Whether two titles stand for one thing, in the user's own words. */

const stopWords = new Set(
  listed('a, an, the, and, or, to, of, for, in, on, my, me, i, it, is, with, by, at, from, as, do, get, go'),
)
/** They say what one does with a thing, not which thing it is. */
const generic = new Set(
  listed(`learn, study, practice, start, begin, finish, complete, improve, build, create, make, take, plan, work, time, week,
  month, year, daily, weekly, monthly, write, read, watch, save, pay, call, meet, visit, check, buy, sell, move, open, close,
  home, personal, money, health, exercise, morning, evening, every`),
)

export function contentWords104(text: string): Set<string> {
  return new Set(wordsOf103(text).filter((word) => word.length >= 3 && !stopWords.has(word)))
}

/** How many telling words two texts have in common. */
export function wordsShared(one: string, other: string): number {
  const words = contentWords104(other)
  return [...contentWords104(one)].filter((word) => words.has(word)).length
}

/** A title made ready to be compared with many others. */
export interface TitleForm {
  text: string
  words: ReadonlySet<string>
  /** "B1" and "12" say which one of several. */
  numbers: readonly string[]
}

export function titleForm(written: string): TitleForm {
  const title = ungrouped(written)
  const numbers = wordsOf103(title).filter((word) => /\d/.test(word))
  return { text: title.trim().toLowerCase(), words: contentWords104(title), numbers }
}

/** How many words both have, and how many of those tell which thing is meant. */
function overlapOf({ words }: TitleForm, { words: others }: TitleForm): { total: number; distinctive: number } {
  let [total, distinctive] = [0, 0]
  for (const word of words) {
    if (!others.has(word)) continue
    total += 1
    if (word.length >= 5 && !generic.has(word)) distinctive += 1
  }
  return { total, distinctive }
}

export function titlesMatch104(one: string, other: string): boolean {
  return isSameThing(titleForm(one), titleForm(other))
}

export function isSameThing(one: TitleForm, other: TitleForm): boolean {
  if (!one.text || !other.text) return false
  if (one.text === other.text) return true
  const [numbers, others] = [one.numbers, other.numbers]
  if (numbers.length > 0 && others.length > 0 && !numbers.some((number) => others.includes(number))) return false
  const { total, distinctive } = overlapOf(one, other)
  if (total < 2 || distinctive < 1) return false
  const shorter = Math.min(one.words.size, other.words.size)
  return shorter >= 4 || distinctive >= 2 || total === shorter
}

const endings = /^(?:s|es|e|en|t|st|et|ed|ing|o)?$/

function sameLetters(one: string, other: string): number {
  const short = Math.min(one.length, other.length)
  let same = 0
  while (same < short && one[same] === other[same]) same += 1
  return same
}

/** "Live" and "lives", "wohne" and "wohnt", but neither "Bern" and "Berlin" nor "wine" and "wind". */
export function isInflected(one: string, other: string): boolean {
  const same = sameLetters(one, other)
  // "Run" and "running"
  const isDoubled = (word: string) => /^(.)(?:ing|ed)$/.exec(word.slice(same))?.[1] === word[same - 1]
  const isEnding = (word: string) => endings.test(word.slice(same)) || isDoubled(word)
  return one === other || (same >= 3 && [one, other].every(isEnding))
}

/** Also "allergic" and "allergy". */
export const isOneWord = (one: string, other: string): boolean =>
  sameLetters(one, other) >= 5 || isInflected(one, other)

/** "Runner" and "runners", "Boilernotiz" and "Boiler": one word names the other, or a part of it. */
export const isAkin = (one: string, other: string): boolean => isOneWord(one, other) || isPartOf(one, other)

/** "Boiler" of "Boilernotiz", whichever comes first. */
export function isPartOf(one: string, other: string): boolean {
  const [short, long] = one.length <= other.length ? [one, other] : [other, one]
  const isPart = short.length >= shortest && long.length - short.length >= 3
  return isPart && (long.startsWith(short) || long.endsWith(short))
}
const shortest = 4

/** "Stromrechnung" is "Rechnung Strom November", and hardly "Rechnung Wasser". */
export const isMadeOf = (word: string, parts: readonly string[]): boolean =>
  parts.filter((part) => part.length < word.length && isPartOf(part, word)).length > 1

/** "Kroatisch" is of "Kroatien", and a "Kindergeburtstag" has little of a "Kinderarzt". */
export function isMostlySame(one: string, other: string): boolean {
  const same = sameLetters(one, other)
  return same >= 5 && same >= Math.min(one.length, other.length) * 0.7
}
