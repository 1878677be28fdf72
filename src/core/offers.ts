declare module '#core/late' {
  interface Offers {
    /** The backup follows each save after a short wait. */
    scheduleSync76(): void
    pullHistory76(): Promise<void>
    syncPush76(): Promise<void>
    ensureThisDevice150(): void
    isPaired150(): boolean
    announceDevices150(): Promise<void>
    scheduleSharedPull150(): void
  }
}

export {}
