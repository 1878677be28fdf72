import { guard } from '#core/guard'
import {
  decided,
  type Envelopes,
  endOffer,
  offerAgain,
  pullHistory76,
  restoreChats76,
  restoreLostBrowser,
} from '#core/restore'
import { html, paint } from '#kit/markup'
import { addNotice, notify20 } from '#kit/notices'
import { findId } from '#kit/page'

/** Nothing is merged in silence: the chats of the backup come back after a yes. */
export function offerRestore76(offered: Envelopes): void {
  const count = Object.keys(offered).filter((id) => !id.startsWith('__')).length
  const found = count > 0 ? `Found ${count} backed-up chat(s) on your server.` : 'Found notes and plans on your server.'
  showOffer(`${found} Restore them onto this device?`, () => restoreChats76(offered))
}

/** The browser has lost its data, and the server on the same machine still has it. */
export function offerLostBrowser(count: number): void {
  const kept = `${count} ${count === 1 ? 'chat' : 'chats'}, with notes, goals and reminders`
  const question = `Your server still has what was on this computer before: ${kept}. Restore it here?`
  showOffer(question, async () => {
    const isRestored = await restoreLostBrowser()
    if (isRestored) setTimeout(lookForMore)
    return isRestored
  })
}

/** Its data may have been lost more than once. */
function lookForMore(): void {
  offerAgain()
  void guard('Looking for more backups', pullHistory76, undefined)
}

function showOffer(question: string, restore: () => Promise<boolean>): void {
  if (findId('restoreBanner76')) return
  const bar = document.createElement('div')
  bar.id = 'restoreBanner76'
  bar.className = 'notice-bar'
  bar.setAttribute('role', 'alert')
  paint(
    bar,
    html`<p>${question}</p>
      <button type="button" class="button quiet restore-no76">Not now</button>
      <button type="button" class="button primary restore-yes76">Restore</button>`,
  )
  // Whoever leaves without an answer is asked again; an answer in another tab counts here too.
  window.addEventListener('storage', ({ key, newValue }) => {
    if (key === decided && newValue === 'done') bar.remove()
  })
  bar.querySelector('.restore-no76')!.addEventListener('click', () => {
    bar.remove()
    endOffer()
  })
  bar.querySelector('.restore-yes76')!.addEventListener('click', async () => {
    bar.remove()
    if (await guard('Restoring the backup', restore, false)) endOffer()
    else notify20('fail', 'That could not be restored just now. You are asked again at the next start.')
  })
  addNotice(bar)
}
