import { type Envelopes, offerAgain, restoreChats76 } from '#core/restore'
import { html, paint } from '#kit/markup'
import { addNotice } from '#kit/notices'
import { findId } from '#kit/page'

/** Nothing is merged in silence: the chats of the backup come back after a yes. */
export function offerRestore76(offered: Envelopes): void {
  if (findId('restoreBanner76')) return
  const bar = document.createElement('div')
  bar.id = 'restoreBanner76'
  bar.className = 'notice-bar'
  bar.setAttribute('role', 'alert')
  const count = Object.keys(offered).length
  paint(
    bar,
    html`<p>Found ${count} backed-up chat(s) on your server. Restore them onto this device?</p>
      <button type="button" class="button quiet restore-no76">Not now</button>
      <button type="button" class="button primary restore-yes76">Restore</button>`,
  )
  // Whoever leaves without an answer is asked again.
  window.addEventListener('pagehide', () => bar.isConnected && offerAgain())
  bar.querySelector('.restore-no76')!.addEventListener('click', () => bar.remove())
  bar.querySelector('.restore-yes76')!.addEventListener('click', () => {
    bar.remove()
    restoreChats76(offered)
  })
  addNotice(bar)
}
