import { tellingWords } from '#memory/records-for-question'
import { sentencesOf } from '#rules/answers/deed-claims'
import { wordsOf103 } from '#rules/language/words'
import { isForAll, sitesIn } from '#rules/safety/reach'
import { inPlainDigits } from '#rules/text'
import { timeWords } from '#rules/time/time-words'
import { remembered } from '#rules/worked-out-once'
import { folded, isFiller } from '#wishes/said'

// Whether an answer was made of a text.

/** An answer and its question, by their signs. */
export interface Made {
  reply: string
  question: readonly string[]
  /** What the question hasn't said itself. */
  signs: readonly string[]
  /** The same for each of its sentences. */
  sentences: readonly (readonly string[])[]
  /** It goes on from what was there before. */
  goesOn: boolean
}

/** By these a text is known again: its telling words without their endings, its numbers and its sites. */
function signsIn(text: string): readonly string[] {
  // The numbers of a list count nothing.
  const plain = inPlainDigits(text)
    .replace(/^\s*\d+[.)](?=\s|$)/gm, '')
    .replace(hourInFrench, (_, hour, minute = '00') => `${hour}:${minute}`)
  const numbers = [
    ...(plain.match(/(?<![\p{L}\d.-])\d+(?:[.,:]\d+)*(?![\p{L}\d])/gu) ?? []),
    ...Array.from(plain.matchAll(hourOfHalf), ([, hour, minutes = '', half]) => [
      hour + minutes,
      `${(Number(hour) % 12) + (/p/i.test(half!) ? 12 : 0)}${minutes}`,
    ]).flat(),
  ]
  // "Don’t" has no "don" in it.
  const bare = plain.replace(/\S*\p{L}\.\p{L}\S*|\p{L}+n[’']t(?!\p{L})/gu, ' ')
  const days = wordsOf103(bare).filter((word) => timeWords.get(word)?.some(({ sense }) => isDay.test(sense)))
  const short = wordsOf103(bare).filter((word) => /^\p{Script=Latin}{3}$/u.test(word) && !isFiller(word))
  const words = [...tellingWords(bare), ...short, ...days].filter((word) => !/^\d+$/.test(word))
  const all = [
    ...words.map((word) =>
      folded(word)
        .replace(/(?:es|en|s|n|e)$/, '')
        .slice(0, 5),
    ),
    ...numbers.map((number) =>
      number
        .replace(/^0(?=\d:)/, '')
        .replace(/[.,](?=\d{3}(?!\d))/g, '')
        .replace(/[.,:]/g, '.')
        .replace(/\.00?$/, ''),
    ),
    ...sitesIn(text),
  ]
  return [...new Set(all)]
}
/** An event is told from 15:00 to 16:00, and an answer says “at 3 PM”. */
const hourOfHalf = /(?<![\d.:])(\d{1,2})(:[0-5]\d)? ?([ap])\.?m(?!\p{L})/giu
/** “8 h 30”, “à 18h” */
const hourInFrench = /(?<![\d.:])(\d{1,2}) ?h(?: ?([0-5]\d))?(?![\p{L}\d])/giu
/** All that somebody keeps and has said is looked through below each answer. */
const mostTexts = 2000
export const signsOf = remembered(signsIn, mostTexts)
const isDay = /^(?:weekday|month|day|part)$/

/** A long text has nearly each word somewhere: what an answer is made of stands there together, in a few sentences. */
const piecesOf = remembered(
  (text) =>
    text.match(/[\s\S]{1,500}(?:[.!?]\s|[。！？\n]|$)|[\s\S]{1,500}/g)?.map((piece) => new Set(signsIn(piece))) ?? [],
  mostTexts,
)

export function signsBySentence(reply: string, signs: readonly string[]): string[][] {
  const wanted = new Set(signs)
  return sentencesOf(reply).map((one) => signsOf(one).filter((sign) => wanted.has(sign)))
}

/** How much of an answer stands in such a text, and whether that can be no accident. */
export function weightIn(
  text: string,
  { question, signs, sentences, goesOn }: Made,
): { weight: number; isProven: boolean } {
  const pieces = piecesOf(text)
  const mostOf = (some: readonly string[]) =>
    Math.max(0, ...pieces.map((piece) => some.filter((sign) => piece.has(sign)).length))
  const shared = sentences.reduce((sum, one) => sum + mostOf(one), 0)
  const all = sentences.reduce((sum, one) => sum + one.length, 0)
  const asked = mostOf(question)
  const isAsked = goesOn || asked * 2 >= question.length
  // "What was that about?" names nothing itself.
  const leastLeft = goesOn && question.length < 2 ? 1 : 0
  const isSure = signs.some((sign) => isOwnSite(sign) && signsOf(text).includes(sign))
  const isProven =
    isSure || (shared > 0 && (isAsked ? shared * 2 > all - leastLeft : shared > 2 && shared * 4 >= all * 3))
  return { weight: shared && shared + asked, isProven }
}

/** It is named nowhere by chance. */
const isOwnSite = (sign: string): boolean => /\p{L}\.\p{L}/u.test(sign) && !isForAll(sign)
/** The text that has most of an answer. */
export function heaviest(texts: readonly string[], made: Made): { text: string; weight: number } {
  const weighed = texts.map((text) => ({ text, weight: weightIn(text, made).weight }))
  return weighed.reduce((best, one) => (one.weight > best.weight ? one : best), { text: '', weight: 0 })
}
