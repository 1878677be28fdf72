/*
 * Opens a sheet in which the user enters a login for the site that a task waits before, sends it
 * to the vault and then offers it to that task. The site is worked out once, on opening, and the
 * same value is shown, sent and asked about afterwards. The submit handler checks the input,
 * saves, empties the password field, and only then lets `offerIt` change the task. Without a task
 * or a site no sheet opens.
 */
import { whyOf } from '#browser/live/worker'
import { askVault, lvVaultHas5 } from '#browser/logins/identity'
import { siteOfWall } from '#browser/logins/known'
import { lvLine5 } from '#browser/task/narration'
import { lvTaskSave5 } from '#browser/task/task-record'
import type { BrowserTask } from '#chats/browser-cards'
import type { Message } from '#core/records'
import { closeSheet132, openSheet132 } from '#kit/dialogs'
import { html } from '#kit/markup'
import { switchRow } from '#kit/setting-rows'
import { safely } from '#rules/text'

/** Saves a login for the site that a task waits before. The password goes from the field to the vault, and stays in neither. */
export function lvSecureStoreOpen170(message: Message): void {
  const task = message.lvTask
  const site = task && siteToSave(task)
  if (!site) return
  const sheet = openSheet132(
    'Secure credentials store',
    html`<form class="setting-form" novalidate>
      <label class="field">Website <input class="input" value="${site}" readonly></label>
      <div class="field">
        <label for="storeName170">Username</label>
        <div class="key-field">
          <input id="storeName170" name="username" class="input" placeholder="Username or email" autocomplete="off" autocapitalize="off" spellcheck="false">
          <button type="button" class="button quiet" data-make>Generate username</button>
        </div>
      </div>
      <div class="field">
        <label for="storeWord170">Password</label>
        <div class="key-field">
          <input id="storeWord170" name="password" type="password" class="input" placeholder="Password" autocomplete="new-password">
          <button type="button" class="button quiet" data-show aria-label="Toggle visibility">Show</button>
        </div>
      </div>
      ${switchRow({ title: 'Save to secure credentials store', name: 'keep', on: true })}
      <p class="field-error" role="alert" hidden></p>
      <div class="dialog-buttons">
        <button type="button" class="button" data-leave>Cancel</button>
        <button class="button primary">Enter</button>
      </div>
    </form>`,
  )
  if (!sheet) return
  const one = <T extends HTMLElement>(selector: string) => sheet.querySelector<T>(selector)!
  const form = one<HTMLFormElement>('form')
  const [name, password, enter] = [
    one<HTMLInputElement>('#storeName170'),
    one<HTMLInputElement>('#storeWord170'),
    one<HTMLButtonElement>('.primary'),
  ]
  // An empty text hides the line again, which is how a new attempt clears the former error.
  const fail = (why: string) => {
    const line = one('.field-error')
    line.textContent = why
    line.hidden = !why
  }
  one('[data-leave]').onclick = closeSheet132
  one('[data-make]').onclick = () => {
    name.value = nameFor(site)
  }
  one('[data-show]').onclick = ({ currentTarget }) => {
    const isHidden = password.type === 'password'
    password.type = isHidden ? 'text' : 'password'
    ;(currentTarget as HTMLElement).textContent = isHidden ? 'Hide' : 'Show'
  }
  form.onsubmit = async (event) => {
    event.preventDefault()
    // The disabled button also marks a save that is under way, so a second submit does nothing.
    if (enter.disabled) return
    if (!password.value) return fail('A password is needed.')
    // Nothing is sent while the switch is off. The form has no way of using a login just once.
    if (!one<HTMLInputElement>('[name=keep]').checked)
      return fail('Tick the box to save this login — Vexora only signs in with saved logins.')
    fail('')
    enter.disabled = true
    try {
      await askVault('/vault/add', { host: site, username: name.value.trim(), password: password.value })
    } catch (error) {
      // Enabled again only after a failure. The password is still in its field, so the user can
      // simply retry.
      enter.disabled = false
      return fail(`Save failed (${whyOf(error)}).`)
    }
    // Emptied before the sheet is looked at, so it happens even if the sheet was replaced
    // meanwhile.
    password.value = ''
    // Another sheet may have taken its place.
    if (form.isConnected) closeSheet132()
    await offerIt(message, task, site)
  }
  password.focus()
}

async function offerIt(message: Message, task: BrowserTask, site: string): Promise<void> {
  // The vault is asked whether it has a login for the site, and its answer decides about the
  // offer.
  task.canVault = await lvVaultHas5(site)
  lvLine5(message, 'Saved — tap "Sign in with saved login" and I\'ll fill it in.')
  // Last, so that both the flag and the new line are there when the task is saved.
  lvTaskSave5(message)
}

/** With its port, where the page has one of its own: the login is for that page alone. */
function siteToSave(task: BrowserTask): string {
  const site = siteOfWall(task)
  // Without an address `new URL` throws, and `safely` makes null of it; the plain site is used
  // then.
  const page = safely(() => new URL(task.finalSnapUrl21 ?? ''), null)
  return page?.hostname === site ? page.host : site
}

/** "shop.example" gives "shop-4711". */
function nameFor(site: string): string {
  const [label = ''] = site.replace(/^www\./, '').split('.')
  const word = label.toLowerCase().replace(/[^a-z\d]/g, '') || 'user'
  // The remainder lies between 0 and 8999, so the number has four digits, from 1000 to 9999. A
  // random 21711 leaves 3711 and gives 4711.
  return `${word}-${1000 + (crypto.getRandomValues(new Uint16Array(1))[0]! % 9000)}`
}
