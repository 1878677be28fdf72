declare module '#core/late' {
  interface Offers {
    startConnectionMonitor(): void
  }
}

export {}
