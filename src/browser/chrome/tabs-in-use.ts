import { insistOnGate, loaded } from '#browser/chrome/act'
import type { ChromeTab } from '#browser/chrome/actions'
import { ChromeError } from '#browser/chrome/actions'
import { mcExplain19 } from '#browser/chrome/explain'
import { held } from '#browser/chrome/held'
import { myChrome } from '#browser/chrome/my-chrome'
import {
  type ChromeState,
  extensionVersion,
  getConnectionState,
  isAvailable,
  isConfigured,
  statusLine,
} from '#browser/chrome/transport'
import { mcSaveSession143 } from '#browser/chrome/visited-pages'
import { lvSetStatus102 } from '#browser/live/panel'
import { sentences } from '#browser/live/sentences'
import { runBrowserAction } from '#browser/run-action'
import { attachSessionToTask, closeSession, trackSession } from '#browser/sessions'
import { setBrowserMode } from '#browser/status'
import { isAtWork, tasksAtWork } from '#browser/task/latest'
import { bwPublish27 } from '#browser/workspace/publish'
import type { BrowserTask } from '#chats/browser-cards'
import { readDeviceText, writeDeviceText } from '#core/device-store'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Message } from '#core/records'
import { repaint } from '#core/shows'
import { state } from '#core/state'
import { hideBanner, showBanner } from '#kit/banners'
import { notify20 } from '#kit/notices'
import { isDesktop19 } from '#kit/screen-size'
import { pause } from '#relay/deadline'
import { lvPost5 } from '#relay/live-view'
import { isAddressLike, lvHost102, lvNormUrl102 } from '#rules/pages/browser-address'
import { isOlder } from '#rules/pages/chrome-extension'
import { cut } from '#rules/text'

/** Opens tabs in the user's own Chrome, shows which of them are in use, and lets go of them. */

declare module '#chats/browser-cards' {
  interface BrowserTask {
    /** The number of its tab in the user's Chrome, and of all that it has opened. */
    mcTabId19?: number
    mcTabIds170?: number[]
  }
}

/** Whether a task could run there. Whether the extension answers is asked when it begins. */
export function mcDriveAvailable143(): boolean {
  return isDesktop19() && isAvailable() && isConfigured()
}

/** Takes over the id that is saved. Without one there is nothing to hold. */
export function syncMyChrome19(): void {
  myChrome.configure(state.myChromeExtId19)
  if (!watches) {
    watches = true
    // Whoever comes back has been in those tabs, and may have closed one, or taken it back.
    document.addEventListener('visibilitychange', () => void (document.hidden || refreshHeld()))
  }
  void refreshHeld()
}
let watches = false

export async function myChromeLine19(): Promise<string> {
  myChrome.configure(state.myChromeExtId19)
  const now = await getConnectionState()
  Object.assign(held, { mcState19: now, mcStatusLine19: lineOf(now) })
  const version = extensionVersion()
  return version && isOlder(version) ? `${statusLine(now)} ${renewExtension}` : statusLine(now)
}
const renewExtension =
  'But the extension is older than this Vexora needs, and holds back less of what pages send. Run “npm run extension” where Vexora is installed, then reload the extension on the page chrome://extensions.'

/** Tells once that it works. */
export async function mcCheckInstalled19(): Promise<void> {
  if (!mcDriveAvailable143() || readDeviceText(TOLD)) return
  await myChromeLine19()
  if (held.mcState19 !== 'connected' || !writeDeviceText(TOLD, '1')) return
  notify20('done', 'Your Chrome is linked. Say “in my Chrome, open …” to have something done there.')
}
const TOLD = 'vexora_mychrome_told'

const lines: Readonly<Record<string, string>> = {
  connected: 'Connected — your Chrome is ready',
  paused: 'Paused — tap Resume in the extension popup',
  not_connected: 'Not connected — tap Connect in the extension popup',
  not_configured: 'Not set up — add your extension ID in Settings',
  stale_id: 'Extension ID changed — save the new ID in Settings > Browser',
  unavailable: 'Extension not found — open Vexora in Chrome with the extension installed',
}

/** How the connection stands, as the browser beside the chat says it. */
function lineOf(state: string | null): string {
  if (state) return lines[state] ?? 'Extension not responding'
  return isAvailable() ? 'Not set up yet' : 'Extension not found'
}

/** Asks which tabs may be used, and shows them above the chat. */
export async function refreshHeld(): Promise<ChromeTab[]> {
  const before = held.mcTabId19
  const answer = mcDriveAvailable143() ? await myChrome.listTabs().catch((error: ChromeError) => error) : null
  const trouble = answer instanceof ChromeError ? answer.mcCode : ''
  const now = answer && (trouble || 'connected')
  Object.assign(held, { mcState19: now, mcStatusLine19: lineOf(now) })
  // They are still Vexora's, and can be used again as soon as the user wants it.
  if (trouble === 'paused') {
    bwPublish27()
    return held.tabs
  }
  const tabs = answer && 'tabs' in answer ? (answer.tabs ?? []).filter(({ id }) => id !== undefined) : []
  const used = tabs.find(({ id }) => id === held.mcTabId19)
  // The user may have gone on there.
  if (used?.url) held.url = used.url
  // One that was opened meanwhile isn't in the answer.
  else if (before !== null && held.mcTabId19 === before && !used) {
    closeSession(`mc-${held.mcTabId19}`, 'tab closed')
    Object.assign(held, { mcTabId19: null, chatId: null, url: '' })
  }
  const shown = held.tabs.map(({ id, url }) => `${id} ${url}`).join()
  held.tabs = tabs
  if (shown !== tabs.map(({ id, url }) => `${id} ${url}`).join()) guard('Showing the tabs in use', showHeld, undefined)
  return tabs
}

const BANNER = 'ownChromeTabs'

function showHeld(): void {
  repaint()
  bwPublish27()
  if (held.tabs.length === 0) {
    hideBanner(BANNER)
    return
  }
  const sites = [
    ...new Set(held.tabs.map(({ url = '', title = '' }) => lvHost102(url) || cut(title, 40) || 'a new tab')),
  ]
  const named = sites.length > 3 ? `${sites.slice(0, 3).join(', ')} and ${sites.length - 3} more` : sites.join(', ')
  const text = `Vexora is using ${held.tabs.length === 1 ? 'a tab' : `${held.tabs.length} tabs`} in your Chrome: ${named}`
  showBanner({ id: BANNER, text, buttons: [{ label: 'Let go', press: letGoOfChrome }] })
}

/** All tabs are the user's alone again. They stay open, and whatever was under way in them ends. */
export async function letGoOfChrome(): Promise<void> {
  const underWay = Object.values(state.chats).flatMap(({ messages }) =>
    messages.filter(({ lvTask }) => lvTask?.mcMode19 && isAtWork(lvTask)),
  )
  for (const message of underWay) await late.lvEndTask13?.(message, 'stop')
  await late.stopJobsInChrome?.()
  const tabIds = held.tabs.flatMap(({ id }) => id ?? [])
  try {
    await myChrome.cancelTask()
    if (tabIds.length > 0) await myChrome.ungroupTabs(tabIds)
  } catch (error) {
    notify20('fail', mcExplain19(error))
  }
  await refreshHeld()
}

/** Brings the tab to the front: the user is in the same Chrome. */
export async function showTab({ lvTask }: Message): Promise<void> {
  try {
    await myChrome.pointTab(lvTask?.mcTabId19 ?? -1)
  } catch (error) {
    notify20('fail', mcExplain19(error))
    await refreshHeld()
  }
}

/** Nobody works there any more for that task. Once its page is closed, the tab is the user's alone again. */
export async function stopInOwnChrome({ sessionId, mcTabId19: tabId }: BrowserTask, isOver: boolean): Promise<void> {
  if (!mcDriveAvailable143()) return
  await myChrome.cancelTask(sessionId, tabId).catch(() => undefined)
  if (isOver && tabId !== undefined) await myChrome.ungroupTabs([tabId]).catch(() => undefined)
  await refreshHeld()
}

interface Opened {
  tabId: number
  url: string
  title: string
}

/** The tab that is in use from now on, also by what is asked next in this chat. */
export function useTab({ tabId, url }: Opened, chatId: string | null): void {
  Object.assign(held, { mcTabId19: tabId, url, chatId })
  trackSession({ id: `mc-${tabId}`, url, origin: 'mychrome' })
  setBrowserMode('mychrome')
}

/** The address as Chrome takes it. Throws for one that may not be opened. */
export function addressToOpen(typed: string): string {
  const url = lvNormUrl102(typed)
  if (!url) throw new ChromeError('bad_url', sentences.notPublic)
  insistOnGate(url)
  return url
}

export async function openOwnTab(address: string): Promise<Opened> {
  const url = addressToOpen(address)
  const { tab, finalUrl } = loaded(await myChrome.openTab(url))
  const tabId = tab?.id ?? (await tabInFront())
  return { tabId, url: tab?.url || finalUrl || url, title: tab?.title ?? '' }
}

/** Where an extension doesn't say which tab it has opened. */
async function tabInFront(): Promise<number> {
  const answer = await myChrome.getCurrentTab().catch(() => null)
  const tabId = answer?.tab?.id ?? answer?.id
  if (tabId === undefined) throw new ChromeError('action_failed', 'My Chrome did not open a tab.')
  await myChrome.pointTab(tabId).catch(() => undefined)
  return tabId
}

const failedAs: Record<string, string> = {
  not_configured: 'extension_id_missing',
  unavailable: 'extension_unavailable',
}

/** While an extension is renewed nobody answers, and that takes a second or two. */
async function stateOnceBack(): Promise<ChromeState> {
  const end = Date.now() + renewal.longest
  let now = await getConnectionState()
  while (now === 'error' && Date.now() < end) {
    await pause(renewal.every)
    now = await getConnectionState()
  }
  return now
}
const renewal = { longest: 10_000, every: 500 }

/** Gives a task its tab: the one that it had, or one that already shows its page, else a new one. */
export async function mcOpenSession19(task: BrowserTask, address: string, chatId: string | null): Promise<Opened> {
  // After a reload a task may go on before anything else has asked for it.
  myChrome.configure(state.myChromeExtId19)
  const now = await stateOnceBack()
  if (now !== 'connected') throw new ChromeError(failedAs[now] ?? now, `My Chrome is ${now}.`)
  const tabs = await refreshHeld()
  const taken = tasksAtWork().flatMap(({ lvTask: other }) => (other === task ? [] : (other?.mcTabId19 ?? [])))
  const isMeant = ({ id, url = '' }: ChromeTab) => lvNormUrl102(url) === lvNormUrl102(address) && !taken.includes(id!)
  // Another tab with the same page has none of what was filled in.
  const there = tabs.find(({ id }) => id === task.mcTabId19) ?? tabs.findLast(isMeant)
  const opened = there
    ? { tabId: there.id!, url: there.url ?? '', title: there.title ?? '' }
    : await openOwnTab(address)
  const sessionId = `mc-${opened.tabId}`
  Object.assign(task, { mcTabId19: opened.tabId, mcMode19: true, sessionId, engine: 'mychrome', viewUrl: '' })
  useTab(opened, chatId)
  if (task.statusTaskId30) attachSessionToTask(sessionId, task.statusTaskId30)
  void refreshHeld()
  return opened
}

/** From the address field beside the chat. */
export async function lvMcOpen19(typed: string): Promise<string> {
  const words = typed.trim()
  if (!words) return 'Type an address or a search first.'
  lvSetStatus102('Working…')
  try {
    await lvMcNavigate19(lvNormUrl102(words) || isAddressLike(words) ? words : await searchFor(words))
    return ''
  } catch (error) {
    return (error as ChromeError).mcCode === 'bad_url' ? (error as ChromeError).mcDetail : mcExplain19(error)
  }
}

const limitsMs = 5000

/** Plain words are searched for where the server has been told to. */
export async function searchFor(words: string): Promise<string> {
  const limits = await lvPost5('/limits', null, limitsMs).catch(() => null)
  const { search = 'https://duckduckgo.com' } = limits?.browser ?? {}
  if (!search) throw new ChromeError('bad_url', 'Plain words are no search here: name the site, or its address.')
  const page = new URL(search)
  page.searchParams.set('q', words)
  return page.href
}

/** Goes to another address in the tab that is in use. */
export async function lvMcNavigate19(address: string): Promise<void> {
  const url = addressToOpen(address)
  const tabId = held.mcTabId19
  if (tabId === null) {
    useTab(await openOwnTab(url), state.currentChatId)
    mcSaveSession143({ lastUrl: held.url })
    return void refreshHeld()
  }
  let failure: unknown
  const result = await runBrowserAction({
    action: 'navigate',
    sessionId: trackSession({ id: `mc-${tabId}`, url: held.url || url, origin: 'mychrome' }),
    async run() {
      try {
        const { finalUrl, tab } = loaded(await myChrome.navigate(tabId, url))
        held.url = tab?.url || finalUrl || url
        return { url: held.url, summary: `Went to ${lvHost102(held.url)}` }
      } catch (error) {
        failure = error
        return { error: mcExplain19(error) }
      }
    },
  })
  if (!result.ok) throw failure ?? new Error(result.error?.detail || result.message || 'Navigation failed.')
  mcSaveSession143({ lastUrl: held.url })
  void refreshHeld()
}
