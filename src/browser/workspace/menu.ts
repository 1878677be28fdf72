/*
 * Builds the menu of the browser page from groups of entries and opens it at a button.
 * openPageMenu decides from the state which entries apply. openEntries takes any such groups,
 * leaves out what isn't shown, draws the rest and runs the act of the entry that is pressed. An
 * entry is found again by its name, so the names shown together in one menu have to differ.
 */
import { chooseProfile } from '#browser/profiles-menu'
import { command } from '#browser/workspace/send'
import type { WorkspaceState } from '#browser/workspace/state'
import { type IconName, icon } from '#kit/icons'
import { html, type Markup, paint } from '#kit/markup'
import { closeMenu, openMenu } from '#kit/menus'
import { onPress } from '#kit/page'
import { isDesktop19 } from '#kit/screen-size'
import { profileLabel107 } from '#rules/pages/browser-profiles'

/**
 * Without an id, one is made from the name with all but letters, digits and underscores removed:
 * 'Second tab' becomes bwMenuSecondtab. Without isShown the entry is shown.
 */
export interface Entry {
  id?: string
  icon: IconName
  name: string
  act(): unknown
  isShown?: boolean
}

/** Beside the page that is open: more of them stand in the history. */
const mostSites = 4

/** What is needed less often, and on a phone whatever has no room. */
export function openPageMenu(button: HTMLElement, state: WorkspaceState): void {
  const { hasLiveSession: isOpen, browserTabs, canGoForward, pointerOn, profile } = state
  const isUsers = state.owner === 'user'
  // Enough for Forward and Reload. What reads, shares or closes the page asks for the live session
  // itself.
  const hasPage = isOpen || state.isOwn
  // Looked up only with two tabs or more, and false or undefined otherwise. The entry for closing
  // depends on that.
  const active = browserTabs.length > 1 && browserTabs.find((tab) => tab.active)
  // The sites are cut to four before the active one is left out: if that is among the first four,
  // three others remain.
  const groups: Entry[][] = [
    [
      { icon: 'page-forward', name: 'Forward', act: () => command('forward'), isShown: hasPage && canGoForward },
      { icon: 'retry', name: 'Reload', act: () => command('reload'), isShown: hasPage },
      { icon: 'add', name: 'Second tab', act: () => command('new-session'), isShown: isOpen && browserTabs.length < 2 },
      { icon: 'reminder', name: 'History', act: () => command('show-history') },
    ],
    // Without a page, they stand in its place, and on a desktop above it.
    state.tabs.slice(0, mostSites).map(({ host, url, active }) => ({
      ...{ icon: 'web', name: host, act: () => command('switch-tab', { url }) },
      isShown: isOpen && !active && !isDesktop19(),
    })),
    [
      { icon: 'file', name: 'Read as text', act: () => command('page-text'), isShown: isOpen },
      {
        icon: 'select',
        name: pointerOn ? 'Scroll only, no clicks' : 'Let taps click',
        // The name says what a press is for, not what holds now: with pointerOn set, it offers to
        // scroll only.
        act: () => command('tool-hand'),
        isShown: isOpen && isUsers,
      },
      { id: 'bwToolClip', icon: 'link', name: 'Paste an address', act: () => command('tool-clip') },
      { id: 'bwMenuCopy', icon: 'copy', name: 'Copy address', act: () => command('copy-url'), isShown: isOpen },
      { icon: 'share', name: 'Share', act: () => command('share-url'), isShown: isOpen },
      {
        id: 'bwMenuPhone',
        icon: 'external',
        name: 'Open in your own browser',
        act: () => command('open-in-phone'),
        isShown: isOpen,
      },
    ],
    [
      {
        icon: 'user',
        name: `Sign-ins: ${profileLabel107(profile)}`,
        act: () => chooseProfile(button),
      },
      {
        id: 'bwMenuReconnect',
        icon: 'undo',
        name: 'Reconnect',
        // Two cases: a live session that is marked as lost, or an own page whose mode isn't ready.
        act: () => command('reconnect'),
        isShown: (isOpen && state.lost) || (state.isOwn && !state.modeStatus.isReady),
      },
      {
        id: 'bwMenuEnd',
        icon: 'close',
        name: 'Close this page',
        // With several tabs only the active one is closed, by its id. Otherwise the whole task is
        // stopped.
        act: () => (active ? command('close-session', { which: active.id }) : command('stop-task')),
        isShown: isOpen,
      },
    ],
  ]
  openEntries(button, groups)
}

/** A menu of the browser beside the chat. */
export function openEntries(button: HTMLElement, groups: readonly (readonly Entry[])[]): void {
  // Groups left empty go too, since a line is drawn before each group but the first. On a desktop
  // the sites drop out, and the three groups left get two lines, not three.
  const shown = groups
    .map((entries) => entries.filter(({ isShown = true }) => isShown))
    .filter(({ length }) => length > 0)
  const all = shown.flat()
  const menu = document.createElement('div')
  menu.id = 'bwMenu'
  menu.className = 'menu bw-menu'
  menu.setAttribute('role', 'menu')
  paint(
    menu,
    shown.flatMap((entries, place): Markup[] => [
      ...(place > 0 ? [html`<hr>`] : []),
      ...entries.map(
        ({ id, icon: drawing, name }) =>
          html`<button type="button" id="${id ?? `bwMenu${name.replace(/\W/g, '')}`}" role="menuitem" data-entry="${name}">${icon(drawing)} ${name}</button>`,
      ),
    ]),
  )
  document.body.append(menu)
  const close = () => {
    menu.remove()
    button.setAttribute('aria-expanded', 'false')
  }
  button.setAttribute('aria-expanded', 'true')
  openMenu(menu, button, close, 'right')
  onPress(menu, {
    'data-entry': (name) => {
      // Closed first, so that a menu which the entry opens, as the one for sign-ins may, isn't hit
      // by this close.
      closeMenu()
      all.find((entry) => entry.name === name)?.act()
    },
  })
}
