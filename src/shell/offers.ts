import type { Hold } from '#core/storage'

declare module '#core/late' {
  interface Offers {
    /** Both follow the temporary mode: its banner, and the button that begins and ends it. */
    syncTempBanner187(): void
    paintTempTick76(): void
    showStorageFull54(): void
    hideStorageFull54(): void
    showStorageNearlyFull(): void
    showSavingHeld(reason: Hold): void
    revealInstallButtons93(): void
    bootH1103(): void
    renderStrip105(): void
    wireShake105(): void
    wireSendButton(): void
    startStallWatcher(): void
    wireEnterKey(): void
    wireLinks(): void
    wireComposer(): void
    wireAttachMenu(): void
    wireNewChat(): void
    wireSidebar(): void
    wireAppMode(): void
    wirePalette(): void
    openPalette103(): void
    wireShortcuts(): void
  }
}
