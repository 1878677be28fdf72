import type { SentFile } from '#chats/message-fields'
import { isAnswering } from '#core/running'
import type { Order } from '#turn/context'
import { start } from '#turn/send'

/**
 * Runs a text as a turn of a chat that need not be open; the screen stays as it is.
 * True when a turn runs there now.
 */
export function sendBackground81(
  chatId: string,
  text: string,
  messageId: string | null = null,
  files: SentFile[] = [],
  origin: Order['origin'] = 'user',
): boolean {
  void start({ chatId, text, messageId, files, origin, fresh: false, background: true })
  return isAnswering(chatId)
}
