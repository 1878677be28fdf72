/*
 * Keeps and draws the row of section tabs. The exported functions for moving, hiding and showing
 * take whatever is stored and return a new arrangement without touching the state; each goes
 * through `normNav105`, so old or broken data is put right on the way. The strip shows the visible
 * sections that are built, and its menus offer the changes. A chosen entry works out the new
 * arrangement, puts it into `state.nav105` and saves it.
 */
import type { NavStore } from '#core/records'
import { shows } from '#core/shows'
import { state } from '#core/state'
import { save } from '#core/storage'
import { onHold } from '#kit/hold'
import { html, paint } from '#kit/markup'
import { closeMenu, openMenu } from '#kit/menus'
import { byId, onPress } from '#kit/page'
import { renew } from '#kit/renew'
import { isBuilt, openTab105, sections } from '#shell/sections'

/** The row of sections above a phone's conversation, as the user has arranged it. */
export type Tabs = Required<NavStore>

/**
 * Their order here is the one that tabs have until the user moves them.
 */
const keys = sections.map(({ key }) => key)
const holdTime = 500

/** What is stored may have any form. Chat always comes first and can't be hidden. */
export function normNav105(store: unknown): Tabs {
  const { order, hidden } = (store ?? {}) as Record<keyof Tabs, unknown>
  // A set keeps the first place of each key, so Chat in front wins over a later one. Adding all
  // keys at the end brings in sections that the stored order doesn't know: `['status']` becomes
  // Chat, Status, Feed and the rest.
  return {
    order: Array.from(new Set(['chat', ...known(order), ...keys])),
    hidden: Array.from(new Set(known(hidden).filter((key) => key !== 'chat'))),
  }
}

export function visibleTabs105(store: unknown): string[] {
  const { order, hidden } = normNav105(store)
  return order.filter((key) => !hidden.includes(key))
}

/** One place to the left (-1) or right (1). A hidden neighbour counts, so it comes back where it was. */
export function moveTab105(store: unknown, tab: string, direction: number): Tabs {
  const tabs = normNav105(store)
  const from = tabs.order.indexOf(tab)
  const to = from + direction
  // `from > 0` rules out Chat at 0 and an unknown tab at -1; `to > 0` keeps the first place for
  // Chat. The inner splice runs first, so `to` counts in the list without the tab: Goals at 2
  // moved by -1 is taken out and put in at 1, before Feed.
  if (from > 0 && to > 0 && to < tabs.order.length) tabs.order.splice(to, 0, ...tabs.order.splice(from, 1))
  return tabs
}

export function hideTab105(store: unknown, tab: string): Tabs {
  const { order, hidden } = normNav105(store)
  // Put right a second time, which drops the tab again if it was Chat or already hidden.
  return normNav105({ order, hidden: [...hidden, tab] })
}

export function showTab105(store: unknown, tab: string): Tabs {
  const { order, hidden } = normNav105(store)
  // The order is left alone, so the tab returns to its old place.
  return { order, hidden: hidden.filter((key) => key !== tab) }
}

/** With Chat alone there is nothing to choose from. The styles hide it on a desk, where the rail stands for it. */
export function renderStrip105(): void {
  const strip = byId('navTabs105')
  // A section that isn't built is skipped in the drawing only; its place in the stored order
  // remains.
  const tabs = visibleTabs105(state.nav105).flatMap((key) => sections.filter((one) => one.key === key && isBuilt(one)))
  strip.classList.toggle('hidden', tabs.length < 2)
  const buttons = tabs.map(
    ({ key, label }) => html`<button type="button" class="nav-tab105" data-tab105="${key}">${label}</button>`,
  )
  const add = html`<button type="button" class="nav-tab-add105" data-tab105="__add" title="Add a tab" aria-label="Add a tab" aria-haspopup="menu">+</button>`
  renew(strip, tabs.length < 2 ? [] : [...buttons, add])
}

export function wireTabs(): void {
  const strip = byId('navTabs105')
  // `__add` is no section but the mark of the plus button, so it must not become the key of one.
  onPress(strip, { 'data-tab105': (key, tab) => (key === '__add' ? openAddMenu105(tab) : openTab105(key)) })
  strip.addEventListener('contextmenu', (event) => {
    event.preventDefault()
    openManage105(event.target as Element)
  })
  onHold(strip, holdTime, openManage105)
  shows(renderStrip105)
}

function openManage105(target: Element): void {
  const tab = target.closest<HTMLElement>('.nav-tab105')
  const key = tab?.dataset.tab105 ?? ''
  const section = sections.find((one) => one.key === key)
  // The plus button has a different class, so holding it, or the space between tabs, opens
  // nothing.
  if (!tab || !section) return
  // The entries are functions so that they start from the state at the moment of the press, not
  // from that at the opening.
  const entries: Record<string, () => Tabs> = {
    'Move left': () => moveTab105(state.nav105, key, -1),
    'Move right': () => moveTab105(state.nav105, key, 1),
    ...(key !== 'chat' && { 'Remove tab': () => hideTab105(state.nav105, key) }),
  }
  openTabMenu(tab, section.label, entries)
}

function openAddMenu105(button: HTMLElement): void {
  const { hidden } = normNav105(state.nav105)
  const away = hidden.flatMap((key) => sections.filter((one) => one.key === key && isBuilt(one)))
  const entries = away.map(({ key, label }) => [label, () => showTab105(state.nav105, key)] as const)
  openTabMenu(button, 'Add a tab', Object.fromEntries(entries))
}

function openTabMenu(at: HTMLElement, title: string, entries: Record<string, () => Tabs>): void {
  // An earlier menu goes first, since each one is a new element with the same id.
  closeMenu()
  const menu = document.createElement('div')
  menu.id = 'navManage105'
  menu.className = 'menu nav-manage105'
  menu.setAttribute('role', 'menu')
  menu.setAttribute('aria-label', title)
  const names = Object.keys(entries)
  const rows = names.map((name) => html`<button type="button" role="menuitem" data-entry="${name}">${name}</button>`)
  const none = html`<p class="nav-manage-note105">Every tab is already showing.</p>`
  paint(menu, [html`<p class="nav-manage-title105">${title}</p>`, ...(rows.length > 0 ? rows : [none])])
  onPress(menu, {
    'data-entry': (name) => {
      closeMenu()
      // The rows were made from the keys of `entries`, so a pressed name has its function.
      state.nav105 = entries[name]!()
      save()
    },
  })
  document.body.append(menu)
  openMenu(menu, at, () => menu.remove())
}

function known(list: unknown): string[] {
  // Anything but a list counts as empty, and numbers or unknown names in a list fall out.
  return Array.isArray(list) ? list.filter((key) => keys.includes(key)) : []
}
