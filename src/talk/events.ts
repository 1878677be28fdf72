import { logChatEvent20 } from '#chats/event-log'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import type { EventRecord } from '#rules/records/event-log'
import { setFeedLive83 } from '#talk/progress'

/** Puts on record what a turn does, and shows its title while the chat is on the screen. */
export function logTurnEvent83(
  chat: Chat,
  runId: string | null | undefined,
  type: string,
  data: Record<string, unknown>,
): EventRecord | null {
  const record = logChatEvent20(chat, type, { runId: runId || null, ...data })
  // That it was read is no news by the time that words are coming.
  if (type !== 'understanding' && chat.id === state.currentChatId && typeof data.title === 'string' && data.title) {
    setFeedLive83(data.title)
  }
  return record
}
