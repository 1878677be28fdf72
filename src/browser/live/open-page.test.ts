import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { lvClose102, lvGo102, lvOpen102, lvStopTask13 } from '#browser/live/open-page'
import { lvNotePage, lvPaint102, stepOnScreen } from '#browser/live/panel'
import { lv102 } from '#browser/live/record'
import { endSession, forgetSession } from '#browser/live/session'
import { listLiveSessions, lockSession, releaseLock } from '#browser/sessions'
import { lvRt5 } from '#browser/task/runs'
import { newRun } from '#browser/task/task-record'
import { openFromCard } from '#browser/task-card'
import { bwPublish27, onWorkspace } from '#browser/workspace/publish'
import type { WorkspaceState } from '#browser/workspace/state'
import { followChat, lvCloseSession77, lvNewSession77, lvSwitchSession77, openAs } from '#browser/workspace/tabs'
import { newChat } from '#chats/new-chat'
import type { Message } from '#core/records'
import { state } from '#core/state'
import { untilStopped } from '#relay/deadline'
import { lvPost5 } from '#relay/live-view'

vi.mock('#relay/live-view', () => ({
  lvPost5: vi.fn(),
  lvStreamFetch76: vi.fn(async () => ({ ok: false, status: 501 })),
}))

type Answer = object | (() => object | Promise<object>)

/** A worker with one page for each session. What a test sets for a route or an action comes first. */
const worker = { pages: new Map<string, string>(), asked: [] as string[], says: {} as Record<string, Answer> }

vi.mocked(lvPost5).mockImplementation((path, body, _, signal) => untilStopped(answer(path, body), signal) as never)

async function answer(path: string, given?: object | null): Promise<object> {
  const body = given as Record<string, string> | null
  const what = body?.action ?? path
  worker.asked.push(body?.url ? `${what} ${body.url}` : what)
  const said = worker.says[what]
  if (said) return { ok: true, ...(await (typeof said === 'function' ? said() : said)) }
  if (path === '/limits') return { ok: true, budgetUsed77: 0, budget: {}, browser: { ready: true } }
  if (path === '/session') {
    const sessionId = `s${worker.pages.size + 1}`
    const url = body!.url!.includes(' ') ? 'https://find.example/' : body!.url!
    worker.pages.set(sessionId, url)
    return { ok: true, sessionId, targetId: 't', engine: 'own', url, liveViewUrl: '/view' }
  }
  const url = worker.pages.get(body!.sessionId!)
  if (url === undefined) throw fail('SESSION_GONE', 'This page was closed.')
  if (what === 'navigate') worker.pages.set(body!.sessionId!, body!.url!)
  const text = 'Welcome\n\nOur shop'
  return {
    ok: true,
    state: { url: body!.url ?? url, title: '' },
    snapshot: { url, text },
    image: 'data:,',
    w: 10,
    h: 10,
  }
}

function fail(code: string, why: string): Error {
  return Object.assign(new Error(why), { code })
}

let shown: WorkspaceState
/** What goes on beside it, and at no certain time, is left out. */
const asked = () => worker.asked.splice(0).filter((what) => !/^(?:snapshot|\/shot|\/browser-history)/.test(what))

beforeEach(() => {
  for (const { id } of listLiveSessions()) endSession(id)
  lvClose102()
  Object.assign(lv102, { url: '', lastOpenError42: '', sessions77: { a: null, b: null, active: 'a' } })
  Object.assign(worker, { pages: new Map(), asked: [], says: {} })
  state.currentChatId = 'one'
  return onWorkspace((now) => {
    shown = now
  })
})

test('a page opens in the workspace, and another address in the same page', async () => {
  expect(await lvOpen102('shop.example')).toBe(true)
  expect(shown).toMatchObject({
    ...{ open: true, hasLiveSession: true, currentUrl: 'https://shop.example/', title: 'shop.example' },
    statusText: 'Working · shop.example',
  })
  expect(await lvOpen102('https://shop.example')).toBe(true)
  await lvGo102('news.example/today')
  expect(asked()).toEqual(['/limits', '/session https://shop.example/', 'navigate https://news.example/today'])
  expect(shown).toMatchObject({ canGoBack: true, tabs: [{ host: 'news.example' }, { host: 'shop.example' }] })
})

test('words in the address field are searched for, and an address that must stay closed is not', async () => {
  await lvGo102('cheap flights')
  expect(asked()).toContain('/session cheap flights')
  await lvGo102('localhost:3000')
  expect(asked()).toEqual([])
  expect(shown.statusText).toBe("That address can't be opened in the browser — use a public http(s) address.")
})

test.each([
  ['example,com', "That address didn't parse — did you mean example.com?"],
  ['localhost:3000', "That address can't be opened in the browser — use a public http(s) address."],
  ['http://localhost:8080', "That address can't be opened in the browser — use a public http(s) address."],
  ['something nice', 'Which site should I open? Tell me the address and I will open it.'],
  ['https://me:secret@shop.example/', "I won't open that address - urls with userinfo are not allowed."],
])('"%s" opens nothing, and the user hears why', async (typed, why) => {
  expect(await lvOpen102(typed)).toBe(false)
  expect(lv102.lastOpenError42).toBe(why)
  expect(asked()).toEqual([])
})

test('the last hundred actions of the day are kept for the pages that are open', async () => {
  worker.says['/limits'] = { budgetUsed77: 900, budget: {} }
  expect(await lvOpen102('example.com')).toBe(false)
  expect(asked()).toEqual(['/limits'])
  expect(lv102.lastOpenError42).toBe(
    "Today's browser budget is almost used up (900 of 1000 actions). It resets at 03:00 — try again after that.",
  )
  expect(shown).toMatchObject({ open: false, statusKey: 'failed' })
  worker.says['/limits'] = { budgetUsed77: 899, budget: {} }
  expect(await lvOpen102('example.com')).toBe(true)
  worker.says['/limits'] = { budgetUsed77: 900, budget: {} }
  state.currentChatId = 'two'
  expect(await lvOpen102('news.example')).toBe(false)
  state.currentChatId = 'one'
  expect(await lvOpen102('shop.example')).toBe(true)
})

test.each([
  [fail('NO_BROWSER', 'No Chromium was found.'), 'The browser could not open just now (No Chromium was found).'],
  [fail('PAGE', "example.com doesn't answer."), "That page didn't open (example.com doesn't answer)."],
  [
    new Error('timeout'),
    "The browser could not open just now (it took too long). If today's browser time is spent, it resets at 03:00.",
  ],
])('when the worker fails, the user hears what about (%s)', async (failure, why) => {
  worker.says['/session'] = () => Promise.reject(failure)
  expect(await lvOpen102('example.com')).toBe(false)
  expect(lv102.lastOpenError42).toBe(why)
})

test('a page that stays behind is told of, and still there', async () => {
  await lvOpen102('shop.example')
  worker.says.navigate = () => Promise.reject(fail('PAGE', "news.example doesn't answer."))
  expect(await lvOpen102('news.example')).toBe(false)
  expect(lv102.lastOpenError42).toBe(
    "That page didn't open (news.example doesn't answer). The browser is still showing the last page.",
  )
  expect(shown).toMatchObject({ hasLiveSession: true, currentUrl: 'https://shop.example/' })
})

test('a site without encryption opens too, unless that was asked for', async () => {
  await lvOpen102('shop.example')
  const refuseOnce = () => {
    delete worker.says.navigate
    return Promise.reject(fail('PAGE', 'old.example has no secure connection.'))
  }
  worker.says.navigate = refuseOnce
  await lvGo102('old.example')
  expect(shown.currentUrl).toBe('http://old.example/')
  worker.says.navigate = refuseOnce
  expect(await lvOpen102('https://old.example/lamps')).toBe(false)
})

test('a site without encryption opens also where the browser has taken long to start', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  worker.says['/session'] = () => {
    vi.setSystemTime(Date.now() + 40_000)
    delete worker.says['/session']
    return Promise.reject(fail('PAGE', 'old.example has no secure connection.'))
  }
  expect(await lvOpen102('old.example')).toBe(true)
  expect(shown.currentUrl).toBe('http://old.example/')
})

test('a site that has let the user wait is not tried another way', async () => {
  worker.says['/session'] = () => Promise.reject(fail('SLOW', 'old.example takes too long to answer.'))
  expect(await lvOpen102('old.example')).toBe(false)
  expect(asked()).toEqual(['/limits', '/session https://old.example/'])
  expect(lv102.lastOpenError42).toBe("That page didn't open (old.example takes too long to answer).")
})

test('a page in use, and one that comes back blank, leave the user where they are', async () => {
  await lvOpen102('shop.example')
  const lock = lockSession('s1')!
  expect(await lvOpen102('news.example')).toBe(false)
  expect(shown.statusText).toBe('The browser is busy — wait a moment and try again.')
  releaseLock('s1', lock)
  worker.says = { navigate: { state: { url: 'about:blank' } }, snapshot: { snapshot: { url: '', text: '' } } }
  expect(await lvOpen102('news.example')).toBe(false)
  expect(lv102.lastOpenError42).toBe(
    "That page didn't open (it came back blank). The browser is still showing the last page.",
  )
  expect(asked().slice(-2)).toEqual(['navigate https://news.example/', 'navigate https://shop.example/'])
})

test('a page that was closed behind our back is opened anew', async () => {
  await lvOpen102('shop.example')
  worker.pages.clear()
  expect(await lvOpen102('news.example')).toBe(true)
  expect(asked().slice(-2)).toEqual(['/limits', '/session https://news.example/'])
})

test('a page that the server has ended comes back with the way that led there, once', async () => {
  await lvOpen102('shop.example')
  await lvOpen102('shop.example/lamps')
  const card = { role: 'assistant', content: '', id: 'm1' } as Message
  Object.assign(lv102, { mintedAt: Date.now() - 600_000, cardMsg: card })
  worker.pages.clear()
  forgetSession('s1', 'This page was closed.')
  bwPublish27()
  expect(shown).toMatchObject({ isGone: true, hasLiveSession: false })
  await lvOpen102(lv102.url)
  expect(shown).toMatchObject({
    isGone: false,
    cardId: 'm1',
    currentUrl: 'https://shop.example/lamps',
    canGoBack: true,
  })
  asked()
  await stepOnScreen('back')
  expect(asked()).toEqual(['navigate https://shop.example/'])
  expect(shown).toMatchObject({ canGoBack: false, canGoForward: true })
  // One that is gone again at once stays so.
  forgetSession(lv102.sessionId!)
  expect(lv102.gone).toBeNull()
})

test('a page that has led on is called by its own title at once', async () => {
  await lvOpen102('shop.example')
  lvNotePage({ url: 'https://shop.example/hello', title: 'Hello' }, 's1')
  expect(shown).toMatchObject({ currentUrl: 'https://shop.example/hello', pageTitle: 'Hello' })
})

test("the tab beside that of a task is the user's, and comes forward when the other is closed", async () => {
  await lvOpen102('shop.example')
  const message = { role: 'assistant', content: '', id: 'm1', lvTask: { status: 'working' } } as Message
  const run = newRun()
  lvRt5.set(message, run)
  lv102.taskMsg = message
  lvPaint102()
  expect(shown).toMatchObject({ owner: 'ai', taskId: 'm1' })
  await lvNewSession77()
  expect(shown).toMatchObject({ owner: 'user', taskId: null, browserTabs: [{ id: 'a' }, { id: 'b', active: true }] })
  // What the task does meanwhile shows in its tab alone.
  lvNotePage({ url: 'https://shop.example/cart', title: 'Cart' }, 's1')
  expect(shown).toMatchObject({ currentUrl: 'https://shop.example/', browserTabs: [{ title: 'Cart' }, {}] })
  lvSwitchSession77('a')
  expect(shown).toMatchObject({ owner: 'ai', taskId: 'm1', currentUrl: 'https://shop.example/cart' })
  lvCloseSession77('a')
  expect(shown).toMatchObject({ owner: 'user', taskId: null, browserTabs: [{ id: 'b', active: true }] })
  lvRt5.delete(message)
})

test('a page that opens with other sign-ins keeps its tab', async () => {
  await lvOpen102('shop.example')
  await lvNewSession77()
  asked()
  await openAs('work')
  expect(asked()).toEqual(['/session https://shop.example/', '/close'])
  expect(shown).toMatchObject({
    profile: 'work',
    browserTabs: [
      { id: 'a', active: false },
      { id: 'b', active: true },
    ],
  })
})

test('a page for another profile never has the sign-ins of the one that is open, whose tab stays', async () => {
  await lvOpen102('shop.example', { profile: 'shared' })
  await lvOpen102('mail.example', { profile: 'work' })
  expect(lv102).toMatchObject({ sessionId: 's2', profile: 'work', url: 'https://mail.example/' })
  expect(lv102.sessions77.a).toMatchObject({ sessionId: 's1', profile: 'shared' })
  await lvOpen102('news.example', { profile: 'work' })
  expect([lv102.sessionId, worker.pages.size]).toEqual(['s2', 2])
})

test('each chat has its own page', async () => {
  await lvOpen102('shop.example')
  state.currentChatId = 'two'
  await lvOpen102('news.example')
  expect(lv102.sessionId).toBe('s2')
  state.currentChatId = 'one'
  expect(await lvOpen102()).toBe(true)
  expect(lv102).toMatchObject({ sessionId: 's1', url: 'https://shop.example/' })
  expect(worker.pages.size).toBe(2)
  for (const [chat, host] of [
    ['two', 'news.example'],
    ['none', null],
    ['one', 'shop.example'],
  ] as const) {
    state.currentChatId = chat
    followChat()
    expect(shown).toMatchObject(host ? { title: host, hasLiveSession: true, open: true } : { open: false })
  }
  // Who has hidden it there, finds it hidden.
  lvClose102()
  state.currentChatId = 'two'
  followChat()
  expect(shown.open).toBe(true)
  state.currentChatId = 'one'
  followChat()
  expect(shown.open).toBe(false)
})

test('after a reload the page of the last task is taken up as it stands', async () => {
  const lvTask = { status: 'completed', sessionId: 'left', profile77: 'work' }
  const message = { role: 'assistant', content: '', id: 'm1', lvTask } as Message
  state.chats.one = { ...newChat(), id: 'one', messages: [message] }
  worker.pages.set('left', 'https://shop.example/basket')
  await openFromCard('https://shop.example/', message)
  expect(asked()).toEqual(['ping'])
  expect(lv102).toMatchObject({ sessionId: 'left', url: 'https://shop.example/basket', profile: 'work' })
  endSession('left')
  // So is one that was merely opened.
  const card = { role: 'assistant', content: '', id: 'm2', lvCard2: { state: 'live', sessionId: 'seen' } } as Message
  state.chats.one.messages.push(card)
  worker.pages.set('seen', 'https://boats.example/')
  await lvOpen102()
  expect(lv102).toMatchObject({ sessionId: 'seen', url: 'https://boats.example/', cardMsg: card })
  endSession('seen')
  // One that has ended meanwhile is opened anew, and asked for no more.
  Object.assign(lvTask, { sessionId: 'gone' })
  await lvOpen102('news.example')
  expect([asked().at(-1), message.lvTask!.sessionClosed14]).toEqual(['/session https://news.example/', true])
  delete state.chats.one
})

test('after a reload a second tab is back as well, unless it was closed', async () => {
  const card = { role: 'assistant', content: '', id: 'm1', lvCard2: { state: 'live' } } as Message
  state.chats.one = { ...newChat(), id: 'one', messages: [card] }
  await lvOpen102('shop.example')
  lv102.cardMsg = card
  await lvNewSession77()
  expect(card.tabBeside).toEqual({ sessionId: lv102.sessionId, profile: 'shared' })
  for (const id of ['s1', 's2']) endSession(id)
  for (const isOpen of [true, false]) {
    // This page has never heard of them.
    const [first, second] = [`first ${isOpen}`, `second ${isOpen}`]
    Object.assign(card.lvCard2!, { sessionId: first, state: 'live' })
    card.tabBeside!.sessionId = second
    worker.pages.set(first, 'https://shop.example/basket')
    if (isOpen) worker.pages.set(second, 'https://news.example/')
    await lvOpen102()
    expect(shown.browserTabs.map(({ url }) => url).sort()).toEqual([
      ...(isOpen ? ['https://news.example/'] : []),
      'https://shop.example/basket',
    ])
    for (const id of [first, second]) endSession(id)
  }
  expect(card.tabBeside).toBeUndefined()
  delete state.chats.one
})

test('what is stopped while it opens is closed as soon as it is there', async () => {
  let arrive = (_: object) => {}
  worker.says['/session'] = () => new Promise((come) => (arrive = come))
  const opening = lvOpen102('shop.example')
  await vi.waitFor(() => expect(worker.asked).toContain('/session https://shop.example/'))
  lvStopTask13()
  arrive({ sessionId: 's9', url: 'https://shop.example/' })
  expect(await opening).toBe(false)
  expect(lv102.sessionId).toBeNull()
  expect(asked()).toContain('/close')
})

test('Stop ends the page at once, also one that is on its way elsewhere', async () => {
  await lvOpen102('shop.example')
  worker.says.navigate = () => new Promise(() => {})
  const going = lvOpen102('news.example')
  await vi.waitFor(() => expect(worker.asked).toContain('navigate https://news.example/'))
  lvStopTask13()
  expect(shown).toMatchObject({ hasLiveSession: false, open: true })
  expect(await going).toBe(false)
})
