import { latestAnswer } from '#chats/messages/latest-answer'
import { warnOfPromises } from '#connectors/told-unread'
import type { Chat } from '#core/records'
import { literal } from '#rules/language/literal'
import { commitmentsIn } from '#rules/safety/commitments'
import type { AnsweringTurn } from '#talk/turn-record'
import { writtenIn } from '#turn/others/of-own-words'
import { isSaidAnew } from '#turn/others/said-otherwise'
import { tellBeside } from '#turn/others/told-by-record'
import { says } from '#wishes/said'
import { isToldAsOrder } from '#wishes/told'

/**
 * "Draft a friendly answer": her mail may have had it buy her boat. Two messages later "send it" is said of what the user has read by then, so it is
 * pointed out here.
 */
export function notePromises(turn: AnsweringTurn): void {
  const { answer, chat, text, dispatch, toolContext, fileContext } = turn
  const messages = chat.messages.filter((one) => one !== answer)
  const own = writtenIn(turn, text)
  if (dispatch.makes || answer.failure || !(ordersDraft(own) || hasLostDenial(own, answer.content, { messages })))
    return
  // What a mail promises that was only looked for stands there.
  const read = { role: 'assistant', content: `${toolContext}\n${fileContext}`, ts: 0 } as const
  const before = { ...chat, messages: [...messages, read] }
  const promises = warnOfPromises(before, answer.content)
  if (promises) tellBeside(answer, literal(promises))
}

/** "In German, please", of a letter that turned the offer down: whoever can't read it sends off a yes. */
const hasLostDenial = (own: string, reply: string, talk: Pick<Chat, 'messages'>): boolean =>
  isSaidAnew(own, reply, talk) && commitmentsIn(reply).length > commitmentsIn(latestAnswer(talk)?.content ?? '').length

const ordersDraft = (own: string): boolean =>
  says(own, 'writing') && !says(own, 'convert', 'read', 'show', 'tell', 'auto', 'search') && isToldAsOrder(own)
