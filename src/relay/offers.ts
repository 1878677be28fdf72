declare module '#core/late' {
  interface Offers {
    startConnectionMonitor(): void
    postEventBus132(row: Record<string, unknown>): void
    sessionsActivePost132(chatId: string): void
    /** Sends what was written without a connection. */
    flushQueue(): boolean
    /** Messages of a deleted chat must not be sent any more. */
    dropQueuedOf(chatId: string): void
  }
}

export {}
