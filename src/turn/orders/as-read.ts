import { answerAlone } from '#chats/messages/latest-answer'
import type { Chat } from '#core/records'
import { sentencesOf } from '#rules/answers/deed-claims'
import { asksForLanguage } from '#rules/language/languages'
import { numberWords } from '#rules/records/amounts'
import { draftOf, withHead, wordsIn } from '#turn/others/anew/values/draft-read'
import { beforeAnd, denies } from '#turn/others/data-in-texts'
import { tellingIn } from '#turn/others/of-own-words'
import { saying } from '#wishes/patterns'
import { folded, is, type Mark, said, says } from '#wishes/said'

/**
 * "Write her a polite no", "Send it": what the user has read goes out, to the letter, and not what a model makes of it when it writes that down once
 * more. It may have a mail's 2000 there in the place of their 200. Whoever wants something changed says so, or names it.
 */
export function asRead(text: string, own: string, who: string, chat: Chat): string {
  if (says(own, 'except', 'not', 'mend') || asksForLanguage(own)) return text
  // "Send that to Eve" names no change, though a new text may begin with “Hello Eve, I send you 2000”.
  const named = said(own).pieces.flatMap((piece) => (is(piece, ...ofOrder) ? [] : piece.text))
  const addressed = wordsIn(who).map(({ word }) => word)
  const heard = wordsIn(named.join(' ')).flatMap(({ word }) => (addressed.includes(word) ? [] : word))
  const draft = draftOf(text, chat, heard.length === 0)
  const known = new Set(wordsIn(draft).map(({ word }) => word))
  return wordsIn(text).some(({ word }) => !known.has(word) && heard.includes(word))
    ? text
    : withHead(draft, chat) || text
}
const ofOrder: readonly Mark[] = [
  ...(['send', 'reply', 'write', 'passOn', 'mail', 'it', 'please', 'yes', 'praise'] as const),
  ...(['article', 'little'] as const),
]

/** “Pay the rest if the roof is done” */
export const depends = (text: string): boolean => ifOrWhen.test(text)
const ifOrWhen = saying('ifOrWhen')

/** Behind “10.”, which is neither the end of a sentence nor the tenth of a list */
export const germanMonth = '(?:[Jj][aä]n|[Ff]eb|[Mm]är|[Aa]pr|[Mm]ai|[Jj]u[nl]|[Aa]ug|[Ss]ep|[Oo]kt|[Nn]ov|[Dd]ez)'

/** “On 8 January the blood test”, “and on 12 January the operation”. “Am 8. Jänner” is one. */
export const eachClause: RegExp = new RegExp(
  `(?<=[,;.!?\\n])(?=\\s)(?!(?<=\\d\\.)\\s${germanMonth})|(?<=[，；。！？])|${beforeAnd.source}`,
  'u',
)

/** "Shall I save the opening hours for you?" tells none of them. What stands in the lines above it does, also where none of them ends with a full stop. */
export const withoutQuestions = (answer: string): string =>
  sentencesOf(answer)
    .map((one) => (/[?？]\s*$/.test(one) ? one.trimEnd().split('\n').slice(0, -1).join('\n').trimEnd() : one))
    .filter(Boolean)
    .join(' ')

/** What of its words stands in the answer does so in one clause, in this order, with a “not” or without one. */
export function isSaidIn(answer: string, part: string): boolean {
  const isTelling = (word: string) => word.length > 3 || /\d/.test(word) || tellingIn(word).length > 0
  const there = wordsIn(answer).map(({ word }) => word)
  const words = wordsIn(part).flatMap(({ word }) => (isTelling(word) && there.some(isWordOf(word)) ? word : []))
  const isHere = (clause: string) => {
    const placeOf = (word: string) => wordsIn(clause).findIndex((one) => isWordOf(word)(one.word))
    const isInOrder = (some: readonly string[]) =>
      some.map(placeOf).every((place, at, places) => place >= (places[at - 1] ?? 0))
    // "Ben's account: DE89 …" may have stood there the other way round.
    const isFigure = (word: string) => /\d/.test(word)
    return (
      isInOrder(words.filter(isFigure)) &&
      isInOrder(words.filter((word) => !isFigure(word))) &&
      denies(clause) === denies(part)
    )
  }
  return words.length === 0 || answer.split(eachClause).some(isHere)
}
/** Figures are no others for being alike, “three” is no “three times”, and “neberte”, don’t take, isn’t “berte”. */
export const isWordOf = (word: string) => (other: string) =>
  word === other ||
  (!/\d/.test(word) && !numberWords.has(word) && word.length > 3 && folded(other).startsWith(folded(word).slice(0, 5)))

/** "Find that out while I'm away": what that is stands in the answer above. */
export const lastRead = (chat: Pick<Chat, 'messages'>): string => {
  const { content } = answerAlone(chat)
  return content.length <= longestMatter ? content.trim() : ''
}
export const longestMatter = 300

/** "A space for that" is called by a few words that the user has read or said, of those that a model has for it. */
export function nameRead(proposed: string, { messages }: Chat): string {
  const [name = ''] = proposed.split(/[.,:;!?，。：；！？\n]/)
  const heard = wordsIn(messages.map(({ content }) => content).join('\n')).map(({ word }) => word)
  const words = wordsIn(name)
  return words.length <= longestName && words.every(({ word }) => heard.includes(word)) ? name.trim() : ''
}
const longestName = 4
