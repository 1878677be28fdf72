import { composerField } from '#chats/writing/composer'
import { firstChat, letGoOfDraft } from '#chats/writing/composer-draft'
import { autosizeComposer76 } from '#chats/writing/composer-size'
import type { Chat } from '#core/records'
import { repaint } from '#core/shows'
import { clearAttachments } from '#files/attachment'

/** The message stands in the chat now, so its text and its files leave the composer. */
export function emptyComposer(chat: Chat): void {
  clearAttachments()
  emptyText(chat)
}

/** Its files stay for the next message. */
export function emptyText(chat: Chat): void {
  const field = composerField()
  if (field) field.value = ''
  void letGoOfDraft(chat)
  void letGoOfDraft(firstChat)
  refreshComposer()
}

export function refreshComposer(): void {
  autosizeComposer76()
  repaint()
}
