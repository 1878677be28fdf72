declare module '#core/late' {
  interface Offers {
    renderMemoryPane20(): void
    renderMemory69(): void
  }
}

export {}
