import { connStatus74 } from '#connectors/accounts'
import { markConnected } from '#connectors/after-sign-in'
import { connectOAuth } from '#connectors/ask-service'
import { isAwaited } from '#connectors/changes/may-change'
import { connFind76 } from '#connectors/find-connector'
import { changeConnector, connectorRecord, forgetConnector, wasConnected } from '#connectors/records'
import { connectorView, noteConnectors } from '#connectors/screen-state'
import { signInOf, signInPage } from '#connectors/sign-in'
import { late } from '#core/late'
import { repaint } from '#core/shows'
import { closeSheet132, openSheet132 } from '#kit/dialogs'
import { html } from '#kit/markup'
import { onPress } from '#kit/page'

type Level = 'read' | 'write'

/** What "Connect", "Continue", "Reconnect" and "Add account" do. */
export async function connConnect76(id: string): Promise<void> {
  const entry = connFind76(id)
  if (!entry) return
  const way = signInOf(id)
  const record = connectorRecord(id)
  if ('info' in entry || way.by === 'key' || way.by === 'credentials' || way.by === 'server') {
    late.openConnDetail64?.(id)
  } else if (way.by === 'nothing') {
    noteConnectors(`${entry.name} is not available in Vexora yet.`)
  } else if (!(await isSignedInAlready(id, entry.name))) {
    // A sign-in ends by itself each week or so, and what runs there needs its right to change things.
    const hadAll = record?.scopeLevel === 'write' && record.state !== 'connected'
    if (hadAll || isAwaited(id)) await signIn(id, 'write')
    else if (id === 'gtasks') askForLevel(id, entry.name)
    else await signIn(id, 'read')
  }
}

/** The user may have finished in another window, of which nothing was heard here. */
async function isSignedInAlready(id: string, name: string): Promise<boolean> {
  const { state, addingAccount74 } = connectorRecord(id) ?? {}
  if (addingAccount74 || (state !== 'pending' && state !== 'attention')) return false
  const status = await connStatus74(id)
  if (!status.valid || status.needs_reauth) return false
  markConnected(id, status)
  noteConnectors(`${name} is already signed in — no need to sign in again.`)
  return true
}

/** Opens the provider's page. The row waits from then on; that it is connected, only the server says. */
export async function signIn(id: string, level: Level): Promise<void> {
  const way = signInPage(id)
  if (!way) return
  if (way.by === 'google') noteConnectors('Opening the Google sign-in…')
  const attempt = nextAttempt(id)
  const started = await connectOAuth(way.provider, way.service, level, connFind76(id)?.name)
  connectorView.needsSetUp = !started.ok && started.error.endsWith('_not_configured')
  if (connectorView.needsSetUp) repaint()
  if (!started.ok || connectorView.attempts.get(id) !== attempt) return
  const { state, addingAccount74 } = connectorRecord(id) ?? {}
  const isSecond = state === 'connected' || addingAccount74 === true
  changeConnector(id, { state: 'pending', addingAccount74: isSecond || undefined })
  repaint()
}

/** An answer to an earlier attempt changes nothing any more. */
function nextAttempt(id: string): number {
  const attempt = (connectorView.attempts.get(id) ?? 0) + 1
  connectorView.attempts.set(id, attempt)
  return attempt
}

/** The row no longer waits. An account that was connected before stays so. */
export function cancelSignIn(id: string): void {
  nextAttempt(id)
  if (connectorRecord(id)?.addingAccount74) changeConnector(id, { state: 'connected', addingAccount74: undefined })
  else if (wasConnected(id)) changeConnector(id, { state: 'attention' })
  else forgetConnector(id)
  repaint()
}

/** Tasks are of little use when they can't be ticked off, so the user chooses before anything opens. */
function askForLevel(id: string, name: string): void {
  const sheet = openSheet132(
    name,
    html`<div class="setting-form">
      <p>How much access should Vexora have to your tasks?</p>
      <p class="setting-note">Read only lists your tasks. Read and change also lets Vexora create, edit and finish them.</p>
      <div class="setting-buttons">
        <button type="button" class="button primary" data-level="read">Read only</button>
        <button type="button" class="button" data-level="write">Read and change</button>
      </div>
    </div>`,
  )
  if (!sheet) return void signIn(id, 'read')
  onPress(sheet.firstElementChild as HTMLElement, {
    'data-level': (level) => {
      closeSheet132()
      void signIn(id, level as Level)
    },
  })
}
