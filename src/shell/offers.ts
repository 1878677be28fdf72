/*
 * Offers the shell's functions through late, so that other parts can call them without importing
 * the shell; those of restore-offer are loaded at their first call.
 */
import { offer, onFirstCall } from '#core/late'
import { findAnew } from '#shell/find-in-chat'
import { pickMode111 } from '#shell/mode-menu'
import { setAppMode76 } from '#shell/new-chat'
import { syncPhoneNav175 } from '#shell/rail'
import { sessionSummary, spendSessionSummary } from '#shell/session-summary'
import { hideStorageFull54, showSavingHeld, showStorageFull54 } from '#shell/storage-banners'

const shell = {
  findAnew,
  ...onFirstCall(() => import('#shell/restore-offer'), 'offerLostBrowser', 'offerOnceMore', 'offerRestore76'),
  pickMode111,
  sessionSummary,
  setAppMode76,
  spendSessionSummary,
  syncPhoneNav175,
  hideStorageFull54,
  showSavingHeld,
  showStorageFull54,
}
/**
 * Taken from the object itself, so a function added there is typed in late as well.
 */
type Shell = typeof shell

declare module '#core/late' {
  interface Offers extends Shell {}
}

offer(shell)
