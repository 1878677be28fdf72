import type { BrowserContext, Page } from 'playwright-core'
import { lvHost102 } from '#rules/pages/browser-address'
import type { Press } from '#rules/pages/press'
import { unpack } from '#rules/pages/read-request'
import { isKnownWith, isReadWith, isSignInAt } from '#rules/pages/site-of'
import { comesBack, endsOrder, isFrontPage, ordersMore, signsInFor } from '#rules/pages/whose-address'
import type { NextPage } from '../desks'
import { addressOf } from '../seen/snapshot'
import type { Entries } from './entries'
import { openPassages } from './passages'
import { hasTraces } from './traces'
import type { Ways } from './where-it-leads'

/** Where the user's own pages of one tab may be, and may lead as themselves. Everywhere else `lead-on.ts` goes on as nobody. */
export interface KnownAt {
  /** Only these sites may learn who the user is, with those at which `own` pages are already. Without any list all may. */
  keepTo(sites: readonly string[] | undefined, isOrder: boolean, own: readonly Page[]): void
  isKept(): boolean
  /** The site may know who comes. */
  has(url: string): boolean
  /** Their page may be there: the site may know them, or is one on the way to a payment. */
  mayBeAt(url: string): boolean
  /** Whether their page goes there as themselves. It may have to wait until the user has answered. Undefined where they have taken it over meanwhile. */
  leadsAsUser(from: Page, next: NextPage, hasAskedFor: Ways['hasAskedFor']): Promise<boolean | undefined>
  /** Whether a page of nobody's, to which theirs has led, may send them back there as themselves. */
  leadsBack(from: Page, next: NextPage): Promise<boolean | undefined>
  hearYes(): void
  /** Their page is about to go there, where somebody may be known already. */
  greet(url: string): Promise<void>
  /** Somebody does something there: the assistant, or the user without a press, whose page is at this address. */
  drive(press: Press | null, url: string): void
  /** What the assistant does there. */
  driven(): Press | null
  /** The tab goes to an address of its own, or to one where a site has led another tab of theirs. */
  setOut(way?: WayOut): void
  /** How a site has led there. */
  wayTo(url: string): WayOut | undefined
  /** Somebody has named where this page is going, or wants the one before it back: no site has chosen that. */
  send<Came>(page: Page, going: Promise<Came>): Promise<Came>
  /** Their page has come to where it is now. False where it may not stay. */
  arrive(page: Page): boolean
  /** A page of theirs has opened a window. */
  comeOf(opener: Page, opened: Page): void
  close(): Promise<void>
}

/** A site has led them to another one. */
export interface WayOut {
  /** The host that has done so. */
  by: string
  to: string
  at: number
  /** Where it has told the other one to lead them back. */
  told: string[]
  /** They sign in there. */
  isSignIn: boolean
}

/** Some other site than that of their page has chosen where it goes: that of a window or a frame, or a page of nobody's. */
const elsewhere = 'http://nobody.invalid/'

export function openKnownAt(context: BrowserContext, entries: Entries): KnownAt {
  const passages = openPassages(context)
  const sent = new Set<Page>()
  /** The latest address of each page. What it writes itself has none, nor has a window that is still empty: both do what was wanted there. */
  const willOf = new WeakMap<Page, string>()
  /** The sites that may know the user, with those at which they were themselves. */
  let known: readonly string[] | undefined
  let beenAt: string[] | undefined
  let named: readonly string[] = []
  /** Hosts to which their page went first, and whether those could tell nothing of who comes, and have been told nothing since. */
  const isUnknownAt = new Map<string, boolean>()
  /** They have said yes to going in there, where an order has led. */
  const entered: string[] = []
  let isOrder = false
  let driven: Press | null = null
  /** When the assistant began what it does there, when the user has said yes last, and what had begun when their page led on to another site. */
  let drivenAt = 0
  let agreedAt = 0
  let setOutAt = 0
  let passedAt = 0
  let waysOut: WayOut[] = []
  /** Which pages they have seen as themselves, and whether that needed no yes. */
  const beenTo = new Map<string, boolean>()

  /** By now some site may have learnt it. */
  const tellWho = () => {
    for (const host of isUnknownAt.keys()) isUnknownAt.set(host, false)
  }

  const isIn = (hosts: readonly string[], url: string) => hosts.some((host) => isKnownWith(host, url))
  const has = (url: string) => !known || known.some((host) => (isOrder ? isKnownWith : isReadWith)(host, url))
  const mayBeAt = (url: string) => has(url) || isIn(entered, url) || passages.has(url)
  /** Their yes to going in there was for an order. */
  const isKnown = (url: string) => has(url) || (isOrder && isIn(entered, url))
  const isAgreed = () => agreedAt > setOutAt
  const hasOrdered = () => isOrder && isAgreed()
  /** As a rule it is whoever is paid. What they agree to there holds until they are back. */
  const isLedTo = (url: string) =>
    isIn(
      waysOut.map(({ to }) => lvHost102(to)),
      url,
    )
  const signsIn = (url: string) => isSignInAt(url) && has(url)

  /**
   * Whoever opens an invitation or “order again” as themselves has agreed to it by that alone. So an address that another site has chosen, by whatever way
   * it leads there, opens as the user only in these cases, and else after a yes to that very address.
   */
  function isFree(next: NextPage, by: string | undefined): boolean | 'once read' {
    const { url, method } = next
    // Somebody has named it, or its own site leads there.
    if (by === undefined || isKnownWith(lvHost102(by), url)) return true
    // They sign in there for the site that sends them, or have let it in for that alone.
    const isLetIn = named.some((host) => host.includes('/') && isKnownWith(host, url))
    if (signsInFor([by], url, isLetIn)) return true
    const isBack = isWayBack(next)
    // The front page is everybody's, and what they have seen there without a yes does nothing new.
    return isBack === true || (method === 'GET' && (isFrontPage(url) || beenTo.get(url) === true)) || isBack
  }

  /**
   * Once, and as it was told. Who was paid or signs them in may have something to add. Where nothing was told, who was paid leads to
   * the end of that order: but a site that knows them may only have been read, and has been paid where they have said yes there.
   */
  function isWayBack({ url, method }: NextPage): boolean | 'once read' {
    const isPaid = hasOrdered()
    const way = waysOut.findLast((one) => {
      const isAgreedThere = isPaid && (!isKnown(one.to) || agreedAt > one.at)
      // Some take whoever signs in to a sign-in of their own, and many by a form, which hardly any names.
      const isSignedIn = one.isSignIn && (method === 'POST' || signsInFor([one.to], url, true))
      const isEnd = one.isSignIn ? !ordersMore(url) : isAgreedThere && endsOrder(url, one.to)
      if (isSignedIn || (one.told.length === 0 && isEnd)) return isKnownWith(one.by, url)
      const mayAdd = isPaid || one.isSignIn
      return (mayAdd || method === 'GET') && one.told.some((told) => comesBack(told, url, mayAdd))
    })
    waysOut = waysOut.filter((one) => one !== way)
    const isTold = !way || way.isSignIn || way.told.length > 0
    return isTold ? way !== undefined : endsOrder(url, way.to)
  }

  /**
   * Nobody says where another site is to lead, other than back to their own. Who has named an address had it from the page before. Without any, only a
   * sign-in can be on the way to somewhere else.
   */
  function leave({ url, method, body, headers }: NextPage, at: string | undefined, isNamed: boolean): void {
    const isSignIn = signsIn(url)
    const told = unpack('page', method, url, body, headers)
      .values.map(([, text]) => text)
      .filter((text) => /^https?:/i.test(text) && (at === undefined ? isSignIn : isKnownWith(lvHost102(at), text)))
    const by = lvHost102(at ?? told[0] ?? '')
    const isOut = by !== '' && !isKnownWith(by, url) && (told.length > 0 || !isNamed)
    if (isOut) waysOut = [...waysOut.filter(({ to }) => to !== url), { by, to: url, at: Date.now(), told, isSignIn }]
  }

  /**
   * They are asked where another site sends them on, or a link was read that leads there. What a page does by its own script goes on as nobody's without
   * a question, as does what nobody has begun at a part of that very site.
   */
  async function mayLead(from: Page, next: NextPage, by: string | undefined): Promise<boolean | undefined> {
    const may = isFree(next, by)
    if (may === true) return true
    // As the way back from a site that has asked about cookies first: nobody is bound there.
    if (next.method === 'GET' && isUnknownAt.get(lvHost102(next.url))) return true
    const isSentOn = next.by !== undefined && !isKnownWith(lvHost102(next.by), next.url)
    const isAsked = next.method === 'GET' && (may !== false || isSentOn || isReadLink(next.url))
    return isAsked && entries.ask(next.url, driven?.label ?? '', from, may !== false)
  }
  /** Somebody has read where it leads, and then pressed it. */
  const isReadLink = (to: string) =>
    driven?.hasReader === true &&
    driven.page.elements?.find(({ text, href = '' }) => text === driven?.label && /^https?:/.test(href))?.href === to

  /**
   * An order leads to whoever is paid, and on to a bank. They are asked first where that could tell who comes, once they have said yes to something, and
   * for a window: nobody's couldn't tell the page below it that all is paid.
   */
  async function mayPass(from: Page, url: string): Promise<boolean | undefined> {
    if (!(isOrder || isAgreed())) return false
    if (passages.has(url) || (await passages.open(url))) return true
    const may = isOrder && (isAgreed() || !addressOf(from)) && (await entries.ask(url, driven?.label ?? '', from))
    if (may) entered.push(lvHost102(url))
    return may
  }

  return {
    keepTo(sites, isForOrder, own) {
      isOrder = isForOrder
      // Whoever had the page in the middle of a payment goes all the way back as themselves.
      const onTheWay = isOrder ? passages.hosts() : []
      beenAt = sites && (beenAt ?? [...own.map((page) => lvHost102(addressOf(page))).filter(Boolean), ...onTheWay])
      known = sites && [...sites, ...beenAt!]
      named = sites ?? []
    },
    isKept: () => known !== undefined,
    has,
    mayBeAt,
    async leadsAsUser(from, asked, hasAskedFor) {
      const isNew = asked.isWindow || !addressOf(from)
      const isOwn = asked.by !== undefined || sent.has(from) || isNew || (await hasAskedFor(asked.url))
      const next = isOwn ? asked : { ...asked, by: elsewhere }
      const by = next.by ?? (sent.has(from) ? undefined : willOf.get(from))
      const { url } = next
      // Some send their members on to a part of their own, such as “my.”, as the address opens that somebody has named.
      const isSentOn = next.by !== undefined && has(next.by) && willOf.get(from) === undefined
      if (isSentOn && !has(url) && isIn(known ?? [], url)) {
        beenAt?.push(lvHost102(url))
        known = [...known!, lvHost102(url)]
      }
      if (by === undefined || (by !== elsewhere && !isLedTo(by))) setOutAt = drivenAt
      // Who is led back has been there, and that is no way out of where they were.
      const isBack = waysOut.some((way) => isKnownWith(way.by, url))
      const may = isKnown(url) ? await mayLead(from, next, by) : await mayPass(from, url)
      if (!isBack) leave(next, next.by ?? willOf.get(from), by === undefined)
      return may
    },
    async leadsBack(from, next) {
      // Two sites may send each other whoever comes, without an end.
      const isAgain = passedAt === drivenAt && !hasOrdered()
      passedAt = drivenAt
      return !isAgain && !sent.has(from) && mayLead(from, next, elsewhere)
    },
    hearYes() {
      agreedAt = Date.now()
      tellWho()
    },
    async greet(url) {
      const host = lvHost102(url)
      if (!known || !host || isUnknownAt.has(host)) return
      isUnknownAt.set(host, false)
      const isKnownThere = await hasTraces(context, [new URL('/', url).href]).catch(() => true)
      isUnknownAt.set(host, !isKnownThere)
    },
    drive(press, url) {
      driven = press
      drivenAt = Date.now()
      if (!press || press.filled.length > 0 || /file|code/.test(press.kind)) tellWho()
      if (press) return
      passages.giveUp(url)
      entries.drop()
    },
    driven: () => driven,
    setOut(way) {
      setOutAt = drivenAt
      waysOut = way ? [{ ...way, isSignIn: signsIn(way.to) }] : []
    },
    wayTo: (url) => waysOut.findLast(({ to }) => to === url),
    send(page, going) {
      sent.add(page)
      return going.finally(() => sent.delete(page))
    },
    arrive(page) {
      const url = page.url()
      willOf.set(page, url)
      beenTo.set(url, beenTo.get(url) !== false && !isAgreed())
      if (!passages.has(url) && has(url)) passages.giveUp(url)
      return mayBeAt(url)
    },
    comeOf(opener, opened) {
      const by = willOf.get(opener)
      if (by !== undefined) willOf.set(opened, by)
    },
    close: passages.close,
  }
}
