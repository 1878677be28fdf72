import type { Source } from '#chats/message-fields'
import { offer } from '#core/late'
import type { Chat, Message } from '#core/records'
import type { Markup } from '#kit/markup'
import { commitRegenCandidate177 } from '#render/regenerate'

const render = { commitRegenCandidate177 }
type Render = typeof render

declare module '#core/late' {
  interface Offers extends Render {
    stripToolTail(text: string): string
    /** What a model answered, without what is none of it. Empty when nothing was. */
    sanitize(text: string): string
    clearSelection105(): void
    /** Shows the files that wait in the composer. */
    renderPreview(): void
    /** Hands out the message that the composer answers, once, when it stands in this chat. */
    takePending105(chatId: string): { chatId: string; msgId: string } | null
    wireImageViewer(): void
    wireSourcesSheet(): void
    fileCardHtml76(message: Message, kind: 'pdf' | 'zip' | 'file'): Markup | null
    previewCardHtml159(preview: NonNullable<Message['preview159']>): Markup | null
    tileSizeFor76(count: number, base: number): number
    /** An address that can be shown; null when the picture can't be had. */
    resolveImageDisplay76(source: string): Promise<string | null>
    /** Says in place of a picture that it could not be loaded. */
    imgFallback68(picture: HTMLImageElement): void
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
    renderChart68(canvas: HTMLCanvasElement, data: Record<string, unknown>): void
    setReply105(chatId: string, messageId: string): void
    openTray105(row: HTMLElement, message: Message, chat: Chat): void
    toggleReaction105(message: Message, key: string): object | null
  }
}

offer(render)
