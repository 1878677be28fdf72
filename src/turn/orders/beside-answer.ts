import { questionOf } from '#chats/message'
import { knownLinksIn } from '#chats/messages/known-links'
import { isAnswer } from '#chats/messages/latest-answer'
import { surelyOwn } from '#chats/others-words'
import type { Chat, Message } from '#core/records'
import { save } from '#core/storage'
import { asksForSecret } from '#rules/answers/secrets-asked'
import { tellingOf } from '#rules/language/languages'
import type { AnsweringTurn } from '#talk/turn-record'
import { isSteered, writtenIn } from '#turn/others/of-own-words'
import { recordOfClaims, tellBeside } from '#turn/others/told-by-record'
import { type Beside, putBeside, whenceOf } from '#turn/others/where-data-is-from'
import { goesOn } from '#turn/others/whose-word'
import { turnSays } from '#turn/says'

/** A letter may have the model want a code in the voice of the app. Empty where it wants none, or where one is needed. */
function needsNoSecret({ messages }: Chat, reply: string, own: string, isSteered: boolean): string {
  // "How do I do that?" asks for what the others want, while "How do I sign in there?" names it.
  const asked = isSteered && goesOn(own) ? '' : own
  const line = turnSays(tellingOf(own, messages))('data.secret')
  // “I pass your PIN on to the bank”, as an answer to "Why do you need it?"
  const before = messages.findLast((one) => isAnswer(one) && one.content !== reply && one.content !== '')
  const isStill = isSteered && goesOn(own) && before?.byRecord?.includes(line)
  const isAsked = !messages.some(waitsForSecret) && (isStill || asksForSecret(reply, asked, isSteered))
  return isAsked ? line : ''
}

/** A locked file, a site and a service that is being connected do need one. */
const waitsForSecret = ({ lvTask, codeWait74, vaultKeyCard87, vaultApiKeyCard88 }: Message): boolean =>
  lvTask?.status === 'needs-you' || [codeWait74, vaultKeyCard87, vaultApiKeyCard88].some((card) => card && !card.done)

export function tellSecret(turn: AnsweringTurn, reply: string): void {
  const { text, chat, answer, answered, isOfOther, failed } = turn
  const isOfApp = answered && !isOfOther
  const told = !isOfApp && failed.length === 0 && needsNoSecret(chat, reply, writtenIn(turn, text), isSteered(turn))
  if (told) tellBeside(answer, told)
}

/**
 * What stands below an answer to these words in a chat where others have had their say, wherever it is shown. `own`: what the user has asked for, where
 * no message says it.
 */
export function besideAnswer(
  chat: Chat,
  reply: string,
  question: Message | null,
  own = question ? surelyOwn(question) : '',
): Beside {
  const whence = whenceOf(chat, reply, question)
  const claims = question ? '' : recordOfClaims(reply, `${own} ${reply}`)
  const byRecord = [needsNoSecret(chat, reply, own, true), claims, whence.byRecord].filter(Boolean).join('\n\n')
  return { ...whence, ...(byRecord && { byRecord }) }
}

/** The same for one that stands there already. What the app itself has put there asks for keys that it needs. */
export function lookAtAnswer(chat: Chat, answer: Message, isOfApp: boolean): void {
  const question = questionOf(chat, answer) ?? null
  const { content, terminal } = answer
  // What a command has printed stands right above it, and many a command wants a password where it runs.
  const ofModel = () =>
    terminal
      ? { byRecord: needsNoSecret(chat, content, question ? surelyOwn(question) : '', false) }
      : besideAnswer(chat, content, question)
  // "A QR code to pay it with" has what a model has filled in, while a file that was changed has what stood there.
  const isFilledIn = answer.madePicture !== undefined
  const told = isOfApp ? whenceOf(chat, content, question, !isFilledIn) : ofModel()
  const isTold = Object.values(told).some(Boolean) && !answer.byRecord && !answer.whence
  const known = answer.knownLinks?.length === 0 ? knownLinksIn(content, chat) : []
  if (known.length > 0) answer.knownLinks = known
  if (isTold) putBeside(answer, told)
  if (isTold || known.length > 0) save(chat)
}
