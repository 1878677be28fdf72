import { ownTabOf } from '#browser/chrome/held'
import { goesOn, isErrand, isErrandHere, placeOf } from '#browser/errands'
import { lvHistoryLoad13 } from '#browser/history'
import { lv102 } from '#browser/live/record'
import { pageOf } from '#browser/live/session'
import { openPageAsk } from '#browser/page-ask'
import { type PageOrder, pageOrder } from '#browser/page-orders'
import { stopsTask } from '#browser/stop-orders'
import { isAtWork, taskAtWork } from '#browser/task/latest'
import type { BrowserTask } from '#chats/browser-cards'
import { mayOpenUnseen, sourceAt } from '#chats/lists/opened-unseen'
import { messageKey } from '#chats/message'
import { lastSaid } from '#chats/messages/latest-answer'
import { isMadeUp } from '#chats/writing/made-up-address'
import { guard } from '#core/guard'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { addressSaid, urlsSaid } from '#rules/asks/address-said'
import { bare } from '#rules/asks/order-words'
import { type BrowserChoice, browserChoiceIn } from '#rules/asks/own-chrome-asks'
import { type SitesToOpen, siteAlone, sitesToOpen, webSearchInTab } from '#rules/asks/sites-to-open'
import { lvHost102, lvNormUrl102 } from '#rules/pages/browser-address'
import { profileSaid } from '#rules/pages/browser-profiles'
import { isQuestion, saysNo, saysOnly, saysYes, statesMore } from '#wishes/answers'
import { type Mark, said, says } from '#wishes/said'

/** What a message wants of the browser beside the chat. Its own words say so: nothing else ever opens a page. */
export interface BrowserIntent {
  /** Opens a page, asks first, answers from the page that is open, reads one without opening it, or does one thing in it. */
  action: 'open' | 'ask' | 'read_current' | 'read' | 'use'
  /** As it was written: whoever opens it says why it can't be. */
  url: string
  question: string
  /** All that were named. */
  urls?: string[]
  /** In place of an address: words to search the web with. */
  search?: string
  /** What is to be done in the page, also once it has opened. */
  order?: PageOrder
  /** What else was wanted. */
  rest?: string
  /** The words of an earlier message, which is to be done once more. */
  again?: string
  inNewTab?: boolean
  /** Whose sign-ins the page has, as the user has named them. */
  profile?: string
  /** The user has said in which browser. */
  browserChoice?: BrowserChoice['choice']
  /** The message answers the question that was asked before. */
  answers?: true
  /** It is said to the task that is under way, whatever page is in front. */
  isForTask?: true
  /** What is at work in the browser is to end, whatever page is in front. */
  stops?: true
}

declare module '#core/generation' {
  interface Generation {
    browserIntent?: BrowserIntent
  }
}

interface PendingAsk {
  url: string
  question: string
  at: number
}

const patienceMs = 600_000
/** By chat. A reload forgets them, and so does the next message. */
const pendingAskByChat20 = new Map<string, PendingAsk>()

export function lvSetPendingAsk20(chat: Chat, url: string, question: string): void {
  pendingAskByChat20.set(chat.id, { url, question, at: Date.now() })
}

export function lvAskText2(address: string): string {
  return `Do you want me to open the live browser so you can see ${lvHost102(lvNormUrl102(address))} yourself, or should I just read it and tell you here?`
}

export const whichWebsite =
  'Which website should I open in the live browser? Send me the address or the site name and I will pop it up right here.'

const intent = (action: BrowserIntent['action'], more: Partial<BrowserIntent> = {}): BrowserIntent => ({
  ...{ action, url: '', question: '' },
  ...more,
})

/** Once for each message, since the answer to a question is taken by it. */
export function lvTurnResolve2(text: string, chat: Chat): BrowserIntent | null {
  const pending = pendingAskByChat20.get(chat.id)
  pendingAskByChat20.delete(chat.id)
  return guard(
    'Looking for an order to the browser',
    () => {
      const isAnswer = pending && chat.messages.filter((one) => isUsers(one) && one.ts > pending.at).length <= 1
      const isFresh = isAnswer && Date.now() - pending.at <= patienceMs
      const said = profileSaid(text, state.browserProfiles107)
      const found = (isFresh && answerTo(pending, text)) || lvResolve2(said?.rest ?? text, chat)
      if (!found || !said) return found
      const { action, url } = found
      // Only the browser has these sign-ins: a page that is merely read has none.
      const isSignedIn = url && (action === 'ask' || action === 'read')
      return { ...(isSignedIn ? intent('open', { url, urls: [url], rest: said.rest }) : found), profile: said.name }
    },
    null,
  )
}

/** "Just read it and tell me" */
const isRead = (text: string) => says(text, 'read', 'tell') && saysOnly(text, 'read', 'tell', 'little')

/** Null where the message speaks of something else. */
function answerTo({ url, question }: PendingAsk, text: string): BrowserIntent | null {
  if (url && isRead(text)) return intent('read', { url, answers: true })
  const site = siteAlone(text)
  if (site) return intent('open', { url: site, answers: true })
  if (!saysYes(text, 'open', 'browser')) return null
  return url ? intent('open', { url, answers: true }) : intent('ask', { question, answers: true })
}

const opening: readonly Mark[] = [
  ...(['open', 'press', 'show', 'choose', 'scroll', 'bit', 'make', 'turn', 'again'] as const),
  ...(['page', 'sheet', 'onPage', 'button', 'little'] as const),
]

/** "Open it", "Take me there" and "Zeig mir die Seite", and nothing else. */
function opensIt(text: string): boolean {
  const isThere = says(text, 'page', 'sheet', 'onPage')
  const isOpened = says(text, 'open', 'press') && !says(text, 'show') && says(text, 'it', 'turn', 'button')
  const isShown = isThere && says(text, 'open', 'press', 'show', 'choose', 'bit')
  return (
    (isOpened || isShown) &&
    // "Is that still open" asks for opening hours.
    !says(text, 'asks', 'not') &&
    // "Can you open it?" is an order.
    saysOnly(says(text, 'please') ? text.replace(/[?？]\s*$/, '') : text, ...opening)
  )
}

/** "Tell me what it costs", and nothing is to be done there. */
const tells = (text: string) =>
  said(text)
    .pieces.find(({ marks }) => !marks.has('please'))
    ?.marks.has('tell') === true

/** A task that didn't come to its end, and was the last thing here. What one out of a file was to do, somebody else may have written, and no card tells. */
function taskToRepeat({ messages }: Chat): BrowserTask | null {
  const place = messages.findLastIndex(({ lvTask }) => lvTask?.jobId107)
  const { lvTask: task, brought } = messages[place] ?? {}
  const since = messages.slice(place + 1).filter(isUsers).length
  return task && !brought && task.status !== 'completed' && !isAtWork(task) && since <= 1 ? task : null
}

export function lvResolve2(text: string, chat: Chat): BrowserIntent | null {
  if (!text.trim() || text.length > 500) return null
  // "No, never mind", right after it was begun, is nothing that it is to do as well.
  const isTakenBack = saysNo(text) && lastSaid(chat)?.lvTask !== undefined
  if (taskAtWork(chat.id) && (isTakenBack || stopsTask(text))) return intent('use', { stops: true })
  const again = saysOnly(text, 'retry') ? taskToRepeat(chat) : null
  if (again?.url) {
    const browserChoice = again.browserChoice19 ?? undefined
    const { url, instruction, profile107: profile } = again
    return intent('open', { url, urls: [url], rest: 'again', again: instruction, browserChoice, profile })
  }
  const chosen = browserChoiceIn(text)
  if (chosen) return inChosen(chosen, chat)
  const words = webSearchInTab(text)
  if (words) return intent('open', { search: words, inNewTab: true })
  const sites = sitesToOpen(text)
  if (sites) return toOpen(sites)
  const place = isErrand(text) ? placeOf(text) : ''
  if (place) return intent('open', { url: place, urls: [place], rest: text })
  if (opensIt(text)) {
    const isNamed = urlsSaid(lastSaid(chat)?.content ?? '').length > 0
    const url = (!isNamed && isAboutBrowser(chat) && lastPageOf(chat)) || latestAddress(chat)
    if (url) return intent('open', { url })
    return url === null || says(text, 'it', 'onPage') ? null : intent('ask', { question: whichWebsite })
  }
  if (taskAtWork(chat.id) && changesTask(text)) return intent('use', { rest: text, isForTask: true })
  return inPage(text, chat)
}

/** What is wanted in the user's own Chrome, or beside the chat when the other one can't be had. */
function inChosen({ choice, rest }: BrowserChoice, chat: Chat): BrowserIntent | null {
  if (choice === 'cloud') {
    const before = chat.messages.filter(isUsers).slice(0, -1)
    const words = rest || browserChoiceIn(before.at(-1)?.content ?? '')?.rest
    const meant = words ? lvResolve2(words, chat) : null
    return meant && { ...meant, browserChoice: choice }
  }
  const sites = sitesToOpen(rest)
  const wish = sites ? sites.rest : rest
  const order = wish ? pageOrder(wish, true) : null
  const isAsked = !order && (tells(wish) || openPageAsk(wish) !== null || asksNothing(wish))
  const isOrdered = order !== null || isErrand(wish) || isErrandHere(wish)
  const isAboutTab = says(rest, 'tab') || isOfPage(rest)
  const urls = sites?.sites ?? urlsSaid(rest)
  const isElsewhere = sites !== null || urls.length > 0
  if (!isElsewhere && !isOrdered && !isAboutTab) return null
  const whole = wish && (isOrdered || !isAsked) ? { rest: wish } : { question: wish }
  const steps = order && !sites && !isMore(order) ? { order } : whole
  const there = { url: urls[0] ?? '', urls, search: sites?.search, browserChoice: choice }
  return intent(isElsewhere ? 'open' : 'use', { ...there, ...steps })
}

/** Said to whoever is at work: "make it the 25th instead", "and without sugar". A timer and a list of tasks are elsewhere. */
const changesTask = (text: string) =>
  says(text, 'mend', 'move', 'put', 'take', 'not') && !says(text, 'bell', 'task') && statesMore(text)

/** "Search there for lamps and tell me what they cost" is more than a search, and so it is with a click. */
function isMore(order: PageOrder | null): boolean {
  const words = order && ('words' in order ? order.words : 'name' in order ? order.name : '')
  return Boolean(words && goesOn(words))
}

function toOpen({ sites, search, rest, inNewTab, onlyLooks }: SitesToOpen): BrowserIntent | null {
  const [url = ''] = sites
  const opening = intent('open', { url, urls: sites, inNewTab, ...(search && { search }) })
  // Several are compared or summed up from what they say, one beside the other.
  if (onlyLooks && sites.length > 1 && rest && openPageAsk(rest)) return null
  const order = rest ? pageOrder(rest, true) : null
  if (order) return isMore(order) ? { ...opening, rest } : { ...opening, order }
  // Only who is signed in sees that, and what stands on several sites is compared by going there.
  const isIdle = asksNothing(rest)
  if (rest && !isIdle && (sites.length > 1 || says(rest, 'own'))) return { ...opening, rest }
  // Whoever says "open" wants it open, and what is to be told is read there.
  if (rest && !onlyLooks && tells(rest)) return { ...opening, rest }
  // "Look at example.com and tell me what it is about" says it already.
  if (onlyLooks && rest && tells(rest)) return intent('read', { url: lvNormUrl102(url) || url })
  if (onlyLooks) return intent('ask', { url, question: lvAskText2(url) })
  // "Summarise it" is about that page alone. Which times are free may stand behind it.
  if (isOfPage(rest)) return intent('read', { url: lvNormUrl102(url) || url })
  return rest && !isIdle ? { ...opening, rest } : opening
}

/** A question about the page alone, and not one that may be about anything. */
function isOfPage(text: string): boolean {
  const ask = openPageAsk(text)
  return ask === 'page' || ask === 'same'
}

/** Why the user wants the page, or what else is said in passing: they do the rest themselves. */
function asksNothing(text: string): boolean {
  const isOwn = said(text).pieces[0]?.marks.has('own') === true && says(text, 'browse')
  return isOwn || saysOnly(text, 'browse', 'little') || saysOnly(text, 'yes', 'no', 'quit', 'please')
}

/** One thing that a message wants done in the page that it is about. */
export function stepHere(text: string, chat: Chat): PageOrder | null {
  const { action, order = null } = inPage(text, chat) ?? {}
  return action === 'use' ? order : null
}

/** Orders and questions about a page want one that is open, or was until just now. */
function inPage(text: string, chat: Chat): BrowserIntent | null {
  const order = pageOrder(text)
  const page = pageOf(chat.id)
  const recent = isAboutBrowser(chat)
  if (!page && recent && ownTabOf(chat.id)) return inOwnTab(text, order)
  if (order?.does === 'press' && 'place' in order && !(page && recent)) {
    const url = sourceAt(order.place, lastSaid(chat) ?? {}, chat)
    if (url) return intent('open', { url })
  }
  // Who wants something pressed there wants the page open that was only read so far.
  const [read = ''] =
    page || order?.does !== 'press' ? [] : urlsSaid(chat.messages.filter(isUsers).at(-2)?.content ?? '')
  if (read) return intent('open', { url: read, rest: text })
  // "Next!" may be meant for a quiz, unless the page was spoken of just now.
  const isOneWord = !/\s|[\u3040-\u30ff\u3400-\u9fff\uac00-\ud7af]{4}/.test(bare(text))
  const isKnown = recent || (!isOneWord && (page || chat.messages.slice(-10).some(({ lvCard2 }) => lvCard2)))
  if (order && (isKnown || /browser|navegador|navigateur|浏览器/i.test(text)))
    return intent('use', page && isMore(order) ? { rest: text } : { order })
  if (page && recent && isErrandHere(text)) return intent('use', { rest: text })
  const ask = openPageAsk(text)
  const isMeant = ask === 'page' ? page || recent : ask === 'same' && recent
  if (!isMeant) return null
  const url = lastPageOf(chat) || lvLastUrl2(chat)
  return url ? intent(page ? 'read_current' : 'read', { url, question: text }) : null
}

/** "Now ask it for the opening hours" may be meant for the page that is open, or not: a model has to say. */
export function mayBeForPage(text: string, chat: Chat): boolean {
  // "Zatrzymaj to" may end the task that is at work: no list here has the words of all languages.
  const isForTask = taskAtWork(chat.id) !== null && (says(text, 'quit', 'stop', 'browser') || said(text).known < 0.5)
  const isOpen = pageOf(chat.id) !== null && isAboutBrowser(chat)
  // “What does the larger one cost?” goes on from what was said of the page, and may take a press there.
  return (isOpen && (isQuestion(text) || says(text, 'show'))) || ((isForTask || isOpen) && statesMore(text))
}

/** "¿De cuánto es la fianza del último?" is asked of the page that is open, and not of the web. */
export const isOfOpenPage = (text: string, chat: Chat): boolean =>
  pageOf(chat.id) !== null && isAboutBrowser(chat) && isOfPage(text)

/** What was opened in the user's Chrome is what "the page" means from then on. */
function inOwnTab(text: string, order: PageOrder | null): BrowserIntent | null {
  const there = { browserChoice: 'mychrome' } as const
  if (order) return intent('use', { ...there, ...(isMore(order) ? { rest: text } : { order }) })
  if (isErrandHere(text)) return intent('use', { ...there, rest: text })
  return isOfPage(text) ? intent('use', { ...there, question: text }) : null
}

const isUsers = ({ role }: Message) => role === 'user'

/** By chat: for which message the browser was used last, and where its page was then. */
const uses = new Map<string, { messageId: string; url: string }>()
let latest = ''

export function noteBrowserUse(chat: Chat): void {
  const message = chat.messages.findLast(isUsers)
  if (message) uses.set(chat.id, { messageId: messageKey(message), url: lastPageOf(chat) })
  latest = chat.id
}

/** Where the chat's page is, or was when it closed. */
function lastPageOf(chat: Chat): string {
  const page = pageOf(chat.id)
  if (page) return page.url
  return (latest === chat.id && !lv102.sessionId && lv102.url) || (uses.get(chat.id)?.url ?? '')
}

/** Whether "it" is the page: the message before was about it, or the user has been there since. */
export function isAboutBrowser(chat: Chat): boolean {
  const before = chat.messages.filter(isUsers).at(-2)
  if (before && uses.get(chat.id)?.messageId === messageKey(before)) return true
  const answer = lastSaid(chat)
  if (answer?.lvCard2) return true
  const since = Math.max(answer?.ts ?? 0, Date.now() - patienceMs)
  return Boolean(pageOf(chat.id)) && (lvHistoryLoad13()[0]?.at ?? 0) > since
}

/** Where a message names a place: an address, or a site that goes by its name. */
export function lvDest2(text: string, chat: Chat): string {
  const written = text.split(/\s+/).flatMap((word) => addressSaid(word) || [])
  const [url] = [...urlsSaid(text), ...written].map(lvNormUrl102).filter(Boolean)
  const meant = url ?? (sitesToOpen(text)?.sites.map(lvNormUrl102)[0] || (opensIt(text) ? lvLastUrl2(chat) : ''))
  // Of one that may not be opened, whoever opens pages says so.
  return meant || (written[0] ?? '')
}

export const lvLastUrl2 = (chat: Chat): string => latestAddress(chat) ?? ''

/**
 * The newest address in the chat, but for one that a model has put together. One that was written in full comes before a bare name in a
 * later message. Null where it may not be opened before the user has seen it: then a model orders it, and the app asks.
 */
function latestAddress(chat: Chat): string | null {
  const latest = chat.messages.slice(0, -1).reverse()
  const first = (find: (message: Message) => string[]) => {
    for (const message of latest) {
      const url = find(message)
        .map(lvNormUrl102)
        .find((one) => one && !isMadeUp(one, chat, message))
      if (url) return mayOpenUnseen(url, chat) ? url : null
    }
    return ''
  }
  const whole = first(({ content, lvCard2 }) => [...(lvCard2 ? [lvCard2.url] : []), ...urlsSaid(content)])
  return whole === '' ? first(({ content }) => content.split(/\s+/).map(addressSaid)) : whole
}
