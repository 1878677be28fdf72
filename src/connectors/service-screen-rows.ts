/*
 * Draws the row of a single permission and the button that ends a connection, with the handlers
 * for both. A choice goes through `permissionChanges` and `permit` into the connector's record,
 * from which the next drawing reads it. Ending takes two presses: `askToEnd` puts the id into
 * `asked`, so that the question is drawn in place of the button, and the answer to it deletes,
 * signs out or keeps. Each of these answers empties `asked` again.
 */
import { connSignout64 } from '#connectors/check-and-sign-out'
import { connFind76 } from '#connectors/find-connector'
import { isSendClassPerm125 } from '#connectors/may-do'
import { changeConnector, connectorRecord, customConnectors, keepCustomConnectors } from '#connectors/records'
import { connectorView, noteConnectors } from '#connectors/screen-state'
import { late } from '#core/late'
import { repaint } from '#core/shows'
import { html, type Markup } from '#kit/markup'
import { choiceRow } from '#kit/setting-rows'

type Permission = 'allow' | 'ask' | 'deny'

const choices = [
  ['allow', 'Allow'],
  ['ask', 'Ask'],
  ['deny', 'Deny'],
] as const

/** One permission of a connector, with its choices. The screen takes up `permissionChanges`. */
export function connPermRow64(id: string, permission: string): Markup {
  const record = connectorRecord(id)
  // What was never settled counts as allowed.
  const stored = record?.perms?.[permission] ?? 'allow'
  const asksAlways = isSendClassPerm125(permission)
  // One that was allowed for good before that was ruled out.
  if (asksAlways && stored === 'allow' && record) permit(id, permission, 'ask')
  const options = asksAlways ? choices.slice(1) : choices
  // For a permission that always asks, the options are only `ask` and `deny`. A stored `allow`
  // isn't among them and shows as `ask`, while a stored `deny` stays. Without a record the drawing
  // shows this but writes nothing.
  const chosen = options.some(([value]) => value === stored) ? stored : 'ask'
  return html`<div data-key="${permission}">${choiceRow({ title: permission, name: 'permission', chosen, options })}</div>`
}

export const permissionChanges = {
  permission(value: string, field: HTMLElement): void {
    // The value alone doesn't say which permission it is for, so that is read from the `data-key`
    // around the field.
    permit(connectorView.detail, field.closest<HTMLElement>('[data-key]')!.dataset.key!, value as Permission)
  },
}

function permit(id: string, permission: string, value: Permission): void {
  // The other permissions are spread in first, because `perms` is handed over as a whole and they
  // would be missing from it otherwise.
  changeConnector(id, { perms: { ...connectorRecord(id)?.perms, [permission]: value } })
}

/** The connector about which the user is being asked. */
let asked = ''

/** What ends a connection, after a question. The screen takes up `dangerPresses`. */
export function connDetailDanger64(id: string, isCustom: boolean): Markup {
  const label = isCustom ? 'Delete' : 'Disconnect'
  // The question belongs to one id, so another connector still shows its plain button.
  if (asked !== id) {
    return html`<div class="setting-buttons"><button type="button" class="button danger" data-press="askToEnd" data-id="${id}">${label}</button></div>`
  }
  const question = isCustom
    ? 'Delete this service of your own?'
    : `Disconnect ${connFind76(id)?.name ?? id}? This signs it out of Vexora.`
  return html`<div class="setting-form" role="group" aria-label="${question}">
    <p>${question}</p>
    <div class="setting-buttons">
      <button type="button" class="button" data-press="keep">Cancel</button>
      <button type="button" class="button danger" data-press="${isCustom ? 'deleteCustom' : 'disconnect'}" data-id="${id}">${label}</button>
    </div>
  </div>`
}

export const dangerPresses = {
  askToEnd(id: string): void {
    asked = id
  },
  keep(): void {
    asked = ''
  },
  deleteCustom(id: string): void {
    asked = ''
    keepCustomConnectors(customConnectors().filter((connector) => connector.id !== id))
    repaint()
    late.openSettingsScreen76?.('connectors')
  },
  // The button is disabled while the answer is awaited, so a second tap doesn't send a second
  // sign-out. A failure takes the question away too, and the note says why.
  async disconnect(id: string, button: HTMLElement): Promise<void> {
    ;(button as HTMLButtonElement).disabled = true
    const done = await connSignout64(id)
    asked = ''
    if (done.ok) late.openSettingsScreen76?.('connectors')
    else noteConnectors(whyNotSignedOut(done.error))
  },
}

/**
 * Any error but `status_unavailable` counts as still signed in, so a caller without a precise
 * error can pass a text of its own, as the sign-out of a single account does.
 */
export function whyNotSignedOut(error: string): string {
  return error === 'status_unavailable'
    ? 'Disconnect went through at the provider, but Vexora could not confirm the grant is gone yet — it will clear on the next check.'
    : 'Disconnect did not go through — still signed in. Try again.'
}
