import { offer } from '#core/late'
import { findAnew } from '#shell/find'
import { setAppMode76 } from '#shell/new-chat'
import { syncPhoneNav175 } from '#shell/rail'
import { offerLostBrowser, offerOnceMore, offerRestore76 } from '#shell/restore-offer'
import { sessionSummary, spendSessionSummary } from '#shell/session-summary'
import { hideStorageFull54, showSavingHeld, showStorageFull54 } from '#shell/storage-banners'

const shell = {
  findAnew,
  offerLostBrowser,
  offerOnceMore,
  offerRestore76,
  sessionSummary,
  setAppMode76,
  spendSessionSummary,
  syncPhoneNav175,
  hideStorageFull54,
  showSavingHeld,
  showStorageFull54,
}
type Shell = typeof shell

declare module '#core/late' {
  interface Offers extends Shell {}
}

offer(shell)
