import { guard } from '#core/guard'
import { askAfterTalk, auxCall79 } from '#models/small-calls'
import { cut, oneLine } from '#rules/text'
import type { PreparedTurn } from '#talk/turn-record'
import { holdsOrder } from '#wishes/blocks'
import type { Ordered } from '#wishes/read'

const patience = 30_000
const mostTold = 30
const longestReply = 80

/**
 * "Die Tonne" is what somebody may call "Put the bins out", and no rule for words knows that. Where nothing is called as an order
 * says, a model tells which of what is there is meant. Null where it is called so, or none is meant.
 */
export async function calledOtherwise(
  turn: PreparedTurn,
  order: Ordered,
  own: string,
  hasOthersWords: boolean,
  depth = 0,
): Promise<Ordered | null> {
  const { chat, generation } = turn
  const { names, there, meant } = order.wish.unmet?.(order.found, order.clause, chat) ?? {}
  if (!names || !there || !meant || there.length === 0 || generation.stopped) return null
  const told = there.slice(0, mostTold)
  const lines = told.map((name, at) => `${at + 1}. ${cut(oneLine(name), 120)}`).join('\n')
  const called = names.map((name) => `“${cut(oneLine(name), 100)}”`).join(', ')
  const question = `The user has written: “${cut(oneLine(own), 500)}”\n[There are:\n${lines}\nWhich of these does the user call ${called}? Answer “number 1”, or whichever it is, or “none”.]`
  const { signal } = generation.controller
  const form = 'Answer in a word or two.'
  // A mail in the chat could have the model take another one.
  const ask = () =>
    hasOthersWords
      ? auxCall79(question, form, patience, 2, undefined, signal)
      : askAfterTalk(chat, question, form, patience, signal)
  const reply = await guard('Asking a model what a name means', ask, '')
  if (reply.length > longestReply || holdsOrder(reply)) return null
  const those = [...new Set(reply.match(/\d+/g) ?? [])].flatMap((number) => told[Number(number) - 1] ?? [])
  if (those.length === 0 || those.length > names.length) return null
  const named = { ...order, found: meant(those) }
  // Once it's known which list "la liste de l'école" is, "la craie" may be the chalk there.
  const isOther = order.wish.unmet?.(named.found, order.clause, turn.chat)?.names.join() !== names.join()
  return (isOther && depth < 1 && (await calledOtherwise(turn, named, own, hasOthersWords, depth + 1))) || named
}
