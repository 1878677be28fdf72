declare module '#core/late' {
  interface Wishes {
    postEventBus132(row: Record<string, unknown>): void
    sessionsActivePost132(chatId: string): void
  }
}

export {}
