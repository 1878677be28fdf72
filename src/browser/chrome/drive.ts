/*
 * Takes a resolved intent through a row of checks and then to one of four ends: a task, a single
 * order in the held tab, a reading of newly opened tabs, or a reading of a given tab. Screen,
 * connection, search and permission for the addresses are checked in that order, and the first
 * that fails is answered in the chat. Both ways of reading call `useTab`, which ties a tab to the
 * chat in the shared `held`, so that a later message without an address can go on there. When text
 * was found, nothing is posted here: findings and note go back to the caller.
 */
import { mcSnapFromRead19 } from '#browser/chrome/act'
import type { ChromeError } from '#browser/chrome/actions'
import { mcExplain19 } from '#browser/chrome/explain'
import { held } from '#browser/chrome/held'
import { myChrome } from '#browser/chrome/my-chrome'
import { doInOwnTab, lookAtOwnTab } from '#browser/chrome/orders'
import { addressToOpen, myChromeLine19, openOwnTab, refreshHeld, searchFor, useTab } from '#browser/chrome/tabs-in-use'
import { mcSaveSession143 } from '#browser/chrome/visited-pages'
import { isOneStep } from '#browser/page-orders'
import { mayOpenNamed } from '#browser/run/as-user'
import { browserSays } from '#browser/says'
import type { BrowserIntent } from '#browser/what-is-wanted'
import type { BrowserTask } from '#chats/browser-cards'
import { postAssistant20 } from '#chats/post'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { isDesktop19 } from '#kit/screen-size'
import { pause } from '#relay/deadline'
import { lvHost102, lvNormUrl102 } from '#rules/pages/browser-address'
import { answerFromPages, type ReadPage } from '#tools/read-url'

/**
 * What a message wants in the user's own Chrome. Reading is done here, in tabs that are opened for it or that the user
 * has given, and the model answers from what stands there; what takes several steps becomes a task. Whatever fails is
 * said, and nothing goes to the other browser by itself.
 */
type Answerable = Awaited<ReturnType<typeof answerFromPages>>
/** Either all is said, or the model answers from what was found. */
type Driven = { handled: true } | Answerable

/**
 * Begins with a space because it is appended to finished sentences.
 */
const cloudOffer = ` Say "in Vexora’s browser" and I'll do it there instead.`
const noPhones = `My Chrome needs desktop Chrome — Chrome on phones can't run extensions, so I can't drive your Chrome from here. Say "in Vexora’s browser" and I'll do it there.`
const noTab =
  'You have not given me a tab of your Chrome yet. Go to the page there, press the Vexora button in Chrome’s toolbar and “Let Vexora use this tab”, then ask me again. Or name a site, and I open it.'

/**
 * Posts the sentence and reports the turn as handled, so a caller can end with `return say(...)`.
 * `more` puts further fields on the message, such as the task that describes the opened tabs.
 */
async function say(chat: Chat, content: string, more?: Partial<Message>): Promise<Driven> {
  await postAssistant20(chat, browserSays(chat).retell('line.chrome', content), more)
  return { handled: true }
}

export async function useOwnChrome(
  intent: BrowserIntent,
  chat: Chat,
  text: string,
  signal: AbortSignal,
): Promise<Driven> {
  if (!isDesktop19()) return say(chat, noPhones)
  const line = await myChromeLine19()
  if (held.mcState19 !== 'connected') return say(chat, line + cloudOffer)
  const { order, rest, url, urls = [], search } = intent
  // Without a search this is the empty string. A failed search becomes a value instead of a throw,
  // so that its own detail can be said below without the offer of the other browser.
  const found = search ? await searchFor(search).catch((error: ChromeError) => error) : ''
  if (found instanceof Error) return say(chat, found.mcDetail)
  // A search result goes before `urls`, and `urls` before the single `url`. Blank entries are
  // dropped next, so an empty `url` leaves no addresses, which from here on means a tab that is
  // already there.
  const named = found ? [found] : urls.length > 0 ? urls : [url]
  const addresses = named.map((address) => address.trim()).filter(Boolean)
  // All addresses are checked before any is opened: one that is not allowed ends the turn for the
  // others too.
  for (const address of addresses)
    if (!(await mayOpenNamed(chat, address)))
      return say(chat, browserSays(chat)('leftClosed', { host: lvHost102(lvNormUrl102(address)) }))
  // “Open a.example and book a table for two” has a rest and becomes a task. “Scroll down” has no
  // address and is a single step, so it passes on to `doInOwnTab`.
  if (rest || (order && addresses.length === 0 && !(await isOneStep(order, lookAtOwnTab)))) {
    const at = addresses[0] || (await refreshHeld()).at(-1)?.url
    if (!at) return say(chat, noTab)
    // The empty message is posted first because the task is handed it as its card. On a repeat,
    // `again` holds the earlier instruction and is used in place of the words just typed, such as
    // “Try again”.
    const card = await postAssistant20(chat, '')
    const { again } = intent
    await late.lvStartTask5(addresses.length > 0 ? addresses : at, card, again ?? text, {
      ...{ chat, browserChoice: 'mychrome', isAgain: Boolean(again) },
    })
    return { handled: true }
  }
  // The promises are awaited inside the `try`; returned bare, their rejections would pass the
  // `catch` by.
  try {
    if (order && addresses.length === 0) return await say(chat, await doInOwnTab(order))
    return addresses.length > 0
      ? await lvMcChatDrive19(addresses, intent.question, chat, signal)
      : await readGiven(intent.question, chat, signal)
  } catch (error) {
    // A turn that was stopped must not end with a sentence about a failure.
    if (signal.aborted) throw error
    return say(chat, mcExplain19(error) + cloudOffer)
  }
}

interface OpenSite extends ReadPage {
  tabId: number
}
interface Failed {
  url: string
  error: string
}

/** Opens what was named, one tab for each, reads them and hands all that together to the model. */
async function lvMcChatDrive19(asked: string[], question: string, chat: Chat, signal: AbortSignal): Promise<Driven> {
  const { sites, failed } = await openAll(asked)
  const [first] = sites
  // With no tab at all, the first reason speaks for all the failures. Its final full stop is cut
  // because the sentence brings its own.
  if (!first) {
    const which = failed.length === 1 ? 'that page' : 'any of those pages'
    const why = (failed[0]?.error || 'the tabs did not open').replace(/\.$/, '')
    return say(chat, `I could not open ${which} in your Chrome just now — ${why}.${cloudOffer}`)
  }
  // Of several sites, the first that opened is the one that follow-up messages are about.
  useTab(first, chat.id)
  void refreshHeld()
  const destinations = [
    ...sites.map(({ url }) => ({ url, ok: true })),
    ...failed.map(({ url }) => ({ url, ok: false })),
  ]
  // Saved before the reading, so the visit is kept even if no text can be had.
  mcSaveSession143({ chatId: chat.id, lastUrl: first.url, tabId: first.tabId, destinations })
  const named = asked.map((url) => lvNormUrl102(url) || url)
  const missed = failed.map(({ url }) => lvNormUrl102(url) || url)
  // No run stands behind it: whatever is over can't be taken for one that is under way.
  const ownTabs: BrowserTask = {
    ...{ host: lvHost102(first.url), url: first.url, status: 'completed', ended: true },
    sessionId: `mc-${first.tabId}`,
    ...{ engine: 'mychrome', viewUrl: '', mcTabId19: first.tabId, mcMode19: true, lines: [], goals: [] },
    instruction: `Open ${named.map((url) => lvHost102(url) || url).join(', ')}`,
    ...{ urls170: named, completedUrls170: named.filter((url) => !missed.includes(url)), failedUrls170: missed },
    mcTabIds170: sites.map(({ tabId }) => tabId),
  }
  const pages = await readAll(sites, signal)
  if (pages.length === 0) {
    const [s, its] = sites.length > 1 ? ['s', 'their'] : ['', 'its']
    const content = `I opened the page${s} in your Chrome but could not read ${its} text — the page may still be loading. Ask me again in a moment.`
    return say(chat, content, { lvTask: ownTabs })
  }
  const answer = await answerFromPages(chat, question || 'What does this page say?', pages, 'in your Chrome')
  const missing = failed.map(({ url }) => url).join(', ')
  // Notes that do not apply are false or empty and are filtered out before joining.
  const notes = [
    answer.note,
    !question && 'Say in a sentence or two what the page shows.',
    missing && `Note: I could not open ${missing} — say so in the answer.`,
  ]
  return { ...answer, findings: { ...answer.findings!, ownTabs }, note: notes.filter(Boolean).join(' ') }
}

/**
 * Each address asked for ends up in `sites` or in `failed`, unless opening a single one throws;
 * that goes up to the `catch` in `useOwnChrome`.
 */
async function openAll(asked: string[]): Promise<{ sites: OpenSite[]; failed: Failed[] }> {
  const failed: Failed[] = []
  // An address that is refused is noted and skipped, so the others are still opened.
  const wanted = asked.flatMap((typed) => {
    try {
      return addressToOpen(typed)
    } catch (error) {
      failed.push({ url: typed, error: (error as ChromeError).mcDetail })
      return []
    }
  })
  if (wanted.length === 0) return { sites: [], failed }
  if (wanted.length === 1) {
    const { tabId, url, title } = await openOwnTab(wanted[0]!)
    return { sites: [{ tabId, url, title, text: '' }], failed }
  }
  const answer = await myChrome.openTabs(wanted)
  // The id is compared with `undefined` because 0 is a valid id. Only an explicit `complete:
  // false` drops a tab. `asked` keeps the address as requested, since `finalUrl` may differ after
  // a redirect.
  const sites = (answer.tabs ?? []).flatMap(({ id, url = '', finalUrl, complete }) => {
    if (id === undefined || complete === false) return []
    return { tabId: id, asked: url, url: finalUrl || url, title: '', text: '' }
  })
  for (const { url = '', detail, error } of answer.failed ?? [])
    failed.push({ url, error: detail || error || 'it did not open' })
  // Finds addresses that the answer passed over. If three were wanted and only two tabs came back,
  // the third matches neither list and is added to `failed`.
  const isTold = (url: string) => sites.some(({ asked }) => asked === url) || failed.some((one) => one.url === url)
  for (const url of wanted) if (!isTold(url)) failed.push({ url, error: 'The tab did not open.' })
  return { sites, failed }
}

const untilText = 1500

/** One after another. A page that has just opened may not have its text yet. */
async function readAll(sites: OpenSite[], signal: AbortSignal): Promise<ReadPage[]> {
  const pages: ReadPage[] = []
  for (const site of sites) {
    let page = await read(site.tabId, site.url)
    // Each page gets one second try. If that gives nothing either, the page is left out, so the
    // result can be shorter than `sites` or empty.
    if (!page) {
      await pause(untilText, signal)
      page = await read(site.tabId, site.url)
    }
    if (page) pages.push(page)
  }
  return pages
}

/** Null when it can't be read, or has no text. */
async function read(tabId: number, otherwise: string): Promise<ReadPage | null> {
  // A failed call becomes null, so `readAll` treats it like a page without text and tries once
  // more.
  const answer = await myChrome.readText(tabId, { includeFrames: true }).catch(() => null)
  if (!answer) return null
  const { url, title, text } = mcSnapFromRead19(answer, otherwise)
  return text.trim() ? { url, title, text } : null
}

/** The tab that this chat has used last, else the one that the user has given last. */
async function readGiven(question: string, chat: Chat, signal: AbortSignal): Promise<Driven> {
  const tabs = await refreshHeld()
  // The held tab counts only if this same chat used it and it is still listed. Otherwise the last
  // one is taken: with tabs 3 and 9 and nothing held, 9.
  const tab = (held.chatId === chat.id && tabs.find(({ id }) => id === held.mcTabId19)) || tabs.at(-1)
  if (tab?.id === undefined) return say(chat, noTab)
  const { id: tabId, url = '', title = '' } = tab
  // Done before the reading, so that “ask me again” finds the same tab if the text is not there
  // yet.
  useTab({ tabId, url, title }, chat.id)
  const [page] = await readAll([{ tabId, url, title, text: '' }], signal)
  if (!page)
    return say(chat, 'I could not read that page in your Chrome — it may still be loading. Ask me again in a moment.')
  mcSaveSession143({ chatId: chat.id, lastUrl: page.url, tabId })
  return answerFromPages(chat, question, [page], 'in your Chrome')
}
