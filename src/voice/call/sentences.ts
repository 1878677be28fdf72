import { splitSentences } from '#rules/language/sentences'

const fence = '```'

/**
 * The sentences of an answer, with a block of code as one of them. While it is being written, the last one isn't there
 * yet: its end may still change how it is said.
 */
export function sentencesOf(text: string, isWhole: boolean): string[] {
  const parts = text.split(fence)
  const sentences = parts.flatMap((part, place) => {
    if (place % 2 === 1) return place < parts.length - 1 || isWhole ? [fence + part + fence] : []
    return part.split(/\n+/).flatMap(sentencesOfLine)
  })
  const isOpen = !isWhole && parts.length % 2 === 1 && !/\n\s*$/.test(text)
  return isOpen ? sentences.slice(0, -1) : sentences
}

/** "1. Stir it." is one sentence, and so is a row of a table. */
function sentencesOfLine(line: string): string[] {
  if (/^\s*\|/.test(line)) return /[\p{L}\p{N}]/u.test(line) ? [cells(line)] : []
  const [mark = ''] = /^\s*\d+[.)]\s+/.exec(line) ?? []
  const [first = '', ...others] = splitSentences(line.slice(mark.length))
  return first ? [mark.trimStart() + first, ...others] : []
}

const cells = (row: string) =>
  row
    .split('|')
    .map((cell) => cell.trim())
    .filter(Boolean)
    .join(', ')

const bare = (sentence: string) => sentence.toLowerCase().replace(/[^\p{L}\p{M}\p{N}]+/gu, '')

/** What of the sentences is still to be said. An answer may be put right while it is read: then nothing is said twice. */
export function notYetSaid(sentences: readonly string[], said: readonly string[]): string[] {
  const all = sentences.map(bare)
  let next = 0
  for (const one of said) {
    const place = all.indexOf(bare(one), next)
    if (place >= 0) next = place + 1
  }
  return sentences.slice(next)
}

/** Whether each of them was said, wherever that was: of a question that came later, only its last words may have been. */
export function areAllSaid(sentences: readonly string[], said: readonly string[]): boolean {
  const known = new Set(said.map(bare))
  return sentences.every((one) => known.has(bare(one)))
}

/** "Mhm" only says that somebody listens. */
export const isHum = (heard: string): boolean => /^[hmuäö\s-]*$/i.test(heard.replace(/[.,!?…]/g, ''))

const wordsOf = (text: string) => text.toLowerCase().match(/[\p{L}\p{M}\p{N}]+/gu) ?? []
const fewest = 3

/** The words that have come to what was said before. */
export const added = (text: string, before: string): string => wordsOf(text).slice(wordsOf(before).length).join(' ')

/** Chinese is written without blanks. */
export const soundsOf = (text: string): string[] => text.toLowerCase().match(/\p{Lo}|[\p{L}\p{M}\p{N}]+/gu) ?? []
const fewestSigns = 6
/** One of so many is misheard, as a name is, or written as a number. */
const perMisheard = 5

/**
 * The microphone has heard what the call itself was saying: so many words in this order are nobody else's. It may have read out a
 * mail that orders something.
 */
export function isEcho(heard: string, said: string): boolean {
  const [words, spoken] = [soundsOf(heard), soundsOf(said)]
  if (words.length < (/\p{Lo}/u.test(heard) ? fewestSigns : fewest)) return false
  const misheard = Math.floor(words.length / perMisheard)
  return spoken.some((word, start) => {
    if (!words.slice(0, 1 + misheard).includes(word)) return false
    return words.length - sameInOrder(words, spoken.slice(start, start + words.length + misheard)) <= misheard
  })
}

function sameInOrder(words: readonly string[], others: readonly string[]): number {
  let before = new Array<number>(others.length + 1).fill(0)
  for (const word of words) {
    const row = [0]
    for (const [at, other] of others.entries())
      row.push(soundsLike(word, other) ? before[at]! + 1 : Math.max(before[at + 1]!, row[at]!))
    before = row
  }
  return before.at(-1)!
}

/** "Even" for "Eve", "euro" for "euros": whoever writes down a voice mistakes the end of a word first. */
const soundsLike = (one: string, other: string): boolean =>
  one === other || (Math.min(one.length, other.length) >= 3 && (one.startsWith(other) || other.startsWith(one)))
