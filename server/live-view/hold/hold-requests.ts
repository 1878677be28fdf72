import type { CDPSession, Frame, Page } from 'playwright-core'
import type { Press } from '#rules/pages/press'
import { unpack } from '#rules/pages/read-request'
import { escapePattern } from '#rules/phrases'
import type { PageElement } from '#rules/wire/live-view-routes'
import { type Desk, type NextPage, originOf } from '../desks'
import { isChoiceKept, type KeptAway } from '../gate/causes'
import { openRequestGate } from '../gate/may-be-sent'
import type { RequestGate } from '../gate/request-gate'
import { withNewPrice } from '../gate/said-lines'
import { isThatControl, type Refused } from '../gate/what-was-refused'
import { inTime } from '../in-time'
import { toldApart } from '../seen/apart'
import { allDrawnIn } from '../seen/drawn-page'
import { takeSnapshot } from '../seen/snapshot'
import { notePicture } from '../seen/words-in-pictures'
import { netOf } from './all-requests'
import { followAnswers } from './answers-to-come'
import { openBeats } from './beats'
import { noteAnswer } from './cookie-jar'
import { shutPage } from './hold-sockets'
import { keepPage } from './hold-windows'

/**
 * Joins one page of the server's browser with its gate: what the page does is told to the gate, and what it wants to send waits there. While the page is the
 * user's, nothing waits but what they have refused.
 */
export interface Gate
  extends Pick<
    RequestGate,
    | 'aim'
    | 'touch'
    | 'foresee'
    | 'hearYes'
    | 'bringsFile'
    | 'isWeighing'
    | 'resting'
    | 'letRest'
    | 'held'
    | 'sent'
    | 'hasSaidMore'
    | 'stayed'
    | 'answer'
  > {
  begin(press: Press): Promise<void>
  /** The assistant reads a page that was opened for it. Until something is done there, what the page sends comes of its being opened. */
  attend(opened: Press): Promise<void>
  /** The user does something there: at this place, or goes to this address. */
  leave(where?: Where): Promise<void>
  /** Closes the page. What that still wants to send is dropped. */
  close(): Promise<void>
  /** The page is made to believe for a moment that it is left, so that it sends what it would only send then. */
  lookAway(): Promise<void>
  /** From now on, or no longer, it matters where the page leads. */
  keep(isKept: boolean): Promise<void>
  /** This page asks for that address in place of the page that was to go there. */
  goFor(next: NextPage): Promise<void>
}

export type Point = readonly [x: number, y: number]
/**
 * Where the user does something: at an address (empty if it isn't known yet) or at a point. To find a point may take time, so it can be given as a function,
 * which is called only where something was refused.
 */
export type Where = Point | string | (() => Promise<Point | null>) | null | undefined

/** In milliseconds. A page that asks something in a window of the browser answers nobody meanwhile. */
const patience = { answer: 2000, look: 3000, close: 500 }

const mostTries = 10

/** Pages that have asked for their next address, which hasn't come yet. */
const leaving = new WeakSet<Page>()

/** What the page says. A new window without its first page would never answer, so it isn't asked. */
const wordsIn = async (page: Page): Promise<string | null> =>
  leaving.has(page) && /^(?:about:blank)?$/.test(page.url()) ? null : allDrawnIn(page)

export function openGate(
  page: Page,
  onNews: () => void,
  handOver: Desk['handOver'],
  hearWords: Desk['hearWords'],
): Gate {
  const net = netOf(page.context())
  const { refusals } = net
  /** The windows that this page has opened. What they say is read with it. */
  const windows: Page[] = []
  page.on('popup', (popup) => windows.push(popup))
  async function wordsNow(): Promise<string | null> {
    const [own, ...others] = await Promise.all([page, ...windows].filter((one) => !one.isClosed()).map(wordsIn))
    return own === undefined || own === null ? null : [own, ...others].filter(Boolean).join('\n')
  }
  /** What the page had stored when the latest question came up. */
  let told: readonly KeptAway[] = []
  const beats = openBeats()
  /** The addresses that the page has asked for while it was loading. By the time that these are weighed, it has mostly come. */
  const asPart = new Set<string>()
  const gate: RequestGate = openRequestGate({
    ...{
      addressNow: () => page.url(),
      wordsNow,
      lastWords: () => net.lastWordsOf(page),
      isLoading: (it) => desk.isLoading || (it !== undefined && asPart.delete(it.url)),
      refusals,
      isBeat: ({ method, url }) => beats.has(method, url),
      mayHangUp: () => net.isOnLine(desk),
    },
    onNews() {
      told = gate.kept()
      onNews()
    },
  })
  const isAnswered = followAnswers(
    page,
    (url, times) => net.hasLeft(url) && gate.resting().filter((other) => other === url).length < times,
  )
  const desk: Desk = {
    ...{ page, gate, handOver, hearWords, mainFrame: '', sockets: 0 },
    ...{ isWatched: false, isKept: false, isLoading: false, usedAt: 0, pressedAt: 0 },
    isOnLine: () => desk.sockets > 0 || isAnswered(),
  }
  let withoutWorkers: CDPSession | undefined
  let arrivedAt = 0
  // If the page can't be joined, its requests wouldn't be held. So this fails, and nothing is pressed there. A page that has closed itself sends nothing.
  const joined = net.join(desk).catch((error) => {
    if (!page.isClosed()) throw error
  })
  joined.catch(() => undefined)

  page.on('request', (request) => {
    const isNewPage = request.isNavigationRequest() && request.frame() === page.mainFrame()
    if (isNewPage) {
      arrivedAt = Date.now()
      desk.isLoading = true
      leaving.add(page)
    }
    if (isNewPage && !desk.isWatched) gate.arrive()
    if (isNewPage) beats.arrive()
    if (isNewPage) asPart.clear()
    else if (desk.isLoading) asPart.add(request.url())
    if (request.method() === 'GET') return beats.ask('GET', request.url())
    const read = () => unpack('request', request.method(), request.url(), request.postData() ?? '', request.headers())
    if (desk.isWatched) gate.ask(read())
    else gate.overhear(read)
  })

  page.on('domcontentloaded', () => {
    desk.isLoading = false
    leaving.delete(page)
  })
  page.on('response', (response) => {
    beats.answer(response.request().method(), response.url())
    notePicture(page, response)
    noteAnswer(page, response)
  })
  page.on('websocket', (socket) => {
    socket.on('framesent', ({ payload }) => {
      if (!desk.isWatched)
        gate.overhear(() => unpack('socket', 'SEND', socket.url().replace(/^ws/, 'http'), `${payload}`))
    })
  })

  const inFrames = <Given>(script: (given: Given) => unknown, given: Given, frames: Frame[] = page.frames()) =>
    Promise.all(frames.map((frame) => inTime(frame.evaluate(script as never, given), patience.answer)))
  /** Tells the scripts of ours in each frame whether the assistant works there. Then forms open no windows, and the page tells what it stores. */
  const tellFrames = (frames?: Frame[]) => inFrames(shutPage, desk.isWatched, frames)
  page.on('framenavigated', (frame) => {
    void tellFrames([frame])
    if (withoutWorkers) void inFrames(keepPage, true, [frame])
  })

  async function watch(isWatched: boolean): Promise<void> {
    const isNew = desk.isWatched !== isWatched
    Object.assign(desk, { isWatched, usedAt: Date.now() })
    if (isNew) await Promise.all([net.listen(), tellFrames()])
  }

  /**
   * The user presses a refused control themselves, or goes to a refused address. So they want it after all, and the refusal is lifted. False where they press
   * no control.
   */
  async function allow(where: Where): Promise<boolean> {
    if (typeof where === 'string') {
      const content = `GET\n${where.replace(/[?#].*/, '')}\n`
      refusals.lift((one) => `${one.content}\n`.startsWith(content))
      return false
    }
    const site = originOf(page.url())
    if (!where || !refusals.all().some((one) => one.site === site)) return true
    const point = typeof where === 'function' ? await where() : where
    if (!point) return true
    const { elements } = (await takeSnapshot(page)).snapshot
    const labels = elements.filter((one) => isAt(one, point)).flatMap(labelsOf)
    const control = await page.evaluateHandle(controlAt, point)
    const pressed = { around: withNewPrice((await toldApart(control, 'around')) ?? '') }
    const isMeant = (one: Refused) => labels.some((label) => isThatControl(one, { ...pressed, label }, elements))
    refusals.lift((one) => one.site === site && isMeant(one))
    return labels.length > 0 || control.evaluate((found) => found !== document.body)
  }

  /** Deletes the cookies of a press that the user hasn't agreed to. Else the next request would take them to the site, be it days later. */
  async function dropCookies(kept: readonly KeptAway[]): Promise<void> {
    const names = new Set(kept.map(({ text }) => text.split('=', 1)[0]!.trim()))
    const parts = new URL(page.url()).hostname.split('.')
    const hosts = parts.map((_, place) => escapePattern(parts.slice(place).join('.')))
    const domain = new RegExp(`^\\.?(?:${hosts.join('|')})$`)
    for (const name of names) await page.context().clearCookies({ name, domain })
  }

  return {
    ...gate,
    touch(shown) {
      desk.pressedAt = Date.now()
      return gate.touch(shown)
    },
    async answer(id, say) {
      desk.pressedAt = Date.now()
      const { either, label = '' } = gate.held().find((one) => one.id === id) ?? {}
      const isOfIt = (one: KeptAway) => (either ?? [label]).includes(one.cause.label) && isChoiceKept(one)
      // After a no, the cookies of that press go. After any other answer, those go that were set since the question: what is let out now would take them along,
      // and nobody was asked about them.
      const unwanted = say === 'no' ? gate.kept().filter(isOfIt) : gate.cookiesSince(told)
      if (unwanted.length > 0) await dropCookies(unwanted).catch(() => undefined)
      return gate.answer(id, say)
    },
    async begin(press) {
      await joined
      beats.press()
      await watch(true)
      // Cookies that are there by now were set by the press before.
      await net.lookIntoJar(desk).catch(() => undefined)
      gate.begin(press)
    },
    async attend(opened) {
      await joined
      // What a new window sends comes of the press that has opened it, and not of reading it.
      if (desk.isWatched || desk.opener) return
      await watch(true)
      gate.begin(opened)
      gate.arrive(arrivedAt)
    },
    async leave(where) {
      desk.pressedAt = Date.now()
      // First without a press. Whether they press a control is only found out below.
      gate.leave(false)
      await watch(false).catch(() => undefined)
      if ((await inTime(allow(where), patience.look)) !== false) gate.leave()
    },
    async close() {
      const unread = gate.cookiesUnread()
      gate.end()
      // Without this, what the user's own pages of that site send would still be weighed as the assistant's.
      desk.pressedAt = 0
      if (desk.isWatched) await net.stopWorkers(desk).catch(() => undefined)
      const closed = page.close().then(
        () => true,
        () => true,
      )
      // While another document is loading, Chromium may forget that the page is to be closed. So it is told again.
      for (let tries = 0; tries < mostTries && !(await inTime(closed, patience.close)); tries += 1)
        await net.close(desk).catch(() => undefined)
      await dropCookies(unread).catch(() => undefined)
    },
    async lookAway() {
      gate.part()
      await inFrames(seemToLeave, null)
    },
    async keep(isKept) {
      await joined
      if (desk.isKept === isKept) return
      desk.isKept = isKept
      // A page that is being left may not answer for a while.
      if (withoutWorkers) await inTime(withoutWorkers.detach(), patience.answer)
      withoutWorkers = undefined
      if (isKept) {
        // A service worker of a site answers before anything leaves the browser, and it knows the user. So it is passed by.
        const session = await page.context().newCDPSession(page)
        await session.send('Network.enable')
        await session.send('Network.setBypassServiceWorker', { bypass: true })
        // The user may have taken the page meanwhile.
        if (!desk.isKept) return void session.detach()
        withoutWorkers = session
      }
      await Promise.all([net.listen(), inFrames(keepPage, isKept)])
    },
    async goFor(next) {
      await joined
      net.goFor(desk, next)
    },
  }
}

/** Runs in the page. */
const controlAt = ([x, y]: Point): Element =>
  document.elementFromPoint(x, y)?.closest('a, button, [role=button], input') ?? document.body

const isAt = (one: PageElement, [x, y]: Point) => Math.abs(one.x - x) <= one.w / 2 && Math.abs(one.y - y) <= one.h / 2

/** The names by which a control may have been refused. If the assistant has pressed Enter, that is “Enter”. */
const labelsOf = ({ text, ariaLabel = '', tag, type }: PageElement) => [
  text,
  ariaLabel,
  ...(tag === 'button' || type === 'submit' ? ['Enter'] : []),
]

/** Runs in the page, and tells it that it is hidden and left, and then that somebody has come back. */
function seemToLeave(): void {
  const page = document as { hidden?: boolean; visibilityState?: string }
  const tell = () => document.dispatchEvent(new Event('visibilitychange', { bubbles: true }))
  dispatchEvent(new Event('beforeunload', { cancelable: true }))
  dispatchEvent(new PageTransitionEvent('pagehide', { persisted: true }))
  Object.defineProperty(page, 'hidden', { value: true, configurable: true })
  Object.defineProperty(page, 'visibilityState', { value: 'hidden', configurable: true })
  tell()
  delete page.hidden
  delete page.visibilityState
  tell()
  dispatchEvent(new PageTransitionEvent('pageshow', { persisted: true }))
}
