import { type LookupAddress, lookup } from 'node:dns'
import { request as httpRequest, type IncomingMessage } from 'node:http'
import { request as httpsRequest } from 'node:https'
import type { LookupFunction } from 'node:net'
import type { Readable, Transform } from 'node:stream'
import { createBrotliDecompress, createGunzip, createInflate } from 'node:zlib'
import { isPrivateHost } from '#rules/addresses'

export interface PublicPage {
  /** Where the redirects have led. */
  url: string
  type: string
  text: string
}

export interface Limits {
  milliseconds: number
  bytes: number
  /** Of hosts and of the addresses behind them. */
  isPrivate: (host: string) => boolean
}

const usual: Limits = { milliseconds: 8_000, bytes: 512 * 1024, isPrivate: isPrivateHost }
const mostRedirects = 5

/**
 * Reads a page on behalf of whoever has sent the address. This machine sees more than they do (its own services, the
 * network at home), so each step of the way has to be public, up to the address that is really connected to. Pages
 * that are too long come back cut. Null when there is no such page or it may not be read.
 */
export async function readPublicPage(address: string, limits: Partial<Limits> = {}): Promise<PublicPage | null> {
  const { milliseconds, bytes, isPrivate } = { ...usual, ...limits }
  const signal = AbortSignal.timeout(milliseconds)
  try {
    let url = new URL(address)
    for (let step = 0; step <= mostRedirects; step += 1) {
      if (!/^https?:$/.test(url.protocol) || isPrivate(url.hostname.replace(/^\[(.*)\]$/, '$1'))) {
        return null
      }
      const response = await get(url, isPrivate, signal)
      const { statusCode = 0, headers } = response
      if (statusCode >= 300 && statusCode < 400 && headers.location) {
        response.destroy()
        url = new URL(headers.location, url)
        continue
      }
      const type = headers['content-type'] ?? ''
      if (statusCode < 200 || statusCode > 299) {
        response.destroy()
        return null
      }
      return { url: url.href, type, text: decode(await firstBytes(unpacked(response), bytes), type) }
    }
  } catch {
    // A name that isn't there, a server that hangs up, broken compression: all of it means no page.
  }
  return null
}

function get(url: URL, isPrivate: Limits['isPrivate'], signal: AbortSignal): Promise<IncomingMessage> {
  const send = url.protocol === 'https:' ? httpsRequest : httpRequest
  return new Promise((resolve, reject) => {
    send(url, {
      signal,
      agent: false,
      lookup: publicLookup(isPrivate),
      headers: {
        Accept: 'text/html,application/xhtml+xml;q=0.9,*/*;q=0.5',
        'Accept-Encoding': 'gzip, br',
        'User-Agent': 'Mozilla/5.0 (compatible; Vexora link preview)',
      },
    })
      .on('response', resolve)
      .on('error', reject)
      .end()
  })
}

/** The connection goes to the very addresses that were checked: a second look-up could give others. */
function publicLookup(isPrivate: Limits['isPrivate']): LookupFunction {
  return (host, options, done) => {
    lookup(host, { ...options, all: true }, (error, found) => {
      const addresses = (found as LookupAddress[] | undefined) ?? []
      const refused = addresses.find(({ address }) => isPrivate(address))
      const [first] = addresses
      if (error || refused || !first) {
        done(error ?? new Error(`${host} leads to no public address`), '', 0)
      } else if (options.all) {
        done(null, addresses)
      } else {
        done(null, first.address, first.family)
      }
    })
  }
}

const unpackers: Readonly<Record<string, () => Transform>> = {
  gzip: createGunzip,
  'x-gzip': createGunzip,
  deflate: createInflate,
  br: createBrotliDecompress,
}

function unpacked(response: IncomingMessage): Readable {
  const unpack = unpackers[response.headers['content-encoding']?.toLowerCase() ?? '']
  if (!unpack) return response
  const transform = unpack()
  response.on('error', (error) => transform.destroy(error))
  transform.on('close', () => response.destroy())
  return response.pipe(transform)
}

/** Counted after unpacking, since a few bytes can unpack to gigabytes. */
async function firstBytes(stream: Readable, most: number): Promise<Buffer> {
  const parts: Buffer[] = []
  let size = 0
  for await (const part of stream) {
    parts.push(part)
    size += part.length
    if (size >= most) break
  }
  return Buffer.concat(parts).subarray(0, most)
}

function decode(bytes: Buffer, type: string): string {
  const inPage = /<meta[^>]{0,200}charset=["']?([\w-]+)/i.exec(bytes.subarray(0, 2048).toString('latin1'))
  const charset = /charset=["']?([\w-]+)/i.exec(type)?.[1] ?? inPage?.[1] ?? 'utf-8'
  try {
    return new TextDecoder(charset).decode(bytes)
  } catch {
    return new TextDecoder().decode(bytes)
  }
}
