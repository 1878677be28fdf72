import dns, { type LookupAddress } from 'node:dns'
import http, { type IncomingHttpHeaders, type IncomingMessage } from 'node:http'
import https from 'node:https'
import { isIP, type LookupFunction } from 'node:net'
import type { Readable, Transform } from 'node:stream'
import { createBrotliDecompress, createGunzip, createInflate } from 'node:zlib'
import { isPrivateHost } from '#rules/pages/addresses'

/** Why nothing came, or less than a whole answer. */
export type Trouble = 'address' | 'scheme' | 'unknown host' | 'private' | 'redirects' | 'timeout' | 'connection'

export interface Fetched {
  /** 0 when no answer has come. Any status counts as an answer, also 404 and 500. */
  status: number
  trouble: Trouble | null
  /** Where the redirects have led. */
  url: string
  headers: IncomingHttpHeaders
  body: Buffer
  /** The body goes on after what stands here. */
  truncated: boolean
  /** From the first request to the end. */
  milliseconds: number
}

export interface Wanted {
  method?: 'GET' | 'HEAD' | 'POST' | 'PUT' | 'PATCH' | 'DELETE'
  headers?: Record<string, string>
  body?: string | Buffer
  /** For everything, redirects included. */
  milliseconds?: number
  /** Of the body, counted after unpacking: a few bytes can unpack to gigabytes. */
  bytes?: number
  redirects?: number
  /** Whether what has come will do: some answers never end. */
  isEnough?(body: Buffer, headers: IncomingHttpHeaders): boolean
  signal?: AbortSignal
  /** Also a private host may be asked, if it stands at this origin: whoever runs the server has named it. */
  trusted?: string
  /** Of hosts and of the addresses behind them. Tests let a server of their own pass. */
  isPrivate?: (host: string) => boolean
}

const usual = { milliseconds: 15_000, bytes: 2_000_000, redirects: 3 }
/** A host that doesn't answer the door within this time isn't there. */
const untilConnected = 6_000

/**
 * The one way from this server to hosts that users, models and pages have named. This machine sees more than they do
 * (its own services, the network at home), so each step has to be public, up to the address that is really connected
 * to: a second look-up could give another one. So it guards against SSRF and DNS rebinding. It never throws.
 */
export async function guardedFetch(address: string, wanted: Wanted = {}): Promise<Fetched> {
  const start = performance.now()
  const { milliseconds = usual.milliseconds, bytes = usual.bytes, redirects = usual.redirects } = wanted
  const stop = new AbortController()
  const abort = () => stop.abort()
  const timer = setTimeout(abort, milliseconds)
  wanted.signal?.addEventListener('abort', abort, { once: true })
  if (wanted.signal?.aborted) abort()
  const fetched = nothingFrom(address)
  try {
    for (let followed = 0; ; followed += 1) {
      const url = checked(fetched.url, wanted)
      const response = await send(url, wanted, stop.signal)
      fetched.status = response.statusCode ?? 0
      fetched.headers = response.headers
      const { location } = response.headers
      if (fetched.status < 300 || fetched.status > 399 || !location) {
        Object.assign(fetched, await read(response, bytes, stop.signal, wanted.isEnough))
        break
      }
      response.destroy()
      if (followed === redirects) throw new Refusal('redirects')
      if (!URL.canParse(location, url)) throw new Refusal('address')
      fetched.url = new URL(location, url).href
    }
  } catch (error) {
    fetched.trouble = error instanceof Refusal ? error.trouble : stop.signal.aborted ? 'timeout' : 'connection'
    if (error instanceof Refusal && error.trouble !== 'redirects') fetched.status = 0
  } finally {
    clearTimeout(timer)
    wanted.signal?.removeEventListener('abort', abort)
  }
  return { ...fetched, milliseconds: Math.round(performance.now() - start) }
}

function nothingFrom(url: string, trouble: Trouble | null = null): Fetched {
  return { status: 0, trouble, url, headers: {}, body: Buffer.alloc(0), truncated: false, milliseconds: 0 }
}

/** What would be answered for an address that may not be asked. For those that somebody else is to go to. */
export async function refusalOf(address: string, wanted: Wanted = {}): Promise<Fetched | null> {
  try {
    const { hostname } = checked(address, wanted)
    const look = publicLookup(wanted.isPrivate ?? isPrivateHost)
    if (!isIP(hostname.replace(/^\[(.*)\]$/, '$1'))) {
      await new Promise((done, fail) => look(hostname, { all: true }, (error) => (error ? fail(error) : done(null))))
    }
    return null
  } catch (error) {
    return nothingFrom(address, error instanceof Refusal ? error.trouble : 'unknown host')
  }
}

class Refusal extends Error {
  constructor(readonly trouble: Trouble) {
    super(trouble)
  }
}

function checked(address: string, { isPrivate = isPrivateHost, trusted }: Wanted): URL {
  if (!URL.canParse(address)) throw new Refusal('address')
  const url = new URL(address)
  if (!/^https?:$/.test(url.protocol)) throw new Refusal('scheme')
  if (url.origin !== trusted && isPrivate(url.hostname.replace(/^\[(.*)\]$/, '$1'))) throw new Refusal('private')
  return url
}

function send(url: URL, wanted: Wanted, signal: AbortSignal): Promise<IncomingMessage> {
  const { method = 'GET', headers, body, isPrivate = isPrivateHost, trusted } = wanted
  const { request: open } = url.protocol === 'https:' ? https : http
  return new Promise((resolve, reject) => {
    const request = open(url, {
      method,
      signal,
      agent: false,
      lookup: url.origin === trusted ? undefined : publicLookup(isPrivate),
      headers: { Accept: '*/*', 'Accept-Encoding': 'gzip, br', ...headers },
    })
    const silent = setTimeout(() => request.destroy(new Refusal('timeout')), untilConnected)
    const isThere = () => clearTimeout(silent)
    request
      .on('socket', (socket) => socket.once('connect', isThere))
      .on('close', isThere)
      .on('response', resolve)
      .on('error', reject)
      .end(body)
  })
}

/** The connection goes to the very addresses that were checked. One private address among them refuses them all. */
function publicLookup(isPrivate: (host: string) => boolean): LookupFunction {
  return (host, options, done) => {
    dns.lookup(host, { ...options, all: true }, (error, found) => {
      const addresses = (found as LookupAddress[] | undefined) ?? []
      const [first] = addresses
      if (error || !first) return done(new Refusal('unknown host'), '', 0)
      if (addresses.some(({ address }) => isPrivate(address))) return done(new Refusal('private'), '', 0)
      if (options.all) done(null, addresses)
      else done(null, first.address, first.family)
    })
  }
}

const unpackers: Readonly<Record<string, () => Transform>> = {
  gzip: createGunzip,
  'x-gzip': createGunzip,
  deflate: createInflate,
  br: createBrotliDecompress,
}

async function read(
  response: IncomingMessage,
  most: number,
  signal: AbortSignal,
  isEnough: NonNullable<Wanted['isEnough']> = () => false,
) {
  const parts: Buffer[] = []
  let size = 0
  for await (const part of unpacked(response, signal)) {
    parts.push(part)
    size += part.length
    if (size > most || isEnough(part, response.headers)) break
  }
  response.destroy()
  return { body: Buffer.concat(parts).subarray(0, most), truncated: size > most }
}

function unpacked(response: IncomingMessage, signal: AbortSignal): Readable {
  const unpack = unpackers[response.headers['content-encoding']?.toLowerCase() ?? '']
  if (!unpack) return response
  const transform = unpack()
  response.on('error', (error) => transform.destroy(error))
  signal.addEventListener('abort', () => transform.destroy(new Error('aborted')), { once: true })
  transform.on('close', () => response.destroy())
  return response.pipe(transform)
}

/** The text of a body, in the signs that its sender or the page itself names. */
export function textIn({ body, headers }: Pick<Fetched, 'body' | 'headers'>): string {
  const inPage = /<meta[^>]{0,200}charset=["']?([\w-]+)/i.exec(body.subarray(0, 2048).toString('latin1'))
  const charset = /charset=["']?([\w-]+)/i.exec(headers['content-type'] ?? '')?.[1] ?? inPage?.[1] ?? 'utf-8'
  try {
    return new TextDecoder(charset).decode(body)
  } catch {
    return new TextDecoder().decode(body)
  }
}
