import { holdsOthersWords, withoutPasted } from '#chats/others-words'
import { createOptions104 } from '#render/options'
import { readWrittenCalls } from '#rules/answers/written-calls'
import type { AnsweringTurn, Outcome } from '#talk/context'
import { askAgain } from '#turn/ask-again'
import { carryOut } from '#turn/deeds'
import { lookUp, takeFindings } from '#turn/look-ups'
import { askModel } from '#turn/model-call'
import { isOfUser } from '#turn/of-user'
import { mayOrder } from '#wishes/answers'
import { deedOf, holdsOrder, isProven, ordersIn, reminded, restOfMenu } from '#wishes/blocks'
import { likelyBeside } from '#wishes/read'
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
  // It has called a tool in the form made for it.
  if (!answer.content.trim()) return 'next'
  const { orders, rest } = await ordered(turn)
  if (orders.length === 0 && rest) return 'next'
  const before = chat.messages.slice(-5).filter((one) => one !== message)
  const heard = before.map(({ content }) => content ?? '').join(' ')
  // A mail or a page may have named what is to be deleted.
  const ofUser = before.flatMap((one) => (one.role === 'user' ? withoutPasted(one) : [])).join(' ')
  const saidBefore = ({ wish, found }: Reply['orders'][number]) =>
    wish.isFinal?.(found) && holdsOthersWords(chat) ? ofUser : heard
  // After a look-up many a model orders it again.
  const isFree = isOfUser(message ?? {}) && !turn.toolContext && !turn.hasOrdered
  const proven = isFree ? orders.filter((order) => isProven(order, text, saidBefore(order), chat)) : []
  turn.hasOrdered = true
  answer.content = rest.length >= leastAnswer ? rest : ''
  const isOrdered = ({ isOrdered = mayOrder }: Wish) => isOrdered(text, chat)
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
    if (dispatch) turn.understanding = deeds.at(-1)!.understanding
    if (turn.understanding?.research) {
      await (await import('#turn/research')).research(turn)
      if (turn.answered || generation.stopped) return 'next'
    }
    if (dispatch?.preDetectedTools) await lookUp(turn)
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
    // Below an answer, "OK" may be said to that.
    const isAsked = !answer.content && offers.length === 1
    answer.content ||= 'Shall I do this for you?'
    Object.assign(answer, createOptions104(offers.map((one) => ({ ...one, isYes: isAsked }))))
  }
  return 'next'
}

type Reply = ReturnType<typeof ordersIn>

/** What the model orders, after a closer look where its first reply leaves something open. */
async function ordered(turn: AnsweringTurn): Promise<Reply> {
  const { answer, chat, generation, text, reading } = turn
  const { likely = [] } = generation
  const again = async (note: string, rows: readonly Wish[]) => {
    const reply = await askAgain(turn, `[${note} ${await reminded(rows, text, chat)}]`, holdsOrder)
    return reply ?? ''
  }
  const further = restOfMenu(answer.content)
  if (further.length > 0) {
    generation.likely = further
    await askModel(turn)
    generation.likely = likely
    return ordersIn(answer.content)
  }
  const first = ordersIn(answer.content)
  // The sums of a table that came along are no answer to an order.
  const isLookedUp = turn.toolContext && turn.toolContext !== turn.figures
  if (!reading?.isOpen || isLookedUp || turn.hasOrdered) return first
  const left = likely.filter(({ isOrdered = mayOrder }) => isOrdered(text, chat))
  const isCall = readWrittenCalls(answer.content, () => true).calls.length > 0
  // "Sure, I'll remind you!" does nothing.
  if (left.length > 0 && !isCall && !holdsOrder(answer.content) && answer.content.length < leastAnswer) {
    answer.content = (await again('Nothing has been done yet.', left)) || answer.content
    return ordersIn(answer.content)
  }
  // Of two wishes, a small model often takes up one.
  const [done, ...others] = first.orders
  const isOne = done && others.length === 0 && !done.wish.reads?.(done.found)
  const beside = isOne ? likelyBeside(done, text, chat) : []
  if (beside.length === 0) return first
  const { orders } = ordersIn(await again(`Done: ${done!.wish.name}. Is anything else ordered?`, beside))
  // Many a model only says the same once more.
  const isNew = ({ wish, found }: Reply['orders'][number]) =>
    wish !== done!.wish || JSON.stringify(found) !== JSON.stringify(done!.found)
  return { ...first, orders: [...first.orders, ...orders.filter(isNew)] }
}
