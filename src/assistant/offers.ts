declare module '#core/late' {
  interface Offers {
    syncModelChip76(): void
    /** Tells the model which service answers. */
    providerContextLine20(model: string): string
  }
}

export {}
