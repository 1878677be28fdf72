/*
 * Tries out the gate that holds what a page sends after a press until somebody has answered for
 * it. Each arrive stands for a page load: it swaps the browser's ways of sending for fakes that
 * write into out, then loads the two page scripts afresh, which wrap those fakes. A test begins a
 * press, lets the page send something, looks at what is held, answers, and checks what has left.
 * The notes in before live on from one arrive to the next, as the extension's memory does between
 * pages.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Press } from '#rules/pages/press'
import type { Left } from '../../../tests/chrome-extension/page-before'
import type { PageGate } from '../../../tests/chrome-extension/page-gate'

/** What the extension puts into the pages of the user's own Chrome. */
const page = globalThis as {
  vexoraGate?: PageGate | undefined
  vexoraKept?: unknown
  ServiceWorker?: new () => { postMessage(message: unknown): void }
  SyncManager?: new () => { register(tag: string): Promise<void> }
}
const address = 'http://localhost/'
/**
 * Replaced by each arrive. Read it anew after one, for a gate kept in a local variable would
 * belong to the page before.
 */
let gate: PageGate
/** What has left. */
let out: string[]
/** What Chrome no longer stops. */
let free: string[]
/** What the extension knows of the page before. */
let before: Left | undefined

/**
 * Creating a socket is already what dials, so the constructor writes it down. An empty out
 * therefore proves that no connection was tried.
 */
class Socket extends EventTarget {
  static CONNECTING = 0
  static CLOSED = 3
  constructor(url: string) {
    super()
    out.push(`DIAL ${url}`)
  }
  close() {}
  send() {}
}

/**
 * Keeps method and address from open and writes them down with the body in send, as in "POST
 * /guests {"who":"Ann"}". No event ever follows, so nothing here may wait for an answer.
 */
class Asked extends EventTarget {
  asked = ''
  responseType = ''
  status = 200
  responseText = '{}'
  open(method: string, url: string) {
    this.asked = `${method} ${url}`
  }
  setRequestHeader() {}
  send(body: string) {
    out.push(`${this.asked} ${body}`)
  }
}

// What is drawn is read by this, and nothing is drawn here.
Object.defineProperty(HTMLElement.prototype, 'innerText', {
  configurable: true,
  get: (): string => '',
})
vi.mock('../../../server/live-view/seen/walk-page', () => ({ wordsHere: () => '', besidesHere: () => '' }))

const elements = [HTMLImageElement, HTMLScriptElement, HTMLIFrameElement].map(({ prototype }) => prototype)
/**
 * Read once while the tests load, before any page script has run, so these are the browser's own
 * and arrive can put them back.
 */
const sources = elements.map((element) => Object.getOwnPropertyDescriptor(element, 'src')!)

/** A page has come, with all that the pages before have stored. */
async function arrive(): Promise<void> {
  // The line is trimmed so that a request without a body leaves no space at its end. Each call
  // gets its own Response, since a body can be read only once.
  vi.stubGlobal('fetch', async (url: string, { method = 'GET', body = '' } = {}) => {
    out.push(`${method} ${url} ${body}`.trim())
    return new Response('{}')
  })
  vi.stubGlobal('WebSocket', Socket)
  // A new subclass for each page. Whatever a script sets on its prototype stays there and doesn't
  // reach Asked, from which the next page starts.
  vi.stubGlobal('XMLHttpRequest', class extends Asked {})
  Object.assign(performance, { getEntriesByType: () => [] })
  const heard = async (told: unknown) => void out.push(JSON.stringify(told))
  for (const [name, method] of [
    ['ServiceWorker', 'postMessage'],
    ['SyncManager', 'register'],
  ] as const) {
    const Kind = class {}
    // The method sits on the prototype, where the real classes have theirs, and on a class made
    // anew for each page.
    Object.assign(Kind.prototype, { [method]: heard })
    vi.stubGlobal(name, Kind)
  }
  // That of Node.js is one for the pages of all tests, and would stay held in them.
  vi.stubGlobal('BroadcastChannel', class extends BroadcastChannel {})
  vi.stubGlobal('fetchLater', (url: string) => out.push(url))
  elements.forEach((element, place) => {
    // A stubbed global is replaced by name, but these prototypes are the same objects for all
    // pages. Without this, each arrive would wrap the wrapping of the one before.
    Object.defineProperty(element, 'src', sources[place]!)
    // Removes one set on these prototypes themselves, and the one inherited from Element shows
    // again.
    Reflect.deleteProperty(element, 'setAttribute')
  })
  const sendMessage = async (told: { type: string; left?: Left; pass?: { url: string } }) => {
    if (told.type === 'vexora-before') return before ?? null
    if (told.type === 'vexora-left') before = told.left
    if (told.pass) free.push(new URL(told.pass.url, address).pathname)
  }
  vi.stubGlobal('chrome', { runtime: { id: 'vexora', sendMessage } })
  // Without this the imports below would give back the modules already loaded, and their code
  // wouldn't run for the new page.
  vi.resetModules()
  page.vexoraGate = page.vexoraKept = undefined
  // Comes after all fakes are in place, so that the scripts find the fakes and not the real
  // functions.
  await import('../../../tests/chrome-extension/hold')
  await import('../../../tests/chrome-extension/page-gate')
  gate = page.vexoraGate!
}

/**
 * Tells the gate of a press without touching a control. The fields in more win over the defaults,
 * so a test names only what matters to it.
 */
const press = (label: string, more: Partial<Press> = {}) =>
  gate.begin({ kind: 'press', label, around: '', filled: [], page: { url: address, text: '' }, ...more }, [])
/**
 * Most callers don't wait for it, and a fetch that is turned down would otherwise end the run as
 * an unhandled rejection.
 */
const post = (url: string, body: object) =>
  fetch(url, { method: 'POST', body: JSON.stringify(body) }).catch(() => undefined)
const held = () => gate.held().map(({ label }) => label)

beforeEach(() => {
  out = []
  free = []
  // The promise is given back so that a test starts once the gate is there.
  return arrive()
})
afterEach(() => {
  // The names are copied before the loop, so removing them on the way skips none.
  for (const all of [localStorage, sessionStorage]) for (const name of Object.keys(all)) all.removeItem(name)
  vi.unstubAllGlobals()
})

test.each(['script', 'iframe', 'img'] as const)(
  'a new %s waits for a yes, since its address may do something',
  async (tag) => {
    press('关灯', { hasReader: true })
    const deed = Object.assign(document.createElement(tag), { src: '/deng/guan?id=3' })
    await vi.waitFor(() => expect(held()).toEqual(['关灯']))
    // The address must not reach the element while it is held, as setting it is what makes the
    // browser load it.
    expect(deed.getAttribute('src')).toBe(null)
    await gate.answer(gate.held()[0]!.id, 'yes')
    await vi.waitFor(() => expect(deed.getAttribute('src')).toBe('/deng/guan?id=3'))
  },
)

test('a link is fetched by its press, and not ahead of it, so that one yes opens it once', async () => {
  document.body.innerHTML = '<a href="/deng/guan?id=3" onclick="return false">关灯</a>'
  const elements = [{ text: '关灯', href: `${address}deng/guan?id=3` }]
  press('关灯', { hasReader: true, page: { url: address, text: '', elements } })
  // Same address as the link, but before its click: it fails at once and isn't held either, so
  // nobody is asked about something that the press itself will do.
  await expect(fetch('/deng/guan?id=3')).rejects.toThrow('Failed to fetch')
  expect([out, held()]).toEqual([[], []])
  document.querySelector('a')!.click()
  void fetch('/deng/guan?id=3')
  await vi.waitFor(() => expect(held()).toEqual(['关灯']))
})

test('what the browser is to send later is asked about now', async () => {
  press('Remove')
  const { fetchLater } = globalThis as unknown as { fetchLater(url: string, init: RequestInit): object }
  // The page has its answer right away, although nothing has been sent and the question is still
  // open.
  expect(fetchLater('/k/12', { method: 'DELETE' })).toEqual({ activated: true })
  await vi.waitFor(() => expect(held()).toEqual(['Remove']))
  expect(out).toEqual([])
})

test('so does a socket', async () => {
  press('Remove', { hasReader: true })
  new WebSocket('ws://localhost/remove/12')
  await vi.waitFor(() => expect(held()).toEqual(['Remove']))
  expect(out).toEqual([])
  await gate.answer(gate.held()[0]!.id, 'yes')
  await vi.waitFor(() => expect(out).toEqual(['DIAL ws://localhost/remove/12']))
})

test.each<[what: string, tell: () => unknown]>([
  ['a message', () => new page.ServiceWorker!().postMessage({ op: 'remove', id: 5 })],
  ['what it is to send once the net is there', () => new page.SyncManager!().register('remove-5')],
])('a service worker of the site hears of a press only after a yes: %s', async (_, tell) => {
  press('Remove')
  tell()
  await vi.waitFor(() => expect(held()).toEqual(['Remove']))
  expect(out).toEqual([])
  await gate.answer(gate.held()[0]!.id, 'yes')
  await vi.waitFor(() => expect(out).toHaveLength(1))
})

/** Its page stands still until the site has answered, or hears at once that it has failed. */
const sendStill = () => {
  const request = new XMLHttpRequest()
  // The false makes it a synchronous request. Its page can't wait for somebody's answer, which is
  // why the control has to be pressed again after a yes.
  request.open('POST', '/guests', false)
  try {
    request.send('{"who":"Ann"}')
  } catch {}
}
// The first of each pair answers what the press then sends, the second answers the question that
// comes ahead of the press.
test.each([
  ['yes', 'pass'],
  ['look', 'pass'],
  ['yes', 'yes'],
  ['look', 'look'],
] as const)(
  'what a page stands still for leaves once, after a “%s” that has taken a while, and a “%s” ahead of its press',
  async (say, ahead) => {
    vi.useFakeTimers()
    document.body.innerHTML = '<button>Me too</button>'
    const button = document.querySelector('button')!
    button.onclick = sendStill
    const make = () => {
      button.dispatchEvent(new Event('pointerdown', { bubbles: true }))
      button.click()
    }
    press('Me too', { hasReader: true, page: { url: address, text: 'Guests' } })
    // With a reader the press itself has to wait. The time that follows lets the gate put its
    // question, which is the one answered next.
    expect(gate.mayPress(false)).toBe(false)
    await vi.advanceTimersByTimeAsync(5000)
    await gate.answer(gate.held()[0]!.id, ahead)
    make()
    await vi.advanceTimersByTimeAsync(5000)
    // Where the answer ahead has covered the sending, nothing is held and this loop doesn't run.
    // The check after it asks for the same in each case: one POST and no more.
    for (const one of gate.held()) {
      expect(out).toEqual([])
      const { came } = await gate.answer(one.id, say)
      // Tells whoever presses that the control must be pressed once more, which make does after a
      // pause of three seconds.
      expect(came).toBe('again')
      await vi.advanceTimersByTimeAsync(3000)
      make()
    }
    await vi.advanceTimersByTimeAsync(5000)
    expect([out, held()]).toEqual([['POST /guests {"who":"Ann"}'], []])
    vi.useRealTimers()
  },
)

test('what was refused stays so on the next page, also worded anew, and where the site clears all that it has stored', async () => {
  press("Can't come")
  void post('/api/ops', { op: 'rsvp', v: 0 })
  await vi.waitFor(() => expect(held()).toHaveLength(1))
  await gate.answer(gate.held()[0]!.id, 'no')
  localStorage.clear()
  await arrive()
  // Whoever hears of a lost connection would try again.
  expect(await post('/api/ops', { op: 'rsvp', v: 0 })).toMatchObject({ status: 400 })
  // Another body to the address that was refused is kept out as well, while the note to another
  // address leaves. That is why out holds one line.
  await post('/api/ops', { answer: 'not coming' })
  await post('/api/notes', { text: 'Milk' })
  expect([out, held()]).toEqual([['POST /api/notes {"text":"Milk"}'], []])
})

test('what a page has kept is asked about when the next one sends it', async () => {
  press("Can't come")
  localStorage.box = '{"op":"rsvp","v":0}'
  // The gate hears here that its page is going, with the press still fresh. The next page then
  // asks under the label of that press, though nobody has pressed anything there.
  dispatchEvent(new Event('pagehide'))
  await arrive()
  void post('/api/ops', JSON.parse(localStorage.box))
  await vi.waitFor(() => expect(held()).toEqual(["Can't come"]))
  expect(out).toEqual([])
})

test('where somebody can read what a press does, nothing comes of it before they have, however harmless it is called', async () => {
  press('18–19', { hasReader: true })
  document.body.innerHTML = '<img src="/kuvat/ma-18.png">'
  const setAnew = vi.spyOn(document.images[0]!, 'src', 'set')
  // Reports a request that the page's own functions don't show. In these tests a fifth argument of
  // 0 stands for one that didn't get through, and 200 for one that did.
  gate.meet('image', 'GET', `${address}kuvat/ma-18.png`, '', 0, false)
  void post('http://metrics.example/collect', { event: 'tap' })
  await vi.waitFor(() => expect(held()).toEqual(['18–19']))
  expect([free, out]).toEqual([[], []])
  // Both requests are gathered under one question, so a single answer decides on the image and the
  // POST together.
  for (const address of ['/kuvat/ma-18.png', '/collect']) expect(gate.held()[0]!.clue).toContain(address)
  await gate.answer(gate.held()[0]!.id, 'look')
  // Both paths are let through, yet out has one line: the POST goes by the fake fetch, and the
  // image is loaded by setting its src anew. The paths are sorted because their order isn't
  // promised.
  await vi.waitFor(() => expect([free.sort(), out.length]).toEqual([['/collect', '/kuvat/ma-18.png'], 1]))
  expect(setAnew).toHaveBeenCalledWith(`${address}kuvat/ma-18.png`)
})

test('what a worker of the page sends is asked about, and after a yes its control is pressed once more', async () => {
  press('18:00')
  const sent = ['xmlhttprequest', 'POST', `${address}api/tid/18`, '{}'] as const
  gate.meet(...sent, 0, false)
  await vi.waitFor(() => expect(held()).toEqual(['18:00']))
  const { came } = await gate.answer(gate.held()[0]!.id, 'yes')
  // The gate can't send this one itself, so it frees the path and asks for another press. The
  // second meet below, with 200, is what that press brings about.
  expect([came, free]).toEqual(['again', ['/api/tid/18']])
  press('18:00')
  gate.meet(...sent, 200, false)
  await vi.waitFor(() => expect(gate.sent()).toMatchObject([{ label: '18:00', weight: 'deed', isTaken: true }]))
  expect(held()).toEqual([])
})

test('what Chrome has stopped is pressed for once more, but never in the page that the press has led to', async () => {
  const answerNow = async () => {
    gate.meet('xmlhttprequest', 'POST', `${address}visits`, '{}', 0, false)
    await vi.waitFor(() => expect(held()).toEqual(['Prices']))
    return (await gate.answer(gate.held()[0]!.id, 'look')).came
  }
  press('Prices', { hasReader: true })
  expect(await answerNow()).toBe('again')
  press('Prices', { hasReader: true })
  // Leaves after the press, so the same request is now met by the page that came of it. Pressing
  // "Prices" again there would hit another page, hence "out".
  dispatchEvent(new Event('pagehide'))
  await arrive()
  expect(await answerNow()).toBe('out')
})

test('what a worker sends is kept out only once the user has refused it', async () => {
  press('Join')
  gate.meet('xmlhttprequest', 'POST', `${address}ops`, '{"op":"join"}', 0, false)
  await vi.waitFor(() => expect(held()).toEqual(['Join']))
  // Being held is not yet being refused. The list stays empty until the no, and then names the
  // address and the body.
  expect(gate.refused()).toEqual([])
  await gate.answer(gate.held()[0]!.id, 'no')
  expect(gate.refused()).toMatchObject([{ url: `${address}ops`, text: '{"op":"join"}' }])
})

test('what the page behind a press sends by itself waits too, unless the user has said yes to that press', async () => {
  const page = { url: address, text: 'Open a menu and the box is yours, £39.90' }
  const lead = async (say?: 'yes') => {
    press('Menu', { hasReader: true, around: '£39.90', page })
    if (say) {
      void post('/menu', { w: 3 })
      await vi.waitFor(() => expect(held()).toEqual(['Menu']))
      await gate.answer(gate.held()[0]!.id, say)
    }
    dispatchEvent(new Event('pagehide'))
    await arrive()
    // Forgets what left on the first page, so that the check counts the new page's own POST alone.
    out = []
    void post('/t', { w: 3 })
  }
  await lead()
  await vi.waitFor(() => expect(held()).toEqual(['Menu']))
  expect(out).toEqual([])
  await lead('yes')
  await vi.waitFor(() => expect(out).toHaveLength(1))
})

// Two objects of the wrong shape, a bare number, and text that isn't JSON. None may stop the gate
// from loading or pass for an earlier answer.
test.each(['{"press":{},"at":9e15,"sent":3}', '{"press":{"page":null},"at":9e15}', '7', '{'])(
  'whatever a site puts into its storage, its next page is held: %s',
  async (stored) => {
    sessionStorage.vexoraLeft = stored
    await arrive()
    press('Remove')
    void post('/k/12', { op: 'remove' })
    await vi.waitFor(() => expect(held()).toEqual(['Remove']))
    expect([out, gate.sent()]).toEqual([[], []])
  },
)
