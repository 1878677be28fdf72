declare module '#core/late' {
  interface Offers {
    /** The offline queue: messages written without a connection wait there and are sent once, in order. */
    shouldQueue(): boolean
    queueMessage(text: string, chatId: string): { id: string } | null
    isQueued(entryId: string | undefined): boolean
    removeQueued20(entryId: string): void
    /** The turn that the queue had started is over, so the next one may go. */
    releaseFlush20(): void
    probeConnection(): void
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
