import type { BrowserContext, Page } from 'playwright-core'
import { lvHost102 } from '#rules/pages/browser-address'
import type { Press } from '#rules/pages/needs-yes'
import { unpack } from '#rules/pages/read-request'
import { isKnownWith, isReadWith } from '#rules/pages/site-of'
import { comesBack, isAnothers } from '#rules/pages/whose-address'
import type { NextPage } from './all-requests'
import type { Entries } from './entries'
import { openPassages } from './passages'
import { addressOf } from './snapshot'
import type { Ways } from './where-it-leads'

/** Nobody says where another site is to lead, other than back to their own. */
const waysBackIn = ({ method, url, body, headers }: NextPage, by: string | undefined) =>
  unpack('page', method, url, body, headers)
    .values.map(([, text]) => text)
    .filter((text) => /^https?:/i.test(text) && (by === undefined || isKnownWith(lvHost102(by), text)))

/** Where the user's own pages of one tab may be, and may lead as themselves. Everywhere else `tab.ts` goes on as nobody. */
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
  /** Somebody does something there: the assistant, or the user without a press, whose page is at this address. */
  drive(press: Press | null, url: string): void
  /** What the assistant does there. */
  driven(): Press | null
  /** The tab goes to an address of its own. */
  setOut(): void
  /** Somebody has named where this page is going, or wants the one before it back: no site has chosen that. */
  send<Came>(page: Page, going: Promise<Came>): Promise<Came>
  /** Their page has come to where it is now. False where it may not stay. */
  arrive(page: Page): boolean
  /** A page of theirs has opened a window. */
  comeOf(opener: Page, opened: Page): void
  close(): Promise<void>
}

/** Another site has led their page on, from a window or from a frame. */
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
  let isOrder = false
  let driven: Press | null = null
  /** When the assistant began what it does there, when the user has said yes last, and what had begun when their page led on to another site. */
  let drivenAt = 0
  let agreedAt = 0
  let setOutAt = 0

  const has = (url: string) => !known || known.some((host) => (isOrder ? isKnownWith : isReadWith)(host, url))
  /** Or one that lies below those. */
  const isPart = (url: string) => !known || known.some((host) => isKnownWith(host, url))
  const mayBeAt = (url: string) => has(url) || passages.has(url)
  /** Where their own page has told another site to send them back to. */
  let waysBack: string[] = []
  const isToldBack = (url: string) => waysBack.some((told) => comesBack(told, url))
  /** Which pages they have seen as themselves, and whether that needed no yes: then opening one again does nothing new. */
  const beenTo = new Map<string, boolean>()
  let passedAt = 0
  const letIn = (url: string) => {
    beenAt?.push(lvHost102(url))
    known = known && [...known, lvHost102(url)]
  }
  const isAgreed = () => agreedAt > setOutAt
  const setOut = () => {
    setOutAt = drivenAt
  }
  /** Somebody has read where it leads, and then pressed it. */
  const isReadLink = (to: string) =>
    driven?.isUnread === true &&
    driven.page.elements?.find(({ text, href = '' }) => text === driven?.label && /^https?:/.test(href))?.href === to

  /** Where it goes from there another site chooses. That holds where an order has led also once the user has done something there. */
  const isStranger = (url: string) =>
    !isPart(url) || (passages.has(url) && !named.some((host) => isKnownWith(host, url)))
  /** They have been let in there together with a site, to sign in. */
  const isSignIn = (url: string) => named.some((host) => host.includes('/') && isKnownWith(host, url))
  /** Both may know the user. Still neither says what they do at the other. */
  const isChosen = (by: string, to: string) => isAnothers(to, [by]) && ![by, to].some(isSignIn) && !isToldBack(to)
  /**
   * Some sites send whoever comes through another one first, such as a waiting room or a sign-in. They tell it as a rule where to send them back, and who
   * doesn't pay after all comes back to where they were. Else the user is asked, with that address, since the other one has chosen it.
   */
  async function mayPassThrough(from: Page, { url, method, by }: NextPage): Promise<boolean | undefined> {
    if (method !== 'GET' || sent.has(from)) return false
    const at = willOf.get(from)
    const isRead = at !== undefined && isReadLink(url)
    const isPassedOn =
      by !== undefined && (isStranger(by) || isChosen(by, url)) && (at !== undefined || !addressOf(from))
    if (isToldBack(url) || (isRead ? beenTo.has(url) : isPassedOn && beenTo.get(url))) return true
    return (isRead || isPassedOn) && entries.ask(url, driven?.label ?? '', from)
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
    /**
     * An order leads to whoever is paid, and on to a bank. From there back to a site that knows them it leads as themselves only after a yes, or by a
     * link that was read: else anybody could have something ordered by sending them there.
     */
    async leadsAsUser(from, asked, hasAskedFor) {
      const isNew = asked.isWindow || !addressOf(from)
      const isOwn = asked.by !== undefined || sent.has(from) || isNew || (await hasAskedFor(asked.url))
      const next = isOwn ? asked : { ...asked, by: elsewhere }
      const { url: to, by = willOf.get(from) } = next
      const isLed = by !== undefined && isStranger(by) && !sent.has(from)
      if (!isLed) setOut()
      // Some send their members on to a part of their own, such as “my.”, as the address opens that somebody has named.
      const isSentOn = next.by !== undefined && has(next.by) && willOf.get(from) === undefined
      if (isSentOn && isPart(to) && !has(to)) letIn(to)
      const isOthers = by !== undefined && !sent.has(from) && isChosen(by, to)
      if (!isLed && (isOthers || !has(to))) waysBack = waysBackIn(next, by)
      if (has(to)) return !(isLed || isOthers) || isAgreed() || mayPassThrough(from, next)
      if (!(isOrder || isAgreed())) return false
      if (passages.has(to) || (await passages.open(to))) return true
      // Nobody's window couldn't tell the page below that all is paid.
      const isAsked = isOrder && (isAgreed() || !addressOf(from))
      const may = isAsked && (await entries.ask(to, driven?.label ?? '', from))
      if (may) passages.allow(to)
      return may
    },
    async leadsBack(from, next) {
      if (isOrder && isAgreed()) return true
      // Two sites may send each other whoever comes, without an end.
      const isFirst = passedAt !== drivenAt
      passedAt = drivenAt
      return isFirst && mayPassThrough(from, next)
    },
    hearYes() {
      agreedAt = Date.now()
    },
    drive(press, url) {
      driven = press
      drivenAt = Date.now()
      if (press) return
      passages.giveUp(url)
      entries.drop()
    },
    driven: () => driven,
    setOut,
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
