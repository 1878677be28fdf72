import { exportSettings131, importSettings131, validateSettingsImport131 } from '#agents/settings-file'
import { keepCopy } from '#core/copies'
import { state } from '#core/state'
import { page, wholeText } from '#core/storage'
import { confirmDlg132 } from '#kit/dialogs'
import { notify20 } from '#kit/notices'
import { recordOf } from '#rules/record'

export async function exportBackup(): Promise<void> {
  if (await exportSettings131())
    notify20('Everything is in the file vexora-backup.json. Keep it safe: it holds your private conversations.')
  else notify20('fail', 'The backup could not be made.')
}

const chatsIn = (count = 0) => `${count} ${count === 1 ? 'chat' : 'chats'}`

/** Puts a file in the place of everything that is saved. What was there can be brought back at the next start. */
export async function importBackup(file: File): Promise<void> {
  const text = await file.text()
  const checked = validateSettingsImport131(text)
  if (!checked.ok) return void notify20('fail', checked.error)
  const [present, coming] = [state.chats, recordOf(checked.data.chats)].map((chats) => Object.keys(chats).length)
  const question = `What is on this device now, with ${chatsIn(present)}, gives way to what is in the file, with ${chatsIn(coming)}.`
  if (!(await confirmDlg132('Restore this backup?', question, 'Restore'))) return
  await keepCopy('before-import', await wholeText())
  const taken = await importSettings131(text)
  if (taken.ok) page.reload()
  else notify20('fail', taken.error)
}
