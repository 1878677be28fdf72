import { keepDraft } from '#chats/composer-draft'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { findId } from '#kit/page'

const input = () => findId<HTMLTextAreaElement>('promptInput')

export function typedText(): string {
  return input()?.value.trim() ?? ''
}

/** The message stands in the chat now, so its text and its files leave the composer. */
export function emptyComposer(chat: Chat): void {
  const field = input()
  if (field) field.value = ''
  keepDraft(chat, '')
  late.clearAttachments?.()
  refreshComposer()
}

export function refreshComposer(): void {
  late.autosizeComposer76?.()
  late.updateSendBtnState?.()
}
