declare module '#core/late' {
  interface Offers {
    /** A picture or video has been asked for and its job is not yet on its way. */
    isGenerating(): boolean
    genHistoryBoot138(): void
  }
}

export {}
