declare module '#core/late' {
  interface Offers {
    syncModelChip76(): void
  }
}

export {}
