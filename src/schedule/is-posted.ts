import { lastSaid } from '#chats/messages/latest-answer'
import { type ActivityKind, VexoraActivity102 } from '#core/done-by-itself'
import { guard } from '#core/guard'
import type { Chat } from '#core/records'
import { shorten } from '#rules/text'

/** What is posted while nobody has asked counts only once it stands in the chat. These are for all who post so. */

export function postedContains102(chat: Chat | null | undefined, needle: string): boolean {
  const last = lastSaid(chat)
  return typeof last?.content === 'string' && last.content.includes(needle)
}

export function recordBg102(kind: ActivityKind, text: string, chatId?: string | null): void {
  guard('Noting what was done', () => void VexoraActivity102.record(kind, text, chatId), undefined)
}

export function quoted102(text: string | null | undefined): string {
  const said = text?.trim()
  return said ? `"${shorten(said, 60)}"` : ''
}

export function chatTitle102(chat: Pick<Chat, 'title'> | null | undefined): string {
  return shorten(chat?.title || 'Untitled', 40)
}
