/*
 * Draws the screen of the connector in `connectorView.detail` and handles what is pressed there.
 * `openConnDetail64` sets that id before it opens the screen, and from then on `title` and `draw`
 * read the records anew at each painting. Drawing the accounts card also starts the request for
 * the account list, whose answer causes another painting. `accounts`, `listedAfter` and `news` are
 * shared between the drawing and the handlers. `presses` joins the handlers of the cards with
 * those that belong to the whole screen.
 */
import { repaint } from '#core/shows'
import './service-screen.late.css'
import { type SignedInAccount, signedInAccounts } from '#connectors/accounts'
import { canBeRevalidated, connRevalidate64, connSignout64 } from '#connectors/check-and-sign-out'
import { connConnect76, signIn } from '#connectors/connect'
import { connFind76, connLogo76 } from '#connectors/find-connector'
import { forgetKeyWork, keyCard, keyPresses } from '#connectors/key-fields'
import { forgetOperations, operationCards, operationPresses, takePreparedCall } from '#connectors/operation-cards'
import { connectorRecord, connState76, forgetConnector } from '#connectors/records'
import { connectorView, noteConnectors } from '#connectors/screen-state'
import { permissionCards, standingChanges, standingPresses } from '#connectors/service-screen-permissions'
import { connDetailDanger64, dangerPresses, whyNotSignedOut } from '#connectors/service-screen-rows'
import { connHasLegs112, signInOf } from '#connectors/sign-in'
import { guard } from '#core/guard'
import { late } from '#core/late'
import { session } from '#core/state'
import { html, type Markup } from '#kit/markup'
import { isScreenShown } from '#kit/screen'
import { rowWithButton, settingGroup, textRow } from '#kit/setting-rows'

/**
 * Has to be the id under which the settings table lists this screen, as it is opened and
 * recognised by it.
 */
const screen = 'connDetail76'

/** The accounts of the connector that is shown, when the server has told them, and who had signed in last then. */
let accounts: readonly SignedInAccount[] = []
/**
 * Null means that nobody has asked yet, an empty text that the account had no email when it was
 * asked. Without the difference, a connection without an email would never have its accounts read.
 */
let listedAfter: string | null = null

/** Opens what there is to know and to do about one connector. Nothing happens for an id that nobody knows. */
export function openConnDetail64(id: string): void {
  if (!connFind76(id)) return
  // Another connector must not take over the accounts and the unfinished work of the last one.
  // Opening the same one again keeps them.
  if (connectorView.detail !== id) forgetWork()
  connectorView.detail = id
  const open = () => late.openSettingsScreen76?.(screen)
  // The screen opens only after the prepared call was looked for, because `opened` scrolls to it
  // right away and would find nothing otherwise.
  void guard('Taking what was prepared', () => takePreparedCall(id), undefined).then(open)
}

function forgetWork(): void {
  accounts = []
  listedAfter = null
  forgetKeyWork()
  forgetOperations()
}

export function title(): string {
  return connFind76(connectorView.detail)?.name ?? 'Service'
}

export function draw(): Markup | readonly Markup[] {
  const id = connectorView.detail
  const entry = connFind76(id)
  // A service of the user's own can be deleted while its screen is still shown, and then there is
  // nothing left to draw.
  if (!entry) return []
  const isCustom = id.startsWith('custom-')
  // Nothing that was typed for one connector may turn up in the fields of another.
  return html`<div class="connector-detail" data-key="${id}">
    <div class="connector-head">
      <img src="/assets/connectors/${connLogo76(id)}" alt="" width="44" height="44" />
      <div><strong>${entry.name}</strong><p role="status">${accessLine(id, entry.name)}</p></div>
    </div>
    ${isCustom ? serverCard(entry.url ?? '') : cards(id, entry)}
    ${(isCustom || hasConnection(id)) && connDetailDanger64(id, isCustom)}
    ${noteIsAt('end')}
  </div>`
}

function cards(id: string, entry: NonNullable<ReturnType<typeof connFind76>>): Markup {
  const info = 'info' in entry ? entry.info : undefined
  // The permissions are left out while `by` is `nothing`, since there is no way in to which they
  // could apply.
  return html`
    ${accountsCard(id)}
    ${part('the key', () => keyCard(id))}
    ${appCard(id)}
    ${signInOf(id).by !== 'nothing' && part('the permissions', () => permissionCards(id))}
    ${part('the operations', () => operationCards(id))}
    ${
      !connHasLegs112(id) &&
      html`<p class="setting-note">${info ?? `Reading in chat is not built yet for ${entry.name} — connecting links the account, and chat answers from it come later.`}</p>`
    }`
}

/** One part that fails leaves the others standing. */
function part<Drawn>(name: string, make: () => Drawn): Drawn | null {
  return guard(`Drawing ${name} of a connector`, make, null)
}

/** Whether there is anything that could be ended. */
function hasConnection(id: string): boolean {
  // A stored key counts even while the state is `disconnected`, because it too can be taken away.
  // Without a record the answer is false.
  const { state = 'disconnected', keyFingerprint } = connectorRecord(id) ?? {}
  return state !== 'disconnected' || Boolean(keyFingerprint)
}

function accessLine(id: string, name: string): string {
  if (id.startsWith('custom-')) return 'Your own service — Vexora does not talk to this server yet.'
  const { scopeLevel, keyClass } = connectorRecord(id) ?? {}
  const state = connState76(id)
  // The right to write wins, from wherever it comes. Without it a key gives “asks before each
  // change”, and a sign-in alone gives “read access”.
  const mayWrite = scopeLevel === 'write' || keyClass === 'write'
  // What a key may do is settled where it was made, and a chat asks before each change.
  const access = mayWrite ? 'read and write access' : keyClass ? 'asks before each change' : 'read access'
  if (state === 'connected') return `Connected · ${access}`
  // This takes in `pending` too: a sign-in that was only begun is not a connection.
  if (state !== 'attention') return 'Not connected.'
  // The reasons are kept in memory, so after a reload there may be none, and the general line at
  // the end serves.
  const reason = connectorView.attentionReasons.get(id)
  if (reason === 'not_connected') {
    return `Needs attention — no ${name} permission is stored. Reconnect and allow the permission when ${providerOf(id)} asks.`
  }
  if (reason === 'token_invalid') {
    return `Needs attention — the stored ${name} permission stopped working. Reconnect to link it again.`
  }
  return 'Needs attention — the sign-in no longer works. Reconnect to fix it.'
}

function providerOf(id: string): string {
  const names: Readonly<Record<string, string>> = { google: 'Google', microsoft: 'Microsoft' }
  // Any other way in, such as `own` for GitHub, goes by the name of the connector itself.
  return names[signInOf(id).by] ?? connFind76(id)!.name
}

const apps = {
  gmail: {
    button: 'Get the Gmail app',
    about: 'The official Gmail app, from Google LLC on Google Play. Sign in there with the same Google account.',
    packageName: 'com.google.android.gm',
  },
  github: {
    button: 'Get the GitHub app',
    about: 'The official GitHub Mobile app, from GitHub on Google Play. Sign in there with the same GitHub account.',
    packageName: 'com.github.android',
  },
} as const

const appOf: Readonly<Record<string, (typeof apps)[keyof typeof apps]>> = {
  gmail: apps.gmail,
  gcal: apps.gmail,
  gdrive: apps.gmail,
  github: apps.github,
}

function appCard(id: string): Markup | null {
  // `hasOwn` keeps an id such as `constructor` from finding something that each object inherits.
  const app = Object.hasOwn(appOf, id) ? appOf[id]! : null
  if (!app) return null
  const address = `https://play.google.com/store/apps/details?id=${app.packageName}`
  return html`<section class="setting-group">
    <h2>Official app</h2>
    <p class="setting-note">${app.about}</p>
    <div class="setting-buttons"><button type="button" class="button" data-press="openPage" data-id="${address}">${app.button}</button></div>
  </section>`
}

function serverCard(address: string): Markup {
  return html`<section class="setting-group">
    <h2>Server</h2>
    <p class="as-written">${address}</p>
    <p class="setting-note">Opens the server’s sign-in page in the browser — Vexora does not talk to this server yet.</p>
    <div class="setting-buttons"><button type="button" class="button" data-press="openPage" data-id="${address}">Open sign-in page</button></div>
  </section>`
}

/** Who is signed in. What is opened with a key has no account that anybody knows of. */
function accountsCard(id: string): Markup | null {
  const { email, state } = connectorRecord(id) ?? {}
  // An email in the record is enough for the card, even when the sign-in names no provider.
  if (!('provider' in signInOf(id)) && !email) return null
  // A sign-in ends in another window, and shows here by what is known of it.
  if (state === 'connected' && listedAfter !== (email ?? '')) void readAccounts()
  // Until the list has come, and when it can't be had, the email in the record stands in for it.
  const isListed = accounts.length > 0
  const rows = isListed
    ? accounts.map((account) =>
        rowWithButton(textRow({ title: account.email, ...(account.default && { value: 'Default' }) }), {
          label: 'Disconnect',
          about: account.email,
          press: 'signOut',
          id: account.email,
        }),
      )
    : [
        textRow(
          email ? { title: email, about: `Signed in with ${providerOf(id)}` } : { title: 'No account linked yet.' },
        ),
      ]
  // While connected, “Add account” waits for the list: before that `label` is false and no button
  // is drawn. Without a record the state counts as `disconnected`, which gives “Connect”.
  const label = state === 'connected' ? isListed && 'Add account' : waysIn[state ?? 'disconnected']
  return html`<div data-key="accounts">
    ${settingGroup('Accounts', rows)}
    ${label && html`<div class="setting-buttons"><button type="button" class="button${state !== 'connected' && ' primary'}" data-press="connect">${label}</button></div>`}
    ${noteIsAt('accounts')}
  </div>`
}

/** How a sign-in or its end goes is said beside what was pressed. What was said before of others isn't repeated. */
const news = { place: 'accounts' as 'accounts' | 'end', earlier: '' }

/**
 * Both places read the same note, and only the one where something was last pressed shows it. If
 * “A” stood there when the screen was opened, `earlier` is “A”, and the line stays empty until the
 * note has another text.
 */
function noteIsAt(place: typeof news.place): Markup {
  const isNew = news.place === place && connectorView.note !== news.earlier
  // The paragraph is drawn even without a text, because screen readers announce a change in a
  // status region that is already there.
  return html`<p class="setting-note" data-key="note" role="status">${isNew && connectorView.note}</p>`
}

const waysIn = { disconnected: 'Connect', pending: 'Continue', attention: 'Reconnect' } as const

/** Null when nobody could say. A late answer belongs to the connector for which it was asked, while that is shown. */
async function readAccounts(): Promise<readonly SignedInAccount[] | null> {
  const id = connectorView.detail
  const { state, email = '' } = connectorRecord(id) ?? {}
  // Set before the first `await`, since the drawing compares it with the email in the record. A
  // painting while the answer is on its way, or after it failed, therefore doesn't ask again.
  listedAfter = email
  if (signInOf(id).by !== 'google' || state !== 'connected') return null
  const told = await signedInAccounts(id)
  if (told && connectorView.detail === id && isScreenShown(screen)) {
    accounts = told
    repaint()
  }
  // Also returned when it wasn't drawn, because `signOut` needs to know how many accounts are
  // left.
  return told
}

export function opened(body: HTMLElement): void {
  const id = connectorView.detail
  // What the note says at this moment is old news, and is hidden until it changes.
  Object.assign(news, { place: 'accounts', earlier: connectorView.note })
  if (canBeRevalidated(id)) void connRevalidate64(id)
  body.querySelector('[data-prepared]')?.scrollIntoView({ block: 'center' })
}

/**
 * The next opening asks the server for the accounts again.
 */
export function closed(): void {
  forgetWork()
}

export const presses = {
  ...keyPresses,
  ...operationPresses,
  ...standingPresses,
  ...dangerPresses,
  // Stands after the spread of `dangerPresses` and so replaces its `disconnect`. It moves the note
  // to the end of the screen, beside the button, and then calls the replaced one.
  disconnect(id: string, button: HTMLElement): Promise<void> {
    news.place = 'end'
    return dangerPresses.disconnect(id, button)
  },
  connect(): Promise<void> {
    news.place = 'accounts'
    return connConnect76(connectorView.detail)
  },
  signIn(id: string): Promise<void> {
    news.place = 'accounts'
    return signIn(id, 'read')
  },
  /** Beside the chat, where the user can sign in. */
  async openPage(address: string): Promise<void> {
    // Imported before the settings are closed, so that the user stays on this screen if the import
    // fails.
    const { lvOpen102 } = await import('#browser/live/open-page')
    late.closeSettings76?.()
    if (session.appMode !== 'work') late.setAppMode76?.('work')
    await lvOpen102(address)
  },
  async signOut(email: string, button: HTMLElement): Promise<void> {
    const id = connectorView.detail
    news.place = 'accounts'
    ;(button as HTMLButtonElement).disabled = true
    const { ok } = await connSignout64(id, email)
    if (!ok) return noteConnectors(whyNotSignedOut('signout_failed'))
    const left = await readAccounts()
    // Only an empty list told by the server ends the connection. When nobody could say, `left` is
    // null, `left?.length` is `undefined` and not 0, and the record stays.
    if (left?.length !== 0) return
    forgetConnector(id)
    repaint()
    // Goes back to the list only while this connector is still shown, so a late answer doesn't
    // pull the user away from somewhere else.
    if (connectorView.detail === id && isScreenShown(screen)) late.openSettingsScreen76?.('connectors')
  },
}

export const changes = standingChanges
