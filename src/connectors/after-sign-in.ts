import { postMainChatSystem78 } from '#chats/lists/main-chat'
import { connStatus74 } from '#connectors/accounts'
import { connFind76, connPermGroup64 } from '#connectors/find-connector'
import { isSendClassPerm125 } from '#connectors/may-do'
import { serviceTile112 } from '#connectors/operation-tables'
import { changeConnector, connectorRecord } from '#connectors/records'
import { connectorView, noteConnectors } from '#connectors/screen-state'
import { signInPage } from '#connectors/sign-in'
import { late } from '#core/late'
import { notify20, takeBack } from '#kit/notices'
import { isScreenShown } from '#kit/screen'
import type { Account } from '#relay/sign-in'
import { appNames } from '#rules/app-names'
import type { NoticeRecord, NotifyType } from '#rules/notices'

/** A sign-in at a provider has ended well: only the server's word, which this is, makes a connector a connected one. */
export function accountConnected(account: Partial<Account> & { grantedScopes?: string[] }): void {
  const { provider, service = '', serviceGranted } = account
  const id = serviceTile112(service) || service
  if (!provider || signInPage(id)?.provider !== provider) return
  const { state, pendingWrite } = connectorRecord(id) ?? {}
  const isAwaited = state === 'pending' || pendingWrite
  // Another tab may have heard of it first. One that was cancelled meanwhile stays so.
  if (!isAwaited && state !== 'connected') return
  if (serviceGranted === false) {
    tellOfNoPermission(id, provider)
    return
  }
  // Each tab takes note of it, and one of them says so.
  if (isAwaited) markConnected(id, account, account.isHere === true)
  noteConnectors('')
  tell('done', `${connFind76(id)?.name ?? id} is connected.`)
  // With what was ordered before, in the one tab that the user is looking at.
  if (account.isHere && account.scopeLevel === 'write') void late.goOnWithAccess?.(id)
}

/** The server has kept them while this browser had lost its data. */
export async function servicesCameBack(services: readonly string[]): Promise<void> {
  for (const service of services) {
    const id = serviceTile112(service) || service
    const { valid, keyFingerprint, ...account } = await connStatus74(id)
    if (connectorRecord(id)) continue
    const state = valid === false ? 'attention' : 'connected'
    if (!keyFingerprint) markConnected(id, account)
    else changeConnector(id, { keyFingerprint, keyClass: 'read', keyProof: valid ? 'verified' : 'unproven' })
    changeConnector(id, { state, ...(account.needs_reauth && { needsReauth: true }) })
  }
  noteConnectors('')
}

/** A sign-in may end in another window than the one with the list, where nothing else would tell of it. */
export function tellOfSignIn(message: string): void {
  noteConnectors(message)
  tell('action', message)
}

let told: NoticeRecord | null = null

/** A phone stops the clock of a page that nobody sees: what was said when the sign-in began would still stand there, above its end. */
function tell(type: NotifyType, text: string): void {
  if (told) takeBack(told)
  told = isSeen() ? null : notify20(type, text)
}

const isSeen = () => ['connectors', 'connDetail76'].some(isScreenShown)

/** What the user has chosen before stands, whatever a new sign-in brings. */
export function markConnected(
  id: string,
  { email, name, scopeLevel, grantedScopes }: Partial<Account> & { grantedScopes?: string[] },
  isToBeTold: boolean = true,
): void {
  const before = connectorRecord(id) ?? {}
  const level = scopeLevel === 'write' ? 'write' : 'read'
  connectorView.attentionReasons.delete(id)
  changeConnector(id, {
    state: 'connected',
    email: email || before.email || '',
    name: name || before.name || '',
    service: id,
    scopeLevel: level,
    perms: { ...usualPermissions(id, level), ...before.perms },
    grantedScopes: grantedScopes ?? before.grantedScopes ?? [],
    pendingWrite: undefined,
    addingAccount74: undefined,
    needsReauth: undefined,
    revocationPending: undefined,
  })
  if (isToBeTold && before.state !== 'connected') announceConnection(id)
}

/** Once a day for each service, in the chat in which the system tells what has changed. */
export function announceConnection(id: string): void {
  const name = connFind76(id)?.name ?? id
  postMainChatSystem78({
    kind: 'connector',
    title: `${name} connected`,
    body: 'Vexora can now see things through this connection.',
    source: name,
    linkText: `Open ${appNames.services.toLowerCase()}`,
    linkKind: 'open-connectors',
    linkRef: `${id}:${new Date().toISOString().slice(0, 10)}`,
  })
}

function usualPermissions(id: string, level: 'read' | 'write'): Record<string, 'allow' | 'ask'> {
  const granted = (connFind76(id)?.perms ?? []).filter((text) => level === 'write' || connPermGroup64(text) === 'read')
  const isAsked = (text: string) => connPermGroup64(text) === 'write' && isSendClassPerm125(text)
  return Object.fromEntries(granted.map((text) => [text, isAsked(text) ? 'ask' : 'allow']))
}

/** The provider has let the user in and left out its question, so there is nothing that the server could use. */
function tellOfNoPermission(id: string, provider: string): void {
  const name = connFind76(id)?.name ?? id
  const who = { google: 'Google', microsoft: 'Microsoft' }[provider] ?? name
  const start = `${who} signed you in but never showed the permission screen, so`
  if (connectorRecord(id)?.state === 'pending') {
    noteConnectors(`${start} ${name} isn't linked yet — tap Reconnect and allow the permission when ${who} asks.`)
  } else {
    changeConnector(id, { pendingWrite: undefined })
    noteConnectors(`${start} the extra access for ${name} was not added — the read link still stands.`)
  }
}
