import type { SentFile } from '#chats/messages/message-fields'
import type { Whose } from '#chats/others-words'
import { isAnswering } from '#core/running'
import { state } from '#core/state'
import { findMessage } from '#talk/send-label'
import type { Order } from '#talk/turn-record'
import { start } from '#turn/sending/send'
import { filesOf } from '#turn/sending/send-again'

/**
 * Runs a text as a turn of a chat that need not be open; the screen stays as it is.
 * True when a turn runs there now.
 */
export function sendBackground81(
  chatId: string,
  text: string,
  messageId: string | null = null,
  files: SentFile[] = filesWith(chatId, messageId),
  origin: Order['origin'] = 'user',
  whose: Whose = 'unknown',
): boolean {
  void start({ chatId, text, whose, messageId, files, origin, fresh: false, background: true })
  return isAnswering(chatId)
}

/** A message that stands in the chat already brings its files along. */
function filesWith(chatId: string, messageId: string | null): SentFile[] {
  const chat = state.chats[chatId]
  const message = chat && findMessage(chat, messageId)
  return message ? filesOf(message) : []
}
