import { createOptions104 } from '#render/options'
import type { AnsweringTurn, Outcome } from '#talk/context'
import { carryOut } from '#turn/deeds'
import { lookUp, takeFindings } from '#turn/look-ups'
import { askModel } from '#turn/model-call'
import { isOfUser } from '#turn/of-user'
import { mayOrder } from '#wishes/answers'
import { deedOf, isProven, ordersIn } from '#wishes/blocks'
import type { Wish } from '#wishes/wish'

/** A shorter text beside an order only says that it is done, which the app tells better. */
const leastAnswer = 200

/**
 * The answering model has found that the message wants something done: that is held against the message, and done. What
 * may only have been told or asked is answered in words, with the deed as a button below.
 */
export async function obey(turn: AnsweringTurn): Promise<Outcome> {
  const { answer, generation, text, chat, message } = turn
  if (turn.answered || answer.failure || generation.stopped) return 'next'
  const { orders, rest } = ordersIn(answer.content)
  if (orders.length === 0) return 'next'
  const before = chat.messages.slice(-5).flatMap((one) => (one === message ? [] : (one.content ?? '')))
  // After a look-up many a model orders it again.
  const isFree = isOfUser(message ?? {}) && !turn.toolContext && !turn.hasOrdered
  const proven = isFree ? orders.filter((order) => isProven(order, text, before.join(' '), chat)) : []
  turn.hasOrdered = true
  answer.content = rest.length >= leastAnswer ? rest : ''
  const isOrdered = ({ isOrdered = mayOrder }: Wish) => isOrdered(text)
  const meant = proven.filter(({ wish, found }) => wish.reads?.(found) || isOrdered(wish))
  const deeds = meant.map((order) => deedOf({ ...order, clause: text }, chat))
  const dispatch = deeds.length > 0 ? await carryOut(turn, deeds) : null
  if (generation.stopped) return 'next'
  if (dispatch?.handled) return answer.content ? 'next' : 'ended'
  if (!answer.content) {
    if (dispatch) {
      Object.assign(turn, { dispatch, plainChat: false })
      takeFindings(turn, dispatch)
    }
    if (dispatch?.preDetectedTools) {
      turn.understanding = deeds.at(-1)!.understanding
      await lookUp(turn)
    }
    const note = dispatch?.makes && (await import('#turn/office-files')).paperNote(dispatch.makes, chat)
    turn.question += `\n\n${note ?? '[Answer in words now.]'}`
    await askModel(turn)
    answer.content = ordersIn(answer.content).rest
  }
  const offers = proven.flatMap((order) => {
    const { offer } = order.wish
    if (!offer || meant.includes(order)) return []
    return { label: offer, text: offer, order: deedOf({ ...order, clause: text }, chat).understanding }
  })
  if (offers.length > 0) {
    answer.content ||= 'Shall I do this for you?'
    Object.assign(answer, createOptions104(offers))
  }
  return 'next'
}
