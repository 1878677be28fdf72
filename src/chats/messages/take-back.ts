import { messageKey } from '#chats/message'
import { lastSaid } from '#chats/messages/latest-answer'
import { readDeviceText } from '#core/device-store'
import { guard } from '#core/guard'
import type { Chat, Message } from '#core/records'
import { latestUndo, undoneSince, undosOf } from '#kit/undo'

type Undo = ReturnType<typeof undosOf>[number]

/**
 * Before a message is answered anew, perhaps in other words, what its turn has kept or deleted is taken back: "at nine"
 * instead of "at eight" would else be two reminders, and a second answer a second note. Null when there is nothing.
 */
export function takeBackWork(chat: Chat, message: Message): Promise<unknown> | null {
  const id = messageKey(message)
  // The page forgets its ways back at a reload, and sooner where much was done since.
  const isNoted = Boolean(id && readDeviceText('vexora_came_v1')?.includes(JSON.stringify(id)))
  const undos = undosOfTurn(chat, message).filter((undo) => !(isNoted && undo.isNoted))
  if (undos.length === 0 && !isNoted) return null
  const work = async () => {
    await takeBack(undos)
    if (isNoted) await (await import('#memory/undo-of-message')).takeBackWhatCame(id)
  }
  return guard('Taking back what came of a message', work, undefined)
}

/** All that its turn has kept, changed or deleted. What was done by hand since then stays. */
function undosOfTurn(chat: Chat, message: Message): Undo[] {
  const after = chat.messages.slice(chat.messages.indexOf(message) + 1)
  const next = after.findIndex(({ role }) => role === 'user')
  const answered = (next < 0 ? after : after.slice(0, next)).at(-1)?.ts ?? 0
  return message.ts ? undosOf(message.ts, answered) : []
}

/** What "undo" means in a chat: what was done last, with all else that the same message has ordered. */
export function latestWork(chat: Chat): Undo[] {
  const latest = latestUndo(chat.id)
  if (!latest) return []
  const message = chat.messages.findLast(({ role, ts = 0 }) => role === 'user' && ts <= latest.at)
  const together = message ? undosOfTurn(chat, message) : []
  return together.includes(latest) ? together : [latest]
}

/** What "put it back" means right behind an undo, in words or by its button. */
export function justUndone(chat: Chat): ReturnType<typeof undoneSince> {
  const before = chat.messages.filter(({ role }) => role === 'user').at(-2)
  const undone = before ? undoneSince(before.ts ?? 0) : []
  const last = lastSaid(chat)
  const isOfThisChat = undone[0] && last && (last.reminderId || last.ts >= undone[0].at)
  return isOfThisChat ? undone : []
}

/** One after the other: each begins where the one before has left off. */
export async function takeBack(undos: readonly Undo[]): Promise<void> {
  for (const undo of undos) await undo.goBack()
}

/** What was learnt from a message lies between its time and that of the next one. */
export function timeOf(chat: Chat, message: Message): [from: number, until: number] | null {
  const next = chat.messages.slice(chat.messages.indexOf(message) + 1).find(({ role }) => role === 'user')
  return message.ts ? [message.ts, next?.ts ?? Date.now()] : null
}
