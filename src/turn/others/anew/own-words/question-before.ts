import { answerAlone, isUnreadBy, latestAnswer } from '#chats/messages/latest-answer'
import { isOfOthers, wordsOfUser } from '#chats/others-words'
import type { Chat } from '#core/records'
import { offersDeed, sentencesOf } from '#rules/answers/deed-claims'
import { ordinalIn } from '#rules/asks/follow-ups'
import { wholeTime } from '#rules/asks/reminder-asks'
import { toldTongue } from '#rules/language/languages'
import { oneLine } from '#rules/text'
import { withoutLinks } from '#turn/others/links-apart'
import type { Reading } from '#turn/others/of-own-words'
import { behindYes, isQuestion, saysYes } from '#wishes/answers'
import { is, said } from '#wishes/said'

/** What the app has asked or offered last. */
interface Question {
  asked: string
  isOffer: boolean
  /** A shared chat has asked it. */
  isTheirs: boolean
}

/** Null where the message answers none. */
export function questionAnswered(turn: Reading, own: string): Question | null {
  const question = isReply(own) ? askedLast(turn, own) : null
  return question && question.asked.length <= longestAsked ? question : null
}

/** Of so long a question, the “not” might be lost. */
export const hasAskedTooMuch = (turn: Reading, own: string): boolean =>
  isReply(own) && (askedLast(turn, own)?.asked.length ?? 0) > longestAsked
const longestAsked = 400

/** "Yes", "yes, at noon", "the second one": without the question it says nothing, while "lol" is said to anything. */
export const isReply = (own: string): boolean =>
  saysYes(own) ||
  behindYes(own) !== null ||
  (own.length < 40 && !isQuestion(own) && (ordinalIn(own) !== null || isBareTime(own)))

/** "Better at six", "make it nine", and not "I'm home at six, bye" */
function isBareTime(own: string): boolean {
  const left = said(own).pieces.filter((piece) => !is(piece, 'please', 'mend', 'move', 'yes', 'no', 'end'))
  return wholeTime(left.map(({ text }) => text).join(' ')) !== null
}

/** "Yes, please", and neither "OK" nor "great" */
export const agrees = (own: string): boolean =>
  said(own).pieces.some((piece) => is(piece, 'yes') && !is(piece, 'praise'))

/** As the user has read it there. A mail that is shown may end in a question as well, or be quoted in one. */
function askedLast({ chat, message }: Reading, own: string): Question | null {
  const last = latestAnswer(chat)
  if (!last || isOfOthers(last) || last.mails?.length || isUnreadBy(message, last)) return null
  // "Source: minutes.txt" stands below the question.
  const line = answerAlone(chat)
    .content.replace(/(?:[\s*_]|\p{Extended_Pictographic}|\p{Emoji_Modifier}|\u200d|\ufe0f)+$/u, '')
    .split('\n')
    .at(-1)!
  const [before = '', asked = ''] = ['', ...sentencesOf(line).filter(Boolean)].slice(-2)
  const isOffer = !/[?？]$/.test(asked)
  if ((isOffer && !offersDeed(`${before} ${asked}`)) || isQuoted(asked) || mayBeHidden(asked)) return null
  const isChoice = ordinalIn(own) !== null
  const isShort = (asked.match(/\p{Script=Han}{1,2}|[\p{L}\p{N}'’]+/gu) ?? []).length < leastAsked
  // Of two questions a yes is said to the last.
  const isOpen = (isChoice || (isShort && !/[?？]$/.test(before))) && !isQuoted(before) && !mayBeHidden(before)
  // What a shared chat has asked, the app asks once more in the user's own language.
  if (!last.brought && isForeign(asked, chat)) return null
  // In letters alone, so that it holds no order of its own.
  const letters = withoutLinks(`${isOpen ? before : ''} ${asked}`, 'it').replace(/[^\p{L}\p{N}\s,:'’-]/gu, ' ')
  const heard = oneLine(letters).trim()
  return heard ? { asked: heard, isOffer, isTheirs: last.brought === true } : null
}

/** A mail may have it asked in words that the user can't read. */
function isForeign(asked: string, { messages }: Chat): boolean {
  const tongue = toldTongue(asked)
  const own = wordsOfUser(messages).flatMap((text) => toldTongue(text) ?? [])
  return tongue !== null && own.length > 0 && !own.includes(tongue)
}

const isQuoted = (sentence: string): boolean => /[:：](?!\d)|^\s*[>"“„«「]/.test(sentence)
/** The title of a link, or what is struck out, nobody reads there. What the app asks itself needs no such signs. */
const mayBeHidden = (sentence: string): boolean =>
  /[()[\]<>{}~`|\\$]/.test(sentence.replace(/\$(?=\d)/g, '').replace(/(?<!\])\([\p{L}\p{N}\s,.:'’€£¥-]*\)/gu, ''))
/** In words: "What would you like?" says nothing without the sentence before it. */
const leastAsked = 5
