import { setTimeout as rest } from 'node:timers/promises'
import type { ElementHandle, FileChooser, Page } from 'playwright-core'
import type { Press } from '#rules/pages/press'
import { hostOf } from '#rules/pages/question-before-sending'
import type { ConsoleRead, HeldAnswered, PageSnapshot, PageState, PartPictured } from '#rules/wire/live-view-routes'
import { closedWay } from '../outside/way-out'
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
import { openConsoleLines } from './console-lines'
import type { Downloads } from './downloads'
import { type Deed, openPresses } from './gate/press-read'
import type { SayAhead } from './gate/waiting-questions'
import { netOf } from './hold/all-requests'
import { type Gate, openGate, type Where } from './hold/hold-requests'
import { keepPage } from './hold/hold-windows'
import { comesWithoutForm, historyOf, loadAgain } from './load-again'
import { leaveFailure, troubleOf } from './load-failures'
import { openPictures, type Pictures } from './pictures'
import { openPile } from './pile'
import { Refusal } from './refusal'
import { longestLook, openAsPressed } from './seen/as-pressed'
import { lookOn } from './seen/look-on'
import { openShownSoFar, type ShownSoFar } from './seen/shown-so-far'
import { addressOf } from './seen/snapshot'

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
  pressRead(press: Deed, control?: ElementHandle<Element> | null, isClick?: boolean): Promise<void>
  /** The page believes that it is left for a moment. */
  lookAway(): Promise<unknown>
  /** Something that the page wants to send waits for an answer. */
  isHeld(): boolean
  /** What nobody waits for may wait itself. Else it is asked about, too. */
  letRest(mayRest: boolean): void
  /** It waits to be left, and can't be read meanwhile. */
  isStuck(): boolean
  answer(id: number, say: SayAhead): Promise<HeldAnswered['came']>
  /** What whoever is asked that would see in the page: as it is now, or was when something was pressed that has been done already. */
  /** `isAnew`: as it stands by now, and not as it was pressed. */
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

const longestLoad = 25_000
const longestGoing = { waitUntil: 'commit', timeout: longestLoad } as const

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
  /** A login of theirs, which is for its own site alone. */
  let isFillingIn = false
  let chooser: { opened: FileChooser; wants: PageState['wantsFile'] } | null = null
  const pictures = openPictures()
  const lines = openConsoleLines()
  const shown = openShownSoFar()
  const read: Tab['read'] = new WeakMap()
  const ways = new WeakMap<Page, Ways>()
  const rests = new WeakMap<Page, ReturnType<typeof followRest>>()
  const titles = new WeakMap<Page, string>()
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
    // It may have closed before anybody could look.
    (page) => shown.note(addressOf(page), netOf(context).lastWordsOf(page)),
    whenEmpty,
  )
  const topPage = () => pile.top().page
  const leading = openLeading(who, {
    ...{ pile, gates, knownAt, begin, closePage, tellNews },
    isOver: () => isOver,
    isLogin: (next) => isFillingIn && unsaid.isIn(next.url + next.body),
  })
  const { isNobodys, ownBelow } = leading
  const asks = openPageAsks(
    say,
    pile,
    () => size,
    () => isOver,
    (sheet) => ways.set(sheet, followWays(sheet)),
  )
  const onlooker = lookOn(shown, () => pile.layers.at(-1)?.page)

  const allOf = <Kind>(pick: (gate: Gate) => Kind[]) => [...gates.values()].flatMap(pick)
  const heldNow = () => [...allOf((gate) => gate.held()), ...entries.held()]
  const isHeld = () => heldNow().length > 0
  const resting = () => allOf((gate) => [...gate.resting()])
  const isLeaving = () => leading.isComingUp() || (ways.get(topPage())?.isLeaving() ?? false)

  const deeds = inTurns({
    top: topPage,
    wayOf: (page) => ways.get(page),
    untilQuiet: (page, ...times) => rests.get(page)?.(...times),
    ...{ isLeaving, isHeld },
    isWeighing: () => [...gates.values()].some((gate) => gate.isWeighing()),
    isTyping: () => knownAt.driven()?.isTyping === true,
  })
  const { during, untilHeld, touch } = deeds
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
  const asPressed = openAsPressed(
    (page) => pile.layers[pile.layers.findIndex((layer) => layer.page === page) - 1]?.page,
  )
  const seenFirst =
    (press: Deed): Deed =>
    async (page, readFirst) => {
      // Of what is typed only the end counts.
      if (!knownAt.driven()?.isTyping) await asPressed.keep(page, isOrdered)
      return press(page, (news, goOn) => readFirst(news, seenFirst(goOn)))
    }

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
  const waits = () => {
    const held = heldNow()
    const stayed = [...gates.values()].map((gate) => gate.stayed()).findLast(Boolean)
    const rests = resting().length > 0 && { rests: true as const }
    return { ...(held.length > 0 && { held }), ...rests, ...(stayed && { stayed }) }
  }
  const sendings = () => {
    const sent = allOf((gate) => gate.sent())
    const hasSaidMore = [...gates.values()].some((gate) => gate.hasSaidMore())
    return { ...waits(), ...(sent.length > 0 && { sent }), ...(hasSaidMore && { hasSaidMore: true as const }) }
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

  /** What a link has done there as the user isn't done once more. */
  const pageFor = (page: Page, url: string) => (isNobodys(page) ? url : netOf(context).done.pageFor(url))
  const goThere = (page: Page, url: string) => page.goto(pageFor(page, url), longestGoing)
  async function turnBack(page: Page, by: -1 | 1): Promise<void> {
    const [next = ''] = await historyOf(page, by)
    const turned = () => (by < 0 ? page.goBack(longestGoing) : page.goForward(longestGoing))
    const going = pageFor(page, next) === next ? turned() : goThere(page, next)
    await knownAt.send(page, going).catch(() => null)
  }

  async function keepTo(sites: readonly string[] | undefined, isOrder = false): Promise<void> {
    const own = pile.layers.flatMap(({ page }) => (isNobodys(page) ? [] : page))
    isOrdered = isOrder
    knownAt.keepTo(sites, isOrder, own)
    await Promise.all(own.map((page) => gates.get(page)?.keep(sites !== undefined)))
  }

  function adopt(page: Page): void {
    const gate = openGate(page, tellNews, (next) => leading.handOver(page, way, next), shown.notePassing)
    gates.set(page, gate)
    const way = followWays(page, () => titles.delete(page))
    ways.set(page, way)
    if (knownAt.isKept() && !isNobodys(page)) leading.keepFirst(gate, way)
    rests.set(page, followRest(page, netOf(context).sharedWorkers, resting))
    followSecrets(page, unsaid)
    asks.follow(page)
    lines.follow(page)
    page.setDefaultTimeout(longestAct)
    page.on('close', pile.take)
    page.on('popup', (popup) => {
      if (isOver || pile.isFull()) return void popup.close().catch(() => undefined)
      adopt(popup)
      knownAt.comeOf(page, popup)
      // Its page may not have heard yet that the user has it, and that nobody holds its windows any more.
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
      void titleOf(loaded).then(() => pictures.repeat())
      onlooker.come(loaded)
    })
    page.on('framenavigated', (frame) => {
      if (frame !== page.mainFrame()) return
      chooser = null
      asPressed.leave(page)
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

  /** A page whose scripts never end can't even be left. */
  async function responding(page: Page): Promise<Page> {
    const isAlive = await Promise.race([page.evaluate('true').catch(() => true), rest(2000, false, { ref: false })])
    return isAlive ? page : replace(page)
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
    if (yes && address) await goThere(fresh, address)
  }

  await begin()

  return {
    id,
    pictures,
    read,
    shown,
    top: topPage,
    async state() {
      const { page, address } = pile.top()
      return {
        url: address ?? addressOf(page),
        title: await titleOf(page),
        ...leading.whose(page),
        ...wants(),
        ...sendings(),
      }
    },
    label() {
      const { page, address } = pile.top()
      const { held, ...waiting } = waits()
      // With each picture of the page goes who is asked, and not all that stands there.
      const asked = held?.map(({ clue, ...one }) => one)
      return {
        url: address ?? addressOf(page),
        title: titles.get(page) ?? '',
        ...leading.whose(page),
        ...wants(),
        ...waiting,
        ...(asked && { held: asked }),
      }
    },
    wayTo: knownAt.wayTo,
    async go(url, milliseconds = 8000, by = undefined, way = undefined) {
      const isLed = by === 'led'
      const above = await responding(pile.withoutQuestions())
      const own = isLed ? undefined : ownBelow(above, url)
      const there = own ? pile.uncover(own, closePage) : above
      const isStranger = !isNobodys(there) && (isLed || !knownAt.mayBeAt(url))
      knownAt.setOut(way)
      const page = isStranger ? await leading.beginAsNobody(there, url) : there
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
        if (!trouble) return deeds.followed()
        // What was there before is of more use than the browser's own page about the failure.
        if (before) await leaveFailure(page)
        else if (isStranger) await closePage(page)
        throw trouble
      }
    },
    async back() {
      const page = pile.withoutQuestions()
      // Before its first page each tab was empty, and nobody wants to go there.
      if ((await historyOf(page, -1)).some((url) => /^https?:/.test(url))) await turnBack(page, -1)
      else if (pile.layers.some((layer) => layer.page !== page && addressOf(layer.page))) await closePage(page)
    },
    async forward() {
      await turnBack(pile.withoutQuestions(), 1)
    },
    async reload() {
      const page = pile.withoutQuestions()
      const address = addressOf(page)
      const alive = await responding(page)
      if (alive !== page || pageFor(page, address) !== address) return void (address && (await goThere(alive, address)))
      if ((await loadAgain(page, longestLoad)) || (await comesWithoutForm(page, () => goThere(page, address)))) return
      throw new Refusal('PAGE', 'That page only comes when its form is sent once more, so it stays as it is.')
    },
    async resize(wanted) {
      // All tabs of a profile lie in one window, and its size was last that of another. What is believed to be so is not set.
      const isAsked = wanted.width === size.width && wanted.height === size.height
      if (isAsked) await topPage().setViewportSize({ ...wanted, height: wanted.height + 1 })
      size = wanted
      await Promise.all(pile.layers.map(({ page }) => page.setViewportSize(size).catch(() => undefined)))
      // The keyboard of a phone has taken the lower half: what is written in stays in view.
      await during((page) => page.evaluate(showFocus), 1000).catch(() => undefined)
    },
    during,
    arrived: deeds.arrived,
    rested: deeds.rested,
    touch,
    pressRead(press, control, isClick) {
      asPressed.aim(topPage(), control ?? null)
      return presses.press(seenFirst(press), control, isClick)
    },
    async drive(press, where, isByHand = true) {
      // What a window has sent that has closed itself was still to be told.
      for (const [one, gate] of gates) if (one.isClosed() && gates.delete(one)) void gate.close()
      const { page, address } = pile.top()
      const { title = '', text = '', headings = [], elements = [], painted: drawn } = read.get(page) ?? {}
      const isQuestion = address !== undefined
      const more = { ...(drawn && { painted: drawn }), ...(isQuestion && { isQuestion }) }
      // A window that is written by the page below has no address of its own.
      const url = address ?? pile.layers.map((one) => addressOf(one.page)).findLast(Boolean) ?? ''
      const seen = { url, title, text, headings, elements, ...more }
      asPressed.beginAnew()
      if (press) onlooker.work()
      drivenIn = press ? page : undefined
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
      // They may have answered what no longer waits.
      if (say === 'yes' && gate) knownAt.hearYes()
      // What a window was told the page below it may send.
      if (say === 'yes' && asked) for (const one of gates.values()) if (one !== gate) one.hearYes(asked, isAhead)
      // The answer may put that question at once.
      const entry = entries.next()
      const came = gate ? await Promise.race([gate.answer(id, say), entry]) : 'dropped'
      if (isAhead && came === 'out') await presses.goOn()
      // The window of a site that is to hear nothing of them only lies over what was wanted.
      const page = topPage()
      const isInTheWay = isGivenAway && page !== pile.layers[0]?.page && hostOf(addressOf(page)) === asked?.to
      if (say === 'no' && isInTheWay) await closePage(page)
      return came
    },
    async pictureFor(question, isAnew) {
      const one = heldNow().find(({ id }) => id === question)
      if (!one) throw new Refusal('NOT_FOUND', 'Nobody is asked that any more.')
      const isNow = isAnew || one.isAhead || one.isByPage || one.isSince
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
