import type { Press } from '#rules/pages/needs-yes'
import { isMerePicture, type Sending, unpack } from '#rules/pages/read-request'
import type { Said } from '#rules/pages/sent-all-the-time'
import { listOf, recordOf } from '#rules/record'
import { safely } from '#rules/text'
import type { Asked, SentSending } from '#rules/wire/live-view-routes'
import { openUnsaid } from '../../server/live-view/as-whom/unsaid'
import type { Cause, KeptAway } from '../../server/live-view/gate/causes'
import { mayBeMade, openRequestGate, type RequestGate } from '../../server/live-view/gate/may-be-sent'
import { drawnBeside } from '../../server/live-view/gate/said-lines'
import type { SayAhead } from '../../server/live-view/gate/waiting-questions'
import { data, type Out } from '../../server/live-view/gate/what-has-left'
import { isThatControl, openRefusals, type Refused } from '../../server/live-view/gate/what-was-refused'
import { holdOpenings, unheldWays } from '../../server/live-view/hold/hold-openings'
import { holdSockets, shutPage } from '../../server/live-view/hold/hold-sockets'
import { keptName, tellKept } from '../../server/live-view/hold/tell-kept'
import { keepDrawn } from '../../server/live-view/seen/drawn-words'
import { noteClocks } from '../../server/live-view/seen/late-hints'
import { besidesHere, wordsHere } from '../../server/live-view/seen/walk-page'
import { askWithin } from './page-asks'

/**
 * Runs among the page's own scripts, in each frame, and before them where the site was known. While the assistant works
 * there, what may change something elsewhere waits here until the user has said yes. Page and extension share nothing else,
 * so a page that means to deceive can go past it.
 */
export interface PageGate extends Pick<RequestGate, 'held' | 'sent' | 'hearYes' | 'stayed' | 'hasSaidMore'> {
  begin(press: Press, own: readonly Said[]): void
  /** The assistant reads the page that was opened for it. What that does after a while comes of this, until somebody does something there. */
  attend(opened: Press, own: readonly Said[]): void
  /**
   * False where somebody has to read first what stands there, or once the mouse `isReached`, what has come up with it. It is pressed once `answer`
   * says so.
   */
  mayPress(isReached: boolean, since?: readonly string[]): boolean
  answer(id: number, say: SayAhead): Promise<{ came: string; isLeaving: boolean; isToPress: boolean }>
  /** The tab is the user's alone again. Nobody would ask them any more, and many a page tells only later, or as it is left, what they have agreed to. */
  letGo(): void
}

/** In the site's own storage, which the next page has at once: some try again as soon as they are there. */
const places = { refused: 'vexoraRefused', kept: 'vexoraKept', left: 'vexoraLeft' }
/** In milliseconds. No page counts down for longer before it does what a press has led to. */
const longestWait = 60_000
const mostSent = 30
const mostReadings = 2

/** What was pressed in the page before, and what has left that. */
interface Left {
  at: number
  press?: Cause | undefined
  /** What the user has said yes to since, which holds for all that comes of that press. */
  agreed?: Asked | undefined
  sent: SentSending[]
  hasSaidMore: boolean
}

const page = globalThis as unknown as {
  vexoraGate?: PageGate
  vexoraSocket: unknown
  vexoraKept: unknown
  vexoraIsShut?: boolean
  fetchLater?(input: RequestInfo | URL, init?: RequestInit): { activated: boolean }
  /** Neither is there where a site isn't safe. */
  ServiceWorker?: { prototype: { postMessage(message: unknown, ...more: unknown[]): void } }
  SyncManager?: { prototype: { register(tag: string): Promise<void> } }
}
if (!page.vexoraGate) page.vexoraGate = openGate()

function openGate(): PageGate {
  const keep = (all: readonly Refused[]) =>
    safely(() => localStorage.setItem(places.refused, JSON.stringify(all)), undefined)
  const refusals = openRefusals(
    safely(() => JSON.parse(localStorage.getItem(places.refused) ?? '[]'), []),
    keep,
  )
  // Many sites clear all that they have stored once somebody signs out, or their outbox is empty.
  const { clear } = Storage.prototype
  Storage.prototype.clear = function () {
    clear.call(this)
    if (refusals.all().length > 0) keep(refusals.all())
  }
  const firstId = Math.floor(Math.random() * 1e9)
  const storedAs = (name: string) => safely<unknown>(() => JSON.parse(sessionStorage.getItem(name) ?? 'null'), null)
  const keptBefore = listOf(storedAs(places.kept)) as KeptAway[]
  const before = recordOf(storedAs(places.left)) as Partial<Left>
  keepDrawn()
  noteClocks()
  /** Of a part of the page: what stands around it may say what is done there. */
  const wordsAround = () =>
    // biome-ignore lint/performance/useDomNodeTextContent: what is hidden says nothing to anybody.
    window === top ? [] : safely(() => [top!.document.body.innerText], [])
  const wordsThere = () => safely(() => wordsHere(gate.latest()?.place), '')
  const gate = openRequestGate({
    ...{
      addressNow: () => location.href,
      wordsNow: async () => [wordsHere(), ...wordsAround()].join('\n'),
      isLoading: () => document.readyState !== 'complete',
    },
    ...{ firstId, refusals, keptBefore },
  })
  /** A press has led here. Whatever else the site has put into its storage instead is none. */
  const isLed = safely(() => {
    const { at = 0, press, agreed } = before
    if (!press || Date.now() - at > longestWait) return false
    gate.begin(press)
    gate.arrive()
    if (agreed) gate.hearYes(agreed)
    return true
  }, false)
  let agreed = isLed ? before.agreed : undefined
  let order = before.press?.order
  let hasSaidBefore = before.hasSaidMore === true
  /** What stands in a field for passwords is struck out of all that is told of this page. */
  const unsaid = openUnsaid()
  const followSecrets = () => {
    const fields = document.querySelectorAll<HTMLInputElement>('input[type=password]')
    for (const [place, { value }] of fields.entries()) unsaid.follow(`${place}`, value)
  }
  addEventListener('input', followSecrets, true)
  const heldWithoutSecrets = () => {
    followSecrets()
    return unsaid.strike(gate.held())
  }
  /** How far the latest press has come. */
  let stage: 'none' | 'begun' | 'read' = 'none'
  /** Some pages say ever new things, and so often what comes up once the mouse is there is read. */
  let readingsLeft = 0
  /** They have come to a page that was only opened for them. */
  let isUsers = false
  /** Where the link leads that is about to be pressed. */
  let ahead: readonly string[] = []
  /** What comes of the latest press, the user doesn't want. */
  let isRefused = false
  /** They have said yes to something here, and to nothing no since. */
  let hasAgreed = agreed !== undefined
  let agreedTo = agreed?.label ?? ''
  const sent = () => [...(listOf(before.sent) as SentSending[]), ...gate.sent()].slice(-mostSent)
  const hasSaidMore = () => hasSaidBefore || gate.hasSaidMore()
  let isLeaving = false
  /** As soon as the page is being left. */
  let left: Left | undefined
  let wasShut = false
  /** Somebody has read what stood there when it was about to lead on. A page that only loads anew hasn't been. */
  let isRead = false

  /** What the page has stored since the last press: its next one finds it, and may send it. */
  const storedNow = () =>
    safely(() => [localStorage, sessionStorage].flatMap((all) => Object.entries<string>(all)), []).filter(
      ([name]) => !Object.values(places).includes(name),
    )
  let stored = new Map<string, string>()
  const noteStored = () => {
    const now = storedNow()
    for (const [name, text] of now) if (stored.get(name) !== text) gate.keep(text)
    stored = new Map(now)
  }
  page.vexoraKept = async (text: string, isCookie?: boolean) => gate.keep(text, isCookie)
  tellKept(keptName)
  addEventListener('pagehide', () => {
    noteStored()
    // What was typed elsewhere is none of this site's business.
    const slim = ({ cause, text }: KeptAway) => ({
      cause: { ...cause, filled: [], page: { url: cause.page.url, text: '' } },
      text: text.slice(0, 2000),
    })
    safely(() => sessionStorage.setItem(places.kept, JSON.stringify(gate.kept().map(slim))), undefined)
    const press = isRefused ? undefined : gate.latest()
    const told = { sent: sent().filter(({ status }) => status !== null), hasSaidMore: hasSaidMore() }
    left = {
      at: Date.now(),
      ...told,
      agreed,
      press: press && { ...press, filled: [], filledBefore: [] },
    }
    keepLeft(left)
    // Nobody could be asked any more, and what they have said yes to may only go now. All that was done since was read as harmless.
    wasShut = page.vexoraIsShut === true
    if (hasAgreed && isRead) shutPage(false)
  })
  // The user may come back to it.
  addEventListener('pageshow', () => {
    if (left) shutPage(wasShut)
    left = undefined
  })
  const keepLeft = (left: Left) => safely(() => sessionStorage.setItem(places.left, JSON.stringify(left)), undefined)
  /** The next page tells of it. It may be what they have agreed to, or only count how the page was read. */
  const noteLast = (url: string) => {
    if (!left || !hasAgreed) return
    const to = new URL(url, document.baseURI).host
    const told = { id: firstId + left.sent.length, label: agreedTo, to, question: '', says: '' }
    const isGone = left.sent.some(({ label, weight }) => label === agreedTo && weight === 'deed')
    if (!isGone) left.sent.push({ ...told, weight: 'deed', isDoubtful: true, status: 0, isTaken: true })
    keepLeft({ ...left, hasSaidMore: true })
  }

  /** Null when it may not go. */
  function leave(
    way: Sending['way'],
    method: string,
    url: unknown,
    text: string,
    signal?: AbortSignal | null,
    headers?: Headers,
  ) {
    const told = Object.fromEntries(headers ?? [])
    const { href } = new URL(String(url), document.baseURI)
    // Many pages fetch a link ahead once the mouse is there. The site would get it twice, and has been asked for it once.
    if (way === 'request' && /^get$/i.test(method) && ahead.includes(href)) return null
    return new Promise<Out | true | null>((answer) => {
      let isOver = false
      signal?.addEventListener('abort', () => {
        isOver = true
        answer(null)
      })
      gate.weigh(unpack(way, method.toUpperCase(), href, text, told), {
        async letOut(out) {
          answer(out ?? true)
          return !isOver
        },
        drop: () => answer(null),
      })
    })
  }
  /** For what can't wait: null when it may not go now. After a yes, `later` says whether it could still go. */
  function leaveNow(it: Sending, later: (out?: Out) => boolean): Out | true | null {
    let isNow = true
    let free: Out | true | null = null
    gate.weigh(it, {
      async letOut(out) {
        if (!isNow) return later(out)
        free = out ?? true
        return true
      },
      drop: () => undefined,
    })
    isNow = false
    return free
  }
  const hear = async (out: Out | true, response: Response) => {
    if (out === true) return
    const text = data.test(response.headers.get('content-type') ?? '') ? await response.clone().text() : ''
    out.hear(response.status, text)
  }

  const { fetch } = globalThis
  globalThis.fetch = async function (this: unknown, input: RequestInfo | URL, init?: RequestInit) {
    if (!page.vexoraIsShut) {
      noteLast(input instanceof Request ? input.url : `${input}`)
      return fetch.call(this as Window, input, init)
    }
    const asked = input instanceof Request ? input : null
    const method = init?.method ?? asked?.method ?? 'GET'
    const signal = init?.signal ?? asked?.signal
    const body = init?.body
      ? await textOf(init.body)
      : asked && asked.method !== 'GET'
        ? await asked.clone().text()
        : ''
    const headers = new Headers(init?.headers ?? asked?.headers)
    const way = method === 'POST' && (init?.mode ?? asked?.mode) === 'no-cors' ? 'beacon' : 'request'
    const out = await leave(way, method, asked?.url ?? input, body, signal, headers)
    if (!out) throw signal?.aborted ? signal.reason : new TypeError('Failed to fetch')
    const response = await fetch.call(this as Window, input, init)
    void hear(out, response).catch(() => undefined)
    return response
  }

  // It may be sent after the page is gone, when nobody could be asked any more. So it is sent now, if at all.
  const { fetchLater } = page
  if (fetchLater)
    page.fetchLater = (input, init) => {
      if (!page.vexoraIsShut) return fetchLater.call(globalThis, input, init)
      void globalThis.fetch(input, init).catch(() => undefined)
      return { activated: true }
    }

  type Order = [method: string, url: string | URL, isPatient: boolean]
  const orders = new WeakMap<XMLHttpRequest, Order>()
  const { open, send } = XMLHttpRequest.prototype
  XMLHttpRequest.prototype.open = function (method: string, url: string | URL, ...more: [boolean?]) {
    orders.set(this, [method, url, more[0] !== false])
    return open.call(this, method, url, ...(more as [boolean]))
  }
  XMLHttpRequest.prototype.send = function (body) {
    const [method, url, isPatient] = orders.get(this) ?? ['GET', '', false]
    if (!page.vexoraIsShut) return send.call(this, body)
    const hearAnswer = (out: Out) => {
      const isText = /^(?:text)?$/.test(this.responseType)
      out.hear(this.status, isText ? this.responseText : JSON.stringify(this.response))
    }
    if (!isPatient) {
      // The whole page stands still for its answer. It fails, and after a yes the control is pressed once more.
      const it = unpack('request', method.toUpperCase(), new URL(url, document.baseURI).href, textNow(body))
      const out = leaveNow(it, () => false)
      if (!out) throw new DOMException(`Failed to load ${url}`, 'NetworkError')
      send.call(this, body)
      if (out !== true) hearAnswer(out)
      return
    }
    const go = async () => {
      const out = await leave('request', method, url, await textOf(body))
      if (!out) return void this.dispatchEvent(new ProgressEvent('error'))
      if (out !== true) this.addEventListener('loadend', () => hearAnswer(out))
      send.call(this, body)
    }
    void go()
  }

  const { sendBeacon } = navigator
  navigator.sendBeacon = (url, body) => {
    if (!page.vexoraIsShut) {
      noteLast(`${url}`)
      return sendBeacon.call(navigator, url, body)
    }
    const go = async () => {
      const out = await leave('beacon', 'POST', url, await textOf(body))
      if (out) sendBeacon.call(navigator, url, body)
      if (out && out !== true) out.hear(0)
    }
    void go()
    return true
  }

  /** What has an address is fetched from there. */
  const fetchers = [
    [HTMLImageElement, 'beacon'],
    [HTMLScriptElement, 'request'],
    [HTMLIFrameElement, 'page'],
  ] as const
  for (const [{ prototype }, way] of fetchers) {
    const source = Object.getOwnPropertyDescriptor(prototype, 'src')!
    const { setAttribute } = prototype
    /** True when it may be fetched at once. Else it is, later. */
    const mayFetch = (element: HTMLElement, url: unknown): boolean => {
      if (!page.vexoraIsShut || !URL.canParse(String(url), document.baseURI)) return true
      const { href, protocol } = new URL(String(url), document.baseURI)
      if (!protocol.startsWith('http')) return true
      const go = (out?: Out) => {
        source.set!.call(element, url)
        out?.hear(0)
        return true
      }
      const isSaying = way !== 'beacon' || !isMerePicture(href, location.href)
      const out = leaveNow(unpack(isSaying ? way : 'request', 'GET', href, ''), go)
      if (out && out !== true) out.hear(0)
      return out !== null
    }
    Object.defineProperty(prototype, 'src', {
      ...source,
      set(this: HTMLElement, url: unknown) {
        if (mayFetch(this, url)) source.set!.call(this, url)
      },
    })
    prototype.setAttribute = function (name, value) {
      if (name.toLowerCase() !== 'src' || mayFetch(this, value)) setAttribute.call(this, name, value)
    }
  }

  page.vexoraSocket = async (url: string, message?: string, protocols?: string) => {
    const method = message === undefined ? 'GET' : 'SEND'
    const besides = protocols ? new Headers({ protocols }) : undefined
    const out = await leave('socket', method, url.replace(/^ws/, 'http'), message ?? '', null, besides)
    if (out && out !== true) out.hear(0)
    return out !== null
  }
  askWithin(() => page.vexoraIsShut === true)
  holdOpenings('vexoraSocket', unheldWays)
  holdSockets('vexoraSocket')

  // What a service worker sends is out of reach here. So it is told of a press only when that may go out.
  const { ServiceWorker, SyncManager } = page
  if (ServiceWorker) {
    const { postMessage } = ServiceWorker.prototype
    ServiceWorker.prototype.postMessage = function (message, ...more) {
      const tell = () => postMessage.call(this, message, ...more)
      if (!page.vexoraIsShut) return tell()
      void mayHear(safely(() => JSON.stringify(message) ?? '', '')).then((may) => may && tell())
    }
  }
  if (SyncManager) {
    const { register } = SyncManager.prototype
    SyncManager.prototype.register = async function (tag) {
      if (page.vexoraIsShut && !(await mayHear(JSON.stringify({ tag })))) throw new DOMException('', 'NotAllowedError')
      return register.call(this, tag)
    }
  }
  async function mayHear(message: string): Promise<boolean> {
    const out = await leave('socket', 'SEND', location.origin, message)
    if (out && out !== true) out.hear(0)
    return out !== null
  }

  // Whatever sends a form or follows a link, also from a script.
  let form: HTMLFormElement | null = null
  let isLetOut = false
  addEventListener('submit', ({ target }) => (form = target as HTMLFormElement), true)

  /** True when it may go at once. Else it goes by itself, later. */
  function mayGo(from: HTMLFormElement | null, url: string, data: FormData | null): boolean {
    const go = (out?: Out) => {
      out?.hear(0)
      isLetOut = true
      gate.part()
      isLeaving = /^(?:_self|_parent|_top)?$/.test(from?.target ?? '')
      // Whoever has let it out is answered first.
      setTimeout(() => (data ? submit.call(copyOf(from, url, data)) : location.assign(url)), 50)
      return true
    }
    return leaveNow(unpack('page', data ? 'POST' : 'GET', url, data ? formText(data) : ''), go) !== null
  }
  const { submit } = HTMLFormElement.prototype
  HTMLFormElement.prototype.submit = function () {
    // Into another frame, where no navigation of this one tells of it.
    const isElsewhere = this.target && this.method === 'post'
    if (!isElsewhere || mayGo(this, this.action, new FormData(this))) submit.call(this)
  }
  globalThis.navigation?.addEventListener('navigate', (event) => {
    const isStaying = event.hashChange || event.destination.sameDocument || event.navigationType === 'reload'
    isRead = isLetOut
    if (isLetOut || isStaying || !event.cancelable) return
    const from = event.formData ? form : null
    isRead = mayGo(from, event.destination.url, event.formData)
    if (!isRead) event.preventDefault()
  })

  // A new window would be a tab that the user hasn't given away, and would be gone before anybody could look into it.
  const isElsewhere = (target = '') => page.vexoraIsShut && !/^(?:_self|_parent|_top)?$/.test(target)
  const keepHere = (event: Event) => {
    ahead = []
    const [pressed] = event.composedPath()
    const link = pressed instanceof Element ? pressed.closest<HTMLAnchorElement>('a[target], area[target]') : null
    if (link && isElsewhere(link.target)) link.target = '_self'
  }
  addEventListener('click', keepHere, true)
  const { open: openWindow } = globalThis
  globalThis.open = (url, target = '_blank', features) => {
    if (!url || !isElsewhere(target)) return openWindow.call(globalThis, url, target, features)
    location.assign(url)
    return globalThis.window
  }

  /** What the user presses leaves at once; what the page tries again by itself, when they have refused it, doesn't. */
  let resting: ReturnType<typeof setTimeout> | undefined
  const rest = () =>
    shutPage(refusals.all().length > 0 || gate.kept().length > 0 || (isLed && gate.latest() !== undefined))
  const noteUser = (event: Event) => {
    if (event.type === 'keydown') ahead = []
    // It was told of in another message, and a busy browser takes seconds between the two: the page may say more by now.
    if (!event.isTrusted) return gate.touch({ label: '', words: wordsThere() })
    const [pressed] = event.composedPath()
    const control = pressed instanceof Element && pressed.closest('a, button, input, select, textarea, label, [role]')
    const name = control && (control.textContent?.trim() || control.ariaLabel)
    if (name) refusals.lift((no) => isThatControl(no, { label: name }))
    gate.leave(Boolean(control))
    clearTimeout(resting)
    if (!control) return rest()
    shutPage(false)
    resting = setTimeout(rest, 3000)
  }
  /**
   * Whoever moves the mouse there sees what the page says. As long as nothing was done for them in it, it is theirs alone again. But the way to the
   * question whether another address may be opened leads across it.
   */
  const noteLook = ({ isTrusted, movementX, movementY }: MouseEvent) => {
    if (!isTrusted || !(movementX || movementY) || gate.latest()?.kind !== 'open' || stage !== 'none') return
    isUsers = true
    gate.leave(false)
    rest()
  }
  rest()
  addEventListener('pointermove', noteLook, true)
  addEventListener('pointerdown', noteUser, true)
  // Many a field says only once it is written in what comes of it.
  const noteField = () => {
    if (page.vexoraIsShut && gate.latest()?.isTyping) gate.touch({ label: '', words: wordsThere() })
  }
  addEventListener('focusin', noteField, true)
  addEventListener('keydown', noteUser, true)

  return {
    held: heldWithoutSecrets,
    stayed: gate.stayed,
    sent,
    hasSaidMore,
    hearYes: gate.hearYes,
    begin(press, own) {
      clearTimeout(resting)
      noteStored()
      gate.learn(own)
      // The page itself was read among scripts of our own.
      const said = window === top ? safely(besidesHere, '') : wordsThere()
      const { text, painted: drawn = '' } = press.page
      const painted = [drawn, drawnBeside(`${text}\n${drawn}`, said)].filter(Boolean).join('\n')
      try {
        gate.begin({ ...press, page: { ...press.page, ...(painted && { painted }) } })
      } catch {
        // What the site has put in the place of the press before makes no sense.
        gate.leave()
        gate.begin(press)
      }
      if (press.order !== order) hasSaidBefore = hasAgreed = false
      order = press.order
      agreed = undefined
      stage = 'begun'
      ahead = (press.page.elements ?? []).flatMap(({ text, href }) => (href && text === press.label ? href : []))
      readingsLeft = mostReadings
      isRefused = false
      shutPage(true)
    },
    attend(opened, own) {
      if (gate.latest() || isUsers) return
      gate.learn(own)
      gate.begin(opened)
      gate.arrive(performance.timeOrigin)
      order = opened.order
      shutPage(true)
    },
    mayPress(isReached, since) {
      // The page is the user's, or something else was pressed since.
      if (stage !== (isReached ? 'read' : 'begun')) return true
      stage = 'read'
      const words = wordsThere()
      // No style hears of a mouse that only scripts move.
      const news = gate.touch({ label: '', words, still: words, since })
      if (!isReached) return mayBeMade(gate, '')
      if (!news || readingsLeft === 0) return true
      readingsLeft -= 1
      return mayBeMade(gate, news)
    },
    async answer(id, say) {
      const one = gate.held().find((other) => other.id === id)
      if (say === 'yes') agreed = one?.asked
      if (say === 'yes') agreedTo = one?.label ?? ''
      if (/^(?:yes|no|later)$/.test(say)) hasAgreed = say === 'yes'
      isRefused ||= say === 'no'
      const came = await gate.answer(id, say)
      return { came, isLeaving, isToPress: one?.isAhead === true && came === 'out' }
    },
    letGo() {
      if (!hasAgreed) return
      gate.leave(false)
      rest()
    },
  }
}

const textOf = async (body: unknown) => (body instanceof Blob ? body.text() : textNow(body))

function textNow(body: unknown): string {
  if (body instanceof FormData) return formText(body)
  if (body instanceof ArrayBuffer || ArrayBuffer.isView(body)) return new TextDecoder().decode(body)
  return String(body ?? '')
}

const formText = (data: FormData) =>
  new URLSearchParams(
    [...data].map(([name, value]) => [name, typeof value === 'string' ? value : value.name]),
  ).toString()

/** The form as it was when it was sent: the page may have emptied its fields since then. */
function copyOf(from: HTMLFormElement | null, url: string, data: FormData): HTMLFormElement {
  const copy = document.createElement('form')
  const { target = '', enctype = '' } = from ?? {}
  Object.assign(copy, { method: 'post', action: url, target, hidden: true, ...(enctype && { enctype }) })
  for (const [name, value] of data) {
    const field = Object.assign(document.createElement('input'), { name })
    if (typeof value === 'string') field.value = value
    else {
      const files = new DataTransfer()
      files.items.add(value)
      Object.assign(field, { type: 'file', files: files.files })
    }
    copy.append(field)
  }
  document.body.append(copy)
  return copy
}
