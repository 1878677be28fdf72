import { extractUrls, normalizeUrl, withoutAddresses } from '#rules/pages/urls'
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
