declare module '#core/late' {
  interface Offers {
    startConnectionMonitor(): void
    postEventBus132(row: Record<string, unknown>): void
  }
}

export {}
