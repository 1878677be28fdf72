declare module '#core/late' {
  interface Offers {
    /** A small question to a model. The answer is empty when no service gave one. */
    auxCall79(
      prompt: string,
      system: string,
      timeoutMs?: number,
      leastLength?: number,
      purpose?: string,
    ): Promise<string>
    startBuildChat(): void
  }
}

export {}
