declare module '#core/late' {
  interface Offers {
    maybeLearn(text: string): void
    addFact(text: string): void
    recallFacts(text: string): string[]
    extractFacts(text: string): Promise<void>
    renderMemoryPane20(): void
    renderMemory69(): void
  }
}

export {}
