import { type Edited, fieldsGiven } from '#chats/ask-once'
import { postAssistant20 } from '#chats/post'
import type { Chat, Message } from '#core/records'
import { save } from '#core/storage'
import { findMessage } from '#talk/send-label'
import type { Order, PreparedTurn } from '#talk/turn-record'
import { carryOut, workOn } from '#turn/orders/carry-out-orders'
import { asPutRight } from '#turn/others/shown-first'
import { turnSays } from '#turn/says'

/**
 * “I would remind you like this. Is it right?”, and the user has asked something else first, or looks at it again the next day: what the card shows is kept by
 * its button as before. False where it was kept already.
 */
export async function keepShown(chat: Chat, message: Message, { choice, fields: given }: Edited): Promise<boolean> {
  const { toKeep, confirm74: card } = message
  if (!toKeep || !card || card.resolved) return false
  const fields = fieldsGiven(card.editable, given)
  Object.assign(card, { resolved: choice, fields })
  delete message.toKeep
  save(chat)
  if (choice !== 'yes') {
    await postAssistant20(chat, turnSays(chat)('given.left'))
    return true
  }
  const { clause: text } = toKeep
  const { writtenAt } = card.editable?.find(({ id }) => id === 'when') ?? {}
  const asked = findMessage(chat, message.turnId177)
  await workOn(chat, (generation) => {
    const order: Order = { text, whose: 'typed', files: [], fresh: false, chatId: chat.id }
    const turn: PreparedTurn = {
      ...{ order, text, files: [], chatId: chat.id, message: asked, confirmed: true, pending: false, chat, generation },
      ...{ runId: '', startedAt: Date.now(), readable: [], failed: [], filesOnly: false },
    }
    return carryOut(turn, [{ text, understanding: asPutRight(toKeep, fields, writtenAt) }])
  })
  return true
}
