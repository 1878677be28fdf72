/*
 * Draws the settings screen for saved website logins and answers its buttons and its form. `draw`
 * makes markup from the one `view` object, and the handlers in `presses` change that object.
 * Saving and deleting a login go through `change`, which lets one run at a time and then has
 * `refresh` read the list again from the server. A password is in `wanted` until the screen opens,
 * in the form field and in the request, but not in `view`.
 */
import { vaultModelDisplay87, vaultModelGet87, vaultModels87List } from '#assistant/own-models/own-models'
import { whyOf } from '#browser/live/worker'
import { askVault, readVault, type SavedLogin, vaultProof76 } from '#browser/logins/identity'
import { late } from '#core/late'
import { paintNow, repaint } from '#core/shows'
import { confirmDlg132 } from '#kit/dialogs'
import { html, type Markup } from '#kit/markup'
import { byId } from '#kit/page'
import { actionRow, settingGroup, textRow } from '#kit/setting-rows'

/** Nothing of it is kept on the device. */
const view = {
  shown: 'list' as 'list' | 'detail' | 'form',
  entries: null as SavedLogin[] | null,
  isDisputed: false,
  current: null as SavedLogin | null,
  message: '',
  isProblem: false,
  /** Something is being saved or deleted. */
  isBusy: false,
}

/**
 * 'yes' while a read is running. A change that ends meanwhile turns it into 'and once more';
 * several changes during one read still cost a single further read.
 */
let reading: 'no' | 'yes' | 'and once more' = 'no'

/** The logins that the browser may sign the user in with. They lie on the server, which tells sites and names alone. */
export function draw(): Markup {
  const { shown, message, isProblem, isBusy } = view
  // List and detail are left out when they aren't shown, but the form is merely hidden. So
  // `closed` can empty the password field by its id, whichever part is shown.
  return html`
    <section class="setting-group">
      <h2>Saved Website Logins (for other sites)</h2>
      <p>Logins Vexora can use to sign you in while it browses for you. Passwords are kept on the server, shown only as dots, and never displayed or shared — only the browser agent can use them, on the real site, when you ask it to.</p>
    </section>
    ${
      shown === 'list' &&
      view.isDisputed &&
      html`<p class="setting-note">You have made a new pairing code on two devices, or somebody else has who had the former one. Until it is clear who, your saved logins rest, with your connected services and what the browser was signed in to. If the other device is yours, pair both again. If not, add one of your logins here with its password, one that you saved more than a week ago.</p>`
    }
    ${shown === 'list' && list()}
    ${shown === 'detail' && detail()}
    <form class="setting-form" data-submit="save" novalidate ${shown !== 'form' && html`hidden`}>
      <label class="field">Site <input id="loginSite" name="site" class="input" inputmode="url" placeholder="shop.example" autocomplete="off" autocapitalize="off" spellcheck="false" /></label>
      <label class="field">Username <input name="username" class="input" placeholder="username or email" autocomplete="off" autocapitalize="off" spellcheck="false" /></label>
      <div class="field">
        <label for="loginPassword">Password</label>
        <div class="key-field" data-own>
          <input id="loginPassword" name="password" type="password" class="input" placeholder="password" autocomplete="new-password" />
          <button type="button" class="button quiet" data-press="showPassword" aria-label="Show password">Show</button>
        </div>
      </div>
      <div class="setting-buttons">
        <button class="button primary" ${isBusy && html`disabled`}>Save login</button>
        <button type="button" class="button" data-press="back">Cancel</button>
      </div>
    </form>
    ${shown === 'list' && html`<div class="setting-buttons"><button type="button" class="button" data-press="add">+ Add a login</button></div>`}
    ${shown === 'list' && ownModels()}
    ${
      vaultProof76() === false &&
      html`<p class="setting-note">Vault ownership proof is not set up yet — set VAULT_PROOF_SECRET in the Cloudflare Dashboard and vault calls will carry a signed proof. Until then they use the current check.</p>`
    }
    <p class="${isProblem ? 'field-error' : 'setting-note'}" role="status">${message}</p>`
}

function list(): Markup | null {
  const { entries } = view
  // Null means that no read has succeeded yet. Saying "No saved logins yet" would be premature
  // then; that is for an empty list.
  if (!entries) return null
  if (entries.length === 0)
    return html`<p class="setting-note">No saved logins yet. Tap + Add to store one — Vexora can then sign you in on that site while browsing for you.</p>`
  // The host serves as the id of the row, and `open` finds the entry by it.
  const rows = entries.map(({ host, username }) =>
    actionRow({ title: host, about: username, press: 'open', id: host, forward: true }),
  )
  return settingGroup('', rows)
}

/** Of each there is a key on the server, which goes with it. */
function ownModels(): Markup | null {
  const rows = vaultModels87List().map((model) =>
    actionRow({ title: vaultModelDisplay87(model), press: 'removeModel', id: model.ref, value: 'Remove' }),
  )
  return rows.length > 0 ? settingGroup('Keys of your own models', rows) : null
}

function detail(): Markup | null {
  const { current, isBusy } = view
  if (!current) return null
  // The dots are a fixed text, so they don't tell how long the password is.
  return html`${settingGroup('', [
    textRow({ title: 'Site', value: current.host }),
    textRow({ title: 'Username', value: current.username || '—' }),
    textRow({ title: 'Password', value: '••••••••••' }),
  ])}
    <div class="setting-buttons">
      <button type="button" class="button" data-press="back">Back</button>
      <button type="button" class="button danger" data-press="remove" ${isBusy && html`disabled`}>Delete</button>
    </div>`
}

/** A site for which the screen opens with its form. */
let wanted: { site: string; username: string; password: string } | null = null

/** For whoever has said in a chat that they want to save a login, with what they have told of it. */
export function openLoginForm(site: string, username = '', password = ''): void {
  // Only kept here, because the fields can't be filled before the screen is there. `opened` picks
  // it up.
  wanted = { site, username, password }
  late.openSettingsScreen76?.('settings-credentials')
}

export function opened(): Promise<void> {
  show('list')
  if (wanted !== null) {
    // This has to come first: it shows and paints the form, and puts the focus on the site. The
    // values are filled in after that.
    presses.add()
    const name = document.querySelector<HTMLInputElement>('#settings-credentials [name=username]')
    byId<HTMLInputElement>('loginSite').value = wanted.site
    byId<HTMLInputElement>('loginPassword').value = wanted.password
    if (name) name.value = wanted.username
    // With the site known, the user goes on at the username. Without it the focus stays on the
    // site, where `add` has put it.
    if (wanted.site) name?.focus()
  }
  // Used once. The next opening starts with the list, and the password isn't held here any longer.
  wanted = null
  return refresh()
}

/** What was typed and not saved is nobody's business. */
export function closed(): void {
  byId<HTMLInputElement>('loginPassword').value = ''
  tell('')
}

/**
 * The keys are the names that the markup gives in `data-press` and `data-submit`, so both have to
 * be renamed together.
 */
export const presses = {
  add(): void {
    show('form')
    tell('')
    // Painted at once, since a field in a hidden form can't take the focus.
    paintNow()
    byId('loginSite').focus()
  },
  open(host: string): void {
    // Looked up in the list that was read last, without asking the server. An unknown host gives
    // null, and `detail` then draws nothing.
    view.current = view.entries?.find((entry) => entry.host === host) ?? null
    show('detail')
    tell('')
  },
  back(): void {
    show('list')
    tell('')
  },
  showPassword(_: string, button: HTMLElement): void {
    const field = byId<HTMLInputElement>('loginPassword')
    const isHidden = field.type === 'password'
    field.type = isHidden ? 'text' : 'password'
    button.textContent = isHidden ? 'Hide' : 'Show'
    button.setAttribute('aria-label', isHidden ? 'Hide password' : 'Show password')
  },
  async save(_: string, form: HTMLElement): Promise<void> {
    const typed = new FormData(form as HTMLFormElement)
    const text = (name: string) => String(typed.get(name) ?? '')
    const host = text('site')
      .trim()
      .toLowerCase()
      .replace(/^https?:\/\//, '')
      .replace(/\/.*$/s, '')
    // The username may be empty. The password is taken exactly as typed, with its spaces, since
    // they may belong to it.
    if (!host || !text('password')) return tell('A site and a password are needed.', true)
    const login = { host, username: text('username'), password: text('password') }
    // After a failure the field keeps the password, so the user can try again without typing it
    // anew.
    if (!(await change('/vault/add', login, 'Save failed'))) return
    byId<HTMLInputElement>('loginPassword').value = ''
  },
  async removeModel(ref: string): Promise<void> {
    const model = vaultModelGet87(ref)
    if (!model || view.isBusy) return
    const question = `Remove ${vaultModelDisplay87(model)} and its key?`
    if (!(await confirmDlg132(question, 'Chats that use it go on with the usual model.', 'Remove'))) return
    try {
      // The server comes first. If that call throws, the local removal isn't reached, and the
      // message says why.
      await late.deleteVaultModel87?.(ref)
      await late.vaultModelRemoveLocal87?.(ref)
      tell('')
    } catch (error) {
      tell(`Remove failed (${whyOf(error)}).`, true)
    }
    repaint()
  },
  async remove(): Promise<void> {
    // Taken before the question is put, so the login that gets deleted is the one that was named
    // in it, even if `view.current` changes meanwhile.
    const { host = '' } = view.current ?? {}
    const question = `Delete the saved login for ${host || 'this site'}?`
    if (!(await confirmDlg132(question, 'This cannot be undone.', 'Delete'))) return
    await change('/vault/delete', { host }, 'Delete failed')
  },
}

function show(shown: typeof view.shown): void {
  view.shown = shown
}

function tell(message: string, isProblem = false): void {
  Object.assign(view, { message, isProblem })
}

async function change(path: string, what: object, failure: string): Promise<boolean> {
  // False stands for a change that is still running as well as for one that failed, so `save`
  // keeps the typed password in both cases.
  if (view.isBusy) return false
  view.isBusy = true
  tell('')
  repaint()
  try {
    await askVault(path, what)
    show('list')
    // Not awaited: the change counts as done once the vault has accepted it, and the list follows.
    // `true` tells a read already under way that its result may be out of date.
    void refresh(true)
    return true
  } catch (error) {
    tell(`${failure} (${whyOf(error)}).`, true)
    return false
  } finally {
    view.isBusy = false
  }
}

/** One at a time. What was read before a change is read once more after it. */
async function refresh(hasChanged = false): Promise<void> {
  // A mere opening needs no second read while one is running. A change does, because the running
  // one may have been answered before it.
  if (reading !== 'no') {
    if (hasChanged) reading = 'and once more'
    return
  }
  // Each round sets `reading` back to 'yes', so another round follows only if a change came in
  // during this one.
  do {
    reading = 'yes'
    tell('Loading…')
    repaint()
    try {
      // The result is laid over `view`, so its keys must be names that `view` uses. If the read
      // throws, nothing is assigned and the former list stays visible.
      Object.assign(view, await readVault())
      tell('')
    } catch (error) {
      tell(`The store could not be reached (${whyOf(error)}).`, true)
    }
  } while ((reading as string) === 'and once more')
  reading = 'no'
  repaint()
}
