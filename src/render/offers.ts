declare module '#core/late' {
  interface Offers {
    clearSelection105(): void
    /** Hands out the message that the composer answers, once, when it stands in this chat. */
    takePending105(chatId: string): { chatId: string; msgId: string } | null
    wireImageViewer(): void
    wireSourcesSheet(): void
  }
}

export {}
