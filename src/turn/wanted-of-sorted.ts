import type { Reading } from '#talk/latest-understanding'
import type { PreparedTurn } from '#talk/turn-record'
import { judge } from '#turn/is-it-wanted'
import { isOfUser } from '#turn/of-user'
import { deedsOf, isFree, toAnswer, type Written } from '#wishes/blocks'
import { askedBeside, asksBeside } from '#wishes/clauses'
import type { Intent, Understanding } from '#wishes/intents'
import { isToldAsOrder } from '#wishes/told'

const talk: readonly Intent[] = ['chat', 'question', 'general_task', 'amend_answer']

/** Of what a quick model has ordered, that which the user wants done now. The rest of the message is left for an answer. */
export async function asWanted(turn: PreparedTurn, reading: Reading): Promise<Reading> {
  const { orders = [], understanding } = reading
  if (orders.length === 0) return reading
  const { chat, text } = turn
  const question = questionIn(understanding, text)
  const ordered = text.replace(question, '').trim()
  const { wanted, left } = isOfUser(turn.message ?? {})
    ? await judge(turn, orders, ordered)
    : { wanted: ofRoutine(orders, ordered), left: [] }
  turn.left = left
  const deeds = deedsOf(wanted, chat)
  const clauses = wanted.map(({ clause }) => clause)
  const asked = question || askedBeside(text, clauses)
  if (!talk.includes(understanding.intent)) deeds.push({ text: ordered, understanding })
  if (deeds.length === 0) return reading
  return { ...reading, understanding: deeds[0]!.understanding, deeds: [...deeds, ...(asked ? [toAnswer(asked)] : [])] }
}

/** What a routine does the user has ordered before, and the branches know what they may do then. */
const ofRoutine = (orders: readonly Written[], clause: string) =>
  orders.filter((order) => order.wish.order !== undefined || isFree(order)).map((order) => ({ ...order, clause }))

/** Some models name the order once more. */
function questionIn({ question = '' }: Understanding, text: string): string {
  const isAsked = question !== text.trim() && text.includes(question)
  return isAsked && (asksBeside(question, text) || !isToldAsOrder(question)) ? question : ''
}
