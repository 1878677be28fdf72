import type { ElementHandle, FileChooser, Page } from 'playwright-core'
import { isPressed, type Press } from '#rules/pages/press'
import { hostOf } from '#rules/pages/question-before-sending'
import type { ConsoleRead, HeldAnswered, PageSnapshot, PageState, PartPictured } from '#rules/wire/live-view-routes'
import { serverSays } from '../says'
import { inTurns, longestAct } from './act/one-after-another'
import { openPageAsks } from './act/page-asks'
import type { Shown } from './act/press'
import { followRest } from './act/until-quiet'
import { openEntries } from './as-whom/entries'
import { followSecrets } from './as-whom/keep-secrets'
import { openKnownAt, type WayOut } from './as-whom/known-at'
import { openLeading, type Who } from './as-whom/lead-on'
import type { Unsaid } from './as-whom/unsaid'
import { followWays, type Ways } from './as-whom/where-it-leads'
import { longestLook } from './beside-question/as-pressed'
import { openPicturesInTab } from './beside-question/in-tab'
import { openConsoleLines } from './console-lines'
import type { Downloads } from './downloads'
import { type Deed, openPresses } from './gate/press-read'
import type { SayAhead } from './gate/waiting-questions'
import { netOf } from './hold/all-requests'
import { type Gate, openGate, type Where } from './hold/hold-requests'
import { keepPage } from './hold/hold-windows'
import { openPictures, type Pictures } from './pictures'
import { openPile } from './pile'
import { Refusal } from './refusal'
import { lookOn } from './seen/look-on'
import { openShownSoFar, type ShownSoFar } from './seen/shown-so-far'
import { addressOf } from './seen/snapshot'
import { openTabGoes, type TabGoes } from './tab-goes'
import { openTabTells, type TabTells } from './tab-tells'

/**
 * One tab as its user sees it: a pile of pages, of which the uppermost counts. A new window lies on the page that has
 * opened it, and a question of the browser on the page that has caused it.
 */
export interface Tab extends Pick<TabTells, 'state' | 'label'>, Omit<TabGoes, 'goThere'> {
  id: string
  pictures: Pictures
  /** Each page as it was read last, and how that differs from what is drawn there. */
  read: WeakMap<Page, PageSnapshot>
  /** What somebody has seen who has looked on since it was opened. */
  shown: ShownSoFar
  top(): Page
  /** How a site has led there, for another tab that goes on with that. */
  wayTo(url: string): WayOut | undefined
  /** To the window of whoever looks at it now. */
  resize(size: Size): Promise<void>
  /** Does something in the page. It comes back as soon as the page asks something, since the page then stands still. */
  during<T>(work: (page: Page) => Promise<T>, milliseconds?: number): Promise<T | undefined>
  /** The same, one after another. It comes back only once the page has come that it leads to. */
  touch(work: (page: Page) => Promise<unknown>, isPress?: boolean): Promise<void>
  /** Comes back when the page is no longer on its way to another one, or after that time. */
  arrived(milliseconds: number): Promise<void>
  /** The same once the page has also got all that it has asked for. True where an answer to the latest press is still to come. */
  rested(milliseconds: number): Promise<boolean>
  /**
   * Before anything is done there. By the assistant, `press` says what. Null: by the user, whose pages never wait, and `where` they press or go. `isByHand` is
   * false where a saved login is filled in for them.
   */
  drive(press: Omit<Press, 'page'> | null, where?: Where, isByHand?: boolean): Promise<void>
  /**
   * Only these sites may learn who the user is, until they do something there themselves. Without a list all may. `isOrder`: the page may lead on to whoever is
   * paid.
   */
  keepTo(sites: readonly string[] | undefined, isOrder?: boolean): Promise<void>
  /** The assistant reads a page that was opened for it. What the page sends from then on may come of that. */
  attend(opened: Omit<Press, 'page'>): Promise<void>
  /** The mouse is on what is to be pressed. Gives what stands there by now and no model has read. */
  isReached(shown: Shown): string
  /** The same as `touch`, but a model reads first what the press does. Until then its question is held. */
  pressRead(press: Deed, control?: ElementHandle<Element> | null, isClick?: boolean): Promise<void>
  /** The page is made to believe for a moment that it is left, so that it sends what it would only send then. */
  lookAway(): Promise<unknown>
  /** Something that the page wants to send waits for an answer. */
  isHeld(): boolean
  /** Requests whose answer nobody needs may wait unread. Else they are read as well. */
  letRest(mayRest: boolean): void
  /** The page is being left, and that waits for an answer. Until then it can't be read. */
  isStuck(): boolean
  answer(id: number, say: SayAhead): Promise<HeldAnswered['came']>
  /** The part of the page that a question is about, as it was when the button was pressed. `isAnew`: as it is now. */
  pictureFor(question: number, isAnew: boolean): Promise<PartPictured>
  /** The file field that was clicked last and still waits. */
  chooser(): FileChooser | null
  forgetChooser(): void
  console(since: number): Omit<ConsoleRead, 'ok' | 'state'>
  close(): Promise<void>
}

export interface Size {
  width: number
  height: number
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
  let isOver = false
  /** A saved login is being filled in, which only its own site may get. */
  let isFillingIn = false
  let chooser: { opened: FileChooser; wants: PageState['wantsFile'] } | null = null
  const pictures = openPictures()
  const lines = openConsoleLines()
  const shown = openShownSoFar()
  const read: Tab['read'] = new WeakMap()
  const ways = new WeakMap<Page, Ways>()
  const rests = new WeakMap<Page, ReturnType<typeof followRest>>()
  const gates = new Map<Page, Gate>()

  const tellNews = () => {
    deeds.tellChange()
    pictures.repeat()
  }
  const entries = openEntries(tellNews)
  const knownAt = openKnownAt(context, entries)
  const closePage = (page: Page) => gates.get(page)?.close() ?? page.close().catch(() => undefined)

  const pile = openPile(
    (page) => {
      pictures.show(page)
      deeds.tellChange()
    },
    // A window may close before anybody could look, so what it said last is kept.
    (page) => shown.note(addressOf(page), netOf(context).lastWordsOf(page)),
    whenEmpty,
  )
  const topPage = () => pile.top().page
  const leading = openLeading(who, {
    ...{ pile, gates, knownAt, begin, closePage, tellNews },
    isOver: () => isOver,
    isLogin: (next) => isFillingIn && unsaid.isIn(next.url + next.body),
  })
  const { isNobodys } = leading
  const asks = openPageAsks(
    say,
    pile,
    () => size,
    () => isOver,
    (sheet) => ways.set(sheet, followWays(sheet)),
  )
  const onlooker = lookOn(shown, () => pile.layers.at(-1)?.page)

  const tells = openTabTells({
    ...{ pile, gates, entries, downloads, pictures, whose: leading.whose },
    isLeaving: (page) => ways.get(page)?.isLeaving(),
    wantsFile: () => chooser?.wants,
  })
  const isHeld = () => tells.held().length > 0
  const isLeaving = () => leading.isComingUp() || (ways.get(topPage())?.isLeaving() ?? false)

  const deeds = inTurns({
    top: topPage,
    wayOf: (page) => ways.get(page),
    untilQuiet: (page, ...times) => rests.get(page)?.(...times),
    ...{ isLeaving, isHeld },
    isWeighing: () => [...gates.values()].some((gate) => gate.isWeighing()),
    isTyping: () => knownAt.driven()?.isTyping === true,
  })
  const { during, touch } = deeds
  /** The page in which the assistant is about to do something. */
  let drivenIn: Page | undefined
  const presses = openPresses(
    shown,
    () => [...gates.values()],
    () => gates.get(pile.layers.findLast(({ page }) => gates.has(page))?.page ?? topPage()),
    topPage,
    () => drivenIn ?? topPage(),
    touch,
  )

  let isOrdered = false
  const asPressed = openPicturesInTab(
    (page) => pile.layers[pile.layers.findIndex((layer) => layer.page === page) - 1]?.page,
  )
  const seenFirst =
    (press: Deed): Deed =>
    async (page, readFirst) => {
      // Each letter that is typed is a press. No question shows a half-typed text, so none is pictured.
      if (!knownAt.driven()?.isTyping) await asPressed.keep(page, isOrdered)
      return press(page, (news, goOn) => readFirst(news, seenFirst(goOn)))
    }

  const goes = openTabGoes({ context, pile, knownAt, leading, deeds, isHeld, closePage, replace })

  async function keepTo(sites: readonly string[] | undefined, isOrder = false): Promise<void> {
    const own = pile.layers.flatMap(({ page }) => (isNobodys(page) ? [] : page))
    isOrdered = isOrder
    knownAt.keepTo(sites, isOrder, own)
    await Promise.all(own.map((page) => gates.get(page)?.keep(sites !== undefined)))
  }

  function adopt(page: Page): void {
    const gate = openGate(page, tellNews, (next) => leading.handOver(page, way, next), shown.notePassing)
    gates.set(page, gate)
    const way = followWays(page, () => {
      tells.forgetTitle(page)
      asPressed.leave(page)
    })
    ways.set(page, way)
    if (knownAt.isKept() && !isNobodys(page)) leading.keepFirst(gate, way)
    rests.set(page, followRest(page, netOf(context).sharedWorkers, tells.resting))
    followSecrets(page, unsaid)
    asks.follow(page)
    lines.follow(page)
    page.setDefaultTimeout(longestAct)
    page.on('close', () => asPressed.leave(page))
    page.on('close', pile.take)
    page.on('popup', (popup) => {
      if (isOver || pile.isFull()) return void popup.close().catch(() => undefined)
      adopt(popup)
      knownAt.comeOf(page, popup)
      // While the assistant had the page, it was told to hold its windows. It may not have heard yet that the user has it now.
      if (!knownAt.isKept()) void popup.evaluate(keepPage, false).catch(() => undefined)
      pile.put({ page: popup }, page)
      leading.leaveWhatCame(popup)
      popup.setViewportSize(size).catch(() => undefined)
    })
    page.on('crash', () => void mourn(page).catch(() => pile.take(page)))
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
      if (pile.layers.length > 1 && page.url() === 'about:blank') page.close().catch(() => undefined)
    })
    // The title comes too late for the first pictures.
    page.on('domcontentloaded', (loaded) => {
      tells.hearTitle(loaded)
      onlooker.come(loaded)
    })
    page.on('framenavigated', (frame) => {
      if (frame !== page.mainFrame()) return
      chooser = null
      // Chromium lets no page go there by itself. Should one manage it, nobody sees what is in it.
      const url = frame.url()
      if (!/^(?:https?|about|blob|data|chrome-error):/i.test(url)) page.close().catch(() => undefined)
      leading.leaveWhatCame(page)
    })
  }

  async function begin(over?: Page, where = over?.context() ?? context): Promise<Page> {
    const page = await where.newPage()
    await page.setViewportSize(size)
    adopt(page)
    pile.put({ page }, over)
    return page
  }

  async function replace(page: Page): Promise<Page> {
    const fresh = await begin(page)
    void closePage(page)
    pile.take(page)
    return fresh
  }

  /** A page that took too much memory, or had Chromium stumble. Nothing can be done in it any more. */
  async function mourn(page: Page): Promise<void> {
    const address = addressOf(page)
    const fresh = await replace(page)
    const { yes } = await asks.ask(fresh, {
      from: hostOf(address) || say('page.this'),
      text: say('page.stopped'),
      yes: say('page.again'),
    })
    if (yes && address) await goes.goThere(fresh, address)
  }

  await begin()

  return {
    id,
    pictures,
    read,
    shown,
    top: topPage,
    state: tells.state,
    label: tells.label,
    wayTo: knownAt.wayTo,
    go(url, ...how) {
      asPressed.goTo(url)
      return goes.go(url, ...how)
    },
    back: goes.back,
    forward: goes.forward,
    reload: goes.reload,
    async resize(wanted) {
      // All tabs of a profile share one window, which may have the size of another tab. The browser skips a size that this tab has had before, so another one
      // goes first.
      const isAsked = wanted.width === size.width && wanted.height === size.height
      if (isAsked) await topPage().setViewportSize({ ...wanted, height: wanted.height + 1 })
      size = wanted
      await Promise.all(pile.layers.map(({ page }) => page.setViewportSize(size).catch(() => undefined)))
      // The keyboard of a phone may cover the lower half: the field with the cursor has to stay in view.
      await during((page) => page.evaluate(showFocus), 1000).catch(() => undefined)
    },
    during,
    arrived: deeds.arrived,
    rested: deeds.rested,
    touch,
    pressRead(press, control, isClick) {
      asPressed.aim(control ?? null)
      return presses.press(seenFirst(press), control, isClick)
    },
    async drive(press, where, isByHand = true) {
      // The gate of a window that has closed itself was kept until now, so that the app hears what it has sent.
      for (const [one, gate] of gates) if (one.isClosed() && gates.delete(one)) void gate.close()
      const { page, address } = pile.top()
      const { title = '', text = '', headings = [], elements = [], painted: drawn } = read.get(page) ?? {}
      const isQuestion = address !== undefined
      const more = { ...(drawn && { painted: drawn }), ...(isQuestion && { isQuestion }) }
      // A window that is written by the page below has no address of its own.
      const url = address ?? pile.layers.map((one) => addressOf(one.page)).findLast(Boolean) ?? ''
      const seen = { url, title, text, headings, elements, ...more }
      asPressed.beginAnew(press)
      if (press) onlooker.work()
      drivenIn = press ? page : undefined
      const now = press && { ...press, page: seen }
      isFillingIn = !press && !isByHand
      knownAt.drive(now, url)
      if (now) return void (await Promise.all([...gates.values()].map((gate) => gate.begin(now))))
      // Each gate lets go of what waits there. A page that is being left answers only then.
      await Promise.all([...gates].map(([one, gate]) => gate.leave(one === page ? where : null)))
      if (!isByHand) return
      await keepTo(undefined)
      await asPressed.letPass(page)
    },
    keepTo,
    async attend(opened) {
      onlooker.work()
      await gates.get(topPage())?.attend({ ...opened, page: { url: '', text: '' } })
    },
    isReached: presses.isReached,
    lookAway: () => Promise.all([...gates.values()].map((gate) => gate.lookAway())),
    isHeld,
    letRest(mayRest) {
      for (const gate of gates.values()) gate.letRest(mayRest)
    },
    isStuck: () => isLeaving() && isHeld(),
    async answer(id, say) {
      if (entries.answer(id, say === 'yes')) return 'out'
      const isAbout = (one: Gate) => [...one.held(), one.stayed()].some((about) => about?.id === id)
      const gate = [...gates.values()].find(isAbout)
      const { isAhead, asked, isGivenAway } = gate?.held().find((one) => one.id === id) ?? {}
      // Without a gate the question is gone by now, and a yes to it counts for nothing.
      if (say === 'yes' && gate) {
        knownAt.hearYes()
        asPressed.hearYes(isAhead === true)
      }
      // The user has agreed to something in one window, and the page below may send it.
      if (say === 'yes' && asked) for (const one of gates.values()) if (one !== gate) one.hearYes(asked, isAhead)
      // What is let out may lead on to a site that knows the user, and then they are asked about that. This answer must not wait for the next one.
      const entry = entries.next()
      const came = gate ? await Promise.race([gate.answer(id, say), entry]) : 'dropped'
      if (isAhead && came === 'out') await presses.goOn()
      // The user doesn't want to tell a site who they are, and its window lies over the page that they do want.
      const page = topPage()
      const isInTheWay = isGivenAway && page !== pile.layers[0]?.page && hostOf(addressOf(page)) === asked?.to
      if (say === 'no' && isInTheWay) await closePage(page)
      return came
    },
    async pictureFor(question, isAnew) {
      const one = tells.held().find(({ id }) => id === question)
      if (!one) throw new Refusal('NOT_FOUND', 'Nobody is asked that any more.')
      const isNow = isAnew || !isPressed(one)
      const picture = (!isNow && asPressed.kept()) || (await during((page) => asPressed.now(page, true), longestLook))
      if (!picture) throw new Refusal('PAGE', "That page can't be seen now.")
      return picture
    },
    chooser: () => chooser?.opened ?? null,
    forgetChooser() {
      chooser = null
    },
    console: lines.since,
    async close() {
      isOver = true
      onlooker.close()
      entries.drop()
      pictures.close()
      const pages = pile.clear().map(({ page }) => closePage(page))
      await Promise.all(pages)
      await knownAt.close().catch(() => undefined)
    },
  }
}

const showFocus = `{
  const field = document.activeElement
  if (field && field !== document.body) field.scrollIntoView({ block: 'nearest' })
}`
