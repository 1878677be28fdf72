/*
 * Sends commands to the browser workspace as its controls would and checks which deeds reach the
 * relay and what the status line says. The relay is a fake: each /act body is noted in asked,
 * without its session, and gets the reply that the test has put in answer. The workspace is built
 * once and shared by the tests, and a new session is put on screen before each. Commands work
 * asynchronously, so most expectations wait until the deed or the words are there.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { extensionId, playExtension } from '#browser/chrome/extension.fixture'
import { held } from '#browser/chrome/held'
import { myChrome } from '#browser/chrome/my-chrome'
import { lv102 } from '#browser/live/record'
import { endSession, putOnScreen } from '#browser/live/session'
import { lvRt5 } from '#browser/task/runs'
import { newRun } from '#browser/task/task-record'
import { bwOnCommand27 } from '#browser/workspace/commands'
import { bwPublish27 } from '#browser/workspace/publish'
import { bw27 } from '#browser/workspace/record'
import { command } from '#browser/workspace/send'
import { ensureWorkspace } from '#browser/workspace/view'
import type { Message } from '#core/records'
import { state } from '#core/state'
import { lvPost5 } from '#relay/live-view'
import { asNobody } from '#rules/pages/browser-profiles'
import { openPage } from '../../../tests/support/page'

const asked: Record<string, unknown>[] = []
/**
 * Set anew by a test to play the page. It may return an object, throw or give a rejected promise,
 * and both failures reach the caller as a rejected lvPost5.
 */
let answer: (body: Record<string, unknown>) => object | Promise<object>

// Vitest lifts this above the imports, so the workspace gets the fake relay from its first load.
// The stream is refused with 501, so pages here are known only by what /act returns.
vi.mock('#relay/live-view', () => ({
  lvPost5: vi.fn(),
  lvStreamFetch76: vi.fn(async () => ({ ok: false, status: 501 })),
}))
vi.mocked(lvPost5).mockImplementation((async (path: string, body: Record<string, unknown>) => {
  // Other paths, such as /session, succeed without being noted in asked. Tests that care about
  // them look at the calls of lvPost5.
  if (path !== '/act') return { ok: true }
  const { sessionId, ...deed } = body
  // Noted before the answer is awaited, so a deed that fails or hangs is in the list too.
  asked.push(deed)
  return { ok: true, state: { url: 'https://shop.example/', title: 'Shop' }, ...(await answer(deed)) }
}) as never)

// Has to stand before ensureWorkspace below. Its observe does nothing, so no change of size is
// ever reported.
vi.stubGlobal(
  'ResizeObserver',
  class {
    observe() {}
  },
)
openPage()
ensureWorkspace()

const page = {
  targetId: null,
  engine: '',
  url: 'https://shop.example/',
  title: '',
  viewUrl: '',
  mintedAt: 0,
  profile: '',
}
/**
 * Waits for the first deed only, not for the last.
 */
const quiet = () => vi.waitFor(() => expect(lv102.sessionId && asked.length).toBeTruthy())
const status = () => document.getElementById('bwStatusLine')!.textContent
let count = 0

// The session of the previous test is ended first, and the count gives each new one its own id.
// The size of 1280 by 800 is what fractions of the view are measured against: fx 0.5 becomes x
// 640.
beforeEach(() => {
  if (lv102.sessionId) endSession(lv102.sessionId)
  asked.length = 0
  answer = () => ({})
  count += 1
  putOnScreen({ ...page, sessionId: `s${count}` })
  Object.assign(lv102, { open: true, shotW: 1280, shotH: 800 })
})

// 9000 letters go as 4000, 4000 and 1000. Only the first part carries the place of the tap, since
// a click before each part could move the caret.
test('a long text is typed in parts, and the field is clicked once', async () => {
  answer = () => ({ focused: { tag: 'input', type: 'text' } })
  lv102.lastTap = { x: 300, y: 120 }
  command('type-send', { text: 'a'.repeat(9000) })
  await vi.waitFor(() => expect(status()).toContain('Typed. You are driving'))
  expect(asked.map(({ text, x, y }) => [(text as string).length, x, y])).toEqual([
    [4000, 300, 120],
    [4000, undefined, undefined],
    [1000, undefined, undefined],
  ])
})

test('where no field has the keys, the user hears it', async () => {
  // No tap is known yet in this session, although the test before has set one, so this relies on
  // lastTap not outliving its session. The refusal comes at once, without asking the page.
  command('type-send', { text: 'Hello' })
  expect(status()).toBe('Tap the field on the page first, then type.')
  lv102.lastTap = { x: 1, y: 1 }
  answer = () => ({ focused: null })
  command('type-send', { text: 'Hello' })
  await vi.waitFor(() => expect(status()).toMatch(/^Nothing was typed/))
})

test('what is done quickly arrives in order, with letters and steps of the wheel together', async () => {
  let goOn = () => {}
  // Keeps the click unanswered while the other commands come in, so that they have to queue. Once
  // goOn is called, later deeds are answered without delay.
  const held = new Promise<void>((done) => {
    goOn = done
  })
  answer = () => held.then(() => ({}))
  command('viewport-click', { fx: 0.5, fy: 0.25 })
  for (const text of 'Zoë') command('viewport-text', { text })
  command('viewport-key', { key: 'Enter' })
  // The two pans become one scroll: 0.25 and 0.5 of the height of 800 are 200 and 400, together
  // 600. The key between keeps the letters and the wheel apart.
  command('viewport-pan', { dyFrac: 0.25 })
  command('viewport-pan', { dyFrac: 0.5, dx: 10 })
  goOn()
  await vi.waitFor(() => expect(asked).toHaveLength(4))
  expect(asked).toEqual([
    { action: 'click', x: 640, y: 200 },
    { action: 'type', text: 'Zoë' },
    { action: 'key', key: 'Enter' },
    { action: 'scroll', dy: 600, dx: 10 },
  ])
})

test('after a failure nothing that was meant to follow goes astray', async () => {
  answer = ({ action }) => (action === 'click' ? Promise.reject(new Error('the page is stuck.')) : {})
  command('viewport-click', { fx: 0, fy: 0 })
  // Queued behind the click. Had it been sent after the failed tap, the text could have landed in
  // whatever field had the keys, so it is dropped and asked holds the click alone.
  command('viewport-text', { text: 'secret' })
  await vi.waitFor(() => expect(status()).toBe('That tap did not land (the page is stuck).'))
  expect(asked).toHaveLength(1)
})

test('while the assistant is driving, or taps are off, the page is left alone', async () => {
  const message = { role: 'assistant', content: '', lvTask: { status: 'working', jobId107: 'j1' } } as Message
  const run = newRun()
  // Runs are looked up by the message object itself, so the same object has to be set as taskMsg.
  lvRt5.set(message, run)
  lv102.taskMsg = message
  bwPublish27()
  const words = document.getElementById('bwTypeInput') as HTMLInputElement
  await vi.waitFor(() => expect(words.placeholder).toBe('Tell the task something'))
  command('viewport-click', { fx: 0.5, fy: 0.5 })
  command('take-control')
  expect(run.owner).toBe('user')
  await vi.waitFor(() => expect(words.placeholder).toBe('Type into the page'))
  // The first tool-hand turns taps off and the second turns them on again. The click after that is
  // dropped for another reason: 1.2 lies beyond the right edge of the page.
  command('tool-hand')
  command('viewport-click', { fx: 0.5, fy: 0.5 })
  command('tool-hand')
  command('viewport-click', { fx: 1.2, fy: 0.5 })
  // Every plain object inherits a member of this name, so a bare lookup in a table of commands
  // would find it. It has to count as unknown.
  bwOnCommand27({ action: 'constructor' })
  // The one deed that may arrive. As deeds keep their order, an earlier click that slipped through
  // would stand before it in asked.
  command('viewport-key', { key: 'Tab' })
  await quiet()
  expect(asked).toEqual([{ action: 'key', key: 'Tab' }])
})

test('a file comes from the page that has sent it, also when another one is on screen by then', async () => {
  answer = ({ action }) => {
    if (action !== 'downloads') throw new Error('the disk is full.')
    return { downloads: [{ url: 'https://shop.example/list', name: 'list.csv', state: 'done', at: 1 }] }
  }
  // Kept before the other page comes up, because the file has to be fetched with the session that
  // announced it.
  const sender = lv102.sessionId
  command('notice-download')
  await vi.waitFor(() => expect(document.getElementById('bwFileName')!.textContent).toContain('list.csv'))
  putOnScreen({ ...page, sessionId: 'another' })
  command('save-download')
  await vi.waitFor(() => expect(status()).toContain('could not be saved'))
  const file = { action: 'fetch-download', url: 'https://shop.example/list', name: 'list.csv' }
  expect(vi.mocked(lvPost5)).toHaveBeenCalledWith('/act', { sessionId: sender, ...file }, undefined, undefined)
})

test('who clicks a field that hides its letters isn’t signed in by that, and is offered it', async () => {
  lv102.profile = asNobody('shared')
  answer = () => ({ focused: { tag: 'input', type: 'password' } })
  command('viewport-click', { fx: 0.5, fy: 0.5 })
  await vi.waitFor(() => expect(document.getElementById('bwNobody')!.hidden).toBe(false))
  // Opening the page under another profile would need a /session call, so none may have been made
  // by the click alone.
  expect(vi.mocked(lvPost5).mock.calls.filter(([path]) => path === '/session')).toEqual([])
  command('go-on-as-guest')
  await vi.waitFor(() => expect(document.getElementById('bwNobody')!.hidden).toBe(true))
})

test('a page that has ended while nobody used it is open again as soon as the user touches it', async () => {
  lv102.mintedAt = Date.now() - 600_000
  // Only /act fails. The call to /session still succeeds, so the page can be opened again at the
  // same address.
  answer = () => Promise.reject(Object.assign(new Error('This page was closed.'), { code: 'SESSION_GONE' }))
  command('viewport-click', { fx: 0.5, fy: 0.5 })
  const opened = () => vi.mocked(lvPost5).mock.calls.filter(([path]) => path === '/session')
  await vi.waitFor(() => expect(opened()).toHaveLength(1))
  expect(opened()[0]![1]).toMatchObject({ url: 'https://shop.example/' })
})

test('Back, Forward and Reload work in the tab of the user’s own Chrome that the chat uses', async () => {
  vi.stubGlobal('matchMedia', () => ({ matches: true, addEventListener() {} }))
  // A loop, since another session may come on screen when one ends. The user's own Chrome is
  // tested with none left.
  while (lv102.sessionId) endSession(lv102.sessionId)
  const tab = { id: 7, url: 'https://shop.example/lamps', title: 'Lamps' }
  const went = { ok: true, tab: { ...tab, url: 'https://shop.example/' } }
  const extension = playExtension({
    ...{ listTabs: { ok: true, tabs: [tab] }, state: { ok: true, url: tab.url } },
    ...{ goBack: went, goForward: went, navigate: went },
  })
  myChrome.configure(extensionId)
  state.currentChatId = 'own'
  Object.assign(held, { mcTabId19: 7, chatId: 'own', url: tab.url, tabs: [tab] })
  lv102.open = true
  bwPublish27()
  const buttons = ['bwNavBack', 'bwForward', 'bwReload'].map((id) => document.getElementById(id) as HTMLButtonElement)
  expect(buttons.map(({ disabled }) => disabled)).toEqual([false, false, false])
  // The place in the list pairs each button with its action, so Reload is expected as navigate.
  // Each is awaited before the next click, which keeps the three from overlapping.
  for (const [place, action] of ['goBack', 'goForward', 'navigate'].entries()) {
    buttons[place]!.click()
    await vi.waitFor(() => expect(extension.sent.map((command) => command.action)).toContain(action))
  }
  await vi.waitFor(() => expect(status()).toMatch(/^Loaded shop.example again/))
  // Resumed in Chrome's own window, of which the page hears nothing.
  held.mcState19 = 'paused'
  bwPublish27()
  document.getElementById('bwMenuBtn')!.click()
  document.querySelector<HTMLElement>('#bwMenuReconnect')!.click()
  await vi.waitFor(() => expect([held.mcState19, status()]).toEqual(['connected', 'Connection checked.']))
  // The beforeEach does not touch held, so the tab is let go here, or the next test would start
  // with the user's own Chrome still attached.
  Object.assign(held, { mcTabId19: null, chatId: null, tabs: [] })
})

test('beside an open page, the sites before it stand above it, and on a phone in the menu', async () => {
  // A match stands for a wide screen, hence the negation.
  const onPhone = (isPhone: boolean) =>
    vi.stubGlobal('matchMedia', () => ({ matches: !isPhone, addEventListener() {} }))
  const menu = () => {
    document.getElementById('bwMenuBtn')!.click()
    return Array.from(document.querySelectorAll('#bwMenu [data-entry]'), ({ textContent }) => textContent.trim())
  }
  bw27.visited = ['https://shop.example/', 'https://www.news.example/today']
  Object.assign(lv102, { url: 'https://shop.example/' })
  onPhone(false)
  bwPublish27()
  const sites = Array.from(document.querySelectorAll<HTMLElement>('#bwWorkspaceTabs > button'))
  expect(sites.map((site) => [site.textContent.trim(), site.ariaPressed])).toEqual([
    ['S shop.example', 'true'],
    ['N news.example', 'false'],
  ])
  expect(document.getElementById('bwModeRow')!.textContent.trim()).toBe('Cloud browser — no setup needed')
  // On a wide screen the earlier sites already stand above the page, so the menu leaves them out.
  // The menu writes the host with its www, unlike the buttons above.
  expect(menu()).not.toContain('www.news.example')
  onPhone(true)
  const names = menu()
  expect(names).toEqual(expect.arrayContaining(['www.news.example', 'Paste an address']))
  expect(names).not.toContain('shop.example')
  // The entry shows only the host, but the whole address with /today is what gets opened.
  document.querySelector<HTMLElement>('#bwMenu [data-entry="www.news.example"]')!.click()
  await vi.waitFor(() => expect(asked).toContainEqual({ action: 'navigate', url: 'https://www.news.example/today' }))
})
