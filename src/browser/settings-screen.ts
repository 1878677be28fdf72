import { lv102 } from '#browser/live/record'
import { endSession } from '#browser/live/session'
import { lvProfile77 } from '#browser/live/view'
import { state } from '#core/state'
import { save } from '#core/storage'
import { confirmDlg132 } from '#kit/dialogs'
import { html, type Markup } from '#kit/markup'
import { notify20 } from '#kit/notices'
import { paintScreen } from '#kit/screen'
import { actionRow, pickRow, rowWithButton, settingGroup, switchRow } from '#kit/setting-rows'
import { lvPost5 } from '#relay/live-view'
import { browserPermValue107, setBrowserPerm107 } from '#rules/browser-permissions'
import { profileLabel107, profileList107, removeProfile107, SHARED } from '#rules/browser-profiles'
import { changePermissions, permsLoad6 } from '#tools/permission-store'

export function draw(): Markup {
  const profiles = profileList107(state.browserProfiles107)
  return html`
    ${settingGroup('Websites', [
      switchRow({
        title: 'Open websites from chats',
        about: 'As in “open example.com”',
        name: 'visit',
        on: browserPermValue107(permsLoad6(), 'visit') !== 'deny',
      }),
    ])}
    ${settingGroup('Profiles', profiles.map(profileRow), 'Each profile has sign-ins of its own. A new one is made in the browser’s menu.')}
    ${settingGroup(
      'Sign-ins',
      [actionRow({ title: 'Forget all sign-ins', press: 'forget', isDanger: true })],
      'Clears the cookies of all websites and profiles in the browser beside your chats.',
    )}`
}

function profileRow(name: string): Markup {
  const label = profileLabel107(name)
  const row = pickRow({ title: label, press: 'choose', id: name, isChosen: name === lvProfile77() })
  return name === SHARED ? row : rowWithButton(row, { label: 'Remove', about: label, press: 'remove', id: name })
}

export const changes = {
  visit(value: string): void {
    changePermissions((store) => setBrowserPerm107(store, 'visit', value === 'on' ? 'allow' : 'deny'))
  },
}

export const presses = {
  choose(name: string): void {
    state.browserProfile77 = name
    save()
  },
  async remove(name: string): Promise<void> {
    const detail = 'You are signed out of the websites that were opened with it.'
    if (!(await confirmDlg132(`Remove the profile “${name}”?`, detail, 'Remove')) || !(await clear(name))) return
    const { ok, list } = removeProfile107(state.browserProfiles107, name)
    if (!ok) return
    state.browserProfiles107 = list
    if (lvProfile77() === name) state.browserProfile77 = SHARED
    save()
    paintScreen('settings-browser')
  },
  async forget(): Promise<void> {
    const detail = 'You are signed out of all websites in the browser, and its open page closes.'
    if (!(await confirmDlg132('Forget all sign-ins?', detail, 'Forget'))) return
    if (await clear('')) notify20('done', "The browser's sign-ins are forgotten.")
  },
}

/** Of one profile, or of all. False when the server has not confirmed it. */
async function clear(profile: string): Promise<boolean> {
  if (lv102.sessionId && (!profile || lv102.profile === profile)) endSession(lv102.sessionId)
  try {
    await lvPost5('/profile/clear', { profile })
    return true
  } catch {
    notify20('fail', 'The sign-ins could not be cleared — try again in a moment.')
    return false
  }
}
