/*
 * Draws the form for a chat service of the user's own and carries out its presses. A save checks
 * the fields, asks about a changed endpoint, sends the key through askVault, and only after a
 * success writes endpoint, name and time to the state. A removal asks first, has the key deleted,
 * and then empties the same fields. Status and busy flag are kept in view, apart from the state,
 * and the typed key never enters either of them.
 */
import { stopTelling } from '#assistant/missing-model'
import { askVault } from '#browser/logins/identity'
import { repaint } from '#core/shows'
import { openChat, state } from '#core/state'
import { save } from '#core/storage'
import { confirmDlg132 } from '#kit/dialogs'
import { html, type Markup } from '#kit/markup'
import { byId } from '#kit/page'
import { isTrusted } from '#kit/whose-server'
import { baseOfEndpoint } from '#models/own-endpoint'
import { customConfigured85, customDisplayName85 } from '#models/own-endpoint-settings'
import type { LiveViewFailure } from '#relay/live-view'

/**
 * Measured on the endpoint after baseOfEndpoint, not on the address as typed.
 */
const longestAddress = 200
const longestName = 120
export const allThatIsWritten = 'all that you write to this model, with what your notes, mails and files say of it'

/**
 * Belongs to the screen and isn't saved. While isBusy is true, both buttons are disabled and
 * keep() and remove() return at once.
 */
const view = { status: '', isProblem: false, isBusy: false }

/** A chat service of the user's own. Its key is on its way once, from this field to where it is kept. */
export function draw(): Markup {
  const { customEndpoint85, customModelName85, customKeySaved85 } = state
  const { isBusy, isProblem } = view
  // Either half is enough for Remove to show, so that a model with only an endpoint or only a key
  // can still be taken away.
  const isSaved = Boolean(customEndpoint85) || customKeySaved85
  return html`
    <section class="setting-group">
      <h2>Your own model</h2>
      <p>Your own key, your own bill — the key is kept on the server and never shown back. Point Vexora at any service that answers the same way OpenAI does, then pick your model in the model list.</p>
    </section>
    <form class="setting-form" data-submit="save" novalidate>
      <label class="field">Endpoint <input id="customEndpoint85" name="endpoint" class="input" type="url" inputmode="url" value="${customEndpoint85}" placeholder="https://models.example/v1" autocomplete="off" spellcheck="false" /></label>
      <div class="field">
        <label for="customKey85">Key</label>
        <div class="key-field" data-own>
          <input id="customKey85" name="key" class="input" type="password" placeholder="your key" autocomplete="new-password" spellcheck="false" />
          <button type="button" id="customKeyEye85" class="button quiet" data-press="showKey">Show key</button>
        </div>
        <small>Only a key of your own: whoever has given you one may read along.</small>
      </div>
      <label class="field">Model name <input id="customModelName85" name="name" class="input" value="${customModelName85}" maxlength="${longestName}" placeholder="e.g. my-model" autocomplete="off" spellcheck="false" /></label>
      <p id="customStatus85" class="${isProblem ? 'field-error' : 'setting-note'}" role="status">${view.status || (!customConfigured85() && 'No custom model saved yet.')}</p>
      <div class="setting-buttons">
        <button id="customSave85" class="button primary" ${isBusy && html`disabled`}>Save</button>
        <button type="button" id="customClear85" class="button" data-press="remove" ${isBusy && html`disabled`} ${!isSaved && html`hidden`}>Remove</button>
      </div>
    </form>`
}

/** What the row that leads here says. */
export function customModelState(): string {
  return customConfigured85() ? `${customDisplayName85()} · ready to pick` : 'Not set up yet'
}

/**
 * isBusy is left alone, since a request may still be running; tellVault clears it when that ends.
 */
export function closed(): void {
  Object.assign(view, { status: '', isProblem: false })
  emptyKey()
}

/**
 * The keys are the names that draw() gives in data-submit and data-press, so both have to change
 * together.
 */
export const presses = {
  save: (_: string, form: HTMLElement) => keep(new FormData(form as HTMLFormElement)),
  showKey,
  remove,
}

/**
 * Works on the two elements directly: whether the key shows is read from the field's type and kept
 * nowhere else.
 */
function showKey(_: string, button: HTMLElement): void {
  const field = byId<HTMLInputElement>('customKey85')
  const isHidden = field.type === 'password'
  field.type = isHidden ? 'text' : 'password'
  button.textContent = isHidden ? 'Hide key' : 'Show key'
}

/**
 * Checks come first, then the question, then the request, and the state changes last, so that
 * stopping at any step leaves the model of before in place.
 */
async function keep(typed: FormData): Promise<void> {
  if (view.isBusy) return
  const text = (name: string) => String(typed.get(name) ?? '')
  // Not trimmed, unlike the other fields: the key is sent exactly as typed.
  const key = text('key')
  const address = text('endpoint').trim()
  const endpoint = baseOfEndpoint(address)
  const name = text('name').trim() || (endpoint && new URL(endpoint).hostname)
  const wrong = whatIsWrong(address, endpoint, key, name)
  if (wrong) return fail(wrong)
  // An earlier problem is wiped and painted away before the question, which may stay open for
  // long.
  Object.assign(view, { status: '', isProblem: false })
  repaint()
  // The same endpoint with a new key or name isn't asked about again. A no ends here, with nothing
  // sent.
  if (endpoint !== state.customEndpoint85 && !(await isTrusted(endpoint, allThatIsWritten))) return
  const saved = await tellVault('Saving…', '/custom/key/save', { key })
  // A failure comes back as an object, which is truthy too, hence the comparison with true.
  if (saved !== true) {
    return fail(
      needsStorage(saved)
        ? 'Key storage is not set up on the server yet — the key was not saved.'
        : 'Save failed — check the endpoint and the key, then try again.',
    )
  }
  // Emptied only after a success; after a failure the user can try again without typing the key
  // anew.
  emptyKey()
  useModel({ endpoint, name, savedAt: Date.now() })
  stopTelling()
  view.status = 'Saved — your custom model is ready to pick.'
}

function fail(status: string): void {
  Object.assign(view, { status, isProblem: true })
}

function whatIsWrong(address: string, endpoint: string, key: string, name: string): string {
  if (!URL.canParse(address)) return 'That endpoint does not look like a web address — it must start with https://'
  if (!endpoint) return 'The endpoint must start with https://'
  if (endpoint.length > longestAddress) return 'That endpoint is too long.'
  if (!key) return 'A key is needed — the endpoint will not answer without one.'
  return name.length > longestName ? 'That model name is too long.' : ''
}

async function remove(): Promise<void> {
  const detail = 'The saved key is deleted from the server and cannot be recovered.'
  if (view.isBusy || !(await confirmDlg132('Remove the custom model?', detail, 'Remove'))) return
  // Without the server's word the local settings stay, as the key may still be there.
  if ((await tellVault('Removing…', '/custom/key/delete')) !== true) return fail('Remove failed — try again.')
  emptyKey()
  const chat = openChat()
  // The open chat and the preference let go of 'custom' only if they had it; another model chosen
  // there stays. Null means Auto.
  if (chat?.model76 === 'custom') chat.model76 = null
  if (state.preferredModel76 === 'custom') state.preferredModel76 = ''
  // The time 0 is what marks the key as not saved.
  useModel({ endpoint: '', name: '', savedAt: 0 })
  view.status = 'Removed.'
}

/** True, or why it went wrong. */
async function tellVault(status: string, path: string, more: { key?: string } = {}): Promise<true | LiveViewFailure> {
  // Set before the repaint, so that the buttons are already disabled while the request runs.
  Object.assign(view, { isBusy: true, isProblem: false, status })
  repaint()
  try {
    await askVault(path, more)
    return true
  } catch (error) {
    // The error is handed back instead of thrown, because the callers choose the words for it.
    return error as LiveViewFailure
  } finally {
    // Runs after a success and a failure alike; otherwise the form would stay locked.
    view.isBusy = false
  }
}

function needsStorage({ code, message }: LiveViewFailure): boolean {
  // Either sign is enough, the code or the wording of the message.
  return code === 'CUSTOM_KEY_NO_ENCRYPTION' || message.includes('not set up yet')
}

/**
 * The one place that writes these four fields, for a save and a removal alike, so they change
 * together and are stored once.
 */
function useModel({ endpoint, name, savedAt }: { endpoint: string; name: string; savedAt: number }): void {
  state.customEndpoint85 = endpoint
  state.customModelName85 = name
  state.customKeySaved85 = savedAt > 0
  state.customKeySavedAt85 = savedAt
  save()
}

/** Not even the page keeps it. */
function emptyKey(): void {
  byId<HTMLInputElement>('customKey85').value = ''
}
