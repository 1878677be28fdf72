import type { Source } from '#chats/message-fields'
import { offer } from '#core/late'
import type { Chat, Message } from '#core/records'
import '#render/row-works'
import '#render/widgets'
import { renderChart68 } from '#render/charts'
import { sanitize, stripToolTail } from '#render/clean-up'
import { fileCardHtml76, imgFallback68, previewCardHtml159, resolveImageDisplay76 } from '#render/file-cards'
import { commitRegenCandidate177 } from '#render/regenerate'

const render = {
  commitRegenCandidate177,
  fileCardHtml76,
  imgFallback68,
  previewCardHtml159,
  renderChart68,
  resolveImageDisplay76,
  sanitize,
  stripToolTail,
}
type Render = typeof render

declare module '#core/late' {
  interface Offers extends Render {
    clearSelection105(): void
    /** Shows the files that wait in the composer. */
    renderPreview(): void
    /** Hands out the message that the composer answers, once, when it stands in this chat. */
    takePending105(chatId: string): { chatId: string; msgId: string } | null
    wireImageViewer(): void
    wireSourcesSheet(): void
    tileSizeFor76(count: number, base: number): number
    openLightbox(address: string, name?: string): void
    openFilePreview(
      name: string,
      url: string | null,
      message: Message,
      onSaved: () => void,
      options?: { makeBlob?: () => Promise<Blob | null>; zipFiles?: { name: string; body: string }[] },
    ): Promise<void>
    /** `focus` is the number of a citation, or 0. */
    openSourcesSheet(sources: readonly Source[], focus: number): void
    setReply105(chatId: string, messageId: string): void
    openTray105(row: HTMLElement, message: Message, chat: Chat): void
    toggleReaction105(message: Message, key: string): object | null
  }
}

offer(render)
