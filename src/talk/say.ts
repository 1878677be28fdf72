import { postAssistant20 } from '#chats/post'
import type { Chat, Message } from '#core/records'
import { newestGeneration } from '#core/running'
import { isKeptSince } from '#core/storage'
import { kitSays } from '#kit/says'
import type { Dispatch } from '#talk/turn-record'

/** Posts a line that completes the turn: it may say "Saved", so it comes when that is true, or else another does. */
export async function say(chat: Chat, line: string, fields?: Partial<Message>): Promise<Dispatch> {
  const isKept = await isKeptSince(newestGeneration(chat.id)?.t0 ?? Date.now())
  await postAssistant20(chat, isKept ? line : kitSays(chat)('notSaved'), fields)
  return { handled: true }
}

/** The message wants more than words, and nothing took it. A model would gladly claim that it was done. */
export const nothingDone: Dispatch = {
  handled: false,
  note: '[Nothing has been done for this message. Where it wants more than words, say plainly that you cannot do it here.]',
}

export const workFailed: Dispatch = {
  handled: false,
  note: '[What was tried for this message has failed. Say so plainly, and never say or imply that it was done.]',
}
