import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Message } from '#core/records'
import { termsOf } from '#files/passages'
import { extractPdfText } from '#files/pdf/text-of-pdf'
import { deadline } from '#relay/deadline'
import { deepseekFetch76, relayHeaders65 } from '#relay/request'
import { keepLatest } from '#rules/keep-latest'
import { type PageState, pageState88 } from '#rules/pages/page-state'
import { leavesOpen, type ProductAsk } from '#rules/pages/product-pages'
import type { ProductOffer } from '#rules/pages/shop-offer'
import { cut } from '#rules/text'
import { within } from '#rules/whole-number'
import { gateFetch20 } from '#tools/may-run'
import { readTextFetched } from '#tools/outside/looks'
import { apiPost } from '#tools/outside/site'
import { readVideoPage } from '#tools/search/video-page'

export interface ReadOptions {
  signal?: AbortSignal
  timeoutMs?: number
  timeout?: number
  format?: 'markdown' | 'text' | 'html'
  /** False: no remote browser is started for it. */
  allowBrowseDeep?: boolean
  /** A read that is no older will do. Without it the page is read anew: prices and news go on meanwhile. */
  maxAgeMinutes?: number
  /** What is to be known of a product. A page that leaves it open may show it to a browser. */
  product?: ProductAsk
}

export interface PageRead {
  /** Of a real page alone: what a wall says is never taken for the page. */
  text: string
  fullText?: string
  state: PageState
  via: 'reader' | 'direct' | 'browser' | 'gate' | ''
  title: string
  /** Where the page really is, after redirects. */
  pageUrl?: string
  shot?: string
  error?: string
  isPdf?: true
  /** What a shop says of its product for machines. */
  offer?: ProductOffer | null
}

/** What the remote browser says of a page that it has opened. */
export interface BrowserRead {
  url?: string
  title?: string
  pageState?: PageState
  text?: string
  shot?: string
}

const longestText = 12_000
const shortest = 60

const recent = new Map<string, { read: PageRead; at: number }>()
const mostRecent = 20

function readBefore(address: string, { maxAgeMinutes = 0, product }: ReadOptions): PageRead | null {
  const known = recent.get(address)
  if (!known || maxAgeMinutes <= 0 || gateRefused88(address) || (product && known.read.offer === undefined)) return null
  const age = Date.now() - known.at
  // A clock that was set back makes nothing fresh.
  return age >= 0 && age <= maxAgeMinutes * 60_000 ? known.read : null
}

const readOpen = new Map<string, PageRead>()

/** What stood open in a browser is known by its words alone: fetched anew, its address may be another page, or order something once more. */
export function keepOpenPage({ url, title, text }: { url: string; title: string; text: string }): void {
  readOpen.delete(url)
  readOpen.set(url, { text, title, state: 'ok', via: 'browser' })
  keepLatest(readOpen, mostRecent)
}

export const openPageRead = (url: string): PageRead => readOpen.get(url) ?? nothing('empty', 'browser')

/** Reads a page for the assistant, and says honestly what was found there. It never throws. */
export async function fetchPageRich88(address: string, options: ReadOptions = {}): Promise<PageRead> {
  const before = readBefore(address, options)
  if (before) return before
  const read = await readPage(address, options)
  if (!read.text) return read
  if (read.via !== 'browser' && !read.isPdf) late.bpPeek96?.(read.pageUrl ?? address)
  for (const url of new Set([address, read.pageUrl ?? address])) {
    recent.delete(url)
    recent.set(url, { read, at: Date.now() })
  }
  keepLatest(recent, mostRecent)
  return read
}

async function readPage(address: string, options: ReadOptions): Promise<PageRead> {
  if (isOwnAppUrl(address)) return nothing('own', '')
  if (gateRefused88(address)) return nothing('blocked', 'gate')
  const video = await readVideoPage(address, options)
  if (video) return video
  const { timeoutMs } = oc2FetchOpts130(options)
  const ask = async (direct: boolean) => {
    const answer = await apiPost('api/fetch_text', { url: address, whole: true, direct }, timeoutMs, options.signal)
    return readAnswer(answer)
  }
  let read = await ask(false)
  if (read.isPdf) return readPdf(address, options.signal)
  // A service that reads pages may be kept out where we are not.
  if (read.via === 'reader' && !isWhole(read)) {
    const direct = await ask(true)
    if (isWhole(direct) || !['error_page', 'empty'].includes(direct.state)) read = direct
  } else if (read.via === 'reader' && options.product) read.offer = (await ask(true)).offer
  const isOpen = options.product && read.text && leavesOpen(read, options.product)
  if ((isWhole(read) && !isOpen) || options.allowBrowseDeep === false || options.signal?.aborted) return read
  const seen = mayShowMore(read) ? await readInBrowser(address) : null
  return seen && (seen.text || !read.text) ? { ...seen, offer: read.offer } : read
}

/** A site that has answered may show a browser what it shows nobody else. One that is not there does not. */
const mayShowMore = ({ state, error }: PageRead) =>
  /^upstream status (?:401|503)$/.test(error ?? '') ||
  (['ok', 'blocked', 'loading_shell', 'consent_wall', 'empty'].includes(state) &&
    (!error || error.startsWith('upstream')))

const isWhole = ({ state, text }: PageRead) => state === 'ok' && text.trim().length >= shortest

function nothing(state: PageState, via: PageRead['via'], error?: string | null): PageRead {
  return { text: '', state, via, title: '', ...(error && { error }) }
}

function readAnswer(answer: unknown): PageRead {
  const told = readTextFetched(answer)
  if (!told) return nothing('empty', 'direct', 'no answer')
  const { ok, status, error, text = '', title = '', url, via, content_type: type, offer } = told
  const way = via === 'reader' ? 'reader' : 'direct'
  if (!ok && status === 200 && type?.includes('pdf')) return { ...nothing('empty', way), isPdf: true }
  if (!ok || !text) return nothing(stateOf(status, error), way, error ?? 'no answer')
  const state = pageState88(text)
  if (state !== 'ok') return nothing(state, way)
  return { text: cut(text, longestText), fullText: text, state, via: way, title, pageUrl: url, ...(offer && { offer }) }
}

function stateOf(status: number, error?: string | null): PageState {
  if (error?.startsWith('blocked') || status === 403) return 'blocked'
  if (status === 401) return 'login_wall'
  return status === 404 || status === 410 || status >= 500 ? 'error_page' : 'empty'
}

const longestShot = 140_000

/** For the card of a page that only a browser could read. */
export function cardOf({ via, title, state, pageUrl: url, shot = '' }: PageRead): Message['browse91'] {
  return via === 'browser' ? { url, title, state, shot: shot.length > longestShot ? '' : shot } : undefined
}

const pdfMs = 45_000

/** A PDF is read here, as one that was attached. */
async function readPdf(address: string, signal?: AbortSignal): Promise<PageRead> {
  const read = async () => {
    const limit = deadline(pdfMs, signal)
    const request = { headers: relayHeaders65(), signal: limit.signal }
    const response = await deepseekFetch76(`/fetch-pdf?url=${encodeURIComponent(address)}`, request)
    if (!response.ok || response.headers.get('Content-Type')?.includes('json')) return null
    const name = new URL(address).pathname.split('/').at(-1) || 'page.pdf'
    const file = new File([await response.blob()], name, { type: 'application/pdf' })
    limit.met()
    return (await extractPdfText(file, {}, { signal })).text
  }
  const text = await guard('Reading a PDF from the web', read, null)
  if (!text?.trim()) return nothing('empty', 'direct', 'a PDF without readable text')
  return {
    text: cut(text, longestText),
    fullText: text,
    state: 'ok',
    via: 'direct',
    title: '',
    pageUrl: address,
    isPdf: true,
  }
}

async function readInBrowser(address: string): Promise<PageRead | null> {
  const seen = await guard('Reading a page in the remote browser', async () => late.browseDeep88?.(address), null)
  if (!seen) return null
  const { url, title = '', pageState: state = 'ok', text = '', shot } = seen
  const isWall = state === 'login_wall' || state === 'blocked'
  const shown = isWall || text.trim().length < 40 ? '' : cut(text, longestText)
  return { text: shown, state, via: 'browser', title, pageUrl: url || address, ...(shot && { shot }) }
}

export async function fetchPageText(address: string, options?: ReadOptions): Promise<string> {
  return (await fetchPageRich88(address, options)).text
}

/** Only what is certainly safe is fetched. */
export function gateRefused88(address: string): boolean {
  return guard('Asking whether a page may be fetched', () => gateFetch20(address).decision !== 'SAFE', true)
}

/** The script that starts this very app: nothing in it answers anybody. */
export function isOwnAppUrl(address: string): boolean {
  const script = document.querySelector<HTMLScriptElement>('script[type="module"][src]')?.src
  if (!script || !URL.canParse(address, location.href)) return false
  const { host, pathname } = new URL(address, location.href)
  const name = new URL(script).pathname.split('/').at(-1)!
  return host === location.host && pathname.toLowerCase().endsWith(`/${name.toLowerCase()}`)
}

const goesOn = '\n[…page continues…]'

/** Of a long page the paragraphs that share words with the question; else its beginning. */
export function selectPagePassages20(page: string, question: string, budget: number = 6000): string {
  const most = budget || 6000
  if (page.length <= most) return page
  const terms = termsOf(question, page.length).filter((term) => term.length > 2 || /[^\p{Script=Latin}\d]/u.test(term))
  const passages = page.split(/\n\s*\n/).flatMap((passage) => passage.trim() || [])
  const scores = passages.map((passage) => {
    const text = passage.toLowerCase()
    return terms.filter((term) => text.includes(term)).length
  })
  const best = [...passages.keys()].filter((at) => scores[at]! > 0).sort((a, b) => scores[b]! - scores[a]! || a - b)
  const taken = new Set<number>()
  let length = 0
  for (const at of best) {
    const more = passages[at]!.length + 2
    if (length + more > most) continue
    taken.add(at)
    length += more
  }
  const chosen = passages.filter((_, at) => taken.has(at)).join('\n\n')
  return (chosen || cut(page, most)) + goesOn
}

export const OC2_FETCH_MAX_BYTES130 = 5_242_880

export function oc2FetchOpts130(options: { timeoutMs?: unknown; timeout?: unknown; format?: unknown } = {}): {
  timeoutMs: number
  maxBytes: number
  format: 'markdown' | 'text' | 'html'
} {
  const { timeoutMs, timeout, format } = options
  return {
    timeoutMs: within(timeoutMs ?? timeout, 30_000, 1000, 120_000),
    maxBytes: OC2_FETCH_MAX_BYTES130,
    format: format === 'text' || format === 'html' ? format : 'markdown',
  }
}
