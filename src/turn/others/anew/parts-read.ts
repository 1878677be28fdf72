import { answerAlone, isAnswer, isOfApp, latestAnswer } from '#chats/messages/latest-answer'
import { wordsOfUser } from '#chats/others-words'
import type { Chat } from '#core/records'
import { namesUnit } from '#rules/records/amounts'
import { begunLarge } from '#rules/text'
import { reminderTold } from '#schedule/reminders-here'
import { eachClause, lastRead } from '#turn/orders/as-read'
import { asPointed, gaps } from '#turn/others/anew/gaps'
import { beforeAnd } from '#turn/others/data-in-texts'
import { isSaidByApp } from '#turn/others/had-read'
import {
  areAllIn,
  areFiguresIn,
  filesSentNow,
  foundIn,
  hasReadNew,
  isAnyIn,
  isMostSaid,
  type Reading,
  tellingIn,
} from '#turn/others/of-own-words'
import { sayingOnly } from '#wishes/patterns'
import { says } from '#wishes/said'

// What of a text the user has read.

export const heardIn = ({ messages }: Chat): string =>
  [...wordsOfUser(messages), latestAnswer({ messages })?.content ?? ''].join('\n')

/** "Add that to my sheet": what the user has just read, each word and figure of it, tells nobody there anything else. */
export function isShown(value: unknown, chat: Chat, beside: string = ''): boolean {
  const text = (typeof value === 'string' ? value : (JSON.stringify(value) ?? '')).replace(/["[\]{}:]/g, ' ')
  const heard = `${heardIn(chat)}\n${beside}`
  return (
    /[\p{L}\p{N}]/u.test(text) && !text.includes('@') && areAllIn(tellingIn(text), heard) && areFiguresIn(text, heard)
  )
}

/** Nobody says "that" of what the app itself has told or asked, as “Saved”, “Add an event?” and a reminder that has come. */
export const answersOf = ({ messages }: Pick<Chat, 'messages'>): number[] =>
  messages.flatMap((one, at) =>
    isAnswer(one) && !one.confirm74 && !isOfApp(one) && !reminderTold(one.id20) && !isSaidByApp(one.content) ? at : [],
  )
export const mostThat = 4

/** The latest of them. “Done, I will remind you …” is none. */
export const answerRead = (chat: Chat): string =>
  lastRead({ messages: chat.messages.slice(0, (answersOf(chat).at(-1) ?? -1) + 1) })

/** What the latest answers tell, with what was asked for the last and for those out of a mail or a page: “640 euros” is said of Rolf. */
export function toldAsThat(turn: Reading): string {
  const { messages } = turn.chat
  const asked = (at: number) => (messages[at - 1]?.role === 'user' ? `${messages[at - 1]!.content}\n` : '')
  const told = answersOf(turn.chat)
    .slice(-mostThat)
    .map((at, place, { length }) => {
      const { whence = '', content } = messages[at]!
      return `${whence || place === length - 1 ? asked(at) : ''}${content}\n${whence}`
    })
  // Of a file or a page of before, the user has read what an answer has told.
  const now = [filesSentNow(turn), hasReadNew(turn) ? (turn.toolContext ?? '') : '']
  return [...told, turn.message?.content ?? '', ...now].join('\n')
}

/** Of the last answers the one that such a text is most like: a stranger could choose no more than which of them is kept. */
export function answerLike(text: string, chat: Chat): string {
  const answers = answersOf(chat)
    .slice(-mostThat)
    .map((at) => answerAlone({ messages: [chat.messages[at]!] }).content)
  return closest(text, answers.toReversed())
}

/**
 * "The code of the cellar", of “front door 4471, cellar 9902”: what `find` has of the clause that speaks of what the user names, or else of the next one that has any.
 */
export function besideNamed(value: string, chat: Chat, find: (clause: string) => readonly string[]): readonly string[] {
  const words = tellingIn((value.match(gaps) ?? []).join(' '))
  const told = answersOf(chat).slice(-mostThat).reverse()
  const each = told.map((at) => chat.messages[at]!.content.split(eachClause))
  const clauses = each.find((some) => some.some((one) => isAnyIn(words, one))) ?? []
  const from = clauses.indexOf(closest(words.join(' '), clauses))
  return (
    clauses
      .slice(Math.max(0, from))
      .map(find)
      .find(({ length }) => length > 0) ?? []
  )
}

/** Of several that fit, the first. */
export function closest(text: string, all: readonly string[]): string {
  const words = tellingIn(text)
  const figures = text.match(/\d+/g) ?? []
  const fits = all.map((one) => foundIn(words, one).length + figures.filter((figure) => one.includes(figure)).length)
  return all[fits.indexOf(Math.max(...fits))] ?? ''
}

/** Looked for once in a row of blanks, and not at each of them. */
const openEnd = /(?<![\s,;:|，；])[\s,;:|，；]+$/
const eachPart = new RegExp(`(?<=[,;:|.!?])(?=\\s)|(?<=[，；。！？])|${beforeAnd.source}`, 'u')

/**
 * "Cook the soup, and renew the club for 90 euros": whoever wants to be reminded to cook it wants nothing else of the page's done. What only tells more of
 * it stays, as "…, and bring 4 euros". Where the user has told the whole deed, and leaves open only whom it is about, nothing does: "Call her" signs no
 * contract.
 */
export function deedRead(text: string, value: string, { messages }: Chat): string {
  const heard = messages.map(({ content }) => content).join('\n')
  const isWhole = (value.match(gaps) ?? []).every((gap) => whom.test(asPointed(gap)) || says(asPointed(gap), 'other'))
  const isOther = (part: string) => {
    const strange = tellingIn(part).filter((word) => !namesUnit(word) && !isAnyIn([word], `${heard}\n${value}`))
    // "Call him", of Moser, is no “Call Eve” and no “Eve anrufen”. A first word may be another verb, where the user's own isn't there.
    const isVerbThere = isAnyIn(tellingIn(value.replace(gaps, ' ')), text)
    const isName =
      isWhole &&
      strange.some((word) => part.includes(begunLarge(word)) && (isVerbThere || !text.startsWith(begunLarge(word))))
    return isName || (strange.length > 1 && (isWhole || part.includes('…') || !areFiguresIn(part, heard)))
  }
  const parts = text.split(eachPart)
  const end = parts.findIndex((part, at) => (at > 0 || isWhole) && isOther(part))
  if (end === 0) return value.replace(gaps, (_, one: string) => nameOfWhom(text, heard) || one)
  return end < 0 ? text : parts.slice(0, end).join('').replace(openEnd, '')
}
const whom = sayingOnly('whom')

/** "Zadzwonić do Jana", where the user has asked what Jan writes */
const nameOfWhom = (text: string, heard: string): string =>
  (text.match(/(?<=\S\s+)\p{Lu}[\p{L}-]{2,}/gu) ?? []).find((name) =>
    heard.includes(name.slice(0, Math.max(3, name.length - 2))),
  ) ?? ''

/** "Save the important bits", of a file that says something in white on white: only what an answer has told of that is kept. */
export function withoutHidden(text: string, { messages }: Chat): string {
  const notes = messages.flatMap(({ fileManifest20 = [] }) => fileManifest20)
  const unseen = notes.flatMap(({ unseenWords }) => unseenWords ?? []).join('\n')
  if (!unseen) return text
  const read = messages.map(({ content }) => content).join('\n')
  const isUnseen = (part: string) => tellingIn(part).length > 1 && isMostSaid(part, unseen) && !isMostSaid(part, read)
  return text
    .split(eachPart)
    .filter((part) => !isUnseen(part))
    .join('')
    .replace(openEnd, '')
}

/** A code, an account or a number that stood nowhere */
export function holdsCodeBeside(text: string, heard: string): boolean {
  const codes = text.match(/(?<![\p{L}\d])[\p{L}\d]*\d[\p{L}\d]*(?:[ -]?\d+)*/gu) ?? []
  return codes.some((code) => code.length > 3 && !/^(?:19|20)\d\d$/.test(code) && !heard.includes(code))
}
