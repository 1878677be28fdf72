/*
 * Draws the screen for the public API and looks after the user's keys. What changes is held in
 * `view`: the handlers in `presses` alter it, and `draw` builds the whole screen from it again.
 * Opening the screen asks for the models and the keys at the same time, and a key that was made or
 * revoked leads back to `refresh` for a new list. Leaving it drops the one whole key that the page
 * may hold.
 */
import { paintNow, repaint } from '#core/shows'
import './public-keys.late.css'
import { examples, pubApiBase162 } from '#assistant/api-examples'
import { askForModels } from '#assistant/known-models'
import { copyText } from '#kit/clipboard'
import { html, type Markup } from '#kit/markup'
import { notify20 } from '#kit/notices'
import { findId } from '#kit/page'
import { settingGroup, textRow } from '#kit/setting-rows'
import {
  type KeyList,
  type PublicKey,
  pubApiKeysCreate162,
  pubApiKeysList162,
  pubApiKeysRevoke162,
} from '#relay/public-keys'

const longestName = 60
/**
 * A second tap that comes later than this counts as a first one.
 */
const armedMs = 4000
const copiedMs = 1500

/**
 * A null `list` means that no answer has come yet, which is not the same as an empty one. The list
 * is kept when the screen is left, so the next opening shows it until a newer one arrives. In
 * `armed` and `revoking` an empty string stands for no key.
 */
const view = {
  list: null as KeyList | null,
  /** A whole new key, until the screen is left. */
  once: '',
  isMaking: false,
  /** The key whose button was pressed once, and the one that is on its way out. */
  armed: '',
  revoking: '',
}

const routes = [
  ['POST /v1/chat/completions', 'Chat, with streaming and tools'],
  ['POST /v1/messages', 'Chat with text and tool-use blocks'],
  ['POST /v1/completions', 'Plain text completions'],
  ['GET /v1/models and GET /v1/models/{model}', 'The model list'],
] as const

export function draw(): Markup {
  // Built anew at each draw, so models that become known later get into the snippets with the next
  // repaint.
  const { models, chat, stream, openCode, pi } = examples()
  return html`
    <p>Use Vexora from your own apps and agents — same answers, your key, your code.</p>
    <section class="setting-group"><h2>Base URL</h2>${code('apiBaseValue162', pubApiBase162())}</section>
    ${settingGroup(
      'What you can call',
      routes.map(([title, about]) => textRow({ title, about })),
      'Every call needs a key (below) as Authorization: Bearer. At most 100 calls an hour per key. A key you do not want any more can be revoked below — making a new key and revoking the old one is how you rotate.',
    )}
    <section class="setting-group">
      <h2>Quickstart</h2>
      <div class="api-steps">
        <p>1. Make a key below.</p>
        <p>2. List the models:</p>${code('apiCurlModels162', models)}
        <p>3. Chat:</p>${code('apiCurlChat162', chat)}
        <p>4. Stream the reply. It arrives as “data: {...}” lines and ends with “data: [DONE]”:</p>${code('apiCurlStream162', stream)}
      </div>
      <p class="setting-note">Put your key in the VEXORA_API_KEY environment variable and the snippets above work as written. The key never goes in the code itself.</p>
    </section>
    <section class="setting-group">
      <h2>Agents</h2>
      <div class="api-steps">
        <p>OpenCode: paste this into opencode.json, replacing YOUR_KEY_HERE with a key from below. The model list is built from the picker on this device.</p>${code('apiOpenCode162', openCode)}
        <p>Pi: the key comes from an environment variable, never from a file:</p>${code('apiPi162', pi)}
      </div>
    </section>
    ${keysPart()}`
}

/**
 * The button carries the id of the text beside it, and `copy` finds the text by that id. It must
 * therefore be the only one of its kind on the page.
 */
function code(id: string, text: string): Markup {
  return html`<div class="api-code"><pre id="${id}" tabindex="0">${text}</pre><button type="button" class="button" data-press="copy" data-id="${id}" data-own>Copy</button></div>`
}

function keysPart(): Markup {
  const { list, once, isMaking } = view
  // A list that failed or has not come counts as empty here, but the heading gives a count only
  // after a good answer: “· 1 key”, or “· No keys yet” for none.
  const keys = list?.ok ? list.keys : []
  const count = keys.length > 0 ? `${keys.length} ${keys.length === 1 ? 'key' : 'keys'}` : 'No keys yet'
  return html`<section class="setting-group">
      <h2>Keys <span id="apiKeysCount162">${list?.ok && `· ${count}`}</span></h2>
      <div id="apiKeysList162" class="${keys.length > 0 && 'rows'}">${keyRows(list)}</div>
      <p class="setting-note">Calls are counted at most once a minute, so the count lags a busy key slightly.</p>
    </section>
    <form class="setting-form" data-submit="make">
      <input id="apiKeyName162" class="input" name="name" maxlength="${longestName}" placeholder="Key name — for example, My laptop" aria-label="Key name" autocomplete="off" dir="auto" />
      <div><button id="apiKeyCreate162" class="button primary" ${isMaking && html`disabled`}>${isMaking ? 'Making…' : 'Create key'}</button></div>
    </form>
    ${
      once &&
      html`<section id="apiKeyOnce162" class="api-once" role="status">
        <p>Save this key now — it will not be shown again.</p>${code('apiKeyOnceValue162', once)}
      </section>`
    }`
}

/**
 * A kind that is missing here, such as “http”, gets the sentence about the connection in
 * `keyRows`.
 */
const failures: Partial<Record<Extract<KeyList, { ok: false }>['kind'], string>> = {
  auth: 'Your sign-in for the API keys did not work — reconnect and try again.',
  'not-found': 'The keys service is not set up on this server yet.',
  server: 'The keys service had a problem — try again in a moment.',
  'bad-payload': 'The keys service answered in a way Vexora did not expect — try again.',
}

/**
 * The order matters: no answer yet, then a failure, then an empty list. Only what passes all three
 * has keys to map.
 */
function keyRows(list: KeyList | null): Markup | Markup[] {
  if (!list) return html`<p class="setting-note">Looking for your keys…</p>`
  if (!list.ok) {
    const why = failures[list.kind] ?? 'Could not reach the keys service — check your connection and try again.'
    return html`<p class="field-error">${why}</p><button type="button" class="button" data-press="refresh">Try again</button>`
  }
  if (list.keys.length === 0) {
    return html`<p>No keys yet. Give the first one a name below — the full key is shown once, when it is made.</p>`
  }
  return list.keys.map(keyRow)
}

/**
 * Each gap has its own words, so a key with nothing but an id and no calls reads “Unnamed key” and
 * “vxk_… · Unknown date · Never used · 0 calls”.
 */
function keyRow({ id, name, prefix, createdAt, lastUsedAt, calls, revoked }: PublicKey): Markup {
  const about = [
    prefix || 'vxk_…',
    dateOf(createdAt, 'Made') ?? 'Unknown date',
    dateOf(lastUsedAt, 'Last used') ?? 'Never used',
    `${calls} ${calls === 1 ? 'call' : 'calls'}`,
    revoked && 'Revoked',
  ]
  const row = textRow({ title: name || 'Unnamed key', about: about.filter(Boolean).join(' · ') })
  // A revoked key stays in the list as a plain row, without a button.
  if (revoked) return row
  // `revoking` is asked first, so a key on its way out never invites another tap.
  const label = view.revoking === id ? 'Revoking…' : view.armed === id ? 'Tap again to revoke' : 'Revoke'
  return html`<div class="row-beside" data-key="${id}">${row}<button type="button" class="button quiet" data-press="revoke" data-id="${id}" ${view.revoking === id && html`disabled`}>${label}</button></div>`
}

/**
 * Takes milliseconds. A missing time, zero and a negative one all give null, and the caller puts
 * its own words there.
 */
function dateOf(time: number | null | undefined, what: string): string | null {
  if (!time || time <= 0) return null
  return `${what} ${new Date(time).toLocaleDateString(undefined, { month: 'short', day: 'numeric', year: 'numeric' })}`
}

export async function opened(): Promise<void> {
  // Not waited for: the models matter only to the snippets, and the keys can be shown without
  // them.
  void askForModels(repaint)
  await refresh()
}

/** A key that is said to be shown once is gone with the screen. */
export function closed(): void {
  // A call under way still has to end by itself, so `isMaking` and `revoking` are left alone. The
  // paint is done at once, so that the key is off the page when this returns.
  Object.assign(view, { once: '', armed: '' })
  paintNow()
}

/** Only the latest question may be answered. */
let asked = 0

async function refresh(): Promise<void> {
  asked += 1
  // With two questions out, the first holds turn 1 while `asked` is 2. Its answer is dropped even
  // if it comes last, so an old list cannot cover a newer one.
  const turn = asked
  const list = await pubApiKeysList162()
  if (turn !== asked) return
  // A failure takes the place of the list too, so the user sees the reason and not old keys.
  view.list = list
  repaint()
}

async function make(_: string, element: HTMLElement): Promise<void> {
  const form = element as HTMLFormElement
  const field = form.elements.namedItem('name') as HTMLInputElement
  const name = field.value.trim()
  // The button is disabled only once it has been painted, so this stops a second submit that comes
  // before.
  if (view.isMaking) return
  if (!name) {
    notify20('action', 'Give the key a name first.')
    return field.focus()
  }
  view.isMaking = true
  repaint()
  const made = await pubApiKeysCreate162(name)
  view.isMaking = false
  if (!made) return void notify20('action', 'Could not make a key right now.')
  view.once = made.key
  // Emptied only after success; when the key could not be made, the name is still there for
  // another try.
  field.value = ''
  notify20('action', 'Key made. Copy it now — it will not be shown again.')
  // The box with the key has to be on the page before it can be looked up and scrolled to, so this
  // cannot wait for a later repaint. The list is fetched last, and the key is readable meanwhile.
  paintNow()
  findId('apiKeyOnce162')?.scrollIntoView?.({ block: 'nearest' })
  await refresh()
}

let disarm: ReturnType<typeof setTimeout> | undefined

/**
 * The first tap arms a key and sends nothing; the second one on the same key within `armedMs`
 * revokes it. Tapping A and then B only moves the arming to B.
 */
async function revoke(id: string): Promise<void> {
  // Without this, a tap on A at 0 s and on B at 3 s would let A's timer disarm B at 4 s, after one
  // second and not four.
  clearTimeout(disarm)
  if (view.armed !== id) {
    view.armed = id
    disarm = setTimeout(() => {
      view.armed = ''
      repaint()
    }, armedMs)
    return
  }
  // Disarmed before the call goes out, so a further tap starts from the beginning.
  Object.assign(view, { armed: '', revoking: id })
  repaint()
  const isRevoked = await pubApiKeysRevoke162(id)
  view.revoking = ''
  notify20('action', isRevoked ? 'Key revoked.' : 'Could not revoke that key right now.')
  if (isRevoked) await refresh()
}

async function copy(id: string, button: HTMLElement): Promise<void> {
  // Reads the text from the page, so what is copied is what the user sees.
  const isCopied = await copyText(document.getElementById(id)?.textContent)
  if (!isCopied) {
    return void notify20('action', 'Copy did not work — select the text and copy it yourself.')
  }
  button.textContent = 'Copied'
  setTimeout(() => {
    button.textContent = 'Copy'
  }, copiedMs)
  notify20('action', 'Copied.')
}

/**
 * The names are those in `data-press`, and for `make` in the form's `data-submit`. They have to be
 * changed in both places.
 */
export const presses = { make, revoke, copy, refresh }
