import { decided, type Envelopes, endOffer, restoreChats76 } from '#core/restore'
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
  // Whoever leaves without an answer is asked again; an answer in another tab counts here too.
  window.addEventListener('storage', ({ key, newValue }) => {
    if (key === decided && newValue) bar.remove()
  })
  const answer = () => {
    bar.remove()
    endOffer()
  }
  bar.querySelector('.restore-no76')!.addEventListener('click', answer)
  bar.querySelector('.restore-yes76')!.addEventListener('click', () => {
    answer()
    void restoreChats76(offered)
  })
  addNotice(bar)
}
