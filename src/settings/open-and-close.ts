import { guard } from '#core/guard'
import { late } from '#core/late'
import { shows } from '#core/shows'
import { walkByArrows } from '#kit/arrows'
import { icon } from '#kit/icons'
import { raise } from '#kit/layers'
import { html, type Markup, paint } from '#kit/markup'
import { closeModal177 } from '#kit/modals'
import { clearNotices } from '#kit/notices'
import { byId, onPress } from '#kit/page'
import { fillScreen, isScreenShown, leaveScreen, screenElement, stepBack } from '#kit/screen'
import { isWide } from '#kit/screen-size'
import {
  allScreens,
  isScreen,
  type ScreenRow,
  type SettingGroup,
  screensElsewhere,
  settingGroups,
  settingNamed,
  settingsIn,
} from '#kit/settings-table'
import { syncAppearance76 } from '#settings/appearance'
import { drawAhead, fillHome, listenToRows, syncSettingsHome76 } from '#settings/list-of-settings'
import { endSearch, filterSettingsDesktop189, markFound, wireSearch } from '#settings/search'
import { ttsStop20 } from '#voice/read-aloud/reading'

/** What gives the keys back, for each part that is open. */
const lowers = new Map<string, () => void>()

/**
 * Settings are one at two widths: on a phone a list over which a screen slides in, on a desk a window with the list at
 * its side. A screen is one element, which stands where it is looked at. It also opens by itself, from the rail or from
 * a command, and then leads back to the chats. `find` is searched for there at once.
 */
export function openSettings76(find = ''): void {
  if (isWide()) openSettingsDesktop76(find)
  else openPhoneList(find)
}

function openPhoneList(find = ''): void {
  const list = byId('settings')
  const isNew = !isScreenShown('settings')
  // The focus has the whole list laid out, so it comes when that is there.
  markShown(list)
  byId<HTMLInputElement>('settingsHomeFilter189').value = find
  if (isNew) fillHome()
  else syncSettingsHome76()
  syncAppearance76()
  show(list, closeSettings76, endSearch)
  list.querySelector('.screen-body')!.scrollTop = 0
}

export function openSettingsDesktop76(find = ''): void {
  closeSettings76()
  paint(byId('settingsNav'), deskList())
  filterSettingsDesktop189(find)
  syncAppearance76()
  const desk = byId('settingsDesktop76')
  show(desk, closeSettingsDesktop76, () => endSearch() || stepBack(deskContent().firstElementChild?.id ?? ''))
  showDesktopPanel76('general')
}

export function closeSettingsDesktop76(): void {
  const desk = byId('settingsDesktop76')
  if (!isScreenShown(desk.id)) return
  closeModal177()
  putBack()
  hide(desk)
}

/** The screens that have a place in the list at the side. */
function deskList(): Markup[] {
  const part = (title: string, screens: ScreenRow[], isAway = false) =>
    screens.length > 0 &&
    html`<section class="setting-group"><h2 class="sd-nav-group76">${title}</h2>${screens.map(
      (screen) =>
        html`<button type="button" class="row sd-row76" data-p="${panelOf(screen)}" data-words="${screen.words}" ${isAway && html`data-away`}>${icon(screen.icon)}<span class="row-text">${screen.title}</span></button>`,
    )}</section>`
  const groups = Object.keys(settingGroups) as SettingGroup[]
  const parts = groups.map((group) => part(settingGroups[group], settingsIn(group).filter(isScreen)))
  return [...parts, part('Elsewhere', screensElsewhere(), true)].filter((one) => one !== false)
}

const panelOf = ({ id, panel }: ScreenRow) => panel ?? id

/** An unknown panel is "General". */
export function showDesktopPanel76(key: string): void {
  const named = (panel: string) => allScreens().find((screen) => panelOf(screen) === panel)
  const screen = named(key) ?? named('general')!
  const element = screenElement(screen)
  if (element.parentElement !== deskContent()) {
    putBack()
    markCurrent(screen)
    element.setAttribute('role', 'region')
    element.setAttribute('aria-hidden', 'false')
    element.classList.add('open')
    deskContent().append(element)
  }
  void guard('Filling a screen', () => fillScreen(screen).then(() => markFound(element)), undefined)
}

const deskContent = () => byId('settingsDesktop76').querySelector<HTMLElement>('.sd-content76')!

function markCurrent(screen: ScreenRow): void {
  byId('settingsDesktopTitle76').textContent = screen.title
  byId('settingsDesktopBack').hidden = !screenAbove(screen)
  const listed = panelOf(listedScreen(screen))
  for (const row of byId('settingsNav').querySelectorAll<HTMLElement>('.sd-row76')) {
    const isCurrent = row.dataset.p === listed
    row.classList.toggle('on', isCurrent)
    if (isCurrent) row.setAttribute('aria-current', 'page')
    else row.removeAttribute('aria-current')
  }
}

/** The screen in the window becomes one of the page again. */
function putBack(): void {
  const element = deskContent().firstElementChild
  if (!element) return
  places.set(element.id, bodyOf(element).scrollTop)
  leaveScreen(element.id)
  element.classList.remove('open')
  element.setAttribute('role', 'dialog')
  element.setAttribute('aria-hidden', 'true')
  document.body.append(element)
}

/** Opens a screen from wherever the user is. */
export function openSettingsScreen76(id: string): void {
  const screen = settingNamed(id)
  if (!isScreen(screen)) return
  if (isScreenShown('settingsDesktop76')) {
    showDesktopPanel76(panelOf(screen))
    byId(id).focus()
  } else {
    cameFrom.set(
      id,
      allScreens().find((one) => one.id !== id && isScreenShown(one.id)),
    )
    slideIn(screen)
  }
}

/** Where Back leads from a screen that another one has opened: a note of the Library stands in Memory. */
const cameFrom = new Map<string, ScreenRow | undefined>()
/** What has a place in the bar, as Goals has, leads back to the chats. */
const openerOf = ({ id, section }: ScreenRow) => (section === undefined ? cameFrom.get(id) : undefined)

function slideIn(screen: ScreenRow): void {
  const { id } = screen
  closeScreens(id)
  const element = screenElement(screen)
  ttsStop20()
  // What is opened last lies on top.
  document.body.append(element)
  syncBackLabel184(element)
  const { section } = listedScreen(screen)
  element.classList.toggle('in-section', section !== undefined)
  element.classList.toggle('is-section', screen.section !== undefined)
  if (section) late.syncPhoneNav175?.(section)
  show(
    element,
    () => closeSettingsScreen76(id),
    () => stepBack(id),
  )
  element.scrollTop = 0
  void guard('Filling a screen', () => fillScreen(screen), undefined)
}

export function closeSettingsScreen76(id: string): void {
  const screen = settingNamed(id)
  if (!isScreen(screen) || !isScreenShown(id)) return
  const isOnDesk = isScreenShown('settingsDesktop76')
  const above = isOnDesk ? screenAbove(screen) : openerOf(screen)
  // Two that lead to one another would take turns for ever.
  cameFrom.delete(id)
  // The screen itself goes last, so that the focus can go back to the row that led here.
  if (isOnDesk) showDesktopPanel76(above ? panelOf(above) : 'general')
  else if (above) slideIn(above)
  else if (isScreenShown('settings')) openPhoneList()
  else late.syncPhoneNav175?.('chat')
  if (above) bodyOf(byId(above.id)).scrollTop = places.get(above.id) ?? 0
  hideScreen(screen)
}

/** How far down the user was in a screen, for when they come back to it from one that it led to. */
const places = new Map<string, number>()
const bodyOf = (element: Element) => element.querySelector('.screen-body')!

function screenAbove({ under = '' }: ScreenRow): ScreenRow | undefined {
  const above = settingNamed(under)
  return isScreen(above) ? above : undefined
}

/** The one at the side under which it stands. */
function listedScreen(screen: ScreenRow): ScreenRow {
  const above = screenAbove(screen)
  return above ? listedScreen(above) : screen
}

export function closeSettings76(): void {
  closeSettingsDesktop76()
  closeScreens()
  hide(byId('settings'))
  late.syncPhoneNav175?.('chat')
}

/** For Back: true when something of Settings was open, of which the uppermost has then been closed. */
export function leaveSettings(): boolean {
  const screen = allScreens().find(({ id }) => isScreenShown(id))
  if (isScreenShown('settingsDesktop76')) closeSettingsDesktop76()
  else if (screen) closeSettingsScreen76(screen.id)
  else if (isScreenShown('settings')) closeSettings76()
  else return false
  return true
}

/** Where a screen leads back to depends on where it was opened from. */
export function syncBackLabel184(screen: HTMLElement): void {
  const row = settingNamed(screen.id)
  const opener = isScreen(row) ? openerOf(row) : undefined
  const label = `Back to ${opener?.title ?? (isScreenShown('settings') ? 'settings' : 'chats')}`
  for (const back of screen.querySelectorAll('[aria-label^="Back to "]')) {
    back.setAttribute('aria-label', label)
  }
}

function closeScreens(except?: string): void {
  for (const screen of allScreens()) if (screen.id !== except) hideScreen(screen)
}

function hideScreen(screen: ScreenRow): void {
  if (!isScreenShown(screen.id)) return
  places.set(screen.id, bodyOf(byId(screen.id)).scrollTop)
  ttsStop20()
  leaveScreen(screen.id)
  hide(byId(screen.id))
}

function markShown(element: HTMLElement): void {
  element.classList.add('open')
  element.setAttribute('aria-hidden', 'false')
}

function show(element: HTMLElement, close: () => void, back: () => boolean): void {
  markShown(element)
  if (!lowers.has(element.id))
    lowers.set(
      element.id,
      raise(element, {
        close: () => leaveFor(close),
        back,
        focus: element.querySelector<HTMLElement>('.settings-window') ?? element,
        // The other sections stay a press away. Only one of the two is in view.
        beside: element.classList.contains('in-section') ? [byId('rail173'), byId('phoneNav175')] : [],
      }),
    )
}

function hide(element: HTMLElement): void {
  element.classList.remove('open')
  element.setAttribute('aria-hidden', 'true')
  lowers.get(element.id)?.()
  lowers.delete(element.id)
}

/** What was said of the last screen would lie on the buttons of the next. */
function leaveFor(go: () => void): void {
  clearNotices()
  go()
}

/** On a desk, another list opens. */
export function getReady(): void {
  if (!isWide() && !isScreenShown('settings')) drawAhead()
}

const settled = 150

export function wireSettings(): void {
  for (const id of ['settings', 'settingsDesktop76'])
    listenToRows(byId(id), (screen) => leaveFor(() => openSettingsScreen76(screen)))
  const buttons = {
    closeBtn: closeSettings76,
    settingsDesktopBack: () => closeSettingsScreen76(deskContent().firstElementChild!.id),
    settingsDesktopClose76: closeSettingsDesktop76,
  }
  for (const [id, press] of Object.entries(buttons)) byId(id).addEventListener('click', () => leaveFor(press))
  byId('settingsDesktop76').addEventListener('click', ({ target, currentTarget }) => {
    if (target === currentTarget) leaveFor(closeSettingsDesktop76)
  })
  onPress(byId('settingsNav'), { 'data-p': (panel) => leaveFor(() => showDesktopPanel76(panel)) })
  onPress(document.body, {
    'data-screen-back': (_, button) => leaveFor(() => closeSettingsScreen76(button.closest('.screen')!.id)),
  })
  for (const id of ['settingsHomeFilter189', 'settingsDesktopFilter189']) wireSearch(byId<HTMLInputElement>(id))
  walkByArrows(byId('settingsNav').parentElement!)
  shows(syncSettingsHome76)
  let timer: ReturnType<typeof setTimeout> | undefined
  window.addEventListener('resize', () => {
    clearTimeout(timer)
    timer = setTimeout(followWidth, settled)
  })
}

/** A window that is drawn wider or narrower shows the settings of its new width. */
function followWidth(): void {
  if (!isScreenShown(isWide() ? 'settings' : 'settingsDesktop76')) return
  closeSettings76()
  openSettings76()
}
