import type { AnsweringTurn, Outcome } from '#talk/context'
import { carryOut } from '#turn/deeds'
import { lookUp } from '#turn/look-ups'
import { askModel } from '#turn/model-call'
import { isOfUser } from '#turn/of-user'
import { asksOnly, deedOf, isProven, ordersIn } from '#wishes/blocks'

/** A shorter text beside an order only says that it is done, which the app tells better. */
const leastAnswer = 200

/** The answering model has found that the message wants something done: that is held against the message, and done. */
export async function obey(turn: AnsweringTurn): Promise<Outcome> {
  const { answer, generation, text, chat, message } = turn
  if (turn.answered || answer.failure || generation.stopped) return 'next'
  const { orders, rest } = ordersIn(answer.content)
  if (orders.length === 0) return 'next'
  const before = chat.messages.slice(-5).flatMap((one) => (one === message ? [] : (one.content ?? '')))
  const mayOrder = isOfUser(message ?? {}) && !turn.toolContext && !turn.hasOrdered && !asksOnly(text)
  const proven = mayOrder ? orders.filter((order) => isProven(order, text, before.join(' '))) : []
  turn.hasOrdered = true
  answer.content = rest.length >= leastAnswer ? rest : ''
  const deeds = proven.map((order) => deedOf({ ...order, clause: text }))
  const dispatch = deeds.length > 0 ? await carryOut(turn, deeds) : null
  if (generation.stopped) return 'next'
  if (dispatch?.handled) return answer.content ? 'next' : 'ended'
  if (answer.content) return 'next'
  if (dispatch?.preDetectedTools) {
    turn.dispatch = dispatch
    await lookUp(turn)
  } else turn.question += '\n\n[Answer in words now.]'
  await askModel(turn)
  answer.content = ordersIn(answer.content).rest
  return 'next'
}
