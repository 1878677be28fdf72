import { offer } from '#core/late'
import { hideStorageFull54, showSavingHeld, showStorageFull54, showStorageNearlyFull } from '#shell/storage-banners'

const shell = { hideStorageFull54, showSavingHeld, showStorageFull54, showStorageNearlyFull }
type Shell = typeof shell

declare module '#core/late' {
  interface Offers extends Shell {
    /** Both follow the temporary mode: its banner, and the button that begins and ends it. */
    syncTempBanner187(): void
    paintTempTick76(): void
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

offer(shell)
