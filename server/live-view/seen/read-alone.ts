import { setTimeout as pause } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { htmlToText } from '#rules/answers/research'
import { pageState88 } from '#rules/pages/page-state'
import { extractOffer106 } from '#rules/pages/shop-offer'
import { unseenOnPage } from '#rules/pages/shown-in-mail'
import type { PageSeen } from '#rules/time/watched-pages'
import { withPlainSigns } from '../../outside/signs'
import { inTime } from '../in-time'
import { Refusal } from '../refusal'
import type { Worker } from '../worker'

/** In milliseconds, until a page has come and until its scripts have filled it in. */
const patience = { come: 15_000, filled: 6_000, between: 500, markup: 2_000 }
/** Nobody's own: it is signed in nowhere. */
const reader = { owner: 'reader', profile: 'reader', language: '' }

/**
 * A page as a browser shows it, for whoever only wants to know what it says. Until that is enough, its scripts get some
 * more time. Null where no browser can open it.
 */
export async function readAlone(
  worker: Worker,
  url: string,
  isEnough: (page: PageSeen) => boolean,
): Promise<PageSeen | null> {
  if (worker.trouble()) return null
  try {
    const address = await worker.address(url)
    const session = await worker.open(reader.owner, { ...reader, url: address })
    try {
      await session.tab.go(address, patience.come)
      await session.tab.rested(patience.filled)
      const until = Date.now() + patience.filled
      let seen = await seenIn(session.tab.top())
      while (!isEnough(seen) && Date.now() < until) {
        await pause(patience.between)
        seen = await seenIn(session.tab.top())
      }
      return seen
    } finally {
      await worker.end(session)
    }
  } catch (error) {
    // There may be no room just now, or the site can't be reached.
    if (!(error instanceof Refusal)) console.error('Reading a page in the browser has failed:', error)
    return null
  }
}

/** In the same form as a page that is fetched: from one look to the next it may be read in either way. */
async function seenIn(page: Page): Promise<PageSeen> {
  const source = (await inTime(page.content(), patience.markup)) ?? ''
  const { text, title } = htmlToText(withPlainSigns(unseenOnPage(source).shown))
  return { text, title, state: pageState88(text), offer: extractOffer106(source), fetchedAt: Date.now() }
}
