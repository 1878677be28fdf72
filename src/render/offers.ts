import type { Chat, Message } from '#core/records'

declare module '#core/late' {
  interface Offers {
    stripToolTail(text: string): string
    /** Puts a new answer in the place of the one that is being regenerated. True when it did. */
    commitRegenCandidate177(chat: Chat, answer: Message, message: Message | null): boolean
    clearSelection105(): void
    /** Shows the files that wait in the composer. */
    renderPreview(): void
    /** Hands out the message that the composer answers, once, when it stands in this chat. */
    takePending105(chatId: string): { chatId: string; msgId: string } | null
    wireImageViewer(): void
    wireSourcesSheet(): void
  }
}
