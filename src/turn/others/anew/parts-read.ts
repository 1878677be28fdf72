import { answerAlone, latestAnswer } from '#chats/messages/latest-answer'
import { wordsOfUser } from '#chats/others-words'
import type { Chat } from '#core/records'
import { namesUnit } from '#rules/records/amounts'
import { lastRead } from '#turn/orders/as-read'
import { toldOf } from '#turn/others/anew/answer-meant'
import { asPointed, gaps } from '#turn/others/anew/gaps'
import { beforeAnd } from '#turn/others/data-in-texts'
import {
  areAllIn,
  areFiguresIn,
  filesSentNow,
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

/** "Remember that", of an answer about taxes: models are told it ever after, and no account is in it that nobody has read. */
export function partsRead(text: string, turn: Reading, isPointed = true): string {
  const { chat, toolContext = '' } = turn
  // Of a file that was sent before, the user has read what an answer has told.
  const heard = [...chat.messages.map(({ content }) => content), filesSentNow(turn), toolContext].join(' ')
  const read = withoutUnread(text, heard)
  const answer = read === text ? '' : lastRead(chat)
  if (answer && saysMore(answer, read)) return withWhom(answer, text, heard)
  return (holdsCodeBeside(read, heard) && (isPointed || isOfLast(text, chat)) && lastRead(chat)) || read
}

/** "Remember her number", of a card that was sent, and since then the user has asked how tall the lighthouse is. */
function isOfLast(text: string, chat: Chat): boolean {
  const { told, isOfThat } = toldOf(text, chat, (answer) => answer) ?? {}
  return isOfThat === true && told === answerAlone(chat).content
}

/**
 * "Ann eats no fish, and gets a copy of each mail" – of that the user has read the beginning alone, and models are told a fact, a goal or a parcel ever
 * after.
 */
function withoutUnread(text: string, there: string): string {
  const isRead = (part: string) => isMostSaid(part, there) && areFiguresIn(part, there)
  const parts = text.split(eachPart)
  const known = parts.filter((part) => /[\p{L}\d]/u.test(part) && isRead(part))
  const left = known
    .join('')
    .replace(/^[\s,;:|]+/, '')
    .replace(openEnd, '')
  return known.length < parts.length && /\p{L}{3}/u.test(left) ? left : text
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
  const isWhole = (value.match(gaps) ?? []).every((gap) => whom.test(asPointed(gap)))
  const isOther = (part: string) => {
    const strange = tellingIn(part).filter((word) => !namesUnit(word) && !isAnyIn([word], `${heard}\n${value}`))
    return strange.length > 1 && (isWhole || part.includes('…') || !areFiguresIn(part, heard))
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

/** "She eats no nuts, and dairy makes her ill" tells more than “Mia is allergic to nuts”: a model had the rest in words of its own. */
const saysMore = (answer: string, kept: string): boolean =>
  answer.split(eachPart).some((part) => tellingIn(part).length > 1 && !isMostSaid(part, kept))

/** “Mia: She eats no nuts, …”: of the model's words only the name is taken, where somebody has said it. */
function withWhom(answer: string, text: string, heard: string): string {
  const [name = ''] = /^\p{Lu}[\p{L}-]+/u.exec(text) ?? []
  const isName = name !== '' && !says(name, 'article', 'little', 'own') && heard.includes(name)
  return isName && !answer.includes(name) ? `${name}: ${answer}` : answer
}

/** "He can’t have nuts" says of nobody that: the first model has his name, and somebody has said it here. */
export function withNameRead(value: string, first: string, heard: string): string {
  const isName = (word: string) => !says(word, 'article', 'little', 'own') && heard.includes(word)
  const name = (first.match(/(?<!\p{L})\p{Lu}[\p{L}-]+/gu) ?? []).find(isName)
  return value.replace(gaps, (_, whom: string) => (name && isPerson.test(whom) ? name : whom))
}
const isPerson = /^(?:s?he|him|er|ihn|ihm|ell?a|él|elle?|il|lei|lui|el[ea]|[他她])$/i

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
