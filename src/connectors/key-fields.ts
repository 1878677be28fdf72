/*
 * Draws the card in which a connector's key is added, replaced or removed, and handles its
 * buttons. What the card shows beyond the stored record stands in one module variable, `work`,
 * which is replaced by a new object at each step. A press sets it, repaints, waits for the service
 * and then writes the outcome, but only if `work` is still the object it began with. The typed key
 * is never put into `work`: it is read from the form when needed.
 */
import { type Extras, removeKey } from '#connectors/ask-service'
import { keyProofNote152, saveKey, tryKey } from '#connectors/keys'
import { legsOfTile, VexoraConnectors112 } from '#connectors/operation-tables'
import { changeConnector, connectorRecord } from '#connectors/records'
import { connectorsSays } from '#connectors/says'
import { pageInstead, signInOf } from '#connectors/sign-in'
import { repaint } from '#core/shows'
import { html, type Markup } from '#kit/markup'
import { findId } from '#kit/page'

/** What goes on in the card of one connector. The key itself stands in its field alone, and only until it is sent. */
interface KeyWork {
  /** What the button says while something is done with the key. */
  busy?: string
  /**
   * Undefined leaves it to the record whether the form is open; false keeps it closed even if the
   * stored key has a problem.
   */
  isReplacing?: boolean
  /** The new key can't be tried, so the user decides. */
  asks?: boolean
  line?: string
  /**
   * "asked" turns the button into "Confirm remove", and "running" disables it.
   */
  removal?: 'asked' | 'running'
  removalLine?: string
}

let work: KeyWork = {}

/** For another connector, or when the screen is left. */
export function forgetKeyWork(): void {
  // A new object, so whatever is still under way finds that `work` is no longer its own and leaves
  // the card alone. The request itself is not stopped.
  work = {}
}

/** Where a key is typed: here and nowhere else. Nothing for services that are signed in to in another way. */
export function keyCard(id: string): Markup | null {
  const signIn = signInOf(id)
  const way = 'readsOnly' in signIn ? 'key' : signIn.by
  // A tile may have several legs; the first alone decides the heading, the hint and the fields.
  const leg = legsOfTile(id)[0]
  if (!leg || !['key', 'credentials', 'server'].includes(way)) return null
  const { module, service } = leg
  // Only "server" and "credentials" have a heading of their own; "key" falls through to "API key".
  const heading = { server: module.serviceLabel(service), credentials: 'App credentials' }[way as string] ?? 'API key'
  const hasKey = Boolean(connectorRecord(id)?.keyFingerprint)
  return html`<section class="setting-group">
    <h2>${heading}</h2>
    <p class="setting-note">${module.keyHint(service)}</p>
    ${way !== 'server' && (hasKey ? keptKey(id) : addForm(id))}
  </section>`
}

function addForm(id: string): Markup {
  return html`<form class="setting-form" data-key="add" data-submit="addKey" data-id="${id}" novalidate>
    ${keyFields(id, false)}
    <div class="setting-buttons"><button class="button primary" ${work.busy && html`disabled`}>${work.busy ?? 'Add key'}</button></div>
    <p class="field-error" role="status">${work.line}</p>
  </form>
  ${signInOf(id).by === 'key' && pageInstead(id) && signInForm(id)}`
}

function signInForm(id: string): Markup {
  const { module, service } = legsOfTile(id)[0]!
  const name = module.serviceLabel(service)
  return html`<div class="setting-form" data-key="instead">
    <p class="setting-note">Or sign in at ${name}’s own page. Then I can read there, and change nothing.</p>
    <div class="setting-buttons"><button type="button" class="button" data-press="signIn" data-id="${id}">${name} sign-in</button></div>
  </div>`
}

/**
 * Called only where the record has a fingerprint, so the record is there.
 */
function keptKey(id: string): Markup {
  const record = connectorRecord(id)!
  const { removal, removalLine } = work
  // Anything but "write", also a class that was never set, is told as asking first.
  const reach = record.keyClass === 'write' ? ' — writes allowed' : ' — asks before each change'
  // What is wrong with it can be put right at once.
  const isOpen = work.isReplacing ?? /^not-/.test(record.keyProof ?? '')
  return html`<div class="setting-form" data-key="kept">
    <p class="connector-key">Key ••••${record.keyFingerprint}${reach}${keyProofNote152(record, id)}</p>
    <p class="setting-note">Only you can remove this key — nothing removes it on its own. Removing it stops the service until you add a key again.</p>
    ${isOpen && replaceForm(id)}
    <div class="setting-buttons">
      <button type="button" class="button" data-press="replaceKey" aria-expanded="${String(isOpen)}">Replace key</button>
      <button type="button" class="button${removal && ' danger'}" data-press="removeKey" data-id="${id}" ${removal === 'running' && html`disabled`}>${removal ? 'Confirm remove' : 'Remove key'}</button>
    </div>
    <p class="field-error" role="status">${removalLine}</p>
  </div>`
}

function replaceForm(id: string): Markup {
  const { busy, asks, line } = work
  return html`<form class="setting-form" data-key="replace" data-submit="checkKey" data-id="${id}" novalidate>
    ${keyFields(id, true)}
    <div class="setting-buttons"><button class="button" ${busy && html`disabled`}>${busy ?? 'Check new key'}</button></div>
    <p class="setting-note" role="status">${line}</p>
    ${
      asks &&
      html`<div class="setting-buttons">
        <button type="button" class="button primary" data-press="confirmKey" data-id="${id}">Confirm</button>
        <button type="button" class="button" data-press="cancelKey">Cancel</button>
      </div>`
    }
  </form>`
}

/**
 * The add and the replace form share this id, which works because the card shows only one of them.
 */
const keyFieldId = 'connectorKey'

/**
 * The `extra-` before a field's name keeps it apart from `key`; typedIn takes it off again.
 */
function keyFields(id: string, isNew: boolean): readonly Markup[] {
  const { module, service } = legsOfTile(id)[0]!
  const isCredentials = module.keyForm(service) === 'oauth_s2s'
  const label = isCredentials ? 'App credentials' : isNew && hasLongName(id) ? 'New API key' : 'API key'
  const placeholder = isCredentials ? credentials(id) : isNew ? 'Paste your new API key' : 'Paste your API key'
  const extras = module.extraFields(service).map(({ name, label, hint }) => {
    const whole = [label, hint].filter(Boolean).join(' — ')
    // A phone cuts off what is longer, and with it the example.
    const note = whole.length > 44 && html`<p class="setting-note">${hint}</p>`
    return html`<input class="input" data-key="extra-${name}" name="extra-${name}" aria-label="${label}" placeholder="${whole}" autocomplete="off" autocapitalize="off" spellcheck="false" />${note}`
  })
  const key = isCredentials
    ? html`<textarea id="${keyFieldId}" class="input" name="key" aria-label="${label}" placeholder="${placeholder}" autocomplete="off" autocapitalize="off" spellcheck="false"></textarea>`
    : html`<input id="${keyFieldId}" class="input" name="key" type="password" aria-label="${label}" placeholder="${placeholder}" autocomplete="off" />`
  return [key, html`<p class="setting-note">${connectorsSays('')('ownKey')}</p>`, ...extras]
}

/** The services of the first table say so. */
const hasLongName = (id: string) => Object.hasOwn(VexoraConnectors112.LEGS112, id)

function credentials(id: string): string {
  const account = id === 'zoom' ? ', "accountId": "…"' : ''
  return `{"clientId": "…", "clientSecret": "…"${account}}`
}

/**
 * Values are trimmed and blank extras left out: `extra-region` holding " eu " becomes `{ region:
 * 'eu' }`, and with no extras filled in the result is undefined rather than an empty object.
 */
function typedIn(form: HTMLElement): { key: string; extras: Extras | undefined } {
  const entries = Array.from(new FormData(form as HTMLFormElement), ([name, value]) => [name, String(value).trim()])
  const key = entries.find(([name]) => name === 'key')?.[1] ?? ''
  const extras = entries.flatMap(([name, value]) =>
    name!.startsWith('extra-') && value ? [[name!.slice('extra-'.length), value]] : [],
  )
  return { key, extras: extras.length > 0 ? Object.fromEntries(extras) : undefined }
}

function emptyField(): void {
  const field = findId<HTMLInputElement>(keyFieldId)
  if (field) field.value = ''
}

/** Sends the key away. The card that was open when it began says how it went. */
async function keep(id: string, { key, extras }: ReturnType<typeof typedIn>, mine: KeyWork): Promise<void> {
  // The callback writes to `mine`, not to `work`, so a card opened meanwhile doesn't show this
  // one's progress.
  const answer = await saveKey(id, key, extras, () => {
    emptyField()
    mine.busy = 'Checking…'
    repaint()
  })
  // The key may well have been saved by now; only the message is dropped.
  if (work !== mine) return
  emptyField()
  const { isReplacing = false } = mine
  // After a failure the replace form stays open if that is where the key was typed. After a
  // success nothing is left over, and the card follows the record again.
  work = answer.ok ? {} : { ...(isReplacing && { isReplacing }), line: legsOfTile(id)[0]!.module.errLine(answer) }
}

export const keyPresses = {
  async addKey(id: string, form: HTMLElement): Promise<void> {
    // Read before the repaint, so what is sent is what stood there at the press. An empty key, or
    // a press while another step is busy, does nothing.
    const typed = typedIn(form)
    if (!typed.key || work.busy) return
    work = { busy: 'Adding…' }
    repaint()
    await keep(id, typed, work)
  },
  replaceKey(_: string, button: HTMLElement): void {
    // Asked of the button, because the form may be open on account of the record while `work` says
    // nothing about it.
    const isOpen = button.getAttribute('aria-expanded') === 'true'
    work = { isReplacing: !isOpen }
    repaint()
    // Comes after the repaint, since the field isn't there while the form is closed.
    if (!isOpen) findId(keyFieldId)?.focus()
  },
  async checkKey(id: string, form: HTMLElement): Promise<void> {
    const typed = typedIn(form)
    if (!typed.key || work.busy) return
    const mine: KeyWork = { isReplacing: true, busy: 'Checking…' }
    work = mine
    repaint()
    const { verdict, line } = await tryKey(id, typed.key, typed.extras)
    if (work !== mine) return
    // A good key is stored without a further question. "ask" brings up Confirm and Cancel, and any
    // other verdict leaves just the line.
    if (verdict === 'good') return replace(id, typed)
    work = { isReplacing: true, line, asks: verdict === 'ask' }
  },
  async confirmKey(id: string, button: HTMLElement): Promise<void> {
    // The check kept no copy of the key, so it is taken from the form around the button once more.
    const typed = typedIn(button.closest('form')!)
    if (typed.key) await replace(id, typed)
  },
  cancelKey(): void {
    // Drops the question and its line but leaves the form open.
    work = { isReplacing: true }
  },
  async removeKey(id: string): Promise<void> {
    // The first press only asks; a second one, before the question lapses, removes the key.
    if (work.removal !== 'asked') return askToRemove()
    const mine: KeyWork = { removal: 'running' }
    work = mine
    repaint()
    const { ok } = await removeKey(id)
    // The record is changed before looking at `work`, so it is right even if the user has left the
    // card.
    if (ok) {
      const none = { keyFingerprint: undefined, keyClass: undefined, keyProof: undefined, keyProofMissing: undefined }
      changeConnector(id, { ...none, state: 'disconnected' })
    }
    if (work !== mine) return
    work = ok ? {} : { removalLine: 'The key could not be removed — it is still stored. Try again in a moment.' }
  },
}

async function replace(id: string, typed: ReturnType<typeof typedIn>): Promise<void> {
  work = { isReplacing: true, busy: 'Replacing…' }
  repaint()
  await keep(id, typed, work)
}

const thinkingTime = 3000

function askToRemove(): void {
  // Copies what is there, so an open replace form stays open while the question stands.
  const mine: KeyWork = { ...work, removal: 'asked', removalLine: '' }
  work = mine
  setTimeout(() => {
    // Any later step has put another object in place, and this timer must not undo it. Otherwise
    // the question lapses after three seconds, and the rest of the card's state is kept.
    if (work !== mine) return
    const { removal: _, ...rest } = work
    work = rest
    repaint()
  }, thinkingTime)
}
