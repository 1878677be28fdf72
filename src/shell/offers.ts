import { offer } from '#core/late'
import { updateSendBtnState } from '#shell/send-button'
import { sessionSummary, spendSessionSummary } from '#shell/session-summary'
import { hideStorageFull54, showSavingHeld, showStorageFull54, showStorageNearlyFull } from '#shell/storage-banners'

const shell = {
  sessionSummary,
  spendSessionSummary,
  updateSendBtnState,
  hideStorageFull54,
  showSavingHeld,
  showStorageFull54,
  showStorageNearlyFull,
}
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
    wireLinks(): void
    wireAttachMenu(): void
    wireNewChat(): void
    wireSidebar(): void
    wireAppMode(): void
    wirePalette(): void
    openPalette103(mode?: 'palette' | 'jump' | 'files'): void
    openFind103(): void
    openShortcuts103(): void
    toggleSidebar161(): void
    /** Closes the topmost thing, or goes back a step. True when there was one. */
    handleBack(): boolean
  }
}

offer(shell)
