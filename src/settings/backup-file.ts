import { exportSettings131, importSettings131, validateSettingsImport131 } from '#agents/settings-file'
import { keepCopy } from '#core/copies'
import { state } from '#core/state'
import { page, wholeText } from '#core/storage'
import { confirmDlg132 } from '#kit/dialogs'
import { notify20 } from '#kit/notices'
import { recordOf } from '#rules/record'

export async function exportBackup(): Promise<void> {
  if (await exportSettings131()) notify20('Settings exported')
  else notify20('fail', 'The settings could not be exported.')
}

/** Puts a file in the place of everything that is saved. What was there can be brought back at the next start. */
export async function importBackup(file: File): Promise<void> {
  const text = await file.text()
  const checked = validateSettingsImport131(text)
  if (!checked.ok) return void notify20('fail', checked.error)
  const [present, coming] = [state.chats, recordOf(checked.data.chats)].map((chats) => Object.keys(chats).length)
  const question = `This replaces the ${present} chats on this device with the ${coming} chats in the file.`
  if (!(await confirmDlg132('Import settings?', question, 'Import'))) return
  await keepCopy('before-import', await wholeText())
  const taken = await importSettings131(text)
  if (taken.ok) page.reload()
  else notify20('fail', taken.error)
}
