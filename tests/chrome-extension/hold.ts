import { isMerePicture } from '#rules/pages/read-request'
import { safely } from '#rules/text'
import { data } from '../../server/live-view/gate/what-has-left'
import { holdOpenings, unheldWays } from '../../server/live-view/hold/hold-openings'
import { holdSockets, shutPage } from '../../server/live-view/hold/hold-sockets'
import { isToldToOthers } from '../../server/live-view/hold/paused-request'
import { keptName, tellKept } from '../../server/live-view/hold/tell-kept'
import { keepDrawn } from '../../server/live-view/seen/drawn-words'
import { noteClocks } from '../../server/live-view/seen/late-hints'
import { lineFromPage, type Sent } from './line'
import { askWithin } from './page-asks'
import { formText, keepWithin } from './sent-forms'

/**
 * Runs among the page's own scripts, in each frame, and before them where the site was known. While the assistant works there, what they send waits here
 * until `page-gate.ts` has weighed it, which stands apart from them. So nothing that was read or typed elsewhere comes here. What goes past it Chrome
 * stops (`wall.ts`).
 */
const page = globalThis as unknown as {
  vexoraSocket: unknown
  vexoraKept?: unknown
  vexoraDrawn?: Iterable<string>
  vexoraIsShut?: boolean
  fetchLater?(input: RequestInfo | URL, init?: RequestInit): { activated: boolean }
  /** Neither is there where a site isn't safe. */
  ServiceWorker?: { prototype: { postMessage(message: unknown, ...more: unknown[]): void } }
  SyncManager?: { prototype: { register(tag: string): Promise<void> } }
}
if (!page.vexoraKept) holdPage()

/** It may leave. Somebody may want to know what its site answers. */
interface Way {
  hear?(status: number, text?: string): void
}

function holdPage(): void {
  const waiting = new Map<number, (way: Way | null) => void>()
  let isUsers = true
  const tell = lineFromPage((told) => {
    if (told.is === 'shut') {
      isUsers = told.isUsers
      return shutPage(told.isShut)
    }
    if (told.is === 'wants drawn') return tell({ is: 'drawn', lines: Array.from(page.vexoraDrawn ?? []) })
    const { id } = told
    const hear = (status: number, text = '') => tell({ is: 'answered', id, status, text })
    waiting.get(id)?.(told.is === 'let out' ? (told.isToldOf ? { hear } : {}) : null)
    waiting.delete(id)
  })
  const { clear } = Storage.prototype
  Storage.prototype.clear = function () {
    clear.call(this)
    tell({ is: 'cleared' })
  }
  keepDrawn()
  noteClocks()
  page.vexoraKept = async (text: string, isCookie = false) => tell({ is: 'kept', text, isCookie })
  tellKept(keptName)

  let latest = 0
  function ask(
    sending: Sent,
    answer: (way: Way | null) => void,
    how: { canWait: boolean; isFetch?: boolean; isAtOnce?: boolean },
  ): number {
    latest += 1
    const id = latest
    waiting.set(id, answer)
    tell({ is: 'leaving', id, sending, isFetch: false, isAtOnce: false, ...how })
    return id
  }
  /** Null when it may not go. */
  function leave(
    way: Sent[0],
    method: string,
    url: unknown,
    text: string,
    signal?: AbortSignal | null,
    headers?: Headers,
  ): Promise<Way | null> {
    const { href } = new URL(String(url), document.baseURI)
    const sending: Sent = [way, method.toUpperCase(), href, text, Object.fromEntries(headers ?? [])]
    return new Promise((answer) => {
      const id = ask(sending, answer, { canWait: true, isFetch: way === 'request' })
      signal?.addEventListener('abort', () => {
        tell({ is: 'given up', id })
        answer(null)
      })
    })
  }
  /** For what can't wait: null when it may not go now. After a yes, `later` has it go, where it still can. */
  function leaveNow(sending: Sent, later?: (way: Way) => void): Way | null {
    let isNow = true
    let free: Way | null = null
    const hear = (way: Way | null) => {
      if (isNow) free = way
      else if (way) later?.(way)
    }
    ask(sending, hear, { canWait: later !== undefined, isAtOnce: true })
    isNow = false
    return free
  }
  const hear = async (way: Way, response: Response) => {
    if (!way.hear) return
    const text = data.test(response.headers.get('content-type') ?? '') ? await response.clone().text() : ''
    way.hear(response.status, text)
  }

  const { fetch } = globalThis
  globalThis.fetch = async function (this: unknown, input: RequestInfo | URL, init?: RequestInit) {
    if (!page.vexoraIsShut) {
      tell({ is: 'gone', url: input instanceof Request ? input.url : `${input}` })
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
    const { href: url } = new URL(asked?.url ?? `${input}`, document.baseURI)
    const type = headers.get('Content-Type') ?? (typeof init?.body === 'string' ? undefined : '')
    const isSilent = method === 'POST' && (init?.mode ?? asked?.mode) === 'no-cors'
    const way = isSilent || isToldToOthers({ method, url }, location.href, type) ? 'beacon' : 'request'
    const out = await leave(way, method, url, body, signal, headers)
    if (!out) throw signal?.aborted ? signal.reason : new TypeError('Failed to fetch')
    const response = fetch.call(this as Window, input, init)
    // Another site may have taken it all the same, and let nobody hear its answer.
    void response.then((one) => hear(out, one)).catch(() => out.hear?.(504))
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
    const hearAnswer = (out: Way) => {
      const isText = /^(?:text)?$/.test(this.responseType)
      out.hear?.(this.status, isText ? this.responseText : JSON.stringify(this.response))
    }
    if (!isPatient) {
      // The whole page stands still for its answer. It fails, and after a yes the control is pressed once more.
      const { href } = new URL(url, document.baseURI)
      const out = leaveNow(['request', method.toUpperCase(), href, textNow(body)])
      if (!out) throw new DOMException(`Failed to load ${url}`, 'NetworkError')
      send.call(this, body)
      return hearAnswer(out)
    }
    const go = async () => {
      const out = await leave('request', method, url, await textOf(body))
      if (!out) return void this.dispatchEvent(new ProgressEvent('error'))
      this.addEventListener('loadend', () => hearAnswer(out))
      send.call(this, body)
    }
    void go()
  }

  const { sendBeacon } = navigator
  navigator.sendBeacon = (url, body) => {
    if (!page.vexoraIsShut) {
      tell({ is: 'gone', url: `${url}` })
      return sendBeacon.call(navigator, url, body)
    }
    const go = async () => {
      const out = await leave('beacon', 'POST', url, await textOf(body))
      if (out) sendBeacon.call(navigator, url, body)
      out?.hear?.(0)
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
      const go = (out: Way | null) => {
        if (out) source.set!.call(element, url)
        out?.hear?.(0)
      }
      if (way !== 'request') {
        // Chrome would stop it at once.
        const isPicture = way === 'beacon' && isMerePicture(href, location.href)
        void leave(isPicture ? 'request' : way, 'GET', href, '').then(go)
        return false
      }
      const out = leaveNow([way, 'GET', href, ''], go)
      out?.hear?.(0)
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
    out?.hear?.(0)
    return out !== null
  }
  askWithin(() => !isUsers)
  holdOpenings('vexoraSocket', unheldWays)
  holdSockets('vexoraSocket')

  // What a service worker or another tab of the site sends is out of reach here. So they are told of a press only when that may go out.
  const { ServiceWorker, SyncManager } = page
  for (const { prototype } of [BroadcastChannel, ...(ServiceWorker ? [ServiceWorker] : [])]) {
    const { postMessage } = prototype as { postMessage(message: unknown, ...more: unknown[]): void }
    prototype.postMessage = function (message: unknown, ...more: unknown[]) {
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
    out?.hear?.(0)
    return out !== null
  }

  const { submit } = HTMLFormElement.prototype
  HTMLFormElement.prototype.submit = function () {
    if (page.vexoraIsShut) keepWithin(this)
    submit.call(this)
  }

  // A new window would be a tab that the user hasn't given away, and would be gone before anybody could look into it.
  const { open: openWindow } = globalThis
  globalThis.open = (url, target = '_blank', features) => {
    const isElsewhere = page.vexoraIsShut && !/^(?:_self|_parent|_top)?$/.test(target)
    if (!url || !isElsewhere) return openWindow.call(globalThis, url, target, features)
    location.assign(url)
    return globalThis.window
  }
}

const textOf = async (body: unknown) => (body instanceof Blob ? body.text() : textNow(body))

function textNow(body: unknown): string {
  if (body instanceof FormData) return formText(body)
  if (body instanceof ArrayBuffer || ArrayBuffer.isView(body)) return new TextDecoder().decode(body)
  return String(body ?? '')
}
