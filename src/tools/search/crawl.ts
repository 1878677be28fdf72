/*
 * Asks Firecrawl to scrape, crawl and extract, and reads its credit figures. Small builders turn
 * arguments into a path and body, `send` puts that to the service, and parsers turn the untyped
 * answer into a result with a fixed shape. `send` gives either `{ said }` or a failure with a
 * `reason`, so callers tell the two apart by which key is present. A crawl takes more than one
 * request: the first yields a job id, and that id is then asked about until the job ends or the
 * looks run out.
 */
import { pause } from '#relay/deadline'
import { isRecord, listOf, recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { askSource, outside } from '#tools/outside/sources'

/** A question to the service that reads whole sites. Without a body it is a GET. */
interface CrawlRequest {
  path: string
  body: object | null
}

export interface Credits {
  remaining: number | null
  used: number | null
}

type Failed = { ok: false; reason: string }

export const scrapeReq107 = (url: string): CrawlRequest => ({
  path: '/v2/scrape',
  body: { url: textOf(url), formats: ['markdown'] },
})

/**
 * A missing, zero or negative limit becomes 10, and a large one is capped: 200 asks for 50 pages,
 * 20 stays 20.
 */
export const crawlReq107 = (url: string, limit?: number): CrawlRequest => ({
  path: '/v2/crawl',
  body: { url: textOf(url), limit: limit && limit > 0 ? Math.min(limit, 50) : 10 },
})

export const crawlStatusReq107 = (job: string): CrawlRequest => ({
  path: `/v2/crawl/${encodeURIComponent(job)}`,
  body: null,
})

/**
 * One address or a list both end up as a flat list, and entries without text are dropped, so the
 * list that is sent may be empty.
 */
export const extractReq107 = (urls: string | readonly string[], prompt: string): CrawlRequest => ({
  path: '/v2/extract',
  body: { urls: [urls].flat().map(textOf).filter(Boolean), prompt: textOf(prompt) },
})

export const creditReq107 = (): CrawlRequest => ({ path: '/v2/team/credit-usage', body: null })

/**
 * The page may lie under `data` or be the answer itself. A page without Markdown is a failure even
 * if its title was found.
 */
export function parseScrape107(answer: unknown): { ok: true; markdown: string; title: string; url: string } | Failed {
  if (!isRecord(answer)) return { ok: false, reason: 'empty' }
  const page = isRecord(answer.data) ? answer.data : answer
  const { title, sourceURL } = recordOf(page.metadata)
  const markdown = textOf(page.markdown)
  if (!markdown) return { ok: false, reason: 'no-markdown' }
  return { ok: true, markdown, title: textOf(title || page.title), url: textOf(sourceURL || page.url) }
}

/**
 * `done` means that the job has ended, badly or well, so `failed` has to be looked at too. A
 * numeric `total` wins over the length of the list, even when it is 0. An answer that is no record
 * counts as not done, which keeps the polling going.
 */
export function parseCrawlStatus107(answer: unknown) {
  if (!isRecord(answer)) return { ok: false, status: 'unknown', pages: 0, done: false, failed: false }
  const status = textOf(answer.status) || 'unknown'
  const failed = status === 'failed' || status === 'cancelled'
  const pages = typeof answer.total === 'number' ? answer.total : listOf(answer.data).length
  return { ok: true, status, pages, done: failed || status === 'completed', failed }
}

/**
 * The default stands in for a missing `data` and a null stays null, so both end as `no-data`.
 * Empty values such as `''`, `0` or `{}` still count as data.
 */
export function parseExtract107(answer: unknown): { ok: boolean; reason: string; data: unknown } {
  if (!isRecord(answer)) return { ok: false, reason: 'empty', data: null }
  const { data = null } = answer
  return data === null ? { ok: false, reason: 'no-data', data } : { ok: true, reason: '', data }
}

export function parseCreditUsage107(answer: unknown): Credits | null {
  const { remainingCredits, usedCredits } = recordOf(recordOf(answer).data)
  // Zero is a real figure and is kept; what is no number becomes null, which means unknown.
  const numberOf = (value: unknown) => (typeof value === 'number' ? value : null)
  const credits = { remaining: numberOf(remainingCredits), used: numberOf(usedCredits) }
  return credits.remaining === null && credits.used === null ? null : credits
}

/**
 * With 480 remaining and 20 used it reads "Firecrawl credits: 480 remaining (20 used)."; with
 * neither known it is empty.
 */
export function creditLine107(credits: Credits | null): string {
  const { remaining, used } = credits ?? { remaining: null, used: null }
  if (remaining === null) return used === null ? '' : `Firecrawl credits used: ${used}.`
  return `Firecrawl credits: ${remaining} remaining${used === null ? '' : ` (${used} used)`}.`
}

/** One page as clean Markdown. */
export async function firecrawlScrape107(url: string, signal?: AbortSignal) {
  const answer = await send(scrapeReq107(url), 30_000, signal)
  return 'reason' in answer ? answer : parseScrape107(answer.said)
}

const betweenLooks = 5000
/**
 * Twelve looks with 5000 ms before each make 60 seconds of pausing; the time that the status
 * requests take comes on top.
 */
const mostLooks = 12

/** Has the pages of a site collected, and waits a minute for it: what takes longer was started, and never "done". */
export async function firecrawlCrawl107(url: string, signal: AbortSignal = new AbortController().signal) {
  const started = await send(crawlReq107(url), 30_000, signal)
  if ('reason' in started) return started
  const { id, data } = recordOf(started.said)
  const jobId = textOf(id || recordOf(data).id)
  if (!jobId) return { ok: false, reason: 'no-job' }
  for (let look = 0; look < mostLooks && !signal.aborted; look += 1) {
    // A pause that rejects is swallowed, so the function still ends with a result that carries the
    // job id.
    await pause(betweenLooks, signal).catch(() => undefined)
    const answer = await send(crawlStatusReq107(jobId), 15_000, signal)
    // A status request that failed is parsed as null and so as "not done": it costs one look, not
    // the whole crawl.
    const { done, failed, pages, status } = parseCrawlStatus107('said' in answer ? answer.said : null)
    if (done) return { ok: !failed, reason: failed ? 'crawl-failed' : '', jobId, pages, status }
  }
  return { ok: false, reason: 'started', jobId }
}

/** What a prompt asks for, out of one or more pages. */
export async function firecrawlExtract107(urls: string | readonly string[], prompt: string, signal?: AbortSignal) {
  const answer = await send(extractReq107(urls, prompt), 60_000, signal)
  return 'reason' in answer ? { ...answer, data: null } : parseExtract107(answer.said)
}

export async function firecrawlCredit107(signal?: AbortSignal): Promise<Credits | null> {
  const answer = await send(creditReq107(), 15_000, signal)
  return 'said' in answer ? parseCreditUsage107(answer.said) : null
}

async function send(
  { path, body }: CrawlRequest,
  ms: number,
  signal?: AbortSignal,
): Promise<{ said: unknown } | Failed> {
  const ask = outside('firecrawl', path, body ? { body } : {})
  // Without a key nobody can be asked, which the relay would say with this status.
  if (!ask) return { ok: false, reason: 'http-404' }
  // `read` wraps whatever came, so even an empty answer reaches the parsers, which name the reason
  // themselves.
  const answer = await askSource({ name: 'Firecrawl', ask, ms, read: (said) => ({ said }) }, signal)
  if ('found' in answer) return answer.found
  const { status } = answer.miss
  // A status of 429 gives `http-429`; without a status there was no answer to name.
  return { ok: false, reason: status ? `http-${status}` : 'fetch-failed' }
}
