import { readDevice, removeDevice, writeDevice } from '#core/device-store'
import { newId } from '#core/ids'
import { shape } from '#core/readers'
import { runningGenerations } from '#core/running'
import { state } from '#core/state'
import { isOfTemporary, mayBeTemporary } from '#core/temporary'
import { keepLatest } from '#rules/keep-latest'
import { isSamePage, lvHost102 } from '#rules/pages/browser-address'
import type { PageState } from '#rules/pages/page-state'
import { listOf } from '#rules/record'

/** A page as it was seen. */
interface Seen {
  title: string
  state: PageState
  /** Its picture. Empty as long as there is none. */
  shot: string
}

export interface ReadTab extends Seen {
  id: string
  /** Only there is it shown. */
  chatId: string | null
  /** Empty for a new one. */
  url: string
  /** The addresses that it has shown, oldest first, and which of them it shows now. */
  history: string[]
  hIndex: number
  /** What they looked like, the oldest first, so that Back needs no browser. */
  cache: Map<string, Seen>
  /** When the browser began to read it, while it does. */
  pending96: number
}

/** The pages that the assistant has read in a browser, and those that the user looks up beside them, of all chats. */
export const bp95 = {
  tabs: [] as ReadTab[],
  activeId: '',
  /** The pane is in view: only then are there moving pictures. */
  open: false,
  status: '',
  /** Pages that were opened since the app was. */
  loads: 0,
  /** Draws them anew, once there is a pane. */
  paint: (): void => undefined,
}

const most = { tabs: 5, kept: 50, shots: 20, allShots: 100 }

export const tabsOf = (chatId: string | null = state.currentChatId): ReadTab[] =>
  bp95.tabs.filter((tab) => tab.chatId === chatId)

/** Whoever comes back to a chat sees its latest one. There is always one, be it empty. */
export function activeTab(): ReadTab {
  const tabs = tabsOf()
  return tabs.find(({ id }) => id === bp95.activeId) ?? tabs.at(-1) ?? newTab()
}

/** The chat that is being answered. What may be for a temporary one is none of the others’. */
function answeredChat(): string | null {
  const chats = runningGenerations().map(({ chatId }) => chatId)
  const { currentChatId } = state
  return chats.find(isOfTemporary) ?? (chats.includes(currentChatId!) ? currentChatId : chats.at(-1)) ?? currentChatId
}

export const nameOf = ({ title, url }: ReadTab): string => title || lvHost102(url) || 'New tab'

function newTab(known: Partial<ReadTab> = {}): ReadTab {
  const usual = { url: '', title: '', state: 'ok', shot: '', hIndex: -1, pending96: 0 } as const
  const { currentChatId: chatId } = state
  const tab: ReadTab = { ...usual, chatId, history: [], id: newId('bp-'), cache: new Map(), ...known }
  bp95.tabs.push(tab)
  return tab
}

/** What is read for another chat changes nothing in view. */
function activate(tab: ReadTab): void {
  if (tab.chatId === state.currentChatId) bp95.activeId = tab.id
}

/** Null where there are five already. */
export function openTab(chatId = state.currentChatId): ReadTab | null {
  if (tabsOf(chatId).length >= most.tabs) return null
  const tab = newTab({ chatId })
  activate(tab)
  return tab
}

/** Where a page is going to be shown: in the tab that has it, an empty one, a new one, or the one that was used first. */
export function tabFor(url: string): ReadTab {
  restoreTabs()
  const chatId = answeredChat()
  const tabs = tabsOf(chatId)
  const there = tabs.find((tab) => tab.url && isSamePage(tab.url, url))
  if (there) return there
  const isFree = ({ pending96 }: ReadTab) => !pending96
  const tab = tabs.find((one) => !one.url) ?? openTab(chatId) ?? tabs.find(isFree) ?? tabs[0]!
  activate(tab)
  return tab
}

/** The browser is on its way there. The last picture stays until there is another one. */
export function begin(tab: ReadTab, url: string): void {
  if (!isSamePage(tab.url, url)) Object.assign(tab, { title: '', state: 'ok', shot: tab.cache.get(url)?.shot ?? '' })
  Object.assign(tab, { url, pending96: Date.now() })
  bp95.status = ''
  bp95.paint()
}

export function picture(tab: ReadTab, shot: string): void {
  tab.shot = shot
  if (!tab.pending96) keepShot(tab)
  bp95.paint()
}

/** It has been read. `place` is where it stands among those that the tab has shown before, if it does. */
export function arrive(tab: ReadTab, page: { url: string; title: string; state: PageState }, place = -1): void {
  Object.assign(tab, page, { pending96: 0 })
  bp95.loads += 1
  if (place >= 0) {
    tab.history[place] = page.url
    tab.hIndex = place
  } else if (tab.history[tab.hIndex] !== page.url) {
    tab.history = [...tab.history.slice(0, tab.hIndex + 1), page.url]
    tab.hIndex = tab.history.length - 1
  }
  keepShot(tab)
  keepTabs()
  bp95.paint()
}

/** The tab shows again what it has shown before. */
export function fail(tab: ReadTab, status: string): void {
  const before = tab.history[tab.hIndex]
  if (before) Object.assign(tab, { url: before, ...tab.cache.get(before) })
  tab.pending96 = 0
  bp95.status = status
  bp95.paint()
}

function keepShot(tab: ReadTab): void {
  const { url, title, state, shot, cache } = tab
  if (!url || !shot) return
  cache.delete(url)
  cache.set(url, { title, state, shot })
  keepLatest(cache, most.shots)
  const all = bp95.tabs.reduce((sum, one) => sum + one.cache.size, 0)
  const isSpare = (one: ReadTab) => one !== tab && one.id !== bp95.activeId && one.cache.size > 0
  if (all > most.allShots) bp95.tabs.find(isSpare)?.cache.clear()
}

/** Where one step leads. Null at either end. */
export function stepTo({ history, hIndex }: ReadTab, step: -1 | 1): string | null {
  return history[hIndex + step] ?? null
}

/** False where its picture is gone: a browser has to open the page again, and the tab stays where it is until then. */
export function step(tab: ReadTab, by: -1 | 1): boolean {
  const url = stepTo(tab, by)
  if (url === null) return true
  const seen = tab.cache.get(url)
  if (!seen) return false
  Object.assign(tab, { url, hIndex: tab.hIndex + by, ...seen })
  keepTabs()
  return true
}

/** The one to its left comes in its place. */
export function closeTab(id: string): void {
  const tabs = tabsOf()
  const place = tabs.findIndex((tab) => tab.id === id)
  if (place < 0) return
  bp95.tabs = bp95.tabs.filter((tab) => tab.id !== id)
  if (bp95.activeId === id) bp95.activeId = (tabs[place - 1] ?? tabs[1] ?? newTab()).id
  keepTabs()
}

export function forgetTabs(): void {
  bp95.tabs = []
  bp95.activeId = newTab().id
  removeDevice(key)
}

const key = 'vexora_bp95'

/** Without pictures: they would fill the device. */
export function keepTabs(): void {
  if (mayBeTemporary()) return
  const tabs = bp95.tabs
    .filter(({ url, chatId }) => url && !isOfTemporary(chatId))
    .map(({ chatId, url, title, history, hIndex }) => ({ chatId, url, title, history, hIndex }))
  writeDevice(key, { tabs: tabs.slice(-most.kept), activeUrl: activeTab().url })
}

const readKept = shape(() => ({ tabs: [] as unknown[], activeUrl: '' }))
const readTab = shape(() => ({ chatId: '', url: '', title: '', history: [] as unknown[], hIndex: -1 }))

/** Once, before any is shown or opened. */
export function restoreTabs(): void {
  if (bp95.tabs.length > 0) return
  const kept = readDevice(key, readKept)
  for (const stored of listOf(kept?.tabs).slice(-most.kept)) {
    const tab = readTab(stored)
    // Older ones belong to no chat, and would come up beside another.
    if (!tab?.url || !tab.chatId || isOfTemporary(tab.chatId)) continue
    const history = tab.history.filter((url) => typeof url === 'string')
    const hIndex = Math.min(tab.hIndex, history.length - 1)
    newTab({ ...tab, ...(hIndex < 0 ? { history: [tab.url], hIndex: 0 } : { history, hIndex }) })
  }
  bp95.activeId = (tabsOf().find(({ url }) => url === kept?.activeUrl) ?? activeTab()).id
}
