/*
 * Builds a fresh menu of browser profiles for a button and switches to the pressed one. An
 * existing name and one just made by makeProfile() end in the same helper, which stores the
 * choice, saves it and only then has the pages go on under that name. Nothing changes when the
 * menu is left without a press.
 */
import { lvProfile77 } from '#browser/live/open-page'
import { lv102 } from '#browser/live/record'
import { makeProfile } from '#browser/profiles'
import { goOnAs } from '#browser/run/as-user'
import { state } from '#core/state'
import { save } from '#core/storage'
import { icon } from '#kit/icons'
import { html, paint } from '#kit/markup'
import { closeMenu, openMenu } from '#kit/menus'
import { onPress } from '#kit/page'
import { profileLabel107, profileList107 } from '#rules/pages/browser-profiles'

/** Whose sign-ins the pages have from now on. What is open is opened anew with them. */
export function chooseProfile(button: HTMLElement): void {
  // The profile of the live record wins; lvProfile77() decides only while that is empty.
  const current = lv102.profile || lvProfile77()
  const menu = document.createElement('div')
  menu.className = 'menu'
  menu.setAttribute('role', 'menu')
  paint(menu, [
    ...profileList107(state.browserProfiles107).map(
      (name) =>
        html`<button type="button" role="menuitemradio" aria-checked="${String(name === current)}" data-profile="${name}">${icon(name === current ? 'check' : 'user')} ${profileLabel107(name)}</button>`,
    ),
    html`<hr><button type="button" role="menuitem" data-new-profile>${icon('add')} New profile…</button>`,
  ])
  document.body.append(menu)
  openMenu(menu, button, () => menu.remove(), 'right')
  onPress(menu, {
    'data-profile': (name) => {
      closeMenu()
      take(name)
    },
    'data-new-profile': () => {
      closeMenu()
      // A null name, cancelled or refused, leaves the profile as it was.
      void makeProfile().then((name) => name && take(name))
    },
  })
}

function take(name: string): void {
  state.browserProfile77 = name
  save()
  void goOnAs(name)
}
