import { htmlToText } from '#rules/answers/research'
import { extractOffer106, type ProductOffer } from '#rules/pages/shop-offer'
import { unseenOnPage } from '#rules/pages/shown-in-mail'
import { recordOf } from '#rules/record'
import { safely } from '#rules/text'
import type { AddressChecked, JsonFetched, TextFetched } from '#rules/wire/relay-routes'
import type { Settings } from '../settings'
import { type Fetched, guardedFetch, refusalOf, type Trouble, textIn, type Wanted } from './guarded'
import { withPlainSigns } from './signs'

/** What the page can't see for itself of another site: whether it answers, and what it says. */
export interface Looks {
  check(asked: unknown): Promise<AddressChecked>
  json(asked: unknown): Promise<JsonFetched>
  text(asked: unknown): Promise<TextFetched>
  /** A PDF, which the page can read by itself. Null for anything else, and for one that is too large. */
  pdf(url: string): Promise<Buffer | null>
  /** An MP4 file, which the page looks at as if it had been attached. */
  video(url: string): Promise<Buffer | null>
}

const troubles: Readonly<Record<Trouble, string>> = {
  address: 'invalid url',
  scheme: 'only http/https allowed',
  'unknown host': 'dns resolution failed',
  private: 'blocked: private or reserved address',
  redirects: 'too many redirects',
  timeout: 'timed out',
  connection: 'connection failed',
}
const limits = {
  check: { bytes: 51_200, milliseconds: 15_000 },
  json: { bytes: 200_000, milliseconds: 15_000 },
  reader: { bytes: 200_000, milliseconds: 20_000 },
  page: { bytes: 2_000_000, milliseconds: 20_000 },
  pdf: { bytes: 12_000_000, milliseconds: 30_000 },
  video: { bytes: 40_000_000, milliseconds: 40_000 },
} satisfies Record<string, Wanted>
const largestJson = 60_000
const longestText = 15_000
/** For callers that pick the passages which matter. */
const longestWhole = 600_000

const noAddress = { ok: false, status: 0, ms: 0, error: 'missing url' } as const

export function openLooks({ origin, outside }: Pick<Settings, 'origin' | 'outside'>): Looks {
  const agent = { 'User-Agent': `Vexora-Check/1.0 (+${origin || 'http://localhost'})` }
  const get = async (url: string, wanted: Wanted) => {
    const fetched = await guardedFetch(url, { ...wanted, headers: { ...agent, ...wanted.headers } })
    return { fetched, ...resultOf(fetched) }
  }

  return {
    async check(asked) {
      const { url, method } = readAsked(asked)
      if (!url) return { ...noAddress, content_type: '', snippet: '' }
      const isHead = String(method).toUpperCase() === 'HEAD'
      const { fetched, ...result } = await get(url, { ...limits.check, method: isHead ? 'HEAD' : 'GET' })
      const snippet = result.ok ? startOf(fetched.body, 500) : ''
      return { ...result, snippet, truncated: fetched.truncated }
    },

    async json(asked) {
      const { url } = readAsked(asked)
      if (!url) return noAddress
      const { fetched, ...result } = await get(url, {
        ...limits.json,
        headers: { Accept: 'application/json, */*;q=0.5' },
      })
      if (!result.ok) return { ...result, snippet: '' }
      const { body, truncated } = fetched
      const text = body.toString().trimStart()
      const looksLikeJson = /^[{[]/.test(text)
      const json = looksLikeJson && !truncated ? safely(() => JSON.parse(text) as unknown, undefined) : undefined
      if (json !== undefined && body.length <= largestJson) return { ...result, json }
      if (json !== undefined) {
        const error = 'JSON too large to return whole - snippet only'
        return { ...result, json: null, snippet: startOf(body, 1000), error }
      }
      const error =
        truncated && looksLikeJson
          ? 'response is JSON but exceeds the 200 KB fetch cap (truncated)'
          : 'response is not JSON'
      return { ...result, ok: false, snippet: startOf(body, 500), error }
    },

    async text(asked) {
      const { url, direct, whole, markup } = readAsked(asked)
      if (!url) return noAddress
      const reader = direct === true ? undefined : outside.reader
      const { fetched, ...read } = reader ? await throughReader(reader.base, url) : await ofPage(url, markup === true)
      const { ok, status, ms } = read
      const via = reader ? 'reader' : 'direct'
      if (!ok || !read.text.trim()) {
        const type = isPdf(fetched) ? pdf : read.content_type
        const error = read.error ?? 'reader returned nothing'
        return { ok: false, url: cleaned(url), status, ms, content_type: type, error, via }
      }
      const text = startOf(Buffer.from(read.text), whole === true ? longestWhole : longestText)
      return {
        ...{ ok: true, url: cleaned(reader ? url : fetched.url), status, ms, error: null },
        ...{
          text,
          title: read.title,
          truncated: fetched.truncated,
          via,
          ...(read.offer && { offer: read.offer }),
        },
      }
    },

    async pdf(url) {
      const { fetched, ok } = await get(url, limits.pdf)
      return ok && !fetched.truncated && isPdf(fetched) ? fetched.body : null
    },

    async video(url) {
      const { fetched, ok } = await get(url, limits.video)
      const isVideo = fetched.body.subarray(4, 8).toString('latin1') === 'ftyp'
      return ok && !fetched.truncated && isVideo ? fetched.body : null
    },
  }

  async function throughReader(base: URL, url: string) {
    // It goes there in our place, so the address has to pass here first.
    const refused = await refusalOf(url)
    if (refused) return { fetched: refused, ...resultOf(refused), text: '', title: '', offer: null }
    const headers = { Accept: 'text/plain' }
    const { fetched, ...result } = await get(base.href + url, { ...limits.reader, headers, trusted: base.origin })
    return { fetched, ...result, text: textIn(fetched), title: '', offer: null }
  }

  async function ofPage(url: string, asMarkup: boolean) {
    const headers = { Accept: 'text/html,application/xhtml+xml;q=0.9,text/*;q=0.8,*/*;q=0.5', 'Accept-Language': '*' }
    const { fetched, ...result } = await get(url, { ...limits.page, headers })
    return { fetched, ...result, ...(result.ok ? readable(fetched, asMarkup) : { text: '', title: '', offer: null }) }
  }
}

function readAsked(asked: unknown): Record<string, unknown> & { url: string } {
  const { url, ...rest } = recordOf(asked)
  return { ...rest, url: typeof url === 'string' ? url.trim() : '' }
}

function resultOf({ trouble, status, url, headers, milliseconds }: Fetched) {
  const wasRefused = status === 0 && trouble !== null && !['timeout', 'connection'].includes(trouble)
  const error = trouble ? troubles[trouble] : status < 200 || status > 299 ? `upstream status ${status}` : null
  return {
    ...{ ok: error === null, url: cleaned(url), status, ms: wasRefused ? 0 : milliseconds },
    ...{ content_type: wasRefused ? '' : (headers['content-type'] ?? ''), error },
  }
}

/** Without the name and password that an address may hold, and without its place on the page. */
function cleaned(address: string): string {
  if (!URL.canParse(address)) return address
  const { protocol, host, pathname, search } = new URL(address)
  return host ? `${protocol}//${host}${pathname}${search}` : address
}

/** A page as text. Whatever is no text at all gives nothing. */
function readable(fetched: Fetched, asMarkup: boolean): { text: string; title: string; offer: ProductOffer | null } {
  const type = fetched.headers['content-type'] ?? ''
  const isText = !type || /^text\/|xhtml|json|xml/i.test(type)
  if (!isText || isPdf(fetched)) return { text: '', title: '', offer: null }
  const source = textIn(fetched)
  if (asMarkup) return { text: source, title: '', offer: null }
  const isMarkup = /html/i.test(type) || /^\s*<(?:!doctype|html|head|body)/i.test(source)
  if (!isMarkup) return { text: source, title: '', offer: null }
  return { ...htmlToText(withPlainSigns(unseenOnPage(source).shown)), offer: extractOffer106(source) }
}

const pdf = 'application/pdf'

/** Whatever the server calls it. */
function isPdf({ body }: Fetched): boolean {
  return body.subarray(0, 5).toString('latin1') === '%PDF-'
}

/** So many bytes at most, and no half of a sign at the end. */
function startOf(body: Buffer, most: number): string {
  let end = Math.min(most, body.length)
  while (end < body.length && end > 0 && (body[end]! & 0xc0) === 0x80) end -= 1
  return body.subarray(0, end).toString()
}
