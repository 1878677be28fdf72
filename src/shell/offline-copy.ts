import { composerField } from '#chats/writing/composer'
import { late } from '#core/late'
import { isAnyTurnRunning } from '#core/running'
import { openChat } from '#core/state'
import { page } from '#core/storage'
import { isTemporary } from '#core/temporary'
import { isFileWaiting } from '#files/attachment'
import { hideBanner, showBanner } from '#kit/banners'
import { getState } from '#relay/connection'
import { openLinkedChat } from '#shell/chat-link'
import { sending } from '#studio/at-work'
import { canStop } from '#turn/stop'

const reloaded = 'vexora-sw-controller-reload-175'
const pause = 5000
const tries = 13

/** The worker tells of it while the page may still come up, and is asked once somebody listens. */
export function watchForSavedCopy(): void {
  const id = 'savedCopyBanner76'
  const text = "Saved copy — you're offline, so this is the last saved version. It will update when you're back online."
  navigator.serviceWorker?.addEventListener('message', ({ data }) => {
    if (data?.type === 'vexora-saved-copy' && getState() !== 'connected') showBanner({ id, text, dismissible: true })
  })
  navigator.serviceWorker?.controller?.postMessage({ type: 'vexora-from-copy' })
  // Where only the server was away, the device has been online all the time.
  for (const event of ['online', 'vexora:reconnected']) addEventListener(event, () => hideBanner(id))
}

/** The worker keeps the offline copy. When a new version takes over, the page follows once nothing is running. */
export function registerWorker(): void {
  if (!('serviceWorker' in navigator) || import.meta.env.DEV) return
  const { serviceWorker } = navigator
  const hadController = Boolean(serviceWorker.controller)
  const justReloaded = sessionStorage.getItem(reloaded) === '1'
  sessionStorage.removeItem(reloaded)

  serviceWorker.register(new URL('sw.js', document.baseURI), { updateViaCache: 'none' }).then(
    ({ scope, active }) => console.info('[Vexora] service worker registered:', scope, 'none', active?.scriptURL),
    (error) => console.warn('[Vexora] service worker registration failed:', error),
  )
  serviceWorker.addEventListener('message', ({ data }: MessageEvent<{ type?: string; hash?: string } | null>) => {
    if (data?.type === 'vexora-decided') void late.pushDecisionsPickup153?.().catch(() => undefined)
    if (data?.type !== 'vexora-open') return
    late.closeSettings76?.()
    openLinkedChat(data.hash)
  })

  let issued = false
  serviceWorker.addEventListener('controllerchange', () => {
    if (!hadController || justReloaded || issued || !serviceWorker.controller) return
    issued = true
    reloadWhenIdle(() => isInUse() || isTyping())
  })
}

/** The update check tells of a new version too, so after a minute of work the reload is left to the user. */
export function reloadWhenIdle(isNeeded = isTyping, left = tries): void {
  if (left === 0) return
  if (isAnythingRunning() || isNeeded()) {
    setTimeout(() => reloadWhenIdle(isNeeded, left - 1), pause)
    return
  }
  sessionStorage.setItem(reloaded, '1')
  page.reload()
}

function isAnythingRunning(): boolean {
  const open = openChat()
  if (canStop(open) || isAnyTurnRunning() || sending.size > 0) return true
  // A reload would end these as well: nothing of them is stored.
  return isFileWaiting() || (isTemporary(open) && open!.messages.length > 0)
}

/** A reload would take the page from under the user's hands. */
const isInUse = () => !document.hidden && Boolean(navigator.userActivation?.isActive)

/** It would also take what is typed anywhere but in the composer. */
function isTyping(): boolean {
  const { activeElement: field, hidden } = document
  const isField = field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement
  return !hidden && isField && field !== composerField() && field.value !== ''
}
