import { setTimeout as rest } from 'node:timers/promises'
import type {
  BrowserContext,
  ConsoleMessage,
  Dialog,
  ElementHandle,
  FileChooser,
  Page,
  Request,
  Route,
} from 'playwright-core'
import { asNobody } from '#rules/pages/browser-profiles'
import type { Press } from '#rules/pages/needs-yes'
import { hostOf } from '#rules/pages/question-before-sending'
import type { ConsoleRead, HeldAnswered, PageSnapshot, PageState } from '#rules/wire/live-view-routes'
import { closedWay } from '../outside/way-out'
import { serverSays } from '../says'
import { netOf } from './all-requests'
import type { NextPage } from './desks'
import type { Downloads } from './downloads'
import { drawnIn } from './drawn-page'
import { openEntries } from './entries'
import { type Gate, openGate, type Where } from './hold-requests'
import { keepPage } from './hold-windows'
import { inTime } from './in-time'
import { followSecrets } from './keep-secrets'
import { openKnownAt, type WayOut } from './known-at'
import { leaveFailure, troubleOf } from './load-failures'
import { mayBeMade } from './may-be-sent'
import { openPictures, type Pictures } from './pictures'
import { type Shown, wordsThere } from './press'
import { type Answer, ask, type Question } from './questions'
import { closed, Refusal } from './refusal'
import { openShownSoFar, type ShownSoFar } from './shown-so-far'
import { addressOf } from './snapshot'
import type { Unsaid } from './unsaid'
import { followRest } from './until-quiet'
import type { SayAhead } from './waiting-questions'
import { followWays, type Ways } from './where-it-leads'

/** In milliseconds. Many a search begins only once nothing more is typed for so long. */
const pauseInTyping = 600

/**
 * One tab as its user sees it: a pile of pages, of which the uppermost counts. A new window lies on the page that has
 * opened it, and a question of the browser on the page that has caused it.
 */
export interface Tab {
  id: string
  pictures: Pictures
  /** Each page as it was read last, and how that differs from what is drawn there. */
  read: WeakMap<Page, PageSnapshot>
  /** What somebody has seen who has looked on since it was opened. */
  shown: ShownSoFar
  top(): Page
  state(): Promise<PageState>
  /** The same at once, with the title as it was last heard of. */
  label(): PageState
  /**
   * Comes back when the page can be read, or after that time at the latest. Where another site has named that address, it `isLed` there as nobody. A
   * site may have led there from another tab, which this one takes up. What the user has `named` opens, whatever its link has done before.
   */
  go(url: string, milliseconds?: number, by?: 'led' | 'named', way?: WayOut): Promise<void>
  wayTo(url: string): WayOut | undefined
  back(): Promise<void>
  forward(): Promise<void>
  reload(): Promise<void>
  /** For whoever sees it now. */
  resize(size: Size): Promise<void>
  /** Does something in the page. It comes back as soon as the page asks something, since the page then stands still. */
  during<T>(work: (page: Page) => Promise<T>, milliseconds?: number): Promise<T | undefined>
  /** The same, one after another, and with the page that it has led to. */
  touch(work: (page: Page) => Promise<unknown>, isPress?: boolean): Promise<void>
  /** Comes back when the page is no longer on its way to another one, or after that time. */
  arrived(milliseconds: number): Promise<void>
  /** The same when it also has got all that it has asked for. */
  rested(milliseconds: number): Promise<void>
  /**
   * Who does something there now: the assistant, or the user, whose pages never wait, and where they press or go. Where a login of theirs is filled in,
   * that isn't done by hand.
   */
  drive(press: Omit<Press, 'page'> | null, where?: Where, isByHand?: boolean): Promise<void>
  /**
   * Only these sites may learn who the user is, until they do something there themselves. Without any list all may. An order leads on to whoever is
   * paid.
   */
  keepTo(sites: readonly string[] | undefined, isOrder?: boolean): Promise<void>
  /** The assistant reads there, and may be the first to do anything in the page. */
  attend(opened: Omit<Press, 'page'>): Promise<void>
  /** The mouse is on what was to be pressed. Gives what stands there by now that nobody has read. */
  isReached(shown: Shown): string
  /** The same as `touch`, once somebody has read what is done there, at that control if any. Until then its question is held. */
  pressRead(press: Deed, control?: ElementHandle<Element> | null): Promise<void>
  /** The page believes that it is left for a moment. */
  lookAway(): Promise<unknown>
  /** Something that the page wants to send waits for an answer. */
  isHeld(): boolean
  /** It waits to be left, and can't be read meanwhile. */
  isStuck(): boolean
  answer(id: number, say: SayAhead): Promise<HeldAnswered['came']>
  /** The file field that was clicked last and still waits. */
  chooser(): FileChooser | null
  forgetChooser(): void
  console(since: number): Omit<ConsoleRead, 'ok' | 'state'>
  close(): Promise<void>
}

/** It may come upon something that has to be read in its turn, before it goes on. */
export type Deed = (page: Page, readFirst: (news: string, goOn: Deed) => void) => Promise<unknown>

/** Whose its pages are. */
export interface Who {
  profile: string
  context: BrowserContext
  /** Where nobody knows them. Missing where that is so from the start. */
  asNobody?(): Promise<BrowserContext>
}

export interface Size {
  width: number
  height: number
}

interface Layer {
  page: Page
  /** Of a question: where the page stands that it covers. */
  address?: string
  /** Of a question: takes it away without an answer. */
  dismiss?(): void
}

const mostLayers = 6
const mostLines = 200
/** Pages that ask without an end are no longer listened to. */
const mostQuestions = 12
const longestAct = 25_000
const longestLoad = 25_000
const longestWay = 8000
const longestKeeping = 2000
/**
 * In milliseconds: how often somebody looks, who takes a twentieth of the time for it, as long as nobody else keeps the computer busy, and for how
 * long after a page has come, or after the assistant has done something there.
 */
const looking = { every: 700, share: 20, first: 60_000, atWork: 600_000 }

/** False, and nothing has happened, where that would send a form once more: another browser asks first, since it may be an order. */
async function loadAgain(page: Page): Promise<boolean> {
  let first: Request | undefined
  const isForm = () => first !== undefined && first.method() !== 'GET'
  const hold = async (route: Route) => {
    const request = route.request()
    // What the user sends next, while a slow site lets them wait, is no repetition.
    if (request.isNavigationRequest() && request.frame() === page.mainFrame()) first ??= request
    await (request === first && isForm() ? route.abort('aborted') : route.fallback())
  }
  await page.route('**/*', hold)
  try {
    await page.reload({ waitUntil: 'commit', timeout: longestLoad })
  } catch (error) {
    if (!isForm()) throw error
  } finally {
    await page.unroute('**/*', hold)
  }
  return !isForm()
}

/** False where its site has that page only for whoever sends the form. What stands there stays then. */
async function comesWithoutForm(page: Page, go: () => Promise<unknown>): Promise<boolean> {
  const session = await page.context().newCDPSession(page)
  let isThere = true
  session.on('Fetch.requestPaused', ({ requestId, responseStatusCode: status = 0, responseHeaders = [] }) => {
    const isEmpty =
      status === 200 && responseHeaders.some(({ name, value }) => /^content-length$/i.test(name) && value === '0')
    isThere = status < 400 && !isEmpty
    const answer = isThere
      ? session.send('Fetch.continueRequest', { requestId })
      : session.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
    answer.catch(() => undefined)
  })
  try {
    await session.send('Fetch.enable', { patterns: [{ resourceType: 'Document', requestStage: 'Response' }] })
    await go()
  } catch (error) {
    if (isThere) throw error
  } finally {
    await session.detach().catch(() => undefined)
  }
  return isThere
}

export async function openTab(
  id: string,
  who: Who,
  firstSize: Size,
  downloads: Downloads,
  unsaid: Unsaid,
  /** Of its user. */
  tongue: string,
  whenEmpty: () => void,
): Promise<Tab> {
  const { context } = who
  const say = serverSays(tongue)
  let size = firstSize
  const layers: Layer[] = []
  const lines: ConsoleRead['entries'] = []
  const pictures = openPictures()
  let dropped = 0
  let questions = 0
  let isOver = false
  let chooser: { opened: FileChooser; wants: PageState['wantsFile'] } | null = null
  const ways = new Map<Page, Ways>()
  const rests = new WeakMap<Page, ReturnType<typeof followRest>>()
  const isLeaving = () => comingUp > 0 || (ways.get(top().page)?.isLeaving() ?? false)
  const changes = new Set<() => void>()
  let turn: Promise<unknown> = Promise.resolve()
  const shown = openShownSoFar()
  let lookedUntil = 0
  /** What was shown since then nobody has read for the latest press. */
  let readUpTo = 0
  /** So many pages are just coming up, and where the latest began that is nobody's. */
  let comingUp = 0
  let ledTo = ''
  /** A login of theirs, which is for its own site alone. */
  let isFillingIn = false
  /** What is pressed after a yes. */
  let waitingPress: Deed | undefined
  /** When something was done in the page last. */
  let touchedAt = 0
  /** The same, but for answers to what the page wanted to send: that may have waited for long. */
  let pressedAt = 0
  let typedAt = 0

  const wants = () => {
    const listed = downloads.list()
    const downloaded = listed.filter(({ state }) => state === 'done').length
    const isLoading = listed.some(({ state }) => state === 'running')
    return {
      ...(chooser?.wants && { wantsFile: chooser.wants }),
      ...(downloaded > 0 && { downloaded }),
      ...(isLoading && { downloading: true as const }),
    }
  }
  const gates = new Map<Page, Gate>()
  const read: Tab['read'] = new WeakMap()
  const allOf = <Kind>(pick: (gate: Gate) => Kind[]) => [...gates.values()].flatMap(pick)
  const entries = openEntries(() => tellNews())
  const knownAt = openKnownAt(context, entries)
  const heldNow = () => [...allOf((gate) => gate.held()), ...entries.held()]
  const isHeld = () => heldNow().length > 0
  const closePage = (page: Page) => gates.get(page)?.close() ?? page.close().catch(() => undefined)
  const waits = () => {
    const held = heldNow()
    const stayed = [...gates.values()].map((gate) => gate.stayed()).findLast(Boolean)
    return { ...(held.length > 0 && { held }), ...(stayed && { stayed }) }
  }
  const sendings = () => {
    const sent = allOf((gate) => gate.sent())
    const hasSaidMore = [...gates.values()].some((gate) => gate.hasSaidMore())
    return { ...waits(), ...(sent.length > 0 && { sent }), ...(hasSaidMore && { hasSaidMore: true as const }) }
  }
  const titles = new WeakMap<Page, string>()

  const top = () => {
    const layer = layers.at(-1)
    if (!layer) throw closed()
    return layer
  }
  /** A page that stands still doesn't tell its title. One that comes late is told with another picture. */
  const titleOf = async (page: Page) => {
    const asked = page.title().then(
      (title) => {
        titles.set(page, title)
        return title
      },
      () => '',
    )
    // On its way to another one it says nothing; else it may only be slow.
    const patience = ways.get(page)?.isLeaving() ? 400 : 1500
    const title = await Promise.race([asked, rest(patience, null, { ref: false })])
    if (title === null) void asked.then(() => pictures.repeat())
    return title ?? titles.get(page) ?? ''
  }
  const tellChange = () => {
    for (const tell of [...changes]) tell()
  }
  const show = () => {
    if (layers.length === 0) return
    pictures.show(top().page)
    tellChange()
  }
  const put = (layer: Layer, over?: Page) => {
    const below = over ? layers.findIndex(({ page }) => page === over) : layers.length - 1
    layers.splice(below + 1, 0, layer)
    show()
  }
  const take = (page: Page) => {
    const place = layers.findIndex((layer) => layer.page === page)
    if (place < 0) return
    // It may have closed before anybody could look.
    shown.note(addressOf(page), netOf(context).lastWordsOf(page))
    layers.splice(place, 1)
    ways.delete(page)
    if (layers.length > 0) show()
    else whenEmpty()
  }

  const write = (level: string, kind: 'console' | 'error', text: string) => {
    const known = ['error', 'warning', 'info', 'debug'] as const
    lines.push({
      level: known.find((name) => name === level) ?? 'log',
      kind,
      text: text.slice(0, 1000),
      at: Date.now(),
    })
    if (lines.length <= mostLines) return
    lines.shift()
    dropped += 1
  }

  const tellNews = () => {
    tellChange()
    pictures.repeat()
  }

  const isNobodys = (page: Page) => !who.asNobody || page.context() !== context
  const longestGoing = { waitUntil: 'commit', timeout: longestLoad } as const
  /** What a link has done there as the user isn't done once more. */
  const pageFor = (page: Page, url: string) => (isNobodys(page) ? url : netOf(context).done.pageFor(url))
  const goThere = (page: Page, url: string) => page.goto(pageFor(page, url), longestGoing)
  async function turnBack(page: Page, by: -1 | 1): Promise<void> {
    const [next = ''] = await historyOf(page, by)
    const turned = () => (by < 0 ? page.goBack(longestGoing) : page.goForward(longestGoing))
    const going = pageFor(page, next) === next ? turned() : goThere(page, next)
    await knownAt.send(page, going).catch(() => null)
  }
  const whose = (page: Page) => ({
    ...(who.profile && { profile: isNobodys(page) ? asNobody(who.profile) : who.profile }),
    ...(who.asNobody && ledTo && isNobodys(page) && { ledTo }),
  })

  async function keepTo(sites: readonly string[] | undefined, isOrder = false): Promise<void> {
    const own = layers.flatMap(({ page }) => (isNobodys(page) ? [] : page))
    knownAt.keepTo(sites, isOrder, own)
    await Promise.all(own.map((page) => gates.get(page)?.keep(sites !== undefined)))
  }

  /** It lies on the page that has led there, as a new window does. */
  async function beginAsNobody(over: Page, url: string): Promise<Page> {
    const page = await begin(layers.some((layer) => layer.page === over) ? over : undefined, await who.asNobody!())
    ledTo = url
    const driven = knownAt.driven()
    if (driven) await gates.get(page)!.begin(driven)
    return page
  }

  /** From a page of nobody's back to a site that may know them: their own lies below it. */
  function ownBelow(page: Page, url: string): Page | undefined {
    if (!isNobodys(page) || !knownAt.isKept() || !knownAt.has(url)) return undefined
    return layers.findLast((layer) => !layer.dismiss && !isNobodys(layer.page))?.page
  }
  function uncover(own: Page): Page {
    for (const above of layers.slice(layers.findIndex(({ page }) => page === own) + 1)) {
      void closePage(above.page)
      take(above.page)
    }
    return own
  }

  async function leadOn(from: Page, next: NextPage): Promise<void> {
    if (isOver || layers.length >= mostLayers) return next.out?.fail()
    comingUp += 1
    try {
      // What was done by that isn't done a second time as the user.
      const page = await beginAsNobody(from, next.method === 'GET' && !next.out?.isDeed ? next.url : '')
      if (isOver) return void closePage(page)
      await gates.get(page)!.goFor(next)
      await page.goto(next.url, { waitUntil: 'commit', timeout: longestLoad }).catch(() => undefined)
      // A window that was to show nothing else.
      if (from !== layers[0]?.page && !knownAt.mayBeAt(addressOf(from))) void closePage(from)
    } catch {
      next.out?.fail()
    } finally {
      comingUp -= 1
      tellNews()
    }
  }

  /** It has come without asking the net. */
  function leaveWhatCame(page: Page): void {
    const url = page.url()
    const isStranger = /^https?:/i.test(url) && !isNobodys(page) && !knownAt.arrive(page)
    if (isStranger) void leadOn(page, { url, method: 'GET', body: '', headers: {} })
  }

  /** Whoever was paid as nobody's sends them back to the page that has led there. What a form says goes out as nobody's, as between any two sites. */
  async function comeBack(page: Page, next: NextPage): Promise<boolean> {
    const own = next.method === 'GET' ? ownBelow(page, next.url) : undefined
    if (!own) return false
    comingUp += 1
    const isTheirs = await knownAt.leadsBack(page, next).catch(() => false)
    comingUp -= 1
    if (!isTheirs || own.isClosed()) return false
    const going = uncover(own).goto(next.url, { waitUntil: 'commit', timeout: longestLoad })
    void knownAt.send(own, going).catch(() => undefined)
    return true
  }

  /** A window waits for that, and only then goes where it was to go. */
  async function keepFirst(gate: Gate, way: Ways): Promise<void> {
    comingUp += 1
    await inTime(
      gate.keep(true).then(() => way.known()),
      longestKeeping,
    )
    comingUp -= 1
  }

  function adopt(page: Page): void {
    const gate = openGate(page, tellNews, async (next) => {
      if (isNobodys(page)) return comeBack(page, next)
      if (!knownAt.isKept()) return false
      comingUp += 1
      // The browser may be about to close.
      // A link to a file to be kept asks for no page, but says whence it comes.
      const { Referer: from = '' } = next.headers
      const hasAskedFor = async (url: string) =>
        (from !== '' && hostOf(from) === hostOf(addressOf(page))) || way.hasAskedFor(url)
      const isTheirs = await knownAt.leadsAsUser(page, next, hasAskedFor).catch(() => false)
      comingUp -= 1
      // Who has taken it over meanwhile finds it as it was, and goes on from there.
      const isLogin = isFillingIn && unsaid.isIn(next.url + next.body)
      if (isTheirs === false && !page.isClosed() && !isLogin) void leadOn(page, next)
      return !isTheirs
    })
    gates.set(page, gate)
    const way = followWays(page, () => titles.delete(page))
    ways.set(page, way)
    if (knownAt.isKept() && !isNobodys(page)) void keepFirst(gate, way)
    rests.set(page, followRest(page, netOf(context).sharedWorkers))
    followSecrets(page, unsaid)
    page.setDefaultTimeout(longestAct)
    page.on('close', take)
    page.on('popup', (popup) => {
      if (isOver || layers.length >= mostLayers) return void popup.close().catch(() => undefined)
      adopt(popup)
      knownAt.comeOf(page, popup)
      // Its page may not have heard yet that the user has it, and that nobody holds its windows any more.
      if (!knownAt.isKept()) void popup.evaluate(keepPage, false).catch(() => undefined)
      put({ page: popup }, page)
      leaveWhatCame(popup)
      popup.setViewportSize(size).catch(() => undefined)
    })
    page.on('dialog', (dialog) => void answer(page, dialog).catch(() => dialog.dismiss().catch(() => undefined)))
    page.on('crash', () => void mourn(page).catch(() => take(page)))
    page.on('filechooser', async (opened) => {
      const accept = await opened
        .element()
        .getAttribute('accept')
        .catch(() => '')
      chooser = { opened, wants: { accept: accept ?? '', multiple: opened.isMultiple() } }
      pictures.repeat()
    })
    page.on('download', (download) => {
      const isPressed = netOf(context).wasPressedFor(download.url()) ?? gates.get(page)?.bringsFile()
      void downloads.add(download, isPressed).then(() => pictures.repeat())
      // A window that was opened for a file alone stays empty.
      if (layers.length > 1 && page.url() === 'about:blank') page.close().catch(() => undefined)
    })
    // The title comes too late for the first pictures.
    page.on('domcontentloaded', (loaded) => {
      void titleOf(loaded).then(() => pictures.repeat())
      lookFor(looking.first)
      void lookAt(loaded).catch(() => undefined)
    })
    page.on('console', (line: ConsoleMessage) => write(line.type(), 'console', line.text()))
    page.on('pageerror', (error) => write('error', 'error', String(error)))
    page.on('framenavigated', (frame) => {
      if (frame !== page.mainFrame()) return
      questions = 0
      chooser = null
      // Chromium lets no page go there by itself. Should one manage it, nobody sees what is in it.
      const url = frame.url()
      if (!/^(?:https?|about|blob|data|chrome-error):/i.test(url)) page.close().catch(() => undefined)
      leaveWhatCame(page)
    })
  }

  async function question(page: Page, asked: Question): Promise<Answer> {
    const sheet = await ask(page.context(), asked, size)
    ways.set(sheet.page, followWays(sheet.page))
    if (isOver || page.isClosed()) await sheet.page.close()
    else {
      const dismiss = () => void sheet.page.close().catch(() => undefined)
      page.once('close', dismiss)
      // On top of all: windows that the page has opened may stand still with it.
      put({ page: sheet.page, address: addressOf(page), dismiss })
    }
    const answer = await sheet.answered
    take(sheet.page)
    ways.delete(sheet.page)
    await sheet.page.close().catch(() => undefined)
    return answer
  }

  async function answer(page: Page, dialog: Dialog): Promise<void> {
    const kind = dialog.type()
    if (kind === 'beforeunload') return dialog.accept()
    questions += 1
    if (questions > mostQuestions) return dialog.dismiss()
    const given = await question(page, {
      from: say(kind === 'alert' ? 'page.says' : 'page.asks', { who: hostOf(page.url()) || say('page.this') }),
      text: dialog.message().slice(0, 5000),
      yes: say('page.yes'),
      ...(kind !== 'alert' && { no: say('page.no') }),
      ...(kind === 'prompt' && { field: { name: say('page.field'), text: dialog.defaultValue() } }),
    })
    if (given.yes) await dialog.accept(kind === 'prompt' ? given.text : undefined)
    else await dialog.dismiss()
  }

  async function begin(over?: Page, where = over?.context() ?? context): Promise<Page> {
    const page = await where.newPage()
    await page.setViewportSize(size)
    adopt(page)
    put({ page }, over)
    return page
  }

  async function replace(page: Page): Promise<Page> {
    const fresh = await begin(page)
    void closePage(page)
    take(page)
    return fresh
  }

  /** A page whose scripts never end can't even be left. */
  async function responding(page: Page): Promise<Page> {
    const isAlive = await Promise.race([page.evaluate('true').catch(() => true), rest(2000, false, { ref: false })])
    return isAlive ? page : replace(page)
  }

  /** A page that took too much memory, or had Chromium stumble. Nothing can be done in it any more. */
  async function mourn(page: Page): Promise<void> {
    const address = addressOf(page)
    const fresh = await replace(page)
    const { yes } = await question(fresh, {
      from: hostOf(address) || say('page.this'),
      text: say('page.stopped'),
      yes: say('page.again'),
    })
    if (yes && address) await goThere(fresh, address)
  }

  /** Questions are taken back when their page is left. */
  const clear = async (): Promise<Page> => {
    while (top().dismiss) {
      const { page, dismiss } = top()
      dismiss!()
      take(page)
    }
    return top().page
  }

  const during: Tab['during'] = async (work, milliseconds = longestAct) => {
    const stop = new AbortController()
    let tell: () => void = () => undefined
    const covered = new Promise<undefined>((done) => {
      tell = () => done(undefined)
      changes.add(tell)
    })
    const late = rest(milliseconds, undefined, { signal: stop.signal, ref: false }).then(
      () => {
        throw new Refusal('PAGE', 'The page takes too long to answer.')
      },
      () => undefined,
    )
    try {
      const done = work(top().page)
      done.catch(() => undefined)
      return await Promise.race([done, covered, late])
    } finally {
      changes.delete(tell)
      stop.abort()
    }
  }

  async function untilHeld<Done>(work: Promise<Done>): Promise<Done | undefined> {
    let tell: () => void = () => undefined
    const held = new Promise<undefined>((done) => {
      tell = () => {
        if (isHeld()) done(undefined)
      }
      changes.add(tell)
    })
    return Promise.race([work, held]).finally(() => changes.delete(tell))
  }

  const arrived = async (longest: number, isKnown = () => true) => {
    const end = Date.now() + longest
    const isWeighing = () => [...gates.values()].some((gate) => gate.isWeighing())
    while ((!isKnown() || isLeaving() || isWeighing()) && Date.now() < end && !isHeld()) await rest(25)
  }

  /** After something was done in the page, also when that has brought up another one or taken one away. */
  const followed = async () => {
    const known = new Map<Ways, boolean>()
    const isKnown = () => {
      const way = ways.get(top().page)
      if (!way || known.has(way)) return !way || known.get(way)!
      known.set(way, false)
      void way.known().then(() => known.set(way, true))
      return false
    }
    isKnown()
    // What a page does a moment later belongs to it too.
    await rest(50)
    await arrived(longestWay, isKnown)
    for (const way of known.keys()) way.forgetWindow()
  }

  const touch: Tab['touch'] = async (work, isPress = true) => {
    touchedAt = Date.now()
    if (isPress) pressedAt = touchedAt
    const mine = turn.then(() => during(work))
    turn = mine.catch(() => undefined)
    await mine
    if (isPress && knownAt.driven()?.isTyping) typedAt = Date.now()
    await followed()
  }

  const isReached = (now: Shown) => {
    const since = readUpTo > 0 ? shown.linesSince(readUpTo) : []
    return [...gates.values()].map((gate) => gate.touch({ ...now, since })).find(Boolean) ?? ''
  }

  async function askFirst(press: Deed, news = ''): Promise<void> {
    // What the browser itself asks is answered to the page below.
    const gate = gates.get(layers.findLast(({ page }) => gates.has(page))?.page ?? top().page)
    const isFree = !gate || mayBeMade(gate, news)
    readUpTo = shown.upTo()
    waitingPress = press
    if (isFree) await makePress(press)
  }

  async function makePress(press: Deed): Promise<void> {
    const unread: [goOn: Deed, news: string][] = []
    let isLate = false
    const readFirst = (news: string, goOn: Deed) => {
      // A question about something else has come up meanwhile, and nobody waits here any more.
      if (isLate) void askFirst(goOn, news).catch(() => undefined)
      else unread.push([goOn, news])
    }
    await touch((page) => press(page, readFirst))
    isLate = true
    for (const one of unread) await askFirst(...one)
  }

  const lookFor = (ms: number) => {
    lookedUntil = Math.max(lookedUntil, Date.now() + ms)
  }
  async function lookAt(page: Page): Promise<void> {
    const words = await drawnIn(page)
    if (words !== null) shown.note(addressOf(page), words)
  }
  async function keepLooking(): Promise<void> {
    let took = 0
    while (!isOver) {
      const start = Date.now()
      if (start < lookedUntil && layers.length > 0) await lookAt(top().page).catch(() => undefined)
      took = Math.min(Date.now() - start, took * 1.5 + 30)
      await rest(Math.max(looking.every, took * looking.share), undefined, { ref: false })
    }
  }

  await begin()
  void keepLooking()

  return {
    id,
    pictures,
    read,
    shown,
    top: () => top().page,
    async state() {
      const { page, address } = top()
      return { url: address ?? addressOf(page), title: await titleOf(page), ...whose(page), ...wants(), ...sendings() }
    },
    label() {
      const { page, address } = top()
      const { held, ...waiting } = waits()
      // With each picture of the page goes who is asked, and not all that stands there.
      const asked = held?.map(({ clue, ...one }) => one)
      return {
        url: address ?? addressOf(page),
        title: titles.get(page) ?? '',
        ...whose(page),
        ...wants(),
        ...waiting,
        ...(asked && { held: asked }),
      }
    },
    wayTo: knownAt.wayTo,
    async go(url, milliseconds = 8000, by = undefined, way = undefined) {
      const isLed = by === 'led'
      const above = await responding(await clear())
      const own = isLed ? undefined : ownBelow(above, url)
      const there = own ? uncover(own) : above
      const isStranger = !isNobodys(there) && (isLed || !knownAt.mayBeAt(url))
      knownAt.setOut(way)
      const page = isStranger ? await beginAsNobody(there, url) : there
      const before = addressOf(page)
      if (!isNobodys(page)) await knownAt.greet(url)
      try {
        const answer = await untilHeld(
          knownAt.send(page, by === 'named' ? page.goto(url, longestGoing) : goThere(page, url)),
        )
        if (isHeld()) return
        if (answer?.headers()[closedWay]) {
          const inner = hostOf(page.url())
          await (before ? page.goBack({ waitUntil: 'commit', timeout: longestLoad }) : page.goto('about:blank'))
          throw new Refusal('ADDRESS', `${hostOf(url)} leads to ${inner}, and only public addresses can be opened.`)
        }
        await page.waitForLoadState('domcontentloaded', { timeout: milliseconds }).catch(() => undefined)
      } catch (error) {
        if (error instanceof Refusal) throw error
        const trouble = troubleOf(error, url)
        if (!trouble) return followed()
        // What was there before is of more use than the browser's own page about the failure.
        if (before) await leaveFailure(page)
        else if (isStranger) await closePage(page)
        throw trouble
      }
    },
    async back() {
      const page = await clear()
      // Before its first page each tab was empty, and nobody wants to go there.
      if ((await historyOf(page, -1)).some((url) => /^https?:/.test(url))) await turnBack(page, -1)
      else if (layers.some((layer) => layer.page !== page && addressOf(layer.page))) await closePage(page)
    },
    async forward() {
      await turnBack(await clear(), 1)
    },
    async reload() {
      const page = await clear()
      const address = addressOf(page)
      const alive = await responding(page)
      if (alive !== page || pageFor(page, address) !== address) return void (address && (await goThere(alive, address)))
      if ((await loadAgain(page)) || (await comesWithoutForm(page, () => goThere(page, address)))) return
      throw new Refusal('PAGE', 'That page only comes when its form is sent once more, so it stays as it is.')
    },
    async resize(wanted) {
      // All tabs of a profile lie in one window, and its size was last that of another. What is believed to be so is not set.
      const isAsked = wanted.width === size.width && wanted.height === size.height
      if (isAsked) await top().page.setViewportSize({ ...wanted, height: wanted.height + 1 })
      size = wanted
      await Promise.all(layers.map(({ page }) => page.setViewportSize(size).catch(() => undefined)))
      // The keyboard of a phone has taken the lower half: what is written in stays in view.
      await during((page) => page.evaluate(showFocus), 1000).catch(() => undefined)
    },
    during,
    arrived,
    async rested(longest) {
      const left = typedAt + pauseInTyping - Date.now()
      if (left > 0) await untilHeld(rest(left))
      // The page that is about to be left has long come to rest.
      await arrived(longest)
      if (isHeld()) return
      await during(
        async (page) => untilHeld(Promise.resolve(rests.get(page)?.(longest, pressedAt, touchedAt))),
        longest + 500,
      )
    },
    touch,
    async pressRead(press, control) {
      // Some may have come since the page was read.
      readUpTo = 0
      isReached({ label: '', words: await wordsThere(top().page, control) })
      await askFirst(press)
    },
    async drive(press, where, isByHand = true) {
      // What a window has sent that has closed itself was still to be told.
      for (const [one, gate] of gates) if (one.isClosed() && gates.delete(one)) void gate.close()
      const { page, address } = top()
      const { title = '', text = '', headings = [], elements = [], painted: drawn } = read.get(page) ?? {}
      const isQuestion = address !== undefined
      const more = { ...(drawn && { painted: drawn }), ...(isQuestion && { isQuestion }) }
      // A window that is written by the page below has no address of its own.
      const url = address ?? layers.map((one) => addressOf(one.page)).findLast(Boolean) ?? ''
      const seen = { url, title, text, headings, elements, ...more }
      if (press) lookFor(looking.atWork)
      const now = press && { ...press, page: seen }
      isFillingIn = !press && !isByHand
      knownAt.drive(now, url)
      if (now) return void (await Promise.all([...gates.values()].map((gate) => gate.begin(now))))
      // Nothing waits any more in a page that is being left: only then does it answer.
      await Promise.all([...gates].map(([one, gate]) => gate.leave(one === page ? where : null)))
      if (isByHand) await keepTo(undefined)
    },
    keepTo,
    async attend(opened) {
      lookFor(looking.atWork)
      await gates.get(top().page)?.attend({ ...opened, page: { url: '', text: '' } })
    },
    isReached,
    lookAway: () => Promise.all([...gates.values()].map((gate) => gate.lookAway())),
    isHeld,
    isStuck: () => isLeaving() && isHeld(),
    async answer(id, say) {
      if (entries.answer(id, say === 'yes')) return 'out'
      const isAbout = (one: Gate) => [...one.held(), one.stayed()].some((about) => about?.id === id)
      const gate = [...gates.values()].find(isAbout)
      const { isAhead, asked, isGivenAway } = gate?.held().find((one) => one.id === id) ?? {}
      // They may have answered what no longer waits.
      if (say === 'yes' && gate) knownAt.hearYes()
      // What a window was told the page below it may send.
      if (say === 'yes' && asked) for (const one of gates.values()) if (one !== gate) one.hearYes(asked)
      // The answer may put that question at once.
      const entry = entries.next()
      const came = gate ? await Promise.race([gate.answer(id, say), entry]) : 'dropped'
      if (isAhead && came === 'out' && waitingPress) await makePress(waitingPress)
      // The window of a site that is to hear nothing of them only lies over what was wanted.
      const { page } = top()
      const isInTheWay = isGivenAway && page !== layers[0]?.page && hostOf(addressOf(page)) === asked?.to
      if (say === 'no' && isInTheWay) await closePage(page)
      return came
    },
    chooser: () => chooser?.opened ?? null,
    forgetChooser() {
      chooser = null
    },
    console: (since) => ({ enabled: true, entries: lines.filter(({ at }) => at > since), dropped }),
    async close() {
      isOver = true
      entries.drop()
      pictures.close()
      const pages = layers.splice(0).map(({ page }) => closePage(page))
      await Promise.all(pages)
      await knownAt.close().catch(() => undefined)
    },
  }
}

const showFocus = `{
  const field = document.activeElement
  if (field && field !== document.body) field.scrollIntoView({ block: 'nearest' })
}`

/** The nearest first. */
async function historyOf(page: Page, by: -1 | 1): Promise<string[]> {
  const session = await page.context().newCDPSession(page)
  try {
    const { currentIndex, entries } = await session.send('Page.getNavigationHistory')
    const urls = entries.map(({ url }) => url)
    return by < 0 ? urls.slice(0, currentIndex).reverse() : urls.slice(currentIndex + 1)
  } finally {
    session.detach().catch(() => undefined)
  }
}
