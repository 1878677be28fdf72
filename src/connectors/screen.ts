/*
 * Draws the list of services that can be connected, and holds what its buttons and its search
 * field do. Each draw starts afresh from the records, from what can be connected and from
 * connectorView, so a row keeps no state of its own. The names in data-press are the keys of
 * presses, and the search field's name is a key of inputs; both must be changed together. The
 * handlers change the shared view or the search text, or pass on to the sign-in and the detail
 * screens. On opening, the news of a reset is told before the sign-ins are checked again.
 */
import './connectors.late.css'
import { type CatalogueEntry, CONNECTOR_CATALOG76 } from '#connectors/catalogue'
import { connRevalidateAll66 } from '#connectors/check-and-sign-out'
import { cancelSignIn, connConnect76 } from '#connectors/connect'
import { connLogo76 } from '#connectors/find-connector'
import { type CustomConnector, connectorRecord, connState76, customConnectors } from '#connectors/records'
import { connectorView, connTabSwitch76, noteConnectors } from '#connectors/screen-state'
import { connConnectable76, connHasLegs112, needsSetUp } from '#connectors/sign-in'
import { readDevice, removeDevice } from '#core/device-store'
import { late } from '#core/late'
import { icon } from '#kit/icons'
import { html, type Markup } from '#kit/markup'
import { actionRow, settingGroup } from '#kit/setting-rows'
import { listOf } from '#rules/record'

type Entry = CatalogueEntry | CustomConnector

const tabs = { available: 'Available', connected: 'Connected' } as const

/**
 * Kept trimmed and in lower case by inputs.search, since the filter compares it as it stands with
 * names in lower case. An empty one fits every name.
 */
let query = ''

export function draw(): Markup {
  const { tab, note } = connectorView
  // Sorted twice: ready services lead within their category, and categories with a ready one lead
  // the list. The filter runs first, so a category whose ready services are all filtered out
  // counts as not ready.
  const groups = readyFirst(
    CONNECTOR_CATALOG76.map(({ category, items }) => ({
      category,
      items: readyFirst(filterCatalogRows76(items), ({ id }) => isReady(id)),
    })),
    ({ items }) => items.some(({ id }) => isReady(id)),
  )
  // These also decide whether “Your own” is drawn during a search: without a search the group
  // stays for its button to add one, with a search it needs a match.
  const own = filterCatalogRows76(customConnectors())
  const isEmpty = own.length === 0 && groups.every(({ items }) => items.length === 0)
  const addOwn = actionRow({ title: 'Add a service of your own', icon: 'add', press: 'addCustom', forward: true })
  return html`
    <label class="search-field">${icon('search')}<input type="search" id="connectorSearch" name="search" value="${query}" placeholder="Search services…" aria-label="Search services" autocomplete="off" /></label>
    <div class="connector-note" data-key="note">
      <p id="connNote76" role="status">${note}${note && connectorView.needsSetUp && ` ${setUp}`}</p>
      <button type="button" class="icon-button" data-press="closeNote" title="Close" aria-label="Close this note">${icon('close')}</button>
    </div>
    <div id="connTabs76" class="segments" role="group" aria-label="Which services">${Object.entries(tabs).map(
      ([id, name]) =>
        html`<button type="button" data-press="tab" data-id="${id}" data-tab="${id}" aria-pressed="${String(id === tab)}">${name}</button>`,
    )}</div>
    <div id="connCatalog76" class="connector-list">${groups.map(({ category, items }) => html`<div data-key="${category}">${settingGroup(category, items.map(connRow76))}</div>`)}</div>
    ${isEmpty && emptyLine()}
    ${
      (!query || own.length > 0) &&
      html`<div id="customGroup" class="connector-list">${settingGroup('Your own', [...own.map(connRow76), html`<div id="addCustomRow" class="row-beside">${addOwn}</div>`])}</div>`
    }
    ${settingGroup('Permissions', [
      actionRow({ title: 'Permissions', about: 'What Vexora may share', press: 'openSharing', forward: true }),
    ])}`
}

/** What needs nobody but the user. */
const isReady = (id: string) => connState76(id) !== 'disconnected' || (connConnectable76(id) && !needsSetUp(id))

/**
 * The order within both halves is kept: with b and d ready, a, b, c, d becomes b, d, a, c. The
 * test runs twice for each row, so it has to answer the same both times.
 */
function readyFirst<Row>(rows: readonly Row[], isFirst: (row: Row) => boolean): Row[] {
  return [...rows.filter(isFirst), ...rows.filter((row) => !isFirst(row))]
}

/**
 * Added to the note while connectorView.needsSetUp is set.
 */
const setUp = 'Whoever runs this Vexora can set it up: its docs/settings.md tells how, under “Connected services”.'

function emptyLine(): Markup | null {
  // The tab alone chooses the words, so a search without a match under “Connected” gets the first
  // pair too.
  const words =
    connectorView.tab === 'connected'
      ? ['Nothing connected yet.', 'Connect one from the Available list.']
      : ['No services match your search.', 'Try a different name.']
  return html`<p id="connectorEmpty" class="empty">${words[0]}<br />${words[1]}</p>`
}

/** Those that belong to the chosen tab and hold what is searched for in their names. */
export function filterCatalogRows76<Row extends Entry>(entries: readonly Row[]): Row[] {
  // What needs attention was connected once and is listed with the connected. A pending one
  // appears only under “Available”, which leaves nothing out.
  const isInTab = ({ id }: Row) => connectorView.tab === 'available' || /^(connected|attention)$/.test(connState76(id))
  return entries.filter((entry) => entry.name.toLowerCase().includes(query) && isInTab(entry))
}

/** The logo, what it is and how it stands, and at the end what a press does. */
export function connRow76(entry: Entry): Markup {
  const { id, name } = entry
  const state = connState76(id)
  const canConnect = connConnectable76(id)
  const [status, isWarning] = statusOf(id)
  // The state decides first. Only a disconnected service has no entry in actions, and then it
  // matters whether it can be connected and whether the server has to be set up before. An empty
  // action means that a press can do nothing.
  const action = actions[state] ?? (canConnect ? (needsSetUp(id) ? 'Needs setting up' : 'Connect') : '')
  // Without an action the button is disabled, except for the user's own servers, whose details can
  // still be opened.
  const row = html`<button type="button" class="row connector-row" data-press="open" data-id="${id}" ${!action && !isCustom(id) && html`disabled`}>
    <img src="/assets/connectors/${connLogo76(id)}" alt="" width="32" height="32" loading="lazy" />
    <span class="row-text">${name}${status && html` <b class="${isWarning && 'is-warning'}">${status}</b>`}${linesOf(entry).map((line) => html` <small>${line}</small>`)}${!action && html` <small aria-disabled="true">${notYet}</small>`}</span>
    ${action && html`<span class="row-end">${action}</span>`}
  </button>`
  // It stands beside the row and not in it, because HTML allows no button inside another.
  const cancel = html`<button type="button" class="button quiet" data-press="cancel" data-id="${id}" aria-label="Cancel connecting ${name}">Cancel</button>`
  return html`<div class="row-beside" data-key="${id}">${row}${state === 'pending' && cancel}</div>`
}

/** What it is, and what can't be done with it; nothing that the row says anyway. */
function linesOf(entry: Entry): string[] {
  // A connected service says how it stands, and its description would add nothing.
  const about = connState76(entry.id) === 'connected' ? '' : (entry.desc ?? '')
  const limit = connLimit76(entry)
  // The limit is dropped if it only repeats the closing words of the row, or if the entry has both
  // a description and a field for info.
  const isSaid = limit.startsWith(notYet) || (about && 'info' in entry)
  return [about, isSaid ? '' : limit].filter(Boolean)
}

/**
 * It has no full stop, so that startsWith in linesOf also recognises the limit, which is the same
 * sentence with one.
 */
const notYet = 'Not available in Vexora yet'
const actions: Readonly<Record<string, string>> = { connected: 'View', pending: 'Continue', attention: 'Reconnect' }

/**
 * The prefix is the only mark of a user's own server, so no id in the catalogue may begin with it.
 */
const isCustom = (id: string) => id.startsWith('custom-')

function statusOf(id: string): [text: string, isWarning?: boolean] {
  const state = connState76(id)
  if (state === 'connected') return ['Connected']
  // Attention outranks what is known of the key. A pending or disconnected service shows the state
  // of its key, if one is kept.
  return state === 'attention' ? ['Needs attention', true] : keyProofTile152(id)
}

/** Of a key that is kept, and of which nothing has shown that it works. */
export function keyProofTile152(id: string): [text: string, isWarning?: boolean] {
  const { keyFingerprint, keyProof } = connectorRecord(id) ?? {}
  // An empty text means no badge: there is no key, nothing is noted about its proof, or it is
  // verified. Other values, such as “unproven”, read as saved below.
  if (!keyFingerprint || !keyProof || keyProof === 'verified') return ['']
  return keyProof === 'not-accepted' ? ['Key not accepted', true] : ['Saved — not yet verified']
}

/** What can't be done with it, where that matters. */
export function connLimit76(entry: Entry | undefined): string {
  // The first reason that fits wins: none where the service has its legs, then the entry's own
  // info, then the general sentences.
  if (!entry || connHasLegs112(entry.id)) return ''
  if ('info' in entry && entry.info) return entry.info
  if (isCustom(entry.id)) return 'Vexora does not talk to this server yet.'
  return 'provider' in entry && entry.provider === 'google' ? 'Reading in chat is not built yet.' : `${notYet}.`
}

export const presses = {
  tab: connTabSwitch76,
  open(id: string): unknown {
    // An own server opens its details in whatever state it is. Another service does so only once
    // connected; until then a press starts or resumes the sign-in. The optional call does nothing
    // while no detail screen is registered.
    return isCustom(id) || connState76(id) === 'connected' ? late.openConnDetail64?.(id) : connConnect76(id)
  },
  closeNote: () => noteConnectors(''),
  cancel: cancelSignIn,
  addCustom: () => late.openSettingsScreen76?.('customConn'),
  openSharing: () => late.openSettingsScreen76?.('settings-perms105'),
}

export const inputs = {
  search(text: string): void {
    // It only stores the text and doesn't repaint.
    query = text.trim().toLowerCase()
  },
}

/**
 * Runs at each opening, but the names left by a reset are removed as they are read, so a later
 * opening finds none and leaves the note alone. One name gives “it stays”, several give “they
 * stay”.
 */
export function opened(): void {
  tellOfReset()
  connRevalidateAll66()
}

/** Said once: a reset has removed their records here, while they are still signed in. */
function tellOfReset(): void {
  const names = readDevice('vexora_reset_stuck64', (value) => listOf(value).map(String)) ?? []
  removeDevice('vexora_reset_stuck64')
  if (names.length === 0) return
  const stay = names.length === 1 ? 'it stays' : 'they stay'
  noteConnectors(
    `Reset could not sign out of ${names.join(', ')} — ${stay} signed in at Google. Connect again to link a fresh sign-in.`,
  )
}
