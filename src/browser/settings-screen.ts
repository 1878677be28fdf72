/*
 * Draws the browser settings and answers what is pressed or changed in them. The two sides meet by
 * name: a row carries the name of its press, or the id of its permission, and the same word is a
 * key of `presses` or `changes`. Handlers write the chosen profile into the state and save it,
 * while permissions go through their own store. The next draw reads both again, so nothing is held
 * in this module between paints.
 */
import { checkRow } from '#browser/connection-check'
import { lvProfile77 } from '#browser/live/open-page'
import { askOwnChrome, ownChromePresses, ownChromeRows } from '#browser/own-chrome-rows'
import { forgetSignIns, makeProfile, removeProfile, renameProfile } from '#browser/profiles'
import { repaint } from '#core/shows'
import { state } from '#core/state'
import { save } from '#core/storage'
import { confirmDlg132 } from '#kit/dialogs'
import { icon } from '#kit/icons'
import { html, type Markup, paint } from '#kit/markup'
import { closeMenu, openMenu } from '#kit/menus'
import { notify20 } from '#kit/notices'
import { onPress } from '#kit/page'
import { isDesktop19 } from '#kit/screen-size'
import { actionRow, choiceRow, pickRow, settingGroup } from '#kit/setting-rows'
import {
  type BrowserAction,
  type BrowserRule,
  browserPermsList107,
  browserPermValue107,
  hasBrowserRules,
  hasSiteRules107,
  optionsFor107,
  resetBrowserRules,
  setBrowserPerm107,
} from '#rules/pages/browser-permissions'
import { profileLabel107, profileList107, SHARED } from '#rules/pages/browser-profiles'
import { quoted } from '#rules/text'
import { changePermissions, permsLoad6 } from '#tools/permission-store'

/**
 * A wide screen gets the permissions in sections, a narrow one in a single list. The reset row is
 * left out while hasBrowserRules finds nothing to reset.
 */
export function draw(): Markup {
  return html`
    <p class="setting-note">Which browser runs a task is decided by what you say in chat — name your Chrome and it drives there, say nothing and it uses Vexora’s browser. My Chrome drives the Chrome on your own computer through the Vexora extension — your tabs, your sign-ins, nothing leaves your computer.</p>
    ${ownChromeRows()}
    ${settingGroup('Connection', [checkRow()])}
    ${settingGroup(
      'Browser profiles',
      [...profileList107(state.browserProfiles107).map(profileRow), actionRow({ title: 'Add profile', press: 'add' })],
      "One profile keeps the same sign-in across chats and tasks. A named profile keeps another account separate — Vexora’s browser re-opens that profile's session instead of starting fresh. Profiles are separate from this device and from your connected accounts — a sign-in in one profile never carries into another.",
    )}
    ${isDesktop19() ? sections.map(([title, ids]) => settingGroup(title, rowsFor(ids))) : settingGroup('Permissions', rowsFor())}
    ${settingGroup(
      '',
      hasBrowserRules(permsLoad6()) ? [actionRow({ title: 'Reset to defaults', press: 'reset' })] : [],
    )}
    <p class="setting-note">What the browser may do while working for you. Uploads always ask first — they are never allowed outright. A choice for one site overrides these defaults.</p>
    ${settingGroup(
      'Cookies',
      [actionRow({ title: 'Clear the browser’s cookies', press: 'forget', isDanger: true })],
      'All websites and browser profiles. Clearing may sign you out.',
    )}`
}

/** A phone has room for one list. */
const sections: [title: string, ids: BrowserAction[]][] = [
  ['Your browsers on other devices', ['devices']],
  ['Read permissions', ['visit']],
  ['Write and delete permissions', ['credentials', 'download', 'upload']],
  ['Background actions', ['sync']],
]

/**
 * Without ids it gives all permissions. With ids the order is still that of browserPermsList107,
 * not that of `ids`. A new action must also be put into `sections`, or it is missing on wide
 * screens.
 */
const rowsFor = (ids?: BrowserAction[]): Markup[] =>
  browserPermsList107()
    .filter(({ id }) => !ids || ids.includes(id))
    .map(permissionRow)

type Permission = ReturnType<typeof browserPermsList107>[number]

/**
 * As a Record over BrowserRule it fails to compile when a rule is added without a label.
 */
const labels: Record<BrowserRule, string> = { allow: 'Allow', ask: 'Ask', deny: 'Deny' }

/**
 * The select's name is the id, by which its handler in `changes` is found. The options come from
 * optionsFor107, as not every action may offer all three rules. The value shown is the general
 * one, so a note replaces the blurb where single sites differ.
 */
function permissionRow({ id, name, blurb }: Permission): Markup {
  const options = optionsFor107(id).map((value) => [value, labels[value]] as const)
  const store = permsLoad6()
  const about = hasSiteRules107(store, id) ? 'Custom — some sites have a rule of their own' : blurb
  return choiceRow({ title: name, about, name: id, chosen: browserPermValue107(store, id), options })
}

/**
 * The shared profile gets a bare row, without the menu to rename or remove it. For the others the
 * raw name goes into data-id, since `manage` works with that and not with the label.
 */
function profileRow(name: string): Markup {
  const label = profileLabel107(name)
  const row = pickRow({ title: label, press: 'choose', id: name, isChosen: name === lvProfile77() })
  if (name === SHARED) return row
  return html`<div class="row-beside" data-key="${name}">${row}<button type="button" class="icon-button" data-press="manage" data-id="${name}" aria-haspopup="menu" aria-label="Rename or remove ${label}">${icon('more')}</button></div>`
}

/**
 * The action is fixed beforehand and the value comes with the change. `void` drops what
 * setBrowserPerm107 returns.
 */
const permit = (action: BrowserAction) => (value: string) =>
  changePermissions((store) => void setBrowserPerm107(store, action, value))

/**
 * Built once, when the module loads. Choosing "Deny" in the select named "visit" comes down to
 * changes.visit('deny').
 */
export const changes = Object.fromEntries(browserPermsList107().map(({ id }) => [id, permit(id)]))

/**
 * An entry below wins over one of the same name among ownChromePresses.
 */
export const presses = {
  ...ownChromePresses,
  async reset(): Promise<void> {
    const question = 'Reset all browser permissions to their defaults?'
    if (!(await confirmDlg132(question, undefined, 'Reset'))) return
    changePermissions(resetBrowserRules)
    notify20('done', 'Browser permissions reset to their defaults.')
  },
  // The raw name is stored; `quoted` serves the notice alone.
  choose(name: string): void {
    state.browserProfile77 = name
    save()
    notify20('done', `Profile saved — Vexora’s browser will use "${quoted(name)}" from now on.`)
  },
  // Without a name from makeProfile the present choice stays and nothing is saved. The list of
  // profiles is not touched here, only the choice.
  async add(): Promise<void> {
    const name = await makeProfile()
    if (!name) return
    state.browserProfile77 = name
    save()
    notify20('done', `Profile "${quoted(name)}" added and selected.`)
  },
  manage(name: string, button: HTMLElement): void {
    const menu = document.createElement('div')
    menu.className = 'menu'
    menu.setAttribute('role', 'menu')
    paint(menu, [
      html`<button type="button" role="menuitem" data-do="rename">${icon('edit')} Rename</button>`,
      html`<button type="button" role="menuitem" data-do="remove">${icon('delete')} Remove</button>`,
    ])
    document.body.append(menu)
    // The menu is made anew for each press, so it is taken out of the document on closing.
    // Otherwise old ones would pile up in the body.
    openMenu(menu, button, () => menu.remove(), 'right')
    onPress(menu, {
      'data-do': async (what) => {
        // Closed before the work starts, so that the menu does not stay open while the user is
        // asked for a new name.
        closeMenu()
        // Anything but "rename" removes the profile, so a third menu item would need a branch of
        // its own.
        await (what === 'rename' ? renameProfile : removeProfile)(name)
        // Waits for the work to end, so that the rows show the names as they are by then.
        repaint()
      },
    })
  },
  forget: forgetSignIns,
}

export const opened = (): Promise<void> => askOwnChrome()
