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
    /** What the backup and the user's public keys lie under; paired devices share it. */
    syncKey150(): string
  }
}

export {}
