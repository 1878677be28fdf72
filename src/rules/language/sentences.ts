import { textOf } from '#rules/text'

const STOPS = '.!?…'
/** Chinese and Japanese punctuation, Arabic and Devanagari follow a stop without a space. */
const afterSentence = /[\s\u3000-\u303F\u0600-\u06FF\u0900-\u097F]/
const LONGEST_SENTENCE = 320

/** For speech and other uses in pieces: a number such as 3.5 stays whole, a text without stops is split at spaces. */
export function splitSentences(written: string): string[] {
  const text = textOf(written)
  const sentences: string[] = []
  let start = 0
  let space = -1
  const endAt = (end: number) => {
    const sentence = text.slice(start, end).trim()
    if (sentence) sentences.push(sentence)
    start = end
  }
  for (let at = 0; at < text.length; at += 1) {
    const next = text[at + 1]
    if (text[at] === ' ') space = at
    if (STOPS.includes(text[at]!) && (next === undefined || afterSentence.test(next))) endAt(at + 1)
    else if (at - start >= LONGEST_SENTENCE && space > start) endAt(space)
  }
  endAt(text.length)
  return sentences
}
