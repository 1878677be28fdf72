declare module '#core/late' {
  interface Offers {
    buildStop(chatId: string): void
    /** What a tab opened to build one app keeps in place of the whole state. */
    runnerPayload(): unknown
    initRunner(): Promise<boolean>
    resumePending57(atStart: boolean): void
  }
}

export {}
