/*
 * Tests how tabs in the user's Chrome are opened, reused, shown and let go, against a played
 * extension. A test changes what the extension answers, calls the code, then looks at the commands
 * sent, at `held`, at the session and at the banner. `held` and the page outlive a single call, so
 * the setup before each test starts them afresh.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { extensionId, type PlayedExtension, playExtension } from '#browser/chrome/extension.fixture'
import { held } from '#browser/chrome/held'
import {
  letGoOfChrome,
  lvMcNavigate19,
  lvMcOpen19,
  mcOpenSession19,
  myChromeLine19,
  refreshHeld,
} from '#browser/chrome/tabs-in-use'
import { getObservation, getSession } from '#browser/sessions'
import { lvActive32 } from '#browser/task/latest'
import type { BrowserTask } from '#chats/browser-cards'
import type { Message } from '#core/records'
import { state } from '#core/state'
import { freshState } from '../../../tests/support/fresh-state'
import { openPage } from '../../../tests/support/page'

let extension: PlayedExtension
const tab = (id: number, url = 'https://a.example/') => ({ id, url, title: 'A' })
/**
 * Reads the banner as one line, its button included, or as '' when there is none.
 */
const banner = () => document.getElementById('ownChromeTabs')?.textContent?.replace(/\s+/g, ' ').trim() ?? ''
const sent = (action: string) => extension.sent.filter((command) => command.action === action)

beforeEach(async () => {
  freshState()
  openPage()
  vi.stubGlobal('matchMedia', () => ({ matches: true, addEventListener() {} }))
  // This object is shared by the whole module graph, so a tab left over from one test would make
  // the next one navigate instead of opening.
  Object.assign(held, { mcTabId19: null, chatId: null, url: '', tabs: [] })
  state.currentChatId = 'a'
  state.myChromeExtId19 = extensionId
  extension = playExtension({
    listTabs: { ok: true, tabs: [tab(7)] },
    openTab: ({ url }: { url: string }) => ({ ok: true, tab: tab(7, url) }),
    navigate: ({ url }: { url: string }) => ({ ok: true, tab: tab(7, url) }),
    cancelTask: { ok: true },
    // Once let go, the tabs are missing from the next list too. letGoOfChrome ends by asking for
    // that list, and the banner goes because it is empty.
    ungroupTabs: () => {
      extension.answers.listTabs = { ok: true, tabs: [] }
      return { ok: true }
    },
  })
  const { myChrome } = await import('#browser/chrome/my-chrome')
  // lvMcNavigate19 doesn't hand over the id itself, so it has to be done here.
  myChrome.configure(extensionId)
})
afterEach(() => vi.unstubAllGlobals())

test('the first address opens a tab, and the next ones go there, each told once', async () => {
  await lvMcNavigate19('https://a.example/')
  expect(await lvMcOpen19('b.example')).toBe('')
  expect([sent('openTab').length, sent('navigate').map(({ params }) => params)]).toEqual([
    1,
    [{ tabId: 7, url: 'https://b.example/' }],
  ])
  // The session is named after the tab: tab 7 has “mc-7”.
  const session = getSession('mc-7')!
  expect([session.origin, session.lock]).toEqual(['mychrome', null])
  expect(getObservation(session.lastObservationId)).toMatchObject({ outcome: 'success', url: 'https://b.example/' })
})

test('a page that never came leaves the address as it was, and says why', async () => {
  await lvMcNavigate19('https://a.example/')
  // The extension answers, but says that loading wasn't completed. That counts as a failure before
  // held.url is set, so the old address stays.
  extension.answers.navigate = { ok: true, complete: false }
  expect(await lvMcOpen19('b.example')).toContain("didn't finish loading")
  expect(held.url).toBe('https://a.example/')
  expect(getObservation(getSession('mc-7')!.lastObservationId)).toMatchObject({ outcome: 'error' })
  expect(await lvMcOpen19('http://10.0.0.1/')).toContain('public http(s) address')
  // The one command is the failed visit to b.example. The private address was refused before
  // anything was sent.
  expect(sent('navigate')).toHaveLength(1)
})

test('an answer without a tab means the one in front, which is then asked for', async () => {
  extension.answers.openTab = { ok: true }
  extension.answers.getCurrentTab = { ok: true, id: 7 }
  // Pointing at the tab fails here, and tab 7 is used all the same: that failure is swallowed.
  extension.answers.pointTab = { ok: false, error: 'user_declined' }
  await lvMcNavigate19('https://a.example/')
  expect([held.mcTabId19, sent('pointTab').length]).toEqual([7, 1])
})

test('a task takes the tab that shows its page already, and no half-loaded one', async () => {
  const task: BrowserTask = {}
  await mcOpenSession19(task, 'https://a.example/', 'a')
  expect(task).toMatchObject({ mcTabId19: 7, sessionId: 'mc-7', mcMode19: true, engine: 'mychrome' })
  // Both tabs show the page, and a search by address alone would take the last, 8. The task's own
  // tab 7 goes first.
  extension.answers.listTabs = { ok: true, tabs: [tab(7), tab(8)] }
  await mcOpenSession19(task, 'https://a.example/', 'a')
  expect([task.mcTabId19, sent('openTab')]).toEqual([7, []])
  // Two tasks in one tab would undo each other's work.
  const message: Message = { role: 'assistant', content: '', ts: 1, lvTask: task }
  // Only now does the first task count as being at work, so tab 7 is taken and the second task has
  // to open tab 9.
  Object.assign(task, { jobId107: 'job107-a-b', status: 'working' })
  lvActive32.set('a', message)
  extension.answers.listTabs = { ok: true, tabs: [tab(7)] }
  extension.answers.openTab = { ok: true, tab: tab(9) }
  const beside: BrowserTask = {}
  await mcOpenSession19(beside, 'https://a.example/', 'b')
  lvActive32.clear()
  expect(beside.mcTabId19).toBe(9)
  extension.answers.openTab = { ok: true, complete: false, tab: tab(8) }
  const other = mcOpenSession19({}, 'https://b.example/', 'a')
  await expect(other).rejects.toMatchObject({ mcCode: 'navigation_incomplete' })
  extension.answers.getStatus = { ok: true, status: { connected: false } }
  await expect(mcOpenSession19({}, 'https://b.example/', 'a')).rejects.toMatchObject({ mcCode: 'not_connected' })
})

test('a task waits for an extension that is just being renewed', async () => {
  const { getStatus } = extension.answers
  // Fails once, then puts the usual answer back. The task asks again after half a second and finds
  // the extension connected.
  extension.answers.getStatus = () => {
    extension.answers.getStatus = getStatus
    return new Error('Receiving end does not exist.')
  }
  expect(await mcOpenSession19({}, 'https://a.example/', 'a')).toMatchObject({ tabId: 7 })
})

test('while it is paused the tabs stay in use, and a task can go on in them afterwards', async () => {
  await lvMcNavigate19('https://a.example/')
  await refreshHeld()
  // A pause is told as an error, yet the list of tabs is kept. Only a list that really lacks tab 7
  // closes its session, as happens below.
  extension.answers.listTabs = { ok: false, error: 'paused' }
  await refreshHeld()
  expect([held.mcTabId19, getSession('mc-7')!.state, held.mcStatusLine19]).toEqual([
    7,
    'ready',
    'Paused — tap Resume in the extension popup',
  ])
  expect(banner()).toContain('a.example')
  extension.answers.listTabs = { ok: true, tabs: [] }
  await refreshHeld()
  expect([held.mcTabId19, getSession('mc-7')!.state, banner()]).toEqual([null, 'closed', ''])
})

test('the tabs in use are named above the chat, until one press lets go of them', async () => {
  // Three tabs but two sites: b.example is named once, while the number counts tabs.
  extension.answers.listTabs = { ok: true, tabs: [tab(7), tab(8, 'https://b.example/x'), tab(9, 'https://b.example/')] }
  await refreshHeld()
  expect(banner()).toBe('Vexora is using 3 tabs in your Chrome: a.example, b.example Let go')
  await letGoOfChrome()
  expect(sent('ungroupTabs')[0]!.params).toEqual({ tabIds: [7, 8, 9] })
  expect([banner(), held.mcTabId19]).toEqual(['', null])
})

test('what is missing is told with where to mend it', async () => {
  await myChromeLine19()
  expect(held.mcStatusLine19).toBe('Connected — your Chrome is ready')
  // The saved id is read anew at each call, so this change shows without a restart.
  state.myChromeExtId19 = ''
  await myChromeLine19()
  expect(held.mcStatusLine19).toBe('Not set up — add your extension ID in Settings')
})
