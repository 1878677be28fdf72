import { anyOf } from '#rules/phrases'
import { textOf } from '#rules/text'

export type UrlIntent = 'open' | 'read' | 'vault' | 'login-problem' | 'none'

export interface BareUrl {
  url: string
  intent: UrlIntent
}

export interface BrowserOpen {
  action: 'open'
  /** The text names a real destination: an address, a domain or a known site. */
  named: boolean
}

export type BrowserLifecycle =
  { action: 'close' | 'switch_tab' | 'minimize'; target: 'browser' } | { action: 'navigate'; url: string | null }

const closers: Readonly<Record<string, string>> = { ')': '(', ']': '[' }

/** The address that a text means, with its scheme; "about:blank" when it means none. */
export function normalizeUrl(raw: string): string {
  const address = withoutTail(textOf(raw).trim())
  if (!address) return 'about:blank'
  if (/^[a-z][a-z0-9+.-]*:\/\//i.test(address)) return address
  return `https://${address}${address.includes('.') ? '' : '.com'}`
}

/**
 * Takes off the punctuation that ends the sentence and not the address. A bracket that was opened inside the address
 * belongs to it, as in ".../Mercury_(planet)".
 */
function withoutTail(text: string): string {
  const open: string[] = []
  let end = 0
  for (let at = 0; at < text.length; at += 1) {
    const sign = text[at]!
    if (sign === '(' || sign === '[') open.push(sign)
    const closes = Object.hasOwn(closers, sign) && open.at(-1) === closers[sign]
    if (closes) open.pop()
    if (closes || !'.,;:!?\'")]'.includes(sign)) end = at + 1
  }
  return text.slice(0, end)
}

/** The http and https addresses of a text in their order, each once. Bare domains are no addresses: "asp.net" is none. */
export function extractUrls(text: string): string[] {
  return [...new Set(addressesIn(textOf(text)).map(({ start, end }) => withoutTail(text.slice(start, end))))]
}

interface Span {
  start: number
  end: number
}

function addressesIn(text: string): Span[] {
  const begin = /https?:\/\/(?=[^\s/.,:;!?'"<>()…])/gi
  const found: Span[] = []
  for (let match = begin.exec(text); match; match = begin.exec(text)) {
    begin.lastIndex = endOfAddress(text, begin.lastIndex)
    found.push({ start: match.index, end: begin.lastIndex })
  }
  return found
}

/** What the user says around the addresses: a page called "how-to-open-a-vault" asks for nothing. */
function withoutAddresses(text: string): string {
  let rest = ''
  let done = 0
  for (const { start, end } of addressesIn(text)) {
    rest += text.slice(done, start)
    done = end
  }
  return rest + text.slice(done)
}

/**
 * Quotes and full stops of other scripts end an address too, where no blank follows it, and so do signs that nobody
 * sees, the stars of bold text, and a comma before the next address.
 */
const edge =
  /[\s"<>`|…“”„«»。、，！？；：（）「」『』【】《》()[\]\u200B\u200E\u200F\u202A-\u202E\u2060-\u2069]|\*{1,3}(?=[.,;:!?)]*(?:\s|$))|[,;](?=https?:\/\/)/gi

function endOfAddress(text: string, start: number): number {
  const open: string[] = []
  edge.lastIndex = start
  for (let match = edge.exec(text); match; match = edge.exec(text)) {
    const sign = match[0]
    if (sign === '(' || sign === '[') open.push(sign)
    else if (!Object.hasOwn(closers, sign) || open.pop() !== closers[sign]) return match.index
  }
  return text.length
}

const credentials = anyOf('password, saved login, saved password, do you have, do you store, vault, credential')
const askingFor = anyOf('what, which, show, list, tell me, do you, have you, is there')
const signIn = anyOf('log in, login, sign in, signin')
const readWords = anyOf('read, tell me what, what does, what is, explain, extract, check')
const opening = anyOf('open')

const loginProblem = new RegExp(
  [
    `\\b(?:can't|cannot|won't|not working|problem|error|failed|trouble).{0,40}${signIn.source}`,
    `\\b(?:log in|login|sign in|signin).{0,40}${anyOf('problem, error, failed, not working, trouble').source}`,
  ].join('|'),
)

/** What a message with an address wants. An address alone never asks for saved logins. */
export function classifyUrlIntent(text: string, urls?: readonly string[] | null): UrlIntent {
  if (!(urls ?? extractUrls(text)).length) return 'none'
  const message = withoutAddresses(textOf(text)).toLowerCase().replaceAll('’', "'")
  if (credentials.test(message) && askingFor.test(message)) return 'vault'
  if (loginProblem.test(message)) return 'login-problem'
  const reads = readWords.test(message) || /\bsummar/.test(message)
  return reads && !opening.test(message) ? 'read' : 'open'
}

const emptyWords = anyOf(
  'open, read, go to, visit, show, load, look at, this, that, the, page, site, link, please, just',
  'gi',
)

/** A message that is hardly more than one address is routed by that address, never by a model. */
export function isBareUrlTurn(text: string): BareUrl | null {
  const message = textOf(text).trim()
  const urls = extractUrls(message)
  if (!urls[0]) return null
  const rest = withoutAddresses(message).replace(emptyWords, '').trim()
  return rest.length <= 2 ? { url: normalizeUrl(urls[0]), intent: classifyUrlIntent(message, urls) } : null
}

/** "Don't" becomes "dont", with either apostrophe. */
function prepared(text: string): string {
  return ` ${textOf(text).toLowerCase().replace(/['‘’]/g, '')} `
}

const scheme = /https?:\/\//
// One sign before the dot is enough to see a domain; a whole run would be read again from each of its letters.
const domain =
  /[a-z0-9-]\.(?:com|net|org|io|co|ai|app|dev|fr|ke|me|tv|gg|xyz|info|biz|edu|gov|us|uk|de|ng|tz|ug|za)(?!\w)/
const knownSite = anyOf(
  `youtube, google, facebook, instagram, twitter, wikipedia, reddit, netflix, amazon, github, stackoverflow, tiktok,
  whatsapp, telegram, gmail, outlook, bing, duckduckgo, yahoo, linkedin, pinterest, twitch, spotify`,
)
const browser = anyOf('browser')
const refusal =
  /(?<!\w)(?:dont|do not|never)\s+(?:open|use|launch|start)\b[^.]{0,30}\bbrowser\b|(?<!\w)no browser(?!\w)/
const openVerbs = anyOf(
  'open, launch, start, show, visit, go to, goto, take me to, bring up, load, navigate to, pull up, display',
)
const viewSignals = anyOf(
  `so i can, so we can, let me, i want to see, i want to watch, i want to use, while i, takeover, take over,
  control the browser, browse the internet, see the page, see the website, see the actual, log in, sign in, click,
  type into, fill in, fill out`,
)
const readSignals = anyOf(
  `summarize, summarise, summary, what does, what is on, explain, extract, find out, tell me what, check if,
  check whether, is it up, is it down, read it, read this, read that, just read`,
)
const useOfBrowser = anyOf('open, use, launch, start, let me, control, browse, take over, takeover')
const browse = anyOf('browse')
const questionStart = /^\s*(?:which|what|how|why|when|where|who|is|are|does|do|can|could|should|would|am)(?!\w)/

/** Whether a message asks for a live browser. Questions about browsers, and pages to be read, open none. */
export function detectBrowserOpen(text: string): BrowserOpen | null {
  const message = prepared(withoutAddresses(textOf(text)))
  if (refusal.test(message)) return null
  const named = namesDestination(prepared(text))
  const opens = openVerbs.test(message)
  if (readSignals.test(message) && !opens) return null
  if (!named && (questionStart.test(message) || message.trim().endsWith('?'))) return null

  const saysBrowser = browser.test(message)
  const asksFor = opens || viewSignals.test(message) || browse.test(message)
  const wanted = (saysBrowser && useOfBrowser.test(message)) || ((named || saysBrowser) && asksFor)
  return wanted ? { action: 'open', named } : null
}

function namesDestination(message: string): boolean {
  return scheme.test(message) || domain.test(message) || knownSite.test(message)
}

const liveWords = anyOf(
  `latest, today, current, live, standings, table, score, scores, price, prices, result, results, fixture, fixtures,
  news, headlines, weather, scoreboard`,
)

/** Current information without a named site: a web search in the chat answers it better than a browser. */
export function isLiveDataAsk(text: string): boolean {
  const message = prepared(text)
  return !namesDestination(message) && liveWords.test(message)
}

/** No mode refuses a browser. */
export function modeGate(_text: string, _mode: 'chat' | 'work'): null {
  return null
}

const lifecycle = [
  ['close', /\bclose\b[^.]{0,25}\b(?:browser|tab|window|it|this|that)\b/],
  ['switch_tab', /\bswitch\b[^.]{0,20}\btab\b|\b(?:next|previous) tab\b/],
  ['minimize', /\bminimi[sz]e\b[^.]{0,20}\b(?:browser|window)\b/],
] as const

// No host name is longer than 253 characters.
const navigation =
  /\b(?:go to|navigate to)\b[^.]{0,60}(?:https?:\/\/|\S{1,253}\.(?:com|org|net|io|ai|dev|app|ke)(?!\w))/

/** What a message wants done with a browser that is already open. */
export function detectBrowserLifecycle(text: string): BrowserLifecycle | null {
  const message = prepared(withoutAddresses(textOf(text)))
  const action = lifecycle.find(([, pattern]) => pattern.test(message))?.[0]
  if (action) return { action, target: 'browser' }
  return navigation.test(prepared(text)) ? { action: 'navigate', url: extractUrls(text)[0] ?? null } : null
}
