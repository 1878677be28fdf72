import { askServer } from '#connectors/ask-service'
import { signOutOfServices } from '#connectors/check-and-sign-out'
import { leaveOthersAlone, syncState76 } from '#core/backup'
import { removeDevice, writeDevice, writeDeviceText } from '#core/device-store'
import { forgetDevice } from '#core/forget-device'
import { guard } from '#core/guard'
import { repaint } from '#core/shows'
import { resetState, session, state } from '#core/state'
import { page } from '#core/storage'
import { isPaired150, syncKey150 } from '#core/sync-key'
import { clearAttachments } from '#files/attachment'
import { confirmDlg132 } from '#kit/dialogs'
import { relayBases76 } from '#relay/nodes'
import { deleteBlob } from '#relay/server-copy'
import { deleteDropped } from '#schedule/ask-relay'
import { pushUnsubscribe153 } from '#schedule/push'
import { dropAllReminders } from '#schedule/reminders-here'
import { applyTheme76 } from '#settings/appearance'
import { closeSettings76 } from '#settings/open-and-close'
import { dropAllFiles } from '#studio/made-files'

/** A page that is still there then has not been loaded anew, and saves again. */
const untilLoaded = 3000
/** As long as the record of what was read may hold up the rest, where its server is silent. */
const longestMs = 8000

export async function askToReset(): Promise<void> {
  const detail =
    'This puts everything back to defaults: chats are cleared, memory and Work / Personal customisation are wiped, and the model and voice go back to Auto and Vexo. Saved logins & keys are kept.'
  const paired =
    ' It stays paired, so that whoever has it can bring all of that back from your server: before you give it away, unpair it on another device of yours.'
  if (await confirmDlg132('Reset Vexora?', isPaired150() ? detail + paired : detail, 'Reset')) await resetVexora76()
}

/**
 * The device first, at once and whatever else fails; then the copies elsewhere, as far as they confirm it. What they
 * don't confirm stays noted, so that it is deleted later.
 */
export async function resetVexora76(): Promise<void> {
  // While their records are still there.
  const stuck = await guard('Signing out of services', signOutOfServices, [])
  await guard('Forgetting what was made', dropAllFiles, undefined)
  const isNotified = state.pushEnabled153
  session.resetting76 = true
  const { pushed = {} } = syncState76()
  const key = syncKey150()
  leaveOthersAlone(pushed)
  resetState()
  clearAttachments()
  dropAllReminders()
  if (stuck.length > 0) writeDevice('vexora_reset_stuck64', stuck)
  await forgetDevice()
  // What makes it outlive a crash has just been emptied.
  leaveOthersAlone(pushed)
  guard('Showing the usual look', () => applyTheme76('system'), undefined)
  closeSettings76()
  repaint()
  await Promise.all([
    deleteCopies(Object.keys(pushed), key),
    // The server would go on showing there what the user is reminded of.
    isNotified && pushUnsubscribe153(),
    askServer('/api/connectors/journal', { method: 'DELETE' }, longestMs),
  ])
  await deleteDropped()
  page.reload()
  setTimeout(() => {
    session.resetting76 = false
  }, untilLoaded)
}

async function deleteCopies(ids: string[], key: string): Promise<void> {
  const bases = relayBases76()
  const deleted = await Promise.all(bases.flatMap((base) => ids.map((id) => deleteBlob(base, key, id))))
  if (ids.length > 0 && (bases.length === 0 || deleted.includes(false))) return
  // Nothing is left there to be offered at the next start.
  if (!isPaired150()) writeDeviceText('vexora_pull76', 'done')
  removeDevice('vexora_sync76')
}
