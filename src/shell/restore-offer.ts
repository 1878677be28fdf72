import { guard } from '#core/guard'
import { type Envelopes, pullHistory76, restoreChats76, restoreLostBrowser } from '#core/restore'
import { decided, endOffer, offerAgain, refuseOffer } from '#core/restore-answer'
import { hideBanner, showBanner } from '#kit/banners'
import { notify20 } from '#kit/notices'
import { findId } from '#kit/page'

const id = 'restoreBanner76'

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

function showOffer(text: string, restore: () => Promise<boolean>): void {
  if (findId(id)) return
  const hide = () => hideBanner(id)
  // Whoever leaves without an answer is asked again; an answer in another tab counts here too.
  window.addEventListener('storage', ({ key, newValue }) => {
    if (key === decided && newValue !== 'asked') hide()
  })
  const refuse = () => {
    hide()
    refuseOffer()
  }
  const accept = async () => {
    hide()
    if (await guard('Restoring the backup', restore, false)) endOffer()
    else notify20('fail', 'That could not be restored just now. You are asked again at the next start.')
  }
  showBanner({
    id,
    text,
    turn: 'backup',
    buttons: [
      { label: 'Not now', name: 'restore-no76', press: refuse },
      { label: 'Restore', name: 'restore-yes76', press: accept },
    ],
  })
}
