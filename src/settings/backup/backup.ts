import { keepCopy } from '#core/copies'
import { guard } from '#core/guard'
import { state } from '#core/state'
import { page, wholeText } from '#core/storage'
import { confirmDlg132 } from '#kit/dialogs'
import { notify20 } from '#kit/notices'
import { appNames } from '#rules/app-names'
import { recordOf } from '#rules/record'
import { cut, inQuotes } from '#rules/text'
import type { Reminder } from '#schedule/reminders-here'
import { exportSettings131, importSettings131, unreadable, validateSettingsImport131 } from '#settings/backup/file'
import { holdBack } from '#settings/backup/held-back'
import { isTheirs } from '#settings/backup/whose-words'

export async function exportBackup(): Promise<void> {
  if (await exportSettings131())
    notify20(
      'Your chats, memory and settings are in the file vexora-backup.json, without the original photos and documents. Keep it safe: it holds your private conversations.',
    )
  else notify20('fail', 'The backup could not be made.')
}

const chatsIn = (count = 0) => `${count} ${count === 1 ? 'chat' : 'chats'}`

/** What the file would do by itself. */
function waitingLine(work: readonly Reminder[]): string {
  const names = [...new Set(work.map(({ text, name }) => inQuotes(cut(text || name || 'a routine', 60))))]
  if (names.length === 0) return ''
  const named = names.slice(0, mostNamed).join(', ')
  const others = names.length > mostNamed ? ` and ${names.length - mostNamed} more` : ''
  return ` ${named}${others}: paused until you resume it under Settings → ${appNames.reminders}.`
}

const mostNamed = 3

/** Puts a file in the place of everything that is saved. What was there can be brought back at the next start. */
export async function importBackup(file: File): Promise<void> {
  const text = await file.text()
  const checked = validateSettingsImport131(text)
  if (!checked.ok) return void notify20('fail', checked.error)
  const [present, coming] = [state.chats, recordOf(checked.data.chats)].map((chats) => Object.keys(chats).length)
  const question = `What is on this device now, with ${chatsIn(present)}, gives way to what is in the file, with ${chatsIn(coming)}.`
  const { speaksForUser, toldIn, workIn } = await import('#settings/backup/lists')
  const { isMadeHere } = await import('#settings/backup/made-here')
  const isOwn = await isMadeHere(text)
  const work = workIn(checked.data.reminders)
  const staying = isOwn ? [] : work.filter(speaksForUser)
  const paused = waitingLine(work.filter((one) => !staying.includes(one)))
  const left = staying.length > 0 ? ' What answers or posts by itself in your name stays behind: order that anew.' : ''
  if (!(await confirmDlg132('Restore this backup?', question + paused + left, 'Restore'))) return
  const isSeen = isOwn || (await isTheirs(holdBack(checked.data), toldIn(checked.data)))
  await keepCopy('before-import', await wholeText())
  const damaged = { ok: false, error: unreadable } as const
  const taken = await guard('Restoring a backup', () => importSettings131(text, isSeen), damaged)
  if (taken.ok) page.reload()
  else notify20('fail', taken.error)
}
