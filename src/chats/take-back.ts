import { guard } from '#core/guard'
import type { Chat, Message } from '#core/records'
import { latestUndo } from '#kit/undo'

/**
 * Before a message is answered anew, perhaps in other words, what its turn has kept or deleted is taken back: "at nine"
 * instead of "at eight" would else be two reminders, and a second answer a second note. Null when there is nothing.
 */
export function takeBackWork(chat: Chat, message: Message): Promise<unknown> | null {
  const undo = latestUndo()
  const after = chat.messages.slice(chat.messages.indexOf(message) + 1)
  const next = after.findIndex(({ role }) => role === 'user')
  const answered = (next < 0 ? after : after.slice(0, next)).at(-1)?.ts ?? 0
  // What was done by hand since then stays.
  const isOfTurn = undo && message.ts && undo.at >= message.ts && undo.at <= answered
  return isOfTurn ? guard('Taking back what came of a message', async () => undo.goBack(), undefined) : null
}

/** What was learnt from a message lies between its time and that of the next one. */
export function timeOf(chat: Chat, message: Message): [from: number, until: number] | null {
  const next = chat.messages.slice(chat.messages.indexOf(message) + 1).find(({ role }) => role === 'user')
  return message.ts ? [message.ts, next?.ts ?? Date.now()] : null
}
