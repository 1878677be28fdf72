import { type Action, type Done, runBrowserAction, type ToolResult } from '#browser/driver'
import { actOnScreen, stepOnScreen } from '#browser/live/panel'
import { type LiveSession, lv102 } from '#browser/live/record'
import { pageOf, takeOver } from '#browser/live/session'
import { lvClose102, lvOpen102 } from '#browser/live/view'
import { codeOf, lvAct, whyOf } from '#browser/live/worker'
import type { PageOrder } from '#browser/page-orders'
import { lvCloseSession77, lvSwitchSession77 } from '#browser/workspace/strip'
import type { Chat } from '#core/records'
import { lvHost102 } from '#rules/pages/browser-address'
import { controlNamed, nextPageLink, resultsIn, searchField } from '#rules/pages/page-controls'
import { cut } from '#rules/text'
import type { PageElement, PageState } from '#rules/wire/live-view-routes'

type Does = PageOrder['does']

/** Does one thing in the page that the chat has open, and says what came of it. */
export async function usePage(order: PageOrder, chat: Chat): Promise<string> {
  const page = pageOf(chat.id)
  if (!page) return nothingOpen(order, chat)
  if (order.does === 'hide') {
    lvClose102()
    return 'The browser is hidden. The page stays open: say “show the browser” to see it again.'
  }
  takeOver(chat.id)
  await lvOpen102('', { isFromChat: true })
  const own = forTheBrowser[order.does]
  if (own) return own()
  let result = await inPage(order)
  // The server ends pages that nobody has used for a while.
  if (result.error?.cause === 'SESSION_GONE' && (await lvOpen102(page.url, { isFromChat: true })))
    result = await inPage(order)
  if (result.ok) return result.message
  const { code, detail } = result.error!
  return code === 'busy'
    ? 'The page is busy — try again in a moment.'
    : `That didn't work: ${detail.replace(/\.$/, '')}.`
}

/** Where a page has no field for it, "look for the opening hours there" takes more than one step. */
export async function canSearch({ sessionId, targetId }: LiveSession): Promise<boolean> {
  const ask = { sessionId, ...(targetId && { targetId }), action: 'snapshot' } as const
  const taken = await lvAct(ask).catch(() => null)
  return !taken || Boolean(searchField(taken.snapshot))
}

function nothingOpen({ does }: PageOrder, { messages }: Chat): string {
  const none = 'There is no browser open in this chat right now.'
  if (does === 'close') return none
  const hadPage = messages.some(({ lvCard2, lvTask }) => lvCard2 || lvTask)
  return `${none} Say ${hadPage ? '“open it again” and its last page comes back' : 'which site to open'}.`
}

const forTheBrowser: Partial<Record<Does, () => string>> = {
  show: () => `Here it is: ${nameOfPage()}.`,
  switch() {
    const other = otherTab()
    if (!lv102.sessions77[other]) return 'Only one page is open. Say “open … in a new tab” for a second one.'
    lvSwitchSession77(other)
    return `Here is the other tab: ${nameOfPage()}.`
  },
  close() {
    const name = nameOfPage()
    lvCloseSession77(lv102.sessions77.active)
    if (lv102.sessionId) return `Closed ${name}. ${nameOfPage()} is still open.`
    lvClose102()
    return 'Closed the browser.'
  },
}

const otherTab = () => (lv102.sessions77.active === 'a' ? 'b' : 'a')

function nameOfPage(): string {
  const { title, url } = lv102
  const host = lvHost102(url).replace(/^www\./, '')
  return title ? `“${cut(title, 80)}”${host && ` (${host})`}` : host || 'the page'
}

const kinds: Partial<Record<Does, Action['action']>> = {
  press: 'click',
  next: 'click',
  search: 'type',
  write: 'type',
  back: 'navigate',
  forward: 'navigate',
  reload: 'navigate',
}

function inPage(order: PageOrder): Promise<ToolResult> {
  const run = async (): Promise<Done> => {
    try {
      return { summary: await work(order), url: lv102.url, detail: order.does }
    } catch (error) {
      return { error: whyOf(error), code: codeOf(error) || undefined }
    }
  }
  return runBrowserAction({ action: kinds[order.does] ?? 'scroll', sessionId: lv102.sessionId ?? '', run })
}

function work(order: PageOrder): Promise<string> {
  switch (order.does) {
    case 'press':
      return press(order)
    case 'search':
      return search(order.words)
    case 'write':
      return write(order)
    case 'next':
      return pressNext()
    case 'back':
    case 'forward':
    case 'reload':
      return go(order.does)
    default:
      return scroll(order.does as keyof typeof scrolls)
  }
}

const look = async () => (await actOnScreen({ action: 'snapshot' })).snapshot

/** Where the page has got to once it has come to rest. */
async function settled(): Promise<PageState> {
  return (await actOnScreen({ action: 'waitready', timeoutMs: 4000 })).state
}

async function go(where: 'back' | 'forward' | 'reload'): Promise<string> {
  const before = lv102.url
  await stepOnScreen(where)
  // A page tells its name only once it is there.
  await settled()
  if (where === 'reload') return `Loaded ${nameOfPage()} again.`
  return lv102.url === before ? `There is no page to go ${where} to.` : `Went ${where} to ${nameOfPage()}.`
}

const scrolls = {
  down: { by: 0.8, done: 'Scrolled down.' },
  up: { by: -0.8, done: 'Scrolled up.' },
  top: { by: -1000, done: 'This is the top of the page.' },
  end: { by: 1000, done: 'This is the end of the page.' },
}
/** Whether the page stands at its top, at its end, and is longer than what is seen of it. */
const place = `(async () => {
  await new Promise((goOn) => setTimeout(goOn, 250))
  const all = document.documentElement.scrollHeight
  return [scrollY <= 1, scrollY + innerHeight >= all - 2, all > innerHeight + 4]
})()`

async function scroll(where: keyof typeof scrolls): Promise<string> {
  const { by, done } = scrolls[where]
  if (Math.abs(by) > 1) {
    await actOnScreen({
      action: 'runcode',
      code: `scrollTo(0, ${by > 0 ? 'document.documentElement.scrollHeight' : 0})`,
    })
    return done
  }
  await actOnScreen({ action: 'scroll', dy: Math.round(by * (lv102.shotH || 700)) })
  const { result } = await actOnScreen({ action: 'runcode', code: place })
  const [isTop, isEnd, isLong] = JSON.parse(result) as boolean[]
  if (isLong && by > 0 && isEnd) return 'That is the end of the page.'
  return isLong && by < 0 && isTop ? 'That is the top of the page.' : done
}

async function press(order: { place: number } | { name: string }): Promise<string> {
  if ('name' in order && /^(?:the )?(?:enter|return|eingabetaste|intro)(?: key)?$/i.test(order.name)) {
    await actOnScreen({ action: 'key', key: 'Enter' })
    await settled()
    return `Pressed Enter: ${nameOfPage()}.`
  }
  const page = await look()
  if ('name' in order) {
    const control = controlNamed(page, order.name)
    return control ? click(control) : `I see no link or button called “${order.name}” on this page.`
  }
  const results = resultsIn(page)
  const found = results.at(order.place < 0 ? order.place : order.place - 1)
  if (found) return click(found)
  return results.length > 0
    ? `This page has only ${results.length === 1 ? 'one' : results.length} of these.`
    : 'I see nothing on this page that could be opened.'
}

async function pressNext(): Promise<string> {
  const link = nextPageLink(await look())
  return link ? click(link) : 'I see no link to a next page here.'
}

async function click({ i, text }: PageElement): Promise<string> {
  const before = lv102.url
  await actOnScreen({ action: 'click', element: i, elementText: text })
  const { url } = await settled()
  return url === before ? `Clicked “${cut(text, 80)}”.` : `Opened ${nameOfPage()}.`
}

async function search(words: string): Promise<string> {
  const field = searchField(await look())
  if (!field)
    return `I see no field to search with on this page. Say “open a new tab and search for ${words}” to search the web.`
  await fill(field, words)
  await actOnScreen({ action: 'key', key: 'Enter' })
  await settled()
  return `Searched for “${words}”: ${nameOfPage()}.`
}

async function write({ words, field: name }: { words: string; field: string }): Promise<string> {
  const { elements } = await look()
  const fields = elements.filter(({ tag }) => /^(?:input|textarea)$/.test(tag))
  const field = controlNamed({ elements: fields }, name)
  if (!field) return `I see no field called “${name}” on this page.`
  await fill(field, words)
  return `Typed ${field.type === 'password' ? 'it' : `“${cut(words, 80)}”`} into “${field.text || name}”.`
}

async function fill({ i, text }: PageElement, words: string): Promise<void> {
  await actOnScreen({ action: 'click', element: i, elementText: text })
  await actOnScreen({ action: 'key', key: 'Control+A' })
  await actOnScreen({ action: 'type', text: words })
}
