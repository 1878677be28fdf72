import type { Device } from '#core/records'

declare module '#core/records' {
  interface Chat {
    /** The paired device that gets this chat's results, where the user has named one. */
    deliverTo150?: string
  }
}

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
    /** Tells a model of this device, the paired ones, and where results go. */
    deviceContextLine150(): string
    /** The one device of that name. */
    findDevice150(list: readonly Device[], name: string): Device | null
  }
}
