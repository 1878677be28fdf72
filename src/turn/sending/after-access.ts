import { switchChat } from '#chats/chat'
import { lastSaid } from '#chats/messages/latest-answer'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { wholeChat } from '#core/whole-chats'
import { workOn } from '#turn/orders/carry-out-orders'
import { applyUnderstanding20 } from '#understand/carry-out'

/** A sign-in lasts five minutes. Whoever allows something there an hour later has other things in mind. */
const longest = 10 * 60_000

/** What was ordered before a service let the app do it goes on as soon as it does, with the question that it always asks. */
export async function goOnWithAccess(tile: string): Promise<void> {
  // After a sign-in the page may be a new one, which has another chat open and knows little of the rest.
  const marked = Object.values(state.chats).filter(({ awaitsAccess }) => awaitsAccess)
  const all = await Promise.all(marked.map(({ id }) => wholeChat(id)))
  const waiting = all.flatMap((chat) => (chat && waitsFor(tile, chat) ? chat : []))
  const chat = waiting.sort((one, other) => lastSaid(other)!.ts - lastSaid(one)!.ts)[0]
  const message = lastSaid(chat)
  if (!chat || !message?.untilAccess) return
  const { text, understanding } = message.untilAccess
  delete message.untilAccess
  delete chat.awaitsAccess
  save(chat)
  if (state.currentChatId !== chat.id) switchChat(chat.id)
  await workOn(chat, (generation) =>
    applyUnderstanding20(text, chat, { understanding }, { files: [], generation, background: false, fromUser: true }),
  )
}

/** Whoever has written since wants something else. */
function waitsFor(tile: string, chat: Chat): boolean {
  const last = chat.messages.at(-1)
  const age = Date.now() - (last?.ts ?? 0)
  return last?.untilAccess?.tile === tile && last === lastSaid(chat) && age >= 0 && age < longest
}
