import { askOnce74 } from '#chats/ask-once'
import { askWhichIsMeant } from '#memory/ask-which-is-meant'
import type { PreparedTurn } from '#talk/turn-record'
import type { Written } from '#wishes/blocks'
import type { Ordered } from '#wishes/read'

declare module '#core/generation' {
  interface Generation {
    /** Orders that have called something otherwise. Written once more, each is still the same. */
    calledOtherwise?: Written[]
  }
}

/**
 * "Die Tonne" is what somebody may call "Put the bins out", and no rule for words knows that. Where not just one thing is called as an
 * order says, a model tells which of what is there is meant: one order for each, as "both bin reminders" are two. None where it is called
 * so, or nobody could tell. Null where the user was asked, and has picked nothing.
 */
export async function calledOtherwise(
  turn: PreparedTurn,
  order: Ordered,
  own: string,
  depth = 0,
): Promise<Ordered[] | null> {
  const { chat, generation } = turn
  const { names, there, meant, isGuess } = order.wish.unmet?.(order.found, order.clause, chat) ?? {}
  if (!names || !there || !meant || there.length === 0 || generation.stopped) return []
  const picked = await askWhichIsMeant({ chat, names, there, own })
  if (!picked?.places.length) return picked && isGuess ? null : []
  const told = picked.places.map((place) => there[place]!.title)
  const those = picked.isOpen ? await chosenOf(told, names[0]!, turn) : told
  if (those.length === 0) return null
  generation.calledOtherwise = [...(generation.calledOtherwise ?? []), order]
  const each = those.length > names.length ? those.map((one) => [one]) : [those]
  const named = each.map((some) => ({ ...order, found: meant(some) }))
  // Once it's known which list "la liste de l'école" is, "la craie" may be the chalk there.
  const isOther = order.wish.unmet?.(named[0]!.found, order.clause, chat)?.names.join() !== names.join()
  const further = isOther && named.length === 1 && depth < 1 ? await calledOtherwise(turn, named[0]!, own, 1) : []
  return further?.length === 0 ? named : further
}

/** By the user: it may be any of these. */
async function chosenOf(those: readonly string[], name: string, { chat }: PreparedTurn): Promise<string[]> {
  const { changesSays } = await import('#connectors/changes/says')
  const buttons = those.map((label, place) => ({ id: String(place), label }))
  const answer = await askOnce74(chat, {
    kind: 'which-thing',
    text: changesSays(chat)('event.which', { name }),
    buttons,
  })
  return those.filter((_, place) => String(place) === answer)
}
