declare module '#core/late' {
  interface Wishes {
    /** A picture or video has been asked for and its job is not yet on its way. */
    isGenerating(): boolean
    /** False when the file could not be had. */
    genSaveFile137(address: string, name: string): Promise<boolean>
  }
}

export {}
