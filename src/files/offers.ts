declare module '#core/late' {
  interface Offers {
    /** Removes stored files that no message points at any more. */
    pruneFileStore76(): Promise<void>
    loadHighlighter76(): Promise<boolean>
    /** The composer's way in for picked, dropped and pasted files. */
    handleFiles(files: File[]): Promise<void>
  }
}

export {}
