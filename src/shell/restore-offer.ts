import { syncPush76 } from '#core/backup'
import { guard } from '#core/guard'
import { type Envelopes, pullHistory76, restoreChats76, restoreLostBrowser } from '#core/restore'
import { decided, endOffer, isAnswered, isUnanswered, offerAgain, refuseOffer } from '#core/restore-answer'
import { shows } from '#core/shows'
import { openChat, state } from '#core/state'
import { isPaired150 } from '#core/sync-key'
import { momentOf } from '#core/when'
import { hideBanner, showBanner } from '#kit/banners'
import { confirmDlg132 } from '#kit/dialogs'
import { notify20 } from '#kit/notices'
import { findId } from '#kit/page'

const id = 'restoreBanner76'

/** Nothing is merged in silence: the chats of the backup come back after a yes, which the user may have said already. */
export function offerRestore76(offered: Envelopes, isWanted = false): void {
  const restore = () => restoreChats76(offered)
  if (isWanted) return void accept(restore)
  const ids = Object.keys(offered).filter((id) => !id.startsWith('__'))
  const count = ids.length
  // Somebody has restored an older backup, and wonders what there still is to be restored.
  const areHere = count > 0 && ids.every((id) => state.chats[id])
  const found = count > 0 ? `Found ${count} backed-up chat(s) on your server.` : 'Found notes and plans on your server.'
  const newer = 'Your server has newer messages of the chats that are here. Add them?'
  showOffer(areHere ? newer : `${found} Restore them onto this device?`, restore)
}

/**
 * This browser may have lost its data, and the server on the same machine still has it. It may as well be a new one beside
 * that of somebody else, so nothing is told of what is there before the user has said that it is theirs.
 */
export function offerLostBrowser({ chats, seenAt }: { chats: number; seenAt: number }): void {
  const kept = `${chats} ${chats === 1 ? 'chat' : 'chats'}, with notes, goals, reminders and connected accounts`
  const whose = `Your server keeps ${kept}, of a browser on this computer that was last open ${momentOf(seenAt)}. If somebody else uses Vexora here, that may be theirs: take it only if it is yours. It then moves here.`
  const question = 'Was what you had in this browser cleared? Your server may still have it.'
  const restore = async () => {
    if (!(await confirmDlg132('Is this yours?', whose, 'It is mine', 'primary'))) return null
    const restored = await restoreLostBrowser()
    if (restored) setTimeout(lookForMore)
    if (restored?.wasPaired) showBanner({ id: 'pairAgain', text: pairAgain, dismissible: true })
    return restored !== null
  }
  showOffer(question, restore, 'lost')
}

/** When the offer was shown that may be for somebody else, or 0. */
let lostSince = 0

/** Whoever begins to write in a new browser has missed nothing. The next start asks again, and Settings still has it. */
shows(() => {
  if (lostSince === 0 || (openChat()?.messages.at(-1)?.ts ?? 0) < lostSince) return
  lostSince = 0
  hideBanner(id)
})

const pairAgain =
  'Everything is back, but this browser is no longer paired. Enter the code of your other device under Settings → Devices, and both hold the same again.'

/** From Settings, where whoever has said "Not now" finds it again. False when there is nothing to bring back, null when nobody could say. */
export async function offerOnceMore(): Promise<boolean | null> {
  // Paired devices have the same all the time, but for one that was reset.
  if (isPaired150()) {
    endOffer()
    await syncPush76()
    return false
  }
  offerAgain()
  await pullHistory76()
  return isUnanswered() || (isAnswered() ? false : null)
}

/** Its data may have been lost more than once. */
function lookForMore(): void {
  offerAgain()
  void guard('Looking for more backups', pullHistory76, undefined)
}

/** Answers null when the user doesn't want it after all. */
type Restore = () => Promise<boolean | null>

async function accept(restore: Restore): Promise<void> {
  hideBanner(id)
  const isRestored = await guard('Restoring the backup', restore, false)
  if (isRestored) endOffer()
  else if (isRestored === null) refuseOffer()
  else notify20('fail', 'That could not be restored just now. You are asked again at the next start.')
}

function showOffer(text: string, restore: Restore, turn: 'backup' | 'lost' = 'backup'): void {
  // Looked for again, it is mostly the same. After pairing, what the other device has takes the place of a lost browser's.
  if (findId(id)?.querySelector('p')?.textContent === text) return
  const hide = () => hideBanner(id)
  lostSince = turn === 'lost' ? Date.now() : 0
  // Whoever leaves without an answer is asked again; an answer in another tab counts here too.
  window.addEventListener('storage', ({ key, newValue }) => {
    if (key === decided && newValue !== 'asked') hide()
  })
  const refuse = () => {
    hide()
    refuseOffer()
  }
  // One in its place has a turn of its own.
  hide()
  showBanner({
    id,
    text,
    turn,
    buttons: [
      { label: 'Not now', name: 'restore-no76', press: refuse },
      { label: 'Restore', name: 'restore-yes76', press: () => accept(restore) },
    ],
  })
}
