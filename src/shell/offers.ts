import { offer } from '#core/late'
import { paintTempTick76, syncTempBanner187 } from '#shell/new-chat'
import { syncPhoneNav175 } from '#shell/rail'
import { offerRestore76 } from '#shell/restore-offer'
import { openTab105 } from '#shell/sections'
import { updateSendBtnState } from '#shell/send-button'
import { sessionSummary, spendSessionSummary } from '#shell/session-summary'
import { openSpaceChannel175, openSpaceProject175, openSpacesPanel175 } from '#shell/spaces'
import { hideStorageFull54, showSavingHeld, showStorageFull54, showStorageNearlyFull } from '#shell/storage-banners'

const shell = {
  openSpaceChannel175,
  openSpaceProject175,
  openSpacesPanel175,
  offerRestore76,
  openTab105,
  paintTempTick76,
  syncPhoneNav175,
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
    openGetAppModal175(): void
    bootH1103(): void
    wireShake105(): void
    wireAttachMenu(): void
    wirePalette(): void
    openPalette103(mode?: 'palette' | 'jump' | 'files'): void
    openFind103(): void
    openShortcuts103(): void
  }
}

offer(shell)
