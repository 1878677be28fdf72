/*
 * Carries out what the user orders in their own tab and answers with a sentence for the chat. An
 * order finds its tab in a freshly read list, runs the handler named by its does, and has the list
 * read again, so that held matches the browser afterwards. Handlers that need to know what is on
 * the page read it first and then act on the places found there. Errors they don't expect go on to
 * the caller, which has to word them.
 */
import { mcSnapFromRead19 } from '#browser/chrome/act'
import type { ChromeError } from '#browser/chrome/actions'
import { held } from '#browser/chrome/held'
import { myChrome } from '#browser/chrome/my-chrome'
import { refreshHeld } from '#browser/chrome/tabs-in-use'
import type { PageOrder } from '#browser/page-orders'
import { lvHost102 } from '#rules/pages/browser-address'
import { nextPageLink, resultsIn, searchField } from '#rules/pages/page-controls'
import { cut, inQuotes } from '#rules/text'
import type { PageElement } from '#rules/wire/live-view-routes'

/** One thing that the user orders in their own tab, as in "scroll down". Says what came of it. */
export async function doInOwnTab(order: PageOrder): Promise<string> {
  const tab = await tabInUse()
  if (tab?.id === undefined) return 'I use no tab in your Chrome just now.'
  // Each handler takes its own kind of order, and TypeScript can't tell that the one picked by
  // order.does fits this order, hence the cast. If the handler throws, the list is not read again.
  const said = await orders[order.does](tab.id, order as never)
  await refreshHeld()
  return said
}

async function tabInUse() {
  const tabs = await refreshHeld()
  // The id in held is compared after the list has come. If that tab is no longer in it, the latest
  // one is used, and an empty list gives undefined.
  return tabs.find(({ id }) => id === held.mcTabId19) ?? tabs.at(-1)
}

/** Null where there is no tab, or it can't be read. */
export async function lookAtOwnTab(): Promise<ReturnType<typeof mcSnapFromRead19> | null> {
  const id = (await tabInUse())?.id
  // Only a failed reading becomes null. If the list of tabs can't be had, the promise still
  // rejects.
  return id === undefined ? null : look(id).catch(() => null)
}

const nameOf = (url?: string) => lvHost102(url ?? '') || 'the page'
/**
 * Reads the page anew for each order. The places in a snapshot are good for a click only as long
 * as the page hasn't moved, so don't keep one between orders.
 */
const look = async (tabId: number) => mcSnapFromRead19(await myChrome.readText(tabId))

const orders: {
  [Does in PageOrder['does']]: (tabId: number, order: Extract<PageOrder, { does: Does }>) => Promise<string>
} = {
  async close(tabId) {
    // Asked before the tab closes, because afterwards there is no tab left to ask for its address.
    const { url } = await myChrome.state(tabId)
    await myChrome.closeTab(tabId)
    return `Closed ${nameOf(url)} in your Chrome.`
  },
  async show(tabId) {
    await myChrome.pointTab(tabId)
    return 'It is in front in your Chrome.'
  },
  hide: async () => 'That page is in your own Chrome, so there is nothing to hide here.',
  async switch(tabId) {
    // Searches from the end, where the latest tabs are. With tabs 4, 7 and 9 and 9 in use, this
    // finds 7.
    const other = held.tabs.findLast(({ id }) => id !== tabId)
    if (other?.id === undefined) return 'I use only one tab in your Chrome.'
    await myChrome.pointTab(other.id)
    // Makes the tab now in front the one that tabInUse looks for.
    Object.assign(held, { mcTabId19: other.id, url: other.url ?? '' })
    return `${nameOf(other.url)} is in front in your Chrome.`
  },
  back: async (tabId) => moved(await myChrome.goBack(tabId), 'back'),
  forward: async (tabId) => moved(await myChrome.goForward(tabId), 'forward'),
  async reload(tabId) {
    const { url = '' } = await myChrome.state(tabId)
    // Loads the address that the tab has at this moment, so a page reached through links is loaded
    // again and not the one first opened.
    await myChrome.navigate(tabId, url)
    return `Loaded ${nameOf(url)} again.`
  },
  async down(tabId) {
    await myChrome.scroll(tabId, { dy: 600 })
    return 'Scrolled down.'
  },
  async up(tabId) {
    await myChrome.scroll(tabId, { dy: -600 })
    return 'Scrolled up.'
  },
  async top(tabId) {
    await myChrome.scroll(tabId, { top: 0 })
    return 'This is the top of the page.'
  },
  async end(tabId) {
    // Far more than the length of an ordinary page, so that the scroll ends at the bottom without
    // measuring first.
    await myChrome.scroll(tabId, { top: 1_000_000 })
    return 'This is the end of the page.'
  },
  async next(tabId) {
    const link = nextPageLink(await look(tabId))
    // This press is the function at the end of the file. The handler of the same name below is a
    // property of orders and can't be meant by a bare name.
    return link ? press(tabId, link) : 'I see no link to a next page here.'
  },
  async press(tabId, order) {
    if ('place' in order) {
      const results = resultsIn(await look(tabId))
      // Places count from 1, and negative ones from the end: 1 becomes at(0), 3 becomes at(2), and
      // -1 stays at(-1), the last result. A place beyond the list finds nothing.
      const found = results.at(order.place < 0 ? order.place : order.place - 1)
      return found ? press(tabId, found) : 'I see nothing on this page that could be opened there.'
    }
    try {
      await myChrome.click(tabId, { text: order.name })
      return `Clicked “${cut(order.name, 80)}”.`
    } catch (error) {
      // Having no such thing on the page is an answer for the user. Anything else, such as a lost
      // connection, must not be told as that.
      if ((error as ChromeError).mcCode !== 'bad_target') throw error
      return `I see no link or button called “${order.name}” on this page.`
    }
  },
  async search(tabId, { words }) {
    const field = searchField(await look(tabId))
    if (!field) return 'I see no field to search with on this page.'
    const { x, y } = field
    await myChrome.fill(tabId, { x, y }, words)
    // Enter goes to the same point that was just filled, so that it reaches the search field
    // whatever else has the focus.
    await myChrome.key(tabId, 'Enter', { target: { x, y } })
    return `Searched for “${words}”.`
  },
  async write(tabId, { words, field }) {
    await myChrome.fill(tabId, { text: field }, words)
    return `Wrote “${cut(words, 80)}” into ${field}.`
  },
}

function moved({ url, verified }: { url?: string; verified?: boolean }, where: string): string {
  // Only a plain false means that there was nowhere to go. An answer that leaves verified out
  // counts as having moved.
  return verified === false ? `There is no page to go ${where} to.` : `Went ${where} to ${nameOf(url)}.`
}

async function press(tabId: number, { x, y, text }: PageElement): Promise<string> {
  // Clicks the point and not the words, since several elements on a page may share a text.
  await myChrome.click(tabId, { x, y })
  return `Clicked ${inQuotes(cut(text, 80))}.`
}
