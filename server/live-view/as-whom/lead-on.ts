import type { BrowserContext, Page } from 'playwright-core'
import { asNobody } from '#rules/pages/browser-profiles'
import { hostOf } from '#rules/pages/question-before-sending'
import type { PageState } from '#rules/wire/live-view-routes'
import type { NextPage } from '../desks'
import type { Gate } from '../hold/hold-requests'
import { inTime } from '../in-time'
import type { Pile } from '../pile'
import { addressOf } from '../seen/snapshot'
import type { KnownAt } from './known-at'
import type { Ways } from './where-it-leads'

/** Whose its pages are. */
export interface Who {
  profile: string
  context: BrowserContext
  /** Where nobody knows them. Missing where that is so from the start. */
  asNobody?(): Promise<BrowserContext>
}

/** Where a page of the user's leads to a site that isn't to know them, that opens as nobody's on top of it. */
export interface Leading {
  isNobodys(page: Page): boolean
  whose(page: Page): Pick<PageState, 'profile' | 'ledTo'>
  /** A page is just coming up. */
  isComingUp(): boolean
  /** It lies on the page that has led there, as a new window does. */
  beginAsNobody(over: Page, url: string): Promise<Page>
  /** The user's own page, where one of nobody's goes back to a site that may know them. */
  ownBelow(page: Page, url: string): Page | undefined
  /** True where the page itself doesn't go there. */
  handOver(page: Page, way: Ways, next: NextPage): Promise<boolean>
  /** It has come without asking the net. */
  leaveWhatCame(page: Page): void
  /** A window waits until it is known where it may lead, and only then goes where it was to go. */
  keepFirst(gate: Gate, way: Ways): void
}

export interface TabParts {
  pile: Pile
  gates: ReadonlyMap<Page, Gate>
  knownAt: KnownAt
  isOver(): boolean
  begin(over: Page | undefined, where: BrowserContext): Promise<Page>
  closePage(page: Page): unknown
  tellNews(): void
  /** A login of theirs is in what goes there, which is for its own site alone. */
  isLogin(next: NextPage): boolean
}

const longestLoad = 25_000
const longestKeeping = 2000
const going = { waitUntil: 'commit', timeout: longestLoad } as const

export function openLeading(who: Who, tab: TabParts): Leading {
  const { pile, gates, knownAt, isOver, begin, closePage, tellNews, isLogin } = tab
  /** So many pages are just coming up, and where the latest began that is nobody's. */
  let comingUp = 0
  let ledTo = ''

  const isNobodys = (page: Page) => !who.asNobody || page.context() !== who.context

  async function beginAsNobody(over: Page, url: string): Promise<Page> {
    const isThere = pile.layers.some((layer) => layer.page === over)
    const page = await begin(isThere ? over : undefined, await who.asNobody!())
    ledTo = url
    const driven = knownAt.driven()
    if (driven) await gates.get(page)!.begin(driven)
    return page
  }

  function ownBelow(page: Page, url: string): Page | undefined {
    if (!isNobodys(page) || !knownAt.isKept() || !knownAt.has(url)) return undefined
    return pile.layers.findLast((layer) => !layer.dismiss && !isNobodys(layer.page))?.page
  }

  async function leadOn(from: Page, next: NextPage): Promise<void> {
    if (isOver() || pile.isFull()) return next.out?.fail()
    comingUp += 1
    try {
      // What was done by that isn't done a second time as the user.
      const page = await beginAsNobody(from, next.method === 'GET' && !next.out?.isDeed ? next.url : '')
      if (isOver()) return void closePage(page)
      await gates.get(page)!.goFor(next)
      await page.goto(next.url, going).catch(() => undefined)
      // A window that was to show nothing else.
      if (from !== pile.layers[0]?.page && !knownAt.mayBeAt(addressOf(from))) void closePage(from)
    } catch {
      next.out?.fail()
    } finally {
      comingUp -= 1
      tellNews()
    }
  }

  /** Whoever was paid as nobody's sends them back to the page that has led there. What a form says goes out as nobody's, as between any two sites. */
  async function comeBack(page: Page, next: NextPage): Promise<boolean> {
    const own = next.method === 'GET' ? ownBelow(page, next.url) : undefined
    if (!own) return false
    comingUp += 1
    const isTheirs = await knownAt.leadsBack(page, next).catch(() => false)
    comingUp -= 1
    if (!isTheirs || own.isClosed()) return false
    void knownAt.send(own, pile.uncover(own, closePage).goto(next.url, going)).catch(() => undefined)
    return true
  }

  return {
    isNobodys,
    whose: (page) => ({
      ...(who.profile && { profile: isNobodys(page) ? asNobody(who.profile) : who.profile }),
      ...(who.asNobody && ledTo && isNobodys(page) && { ledTo }),
    }),
    isComingUp: () => comingUp > 0,
    beginAsNobody,
    ownBelow,
    async handOver(page, way, next) {
      if (isNobodys(page)) return comeBack(page, next)
      if (!knownAt.isKept()) return false
      comingUp += 1
      // A link to a file to be kept asks for no page, but says whence it comes.
      const { Referer: from = '' } = next.headers
      const hasAskedFor = async (url: string) =>
        (from !== '' && hostOf(from) === hostOf(addressOf(page))) || way.hasAskedFor(url)
      // The browser may be about to close.
      const isTheirs = await knownAt.leadsAsUser(page, next, hasAskedFor).catch(() => false)
      comingUp -= 1
      // Who has taken it over meanwhile finds it as it was, and goes on from there.
      if (isTheirs === false && !page.isClosed() && !isLogin(next)) void leadOn(page, next)
      return !isTheirs
    },
    leaveWhatCame(page) {
      const url = page.url()
      const isStranger = /^https?:/i.test(url) && !isNobodys(page) && !knownAt.arrive(page)
      if (isStranger) void leadOn(page, { url, method: 'GET', body: '', headers: {} })
    },
    async keepFirst(gate, way) {
      comingUp += 1
      const kept = gate.keep(true).then(() => way.known())
      await inTime(kept, longestKeeping)
      comingUp -= 1
    },
  }
}
