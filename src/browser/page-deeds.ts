/*
 * Carries out one order in the page that a chat has open and returns the sentence that tells how
 * it went. `usePage` settles a missing page and hiding first, then brings the page up. Showing,
 * switching and closing work on the tabs in `lv102`; other orders go through `inPage`, which runs
 * `work` as a browser action and turns errors into results. The steps share `lv102`, whose address
 * and title change as the page moves, so most wait for `settled` before they name the page.
 */
import { lvClose102, lvOpen102 } from '#browser/live/open-page'
import { actOnScreen, stepOnScreen } from '#browser/live/panel'
import { type LiveSession, lv102 } from '#browser/live/record'
import { pageOf } from '#browser/live/session'
import { codeOf, lvAct, whyOf } from '#browser/live/worker'
import { fieldsIn, isEnter, type PageOrder, resultAt } from '#browser/page-orders'
import { mayComeBack } from '#browser/run/as-user'
import { type Action, type Done, runBrowserAction, type ToolResult } from '#browser/run-action'
import { type BrowserSays, browserSays } from '#browser/says'
import { lvCloseSession77, lvSwitchSession77 } from '#browser/workspace/tabs'
import type { Chat } from '#core/records'
import { tellingOf } from '#rules/language/languages'
import { lvHost102 } from '#rules/pages/browser-address'
import { controlNamed, controlsCalled, nextPageLink, resultsIn, searchField } from '#rules/pages/page-controls'
import { cut, inQuotes } from '#rules/text'
import type { PageElement, PageSnapshot, PageState } from '#rules/wire/live-view-routes'

type Does = PageOrder['does']

/** Does one thing in the page that the chat has open, and says what came of it. */
export async function usePage(order: PageOrder, chat: Chat): Promise<string> {
  const words = browserSays(tellingOf('', chat.messages))
  const page = pageOf(chat.id)
  if (!page) return nothingOpen(words, order, chat)
  // Hiding has to come before `lvOpen102`, which is there to bring the page up.
  if (order.does === 'hide') {
    lvClose102()
    return words('hidden')
  }
  await lvOpen102('', { isFromChat: true })
  const own = forTheBrowser[order.does]
  if (own) return own(words)
  // The order is run a second time at most, and just when the session is gone, the page may come
  // back and opening it worked. Otherwise the first error is the one that is told.
  let result = await inPage(order, words)
  // The server ends pages that nobody has used for a while.
  if (
    result.error?.cause === 'SESSION_GONE' &&
    (await mayComeBack(page.url, page.profile)) &&
    (await lvOpen102(page.url, { isFromChat: true, profile: page.profile }))
  )
    result = await inPage(order, words)
  if (result.ok) return result.message
  // One full stop at the end of the detail is cut, as it is put into another sentence: “Timed
  // out.” becomes “Timed out”.
  const { code, detail } = result.error!
  return code === 'busy' ? words('busy') : words('failed', { detail: detail.replace(/\.$/, '') })
}

/** The page as it stands there, be it on the screen or not. Null where it can't be read. */
export async function lookAt({ sessionId, targetId }: LiveSession): Promise<PageSnapshot | null> {
  const ask = { sessionId, ...(targetId && { targetId }), action: 'snapshot' } as const
  // A failed call and an answer without a snapshot both end as null, so the caller has one case to
  // handle.
  return (await lvAct(ask).catch(() => null))?.snapshot ?? null
}

function nothingOpen(words: BrowserSays, { does }: PageOrder, { messages }: Chat): string {
  if (does === 'close') return words('none')
  // A chat with an earlier page card or browser task is offered to open it again; any other is
  // asked to say which page.
  const hadPage = messages.some(({ lvCard2, lvTask }) => lvCard2 || lvTask)
  return `${words('none')} ${words(hadPage ? 'openAgain' : 'sayWhich')}`
}

const forTheBrowser: Partial<Record<Does, (words: BrowserSays) => string>> = {
  show: (words) => words('here', { page: nameOfPage(words) }),
  switch(words) {
    const other = otherTab()
    if (!lv102.sessions77[other]) return words('onlyOne')
    lvSwitchSession77(other)
    return words('otherTab', { page: nameOfPage(words) })
  },
  close(words) {
    // The name is taken before the tab closes, because `nameOfPage` reads whatever `lv102` holds
    // at that moment. After closing, the same call names the tab that is left.
    const name = nameOfPage(words)
    lvCloseSession77(lv102.sessions77.active)
    if (lv102.sessionId) return words('closedOne', { page: name, other: nameOfPage(words) })
    lvClose102()
    return words('closed')
  },
}

const otherTab = () => (lv102.sessions77.active === 'a' ? 'b' : 'a')

function nameOfPage(words: BrowserSays): string {
  const { title, url } = lv102
  const host = lvHost102(url).replace(/^www\./, '')
  return title ? `${inQuotes(cut(title, 80))}${host && ` (${host})`}` : host || words('page')
}

/**
 * The four scroll orders have no entry and get 'scroll' in `inPage`. Hide, show, switch and close
 * don't come this far.
 */
const kinds: Partial<Record<Does, Action['action']>> = {
  press: 'click',
  next: 'click',
  search: 'type',
  write: 'type',
  back: 'navigate',
  forward: 'navigate',
  reload: 'navigate',
}

function inPage(order: PageOrder, words: BrowserSays): Promise<ToolResult> {
  const run = async (): Promise<Done> => {
    // Errors are caught here so that their code travels with the result: `usePage` decides by it
    // whether to open the page again or to say that it is busy.
    try {
      return { summary: await work(order, words), url: lv102.url, detail: order.does }
    } catch (error) {
      return { error: whyOf(error), code: codeOf(error) || undefined }
    }
  }
  return runBrowserAction({ action: kinds[order.does] ?? 'scroll', sessionId: lv102.sessionId ?? '', run })
}

function work(order: PageOrder, words: BrowserSays): Promise<string> {
  switch (order.does) {
    case 'press':
      return press(order, words)
    case 'search':
      return search(order.words, words)
    case 'write':
      return write(order, words)
    case 'next':
      return pressNext(words)
    case 'back':
    case 'forward':
    case 'reload':
      return go(order.does, words)
    default:
      // The cast holds because `usePage` has already answered hide, show, switch and close, which
      // leaves the keys of `scrolls`. A new kind of order needs its own case, or it lands here
      // unnoticed by the type checker.
      return scroll(order.does as keyof typeof scrolls, words)
  }
}

/**
 * Taken anew for each order, since `click` and `fill` address an element by its number `i` in the
 * snapshot.
 */
const look = async () => (await actOnScreen({ action: 'snapshot' })).snapshot

/** Where the page has got to once it has come to rest. */
async function settled(): Promise<PageState> {
  return (await actOnScreen({ action: 'waitready', timeoutMs: 4000 })).state
}

async function go(where: 'back' | 'forward' | 'reload', words: BrowserSays): Promise<string> {
  const before = lv102.url
  await stepOnScreen(where)
  // A page tells its name only once it is there.
  await settled()
  // A reload keeps its address, so it must be answered before the comparison below, which takes an
  // unchanged address to mean there was nowhere to go.
  if (where === 'reload') return words('reloaded', { page: nameOfPage(words) })
  return lv102.url === before ? words(`noWay.${where}`) : words(`went.${where}`, { page: nameOfPage(words) })
}

/**
 * Up to 1 the number is a share of the visible height; beyond that it marks a jump, of which
 * `scroll` uses just the sign.
 */
const scrolls = {
  down: 0.8,
  up: -0.8,
  top: -1000,
  end: 1000,
}
/** Whether the page stands at its top, at its end, and is longer than what is seen of it. */
const place = `(async () => {
  await new Promise((goOn) => setTimeout(goOn, 250))
  const all = document.documentElement.scrollHeight
  return [scrollY <= 1, scrollY + innerHeight >= all - 2, all > innerHeight + 4]
})()`

async function scroll(where: keyof typeof scrolls, words: BrowserSays): Promise<string> {
  const by = scrolls[where]
  if (Math.abs(by) > 1) {
    await actOnScreen({
      action: 'runcode',
      code: `scrollTo(0, ${by > 0 ? 'document.documentElement.scrollHeight' : 0})`,
    })
    return words(where)
  }
  // With a height of 700, “down” moves by 560 and “up” by -560. The 700 also stands in while no
  // height is known.
  await actOnScreen({ action: 'scroll', dy: Math.round(by * (lv102.shotH || 700)) })
  const { result } = await actOnScreen({ action: 'runcode', code: place })
  const [isTop, isEnd, isLong] = JSON.parse(result) as boolean[]
  // The place is measured after the scroll, so a scroll that has just arrived at the end is told
  // as the end too. A page that fits on the screen is at its top and end at once; `isLong` keeps
  // it out of both answers.
  if (isLong && by > 0 && isEnd) return words('isEnd')
  return isLong && by < 0 && isTop ? words('isTop') : words(where)
}

async function press(order: Extract<PageOrder, { does: 'press' }>, words: BrowserSays): Promise<string> {
  // The key has to be tested before names, or “press Enter” would look for a control called
  // “Enter”.
  if (isEnter(order)) {
    await actOnScreen({ action: 'key', key: 'Enter' })
    await settled()
    return words('entered', { page: nameOfPage(words) })
  }
  const page = await look()
  if ('name' in order) {
    // The first match is taken even if several share the name; whether the name is clear enough is
    // what `isOneStep` judges.
    const [control] = controlsCalled(page, order.name)
    return control ? click(control, words) : words('noControl', { name: order.name })
  }
  const results = resultsIn(page)
  const found = resultAt(results, order.place)
  if (found) return click(found, words)
  // Asked for the fifth of three results, it tells that there are 3. The last one, place -1, is
  // missing only when there are none.
  return results.length > 0 ? words('only', { count: results.length }) : words('nothingToOpen')
}

async function pressNext(words: BrowserSays): Promise<string> {
  const link = nextPageLink(await look())
  return link ? click(link, words) : words('noNext')
}

async function click({ i, text }: PageElement, words: BrowserSays): Promise<string> {
  const before = lv102.url
  await actOnScreen({ action: 'click', element: i, elementText: text })
  const { url } = await settled()
  // The address tells the two outcomes apart: a click that changes something within the same
  // address is told as a click, not as an opened page.
  return url === before ? words('clicked', { text: cut(text, 80) }) : words('openedPage', { page: nameOfPage(words) })
}

async function search(wanted: string, words: BrowserSays): Promise<string> {
  const field = searchField(await look())
  if (!field) return words('noSearch', { words: wanted })
  await fill(field, wanted)
  await actOnScreen({ action: 'key', key: 'Enter' })
  await settled()
  return words('searched', { words: wanted, page: nameOfPage(words) })
}

async function write(
  { words: text, field: name }: { words: string; field: string },
  words: BrowserSays,
): Promise<string> {
  // Just inputs and text areas are searched, so a button or link of the same name isn't typed
  // into.
  const field = controlNamed(fieldsIn(await look()), name)
  if (!field) return words('noField', { name })
  await fill(field, text)
  // What went into a password field isn't repeated in the chat. Other text is cut to 80
  // characters, and a field without a text goes by the name the user gave.
  return words('typed', { words: field.type === 'password' ? '' : cut(text, 80), field: field.text || name })
}

async function fill({ i, text }: PageElement, words: string): Promise<void> {
  // `clearFirst` asks for the field to be emptied, so that the words replace what stood there and
  // aren't added to it.
  await actOnScreen({ action: 'type', element: i, elementText: text, text: words, clearFirst: true })
}
