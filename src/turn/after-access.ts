import { lastSaid } from '#chats/latest-answer'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { wholeChat } from '#core/whole-chats'
import { workOn } from '#turn/carry-out-orders'
import { applyUnderstanding20 } from '#understand/carry-out'

/** A sign-in lasts five minutes. Whoever allows something there an hour later has other things in mind. */
const longest = 10 * 60_000

/** What was ordered before a service let the app do it goes on as soon as it does, with the question that it always asks. */
export async function goOnWithAccess(tile: string): Promise<void> {
  // After a sign-in the page may be a new one.
  if (state.currentChatId) await wholeChat(state.currentChatId)
  const chat = Object.values(state.chats).find((chat) => waitsFor(tile, chat))
  const message = lastSaid(chat)
  if (!chat || !message?.untilAccess) return
  const { text, understanding } = message.untilAccess
  delete message.untilAccess
  save(chat)
  await workOn(chat, (generation) =>
    applyUnderstanding20(text, chat, { understanding }, { files: [], generation, background: false, fromUser: true }),
  )
}

/** Whoever has written since wants something else. */
function waitsFor(tile: string, chat: Chat): boolean {
  const last = chat.messages.at(-1)
  return last?.untilAccess?.tile === tile && last === lastSaid(chat) && Date.now() - last.ts < longest
}
