import { offer } from '#core/late'
import { paintTempTick76, syncTempBanner187 } from '#shell/new-chat'
import { updateSendBtnState } from '#shell/send-button'
import { sessionSummary, spendSessionSummary } from '#shell/session-summary'
import { hideStorageFull54, showSavingHeld, showStorageFull54, showStorageNearlyFull } from '#shell/storage-banners'

const shell = {
  paintTempTick76,
  syncTempBanner187,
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
    openSpaceProject175(id: string): void
    openTab105(section: string): void
    bootH1103(): void
    renderStrip105(): void
    wireShake105(): void
    wireAttachMenu(): void
    wirePalette(): void
    openPalette103(mode?: 'palette' | 'jump' | 'files'): void
    openFind103(): void
    openShortcuts103(): void
  }
}

offer(shell)
