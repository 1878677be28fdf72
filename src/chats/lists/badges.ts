import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { type IconName, icon } from '#kit/icons'
import { html, type Markup } from '#kit/markup'
import { fileCardHtml76 } from '#render/file-cards'

export function badge(text: string, drawing?: IconName): Markup {
  return html`<span class="badge">${drawing && icon(drawing)} ${text}</span>`
}

export function counted(number: number, word: string): string {
  return `${number} ${word}${number === 1 ? '' : 's'}`
}

/** The archive that a message hands over. That of a finished build can also be tried out. */
export function archiveCard(message: Message, chat: Chat): Markup | null | undefined {
  if (!message.zipBlobUrl && !message.zipName) return null
  return late.buildResult?.(message, chat) ?? fileCardHtml76(message, 'zip', chat)
}
