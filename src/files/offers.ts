import { offer } from '#core/late'
import type { Chat } from '#core/records'
import { clearAttachments } from '#files/attachment'

const files = { clearAttachments }
type Files = typeof files

declare module '#core/late' {
  interface Offers extends Files {
    downscaleImageDataUrl76(dataUrl: string): Promise<string | null>
    fileStore20: { get(id: string): Promise<{ text: string } | null> }
    /** Gives up the chat's stored files, as far as no other chat refers to them. */
    releaseChatFiles76(chat: Chat): void
    /** The open chat's banner when it came from a shared link, else none. */
    maybeShowSharedBanner159(): void
    /** Removes stored files that no message points at any more. */
    pruneFileStore76(): Promise<void>
    loadHighlighter76(): Promise<boolean>
    /** The composer's way in for picked, dropped and pasted files. */
    handleFiles(files: File[]): Promise<void>
    noteCompactionSkip72(chat: Chat, reason: string): void
  }
}

offer(files)
