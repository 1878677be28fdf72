import { keepDraft } from '#chats/composer-draft'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { clearAttachments } from '#files/attachment'
import { findId } from '#kit/page'
import { autosizeComposer76 } from '#turn/composer-size'

const input = () => findId<HTMLTextAreaElement>('promptInput')

export function typedText(): string {
  return input()?.value.trim() ?? ''
}

/** The message stands in the chat now, so its text and its files leave the composer. */
export function emptyComposer(chat: Chat): void {
  const field = input()
  if (field) field.value = ''
  keepDraft(chat, '')
  clearAttachments()
  refreshComposer()
}

export function refreshComposer(): void {
  autosizeComposer76()
  late.updateSendBtnState?.()
}
