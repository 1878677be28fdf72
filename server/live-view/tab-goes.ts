import { setTimeout as rest } from 'node:timers/promises'
import type { BrowserContext, Page } from 'playwright-core'
import { hostOf } from '#rules/pages/question-before-sending'
import { closedWay } from '../outside/way-out'
import type { Deeds } from './act/one-after-another'
import type { KnownAt, WayOut } from './as-whom/known-at'
import type { Leading } from './as-whom/lead-on'
import { netOf } from './hold/all-requests'
import { comesWithoutForm, historyOf, loadAgain } from './load-again'
import { leaveFailure, troubleOf } from './load-failures'
import type { Pile } from './pile'
import { Refusal } from './refusal'
import { addressOf } from './seen/snapshot'

/** How a tab goes to an address, back, forward, or to the same page once more. */
export interface TabGoes {
  /**
   * Comes back when the page can be read, or after that time at the latest. “led”: another site has named that address, so it opens as nobody's. “named”: the
   * user has named it, so it opens even if its link has ordered something before. `way`: a site has led there from another tab, which this one takes up.
   */
  go(url: string, milliseconds?: number, by?: 'led' | 'named', way?: WayOut): Promise<void>
  back(): Promise<void>
  forward(): Promise<void>
  reload(): Promise<void>
  /** Opens an address in this very page. */
  goThere(page: Page, url: string): Promise<unknown>
}

interface Surroundings {
  context: BrowserContext
  pile: Pile
  knownAt: KnownAt
  leading: Leading
  deeds: Pick<Deeds, 'untilHeld' | 'followed'>
  isHeld(): boolean
  closePage(page: Page): unknown
  /** Puts an empty page in its place. */
  replace(page: Page): Promise<Page>
}

/** In milliseconds. */
const longestLoad = 25_000
const longestGoing = { waitUntil: 'commit', timeout: longestLoad } as const

export function openTabGoes(given: Surroundings): TabGoes {
  const { context, pile, knownAt, leading, deeds, isHeld, closePage, replace } = given
  const { isNobodys, ownBelow } = leading

  /** A link that has ordered something as the user isn't opened a second time. In its place comes the page that it was pressed on. */
  const pageFor = (page: Page, url: string) => (isNobodys(page) ? url : netOf(context).done.pageFor(url))
  const goThere = (page: Page, url: string) => page.goto(pageFor(page, url), longestGoing)

  async function turnBack(page: Page, by: -1 | 1): Promise<void> {
    const [next = ''] = await historyOf(page, by)
    const turned = () => (by < 0 ? page.goBack(longestGoing) : page.goForward(longestGoing))
    const going = pageFor(page, next) === next ? turned() : goThere(page, next)
    await knownAt.send(page, going).catch(() => null)
  }

  /** A page whose scripts never end can't even be left. */
  async function responding(page: Page): Promise<Page> {
    const isAlive = await Promise.race([page.evaluate('true').catch(() => true), rest(2000, false, { ref: false })])
    return isAlive ? page : replace(page)
  }

  return {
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
        const answer = await deeds.untilHeld(
          knownAt.send(page, by === 'named' ? page.goto(url, longestGoing) : goThere(page, url)),
        )
        if (isHeld()) return
        if (answer?.headers()[closedWay]) {
          const inner = hostOf(page.url())
          await (before ? page.goBack(longestGoing) : page.goto('about:blank'))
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
    goThere,
  }
}
