import { answeredNow } from '#chats/message'
import { postAssistant20 } from '#chats/post'
import { guard } from '#core/guard'
import type { Chat } from '#core/records'
import { isAnswering } from '#core/running'
import { state } from '#core/state'
import { followOtherTabs, stored } from '#core/storage'
import { holdWork, runsElsewhere } from '#core/tabs'
import { wholeChat } from '#core/whole-chats'

declare module '#core/records' {
  interface Chat {
    /** A mail or a change has left for the server, and nobody knows yet what became of it. */
    underWay?: { messageId: string; unknown: string }
  }
}

/** Noted before it leaves: a page that is closed meanwhile never hears the answer. */
export async function whileUnderWay<T>(chat: Chat, unknown: string, send: () => Promise<T>): Promise<T> {
  const messageId = answeredNow(chat)?.id20 ?? 'unknown'
  // After a sign-in no turn holds it, and the tab of that would tell at once that nobody knows what became of it.
  const release = holdWork(messageId)
  chat.underWay = { messageId, unknown }
  try {
    await stored(chat)
    return await send()
  } finally {
    delete chat.underWay
    void stored(chat).finally(release)
  }
}

/** Tells of what was on its way when its page went. Nobody sends it again by itself. */
export function tellOfUnderWay(): void {
  for (const chat of Object.values(state.chats)) {
    if (isLeft(chat)) void guard('Telling of what was on its way', () => tellOf(chat), undefined)
  }
}

const isLeft = (chat: Chat) => chat.underWay !== undefined && !isAnswering(chat.id)

async function tellOf(chat: Chat): Promise<void> {
  if (await runsElsewhere(chat.underWay!.messageId, tellOfUnderWay)) return
  if (!(await followOtherTabs()) || !(await wholeChat(chat.id))) return
  if (state.chats[chat.id] !== chat || !isLeft(chat)) return
  const { unknown } = chat.underWay!
  delete chat.underWay
  await postAssistant20(chat, unknown)
}
