import { warnOfPromises } from '#connectors/told-unread'
import { literal } from '#rules/language/literal'
import type { AnsweringTurn } from '#talk/turn-record'
import { writtenIn } from '#turn/others/of-own-words'
import { tellBeside } from '#turn/others/told-by-record'
import { says } from '#wishes/said'
import { isToldAsOrder } from '#wishes/told'

/**
 * "Draft a friendly answer": her mail may have had it buy her boat. Two messages later "send it" is said of what the user has read by then, so it is
 * pointed out here.
 */
export function notePromises(turn: AnsweringTurn): void {
  const { answer, chat, text, dispatch, toolContext, fileContext } = turn
  if (dispatch.makes || answer.failure || !ordersDraft(writtenIn(turn, text))) return
  // What a mail promises that was only looked for stands there.
  const read = { role: 'assistant', content: `${toolContext}\n${fileContext}`, ts: 0 } as const
  const before = { ...chat, messages: [...chat.messages.filter((one) => one !== answer), read] }
  const promises = warnOfPromises(before, answer.content)
  if (promises) tellBeside(answer, literal(promises))
}

const ordersDraft = (own: string): boolean =>
  says(own, 'writing') && !says(own, 'convert', 'read', 'show', 'tell', 'auto', 'search') && isToldAsOrder(own)
