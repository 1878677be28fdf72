import { switchChat } from '#chats/chat'
import { lastSaid } from '#chats/messages/latest-answer'
import { dropAccessAsked } from '#connectors/changes/may-change'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { holdTurn } from '#core/tabs'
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
  delete chat.awaitsAccess
  dropAccessAsked(chat, message)
  save(chat)
  if (state.currentChatId !== chat.id) switchChat(chat.id)
  // The sign-in may have begun on the screen of the service.
  late.closeSettings76?.()
  await carryOutAllowed(chat, message.untilAccess)
}

/** Whoever closes the page that asks, or loads it anew, is asked once more, and no model has to understand it again. */
export async function carryOutAllowed(chat: Chat, allowed: NonNullable<Message['untilAccess']>): Promise<void> {
  const { text, understanding } = allowed
  // Its question marks it anew.
  delete chat.pendingGen57
  await workOn(chat, async (generation) => {
    const messageId20 = chat.messages.findLast(({ role }) => role === 'user')?.id20
    Object.assign(generation, { allowed, messageId20 })
    holdTurn({ generation })
    const how = { files: [], generation, background: false, fromUser: true }
    await applyUnderstanding20(text, chat, { understanding }, how).finally(generation.release)
  })
}

/** Whoever has written since wants something else. */
function waitsFor(tile: string, chat: Chat): boolean {
  const last = chat.messages.at(-1)
  const age = Date.now() - (last?.ts ?? 0)
  return last?.untilAccess?.tile === tile && last === lastSaid(chat) && age >= 0 && age < longest
}
