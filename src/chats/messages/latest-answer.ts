import { messageKey } from '#chats/message'
import { holdsOthersWords } from '#chats/others-words'
import type { Chat, Message } from '#core/records'
import { isFailed, isFailureAnswer177 } from '#render/failure-answers'

type Talk = Pick<Chat, 'messages'>

/** Whose words "it", "yes" and "the second one" speak of is asked here, and never found out by the role alone. */

/** What stands last under the app's name, also that an answer has failed: only this is answered by a yes or a number. */
export function lastSaid(talk?: Talk | null): Message | undefined {
  return talk?.messages.findLast(isSaid)
}

/**
 * What a yes, a no or a number answers that the user has just sent: the last thing that was said, and nothing from the user
 * stands between.
 */
export function askedLast(talk?: Talk | null): Message | undefined {
  const last = lastSaid(talk)
  const since = last ? talk!.messages.slice(talk!.messages.indexOf(last) + 1) : []
  const [said, ...others] = since.filter(({ role, hidden71 }) => role === 'user' && !hidden71)
  return others.length === 0 && !(last && isUnreadBy(said, last)) ? last : undefined
}

/** A "yes" that was sent while the answer was still being written is said to none of its questions that came later. */
export function isUnreadBy(said: Message | null | undefined, { content, bareText = content }: Message): boolean {
  return said?.readByThen !== undefined && !said.readByThen.includes(endOf(bareText))
}

/** For a message that has to wait for the answer on its way. */
export const readableNow = (talk: Talk, partial = ''): string =>
  [lastSaid(talk)?.content ?? '', partial].map((text) => endOf(text, longestEnd)).join('\n')

/** In letters alone: what is on its way has other blanks and marks. */
const endOf = (text: string, length = 30): string => text.replace(/[^\p{L}\p{N}]+/gu, '').slice(-length)
const longestEnd = 300

/** The latest one that has come through: what the user goes on from, whatever has failed since. */
export function latestAnswer(talk?: Talk | null): Message | undefined {
  return talk?.messages.findLast(isAnswer)
}

/**
 * Without what the app tells around it, as how many characters of a file were read. “Clinic · 09:00” stands below the subject of a mail, or beside it in a
 * list: when it has come is no hour of what it tells.
 */
export function answerAlone(talk?: Talk | null): { content: string; ts?: number | undefined } {
  const { content = '', bareText = content, ts, mails } = latestAnswer(talk) ?? {}
  return { content: mails ? bareText.replace(headOfMail, '$1: ').replace(rowOfMail, '$1$2: ') : bareText, ts }
}
const headOfMail = /^\*\*(.+)\*\*\n.+ · .+\n(?:.+\n)?\n/m
const rowOfMail = /^(\d{1,2}\. )\*\*(.+?)\*\* — .+\n {3}/gm

/** The app has written it, and no model: so no stranger has chosen what it names. */
export const isOfApp = ({ ordered, buildDone, outsideText }: Partial<Message>): boolean =>
  Boolean(ordered || buildDone) && !outsideText

/**
 * By what it names, "the second" and "the other one" are told. Empty where others may have told a model what to name: a stranger would then
 * choose what is moved or deleted.
 */
export function namesLast(chat?: Chat | null): string {
  const last = latestAnswer(chat)
  return last && (isOfApp(last) || !holdsOthersWords(chat!)) ? last.content : ''
}

/** No notice of a service either, as seen from a message of the user. */
export function lastRealAnswer177(talk?: Talk | null, seenFrom?: Message | null): Message | null {
  const isReal = (message: Message) => isAnswer(message) && !isFailureAnswer177(message.content)
  const place = seenFrom ? talk?.messages.findIndex((one) => messageKey(one) === messageKey(seenFrom)) : undefined
  return talk?.messages.slice(0, place).findLast(isReal) ?? null
}

/** How far something is, is no answer; and what has put an earlier one right is hidden. */
const isSaid = (message: Message) =>
  message.role === 'assistant' && !message.narration76 && !message.hidden71 && !isAgreedOrder(message)

/** "Move the reminder: “it, tomorrow 7:15”?" – "Do it": what is done then was said of the line before that question. */
const isAgreedOrder = ({ confirm74 }: Message) => confirm74?.kind === 'order-end' && confirm74.resolved === 'yes'

export function isAnswer(message: Message): boolean {
  return isSaid(message) && !isFailed(message)
}
