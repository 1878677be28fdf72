/*
 * Tells the user when the store is full or when saving is held back, and offers the ways out.
 * `showSavingHeld` shows the banner at once and adds a local copy when one is found;
 * `offerServerCopy` adds the number of chats on the server. Both pass their news through
 * `showHeld`, which merges it into the shared `held` and draws the banner again, so neither
 * finding wipes out the other.
 */
import { readCopy } from '#core/copies'
import { readDeviceText } from '#core/device-store'
import { guard } from '#core/guard'
import { countBackedUp } from '#core/restore'
import { type Hold, MIGRATION_COPY, page, replaceStored, savingHeld, startAfresh } from '#core/storage'
import { showBanner } from '#kit/banners'
import { confirmDlg132 } from '#kit/dialogs'
import { notify20 } from '#kit/notices'
import { findId } from '#kit/page'
import { exportSettings131 } from '#settings/backup/file'

export function showStorageFull54(): void {
  findId('storageFull54')?.classList.remove('hidden')
}

export function hideStorageFull54(): void {
  findId('storageFull54')?.classList.add('hidden')
}

const reasons: Partial<Record<Hold, string>> = {
  unreadable:
    "Your saved chats can't be read on this device. Nothing has been deleted, and nothing is saved until you choose what to do.",
  newer:
    'Your saved chats were made by a newer version of Vexora. Nothing has been deleted — update the app to open them. Until then, nothing you write here is saved.',
}

/** What the banner tells, with the ways back that have been found. */
let held = { text: '', copy: '', chats: 0 }

/** Stays until the user has chosen, since everything said meanwhile is lost. */
export async function showSavingHeld(reason: Hold): Promise<void> {
  const text = reasons[reason]
  // A reason without a sentence in `reasons` gets no banner.
  if (!text) return
  // Shown before the search for a copy, which may take time or fail. Copy and count are reset, so
  // nothing stays from an earlier reason.
  showHeld({ text, copy: '', chats: 0 })
  const copy = await guard('Looking for a copy of the saved state', lastCopy, null)
  if (copy) showHeld({ copy })
}

/** To be called once the server can be asked: it may have all that can't be read here. */
export async function offerServerCopy(): Promise<void> {
  // Not for a state from a newer version: that one can be read again after an update.
  if (savingHeld() === 'unreadable') showHeld({ chats: await countBackedUp() })
}

function showHeld(news: Partial<typeof held>): void {
  held = { ...held, ...news }
  const { text, copy, chats } = held
  const kept = `${chats} ${chats === 1 ? 'chat' : 'chats'}`
  showBanner({
    id: 'savingHeld',
    text: chats > 0 ? `${text} Your server still has ${kept}.` : text,
    warning: true,
    buttons: [
      ...(chats > 0 ? [{ label: 'Bring them back', press: () => askToBringBack(kept) }] : []),
      { label: 'Save a copy', press: exportSettings131 },
      ...(copy ? [{ label: 'Put back the last copy', press: () => putBack(copy) }] : []),
      { label: 'Start afresh', press: askToStartAfresh },
    ],
  })
}

async function askToBringBack(kept: string): Promise<void> {
  const detail = `Your server gives back ${kept}, with your notes and plans. What can't be read is removed from this device: save a copy first if you may still want it.`
  if (await confirmDlg132('Bring back your chats?', detail, 'Bring them back', 'primary')) await startAfresh(true)
}

/** What an import replaced, or else what stood there before the last change of version. */
async function lastCopy(): Promise<string | null> {
  // Each place is tried only when the one before gave null or undefined. An empty text ends the
  // search too, but then no button is offered for it.
  return (await readCopy('before-import')) ?? readDeviceText(MIGRATION_COPY) ?? (await readCopy('before-migration'))
}

async function putBack(copy: string): Promise<void> {
  // The page still runs with the old state in memory, so the copy takes effect through a reload.
  if (await replaceStored(copy)) page.reload()
  else notify20('fail', 'There is not enough room on this device to put the copy back.')
}

async function askToStartAfresh(): Promise<void> {
  const detail = 'The saved chats on this device are removed. Save a copy first if you may still want them.'
  if (await confirmDlg132('Start afresh?', detail, 'Start afresh')) await startAfresh()
}
