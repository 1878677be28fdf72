import { offer } from '#core/late'
import type { Chat, Message } from '#core/records'
import '#render/row-works'
import '#render/widgets'
import { renderPreview, tileSizeFor76 } from '#render/attachment-tiles'
import { renderChart68 } from '#render/charts'
import { sanitize, stripToolTail } from '#render/clean-up'
import { fileCardHtml76, imgFallback68, previewCardHtml159, resolveImageDisplay76 } from '#render/file-cards'
import { openFilePreview } from '#render/file-preview'
import { closeLightbox, openLightbox } from '#render/lightbox'
import { VexoraViewer105 } from '#render/media-viewer'
import { commitRegenCandidate177 } from '#render/regenerate'
import { openSourcesSheet } from '#render/sources-sheet'

const render = {
  VexoraViewer105,
  closeLightbox,
  commitRegenCandidate177,
  fileCardHtml76,
  imgFallback68,
  openFilePreview,
  openLightbox,
  openSourcesSheet,
  previewCardHtml159,
  renderChart68,
  renderPreview,
  resolveImageDisplay76,
  sanitize,
  stripToolTail,
  tileSizeFor76,
}
type Render = typeof render

declare module '#core/late' {
  interface Offers extends Render {
    clearSelection105(): void
    /** Hands out the message that the composer answers, once, when it stands in this chat. */
    takePending105(chatId: string): { chatId: string; msgId: string } | null
    setReply105(chatId: string, messageId: string): void
    /** Whether something of the message may be deleted, which the user is asked where others rely on it. */
    deleteGate105(chat: Chat, message: Message): Promise<boolean>
    openTray105(row: HTMLElement, message: Message, chat: Chat): void
    toggleReaction105(message: Message, key: string): object | null
  }
}

offer(render)
