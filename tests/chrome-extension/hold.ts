import { isMerePicture } from '#rules/pages/read-request'
import { safely } from '#rules/text'
import { data } from '../../server/live-view/gate/what-has-left'
import { holdOpenings, unheldWays } from '../../server/live-view/hold/hold-openings'
import { holdSockets, shutPage } from '../../server/live-view/hold/hold-sockets'
import { isToldToOthers } from '../../server/live-view/hold/paused-request'
import { keptName, tellKept } from '../../server/live-view/hold/tell-kept'
import { keepDrawn } from '../../server/live-view/seen/drawn-words'
import { noteClocks } from '../../server/live-view/seen/late-hints'
import { type Answer, holdRequests, type Leaving, markOwn } from './hold-requests'
import { listenToWorkers } from './hold-workers'
import { lineFromPage, pressWithin, type Sent } from './line'
import { askWithin } from './page-asks'
import { formText, keepWithin } from './sent-forms'

/**
 * Runs among the page's own scripts, in each frame, and before them where the site was known. While the assistant works there, what they send waits here
 * until `page-gate.ts` has weighed it, which stands apart from them. So nothing that was read or typed elsewhere comes here. What goes past it Chrome
 * stops (`wall.ts`).
 */
const page = globalThis as unknown as {
  vexoraSocket(url: string, message?: string): Promise<boolean>
  vexoraKept?: unknown
  vexoraDrawn?: Iterable<string>
  vexoraIsShut?: boolean
  fetchLater?(input: RequestInfo | URL, init?: RequestInit): { activated: boolean }
  /** Neither is there where a site isn't safe. */
  ServiceWorker?: { prototype: { postMessage(message: unknown, ...more: unknown[]): void } }
  SyncManager?: { prototype: { register(tag: string): Promise<void> } }
}
if (!page.vexoraKept) holdPage()

type Out = Exclude<Answer, 'no' | null>

function holdPage(): void {
  const waiting = new Map<number, (answer: Answer) => void>()
  let isUsers = true
  let isWary = false
  let tellWorkers: (() => void) | undefined
  const tell = lineFromPage((told) => {
    if (told.is === 'shut') {
      isUsers = told.isUsers
      isWary = told.isWary
      shutPage(told.isShut)
      return tellWorkers?.()
    }
    if (told.is === 'wants drawn') return tell({ is: 'drawn', lines: Array.from(page.vexoraDrawn ?? []) })
    const { id } = told
    const hear = (status: number, text = '') => tell({ is: 'answered', id, status, text })
    const otherwise = told.is === 'stays' && told.isRefused ? 'no' : null
    const isOut = told.is === 'let out'
    waiting.get(id)?.(isOut ? { isMarked: told.isMarked, ...(told.isToldOf && { hear }) } : otherwise)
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
    answer: (answer: Answer) => void,
    how: { canWait: boolean; isFetch?: boolean; isAtOnce?: boolean },
  ): number {
    latest += 1
    const id = latest
    waiting.set(id, answer)
    tell({ is: 'leaving', id, sending, isFetch: false, isAtOnce: false, ...how })
    return id
  }
  const sentBy = ({ way, method, url, text, headers = {}, type }: Leaving): Sent => {
    const isBeacon = way === 'request' && type !== undefined && isToldToOthers({ method, url }, location.href, type)
    return [isBeacon ? 'beacon' : way, method, url, text, headers]
  }
  const leave = (leaving: Leaving, signal?: AbortSignal | null) =>
    new Promise<Answer>((answer) => {
      const sending = sentBy(leaving)
      const id = ask(sending, answer, { canWait: true, isFetch: sending[0] === 'request' })
      signal?.addEventListener('abort', () => {
        tell({ is: 'given up', id })
        answer(null)
      })
    })
  /** For what can't wait: null when it may not go now. After a yes, `later` has it go, where it still can. */
  function leaveNow(leaving: Leaving, later?: (out: Out) => void): Out | null {
    let isNow = true
    let free: Out | null = null
    const hear = (answer: Answer) => {
      if (!answer || answer === 'no') return
      if (isNow) free = answer
      else later?.(answer)
    }
    ask(sentBy(leaving), hear, { canWait: later !== undefined, isAtOnce: true })
    isNow = false
    return free
  }
  const home = () => document.baseURI
  const isFree = (url: unknown) => {
    const isOpen = !page.vexoraIsShut && !isWary
    if (isOpen) tell({ is: 'gone', url: `${url}` })
    return isOpen
  }
  const parts = { holdRequests, holdOpenings, holdSockets, unheldWays, formText, data, markOwn }
  holdRequests({ isFree, ask: leave, askNow: leaveNow, home, formText, data, markOwn })
  const { vexoraSocket: maySay } = page
  tellWorkers = listenToWorkers(parts, leave, () => page.vexoraIsShut === true || isWary)

  // It may be sent after the page is gone, when nobody could be asked any more. So it is sent now, if at all.
  const { fetchLater } = page
  if (fetchLater)
    page.fetchLater = (input, init) => {
      if (!page.vexoraIsShut) return fetchLater.call(globalThis, input, init)
      void globalThis.fetch(input, init).catch(() => undefined)
      return { activated: true }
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
      const leaving = { method: 'GET', url: href, text: '' }
      const go = (out: Answer) => {
        if (!out || out === 'no') return
        source.set!.call(element, url)
        out.hear?.(0)
      }
      if (way !== 'request') {
        // Chrome would stop it at once.
        const isPicture = way === 'beacon' && isMerePicture(href, location.href)
        void leave({ ...leaving, way: isPicture ? 'request' : way }).then(go)
        return false
      }
      const out = leaveNow({ ...leaving, way }, go)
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
  const mayHear = (message: string) => maySay(location.origin, message)

  const { click } = HTMLElement.prototype
  addEventListener(pressWithin, (event) => {
    const [pressed] = event.composedPath()
    if (!(pressed instanceof HTMLElement)) return
    event.preventDefault()
    click.call(pressed)
  })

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
