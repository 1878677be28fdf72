declare module '#core/late' {
  interface Offers {
    maybeLearn(text: string): void
    addFact(text: string): void
    recallFacts(text: string): string[]
    extractFacts(text: string): Promise<void>
    renderMemoryPane20(): void
    renderMemory69(): void
    coreMemory(): string
    /** What was true before, for questions about the past. */
    formerForQuestion85(text: string, userOnly?: boolean): string[]
  }
}

export {}
