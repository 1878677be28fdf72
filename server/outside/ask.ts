import type { Context } from 'hono'
import type { ContentfulStatusCode } from 'hono/utils/http-status'
import { keepLatest } from '#rules/keep-latest'
import { isRecord, recordOf } from '#rules/record'
import { safely } from '#rules/text'
import { VERSION } from '#rules/version'
import { type OutsideName, outsideServices } from '#rules/wire/outside'
import type { OutsideFailed } from '#rules/wire/relay-routes'
import type { Capability } from '../relay/ground'
import { type Fetched, guardedFetch } from './guarded'
import type { Service } from './services'

/** The page waits a little longer. */
const usualPatience = 11_000
const longestAnswer = 2_000_000
/** The same question again within this time costs a service nothing: most allow a few hundred a day. */
const keptFor = 10 * 60_000
const mostKept = 200

/** Hands questions of the page on to the services in `rules/wire/outside.ts`. Their keys never leave the server. */
export const outside: Capability = (relay, { settings }) => {
  const kept = new Map<string, { until: number; answer: Fetched }>()
  /** Services that have said when they want to be asked again. */
  const rests = new Map<string, number>()

  // Two are also known under paths of their own.
  for (const path of ['/outside/:service{[a-z]+}/*', '/:service{tavily|firecrawl}/*']) {
    relay.all(path, (context) => pass(context, context.req.param('service')!))
  }

  async function pass(context: Context, name: string): Promise<Response> {
    const asked = new URL(context.req.url)
    const path = asked.pathname.slice(asked.pathname.indexOf(`/${name}/`) + name.length + 1)
    const service = Object.hasOwn(outsideServices, name) ? settings.outside[name as OutsideName] : undefined
    if (!service) return failed(context, 404, 'NOT_SET')
    const url = addressOf(service, path + asked.search)
    if (!url) return failed(context, 400, 'ADDRESS')
    const isPost = context.req.method === 'POST'
    const body = isPost ? withoutPurpose(await context.req.text()) : undefined
    const question = `${name} ${url} ${body ?? ''}`
    const known = kept.get(question)
    if (known && known.until > Date.now()) return handOn(context, known.answer)
    const rest = rests.get(name) ?? 0
    if (rest > Date.now()) return usedUp(context, rest)

    const answer = await guardedFetch(url, {
      method: isPost ? 'POST' : 'GET',
      ...(isPost && { body }),
      headers: {
        Accept: context.req.header('Accept') ?? 'application/json',
        'User-Agent': `Vexora/${VERSION.app}`,
        ...(isPost && { 'Content-Type': 'application/json' }),
        ...service.headers,
      },
      milliseconds: outsideServices[name as OutsideName].patience ?? usualPatience,
      bytes: longestAnswer,
      signal: context.req.raw.signal,
      trusted: service.base.origin,
    })
    if (answer.trouble === 'timeout') return failed(context, 504, 'TIMEOUT')
    if (answer.trouble) return failed(context, 502, 'UNREACHABLE')
    if (answer.truncated) return failed(context, 502, 'TOO_LARGE')
    if (answer.status === 429 || answer.status === 432) {
      const until = Date.now() + restAfter(answer)
      rests.set(name, until)
      return usedUp(context, until)
    }
    if (answer.status === 200) keep(question, answer)
    return handOn(context, answer)
  }

  function keep(question: string, answer: Fetched): void {
    kept.delete(question)
    kept.set(question, { until: Date.now() + keptFor, answer })
    keepLatest(kept, mostKept)
  }
}

/** The path stays below the address that was set, whatever it says. */
function addressOf({ base }: Service, path: string): string | null {
  const folder = base.pathname.replace(/\/+$/, '')
  const url = safely(() => new URL(`${base.origin}${folder}${path}`), null)
  if (!url || url.origin !== base.origin || !`${url.pathname}/`.startsWith(`${folder}/`)) return null
  return url.href
}

/** It tells the relay what a request is for; services refuse fields that they don't know. */
function withoutPurpose(body: string): string {
  const asked = safely(() => JSON.parse(body) as unknown, null)
  if (!isRecord(asked) || !('purpose' in asked)) return body
  const { purpose: _, ...rest } = asked
  return JSON.stringify(rest)
}

const usualRest = 60_000
const longestRest = 60 * 60_000

function restAfter({ headers, body, status }: Fetched): number {
  const said = recordOf(recordOf(safely(() => JSON.parse(body.toString()) as unknown, null)).error)
  const seconds = Number(said.retry_after_seconds ?? headers['retry-after'])
  if (seconds > 0) return Math.min(seconds * 1000, longestRest)
  // A used-up plan comes back on another day, a busy service soon.
  return status === 432 ? longestRest : usualRest
}

function usedUp(context: Context, until: number): Response {
  context.header('Retry-After', String(Math.max(1, Math.ceil((until - Date.now()) / 1000))))
  return failed(context, 429, 'USED_UP')
}

function failed(context: Context, status: ContentfulStatusCode, code: OutsideFailed['code']): Response {
  return context.json({ ok: false, code } satisfies OutsideFailed, status)
}

function handOn(context: Context, { status, headers, body }: Fetched): Response {
  const isEmpty = status < 200 || [204, 205, 304].includes(status)
  if (isEmpty) return context.body(null, 204)
  return context.body(new Uint8Array(body), status as ContentfulStatusCode, {
    'Content-Type': headers['content-type'] ?? 'application/octet-stream',
    // Whatever a service sends, a browser that opens this address shows nothing of it as a page.
    'Content-Disposition': 'attachment',
    'Cache-Control': 'no-store',
  })
}
