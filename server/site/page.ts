import { createHash } from 'node:crypto'
import { brotliCompressSync, constants, gzipSync } from 'node:zlib'
import { Hono } from 'hono'
import type { Settings } from '../settings'
import { accepts, answer } from './files'
import { contentPolicy } from './policy'

export function sitePages(built: string, settings: Settings): Hono {
  const site = new Hono()
  // Other sites show the page by these, and they take whole addresses alone.
  const page = built.replace(/(property="og:(?:url|image)" content=")(?=\/)/g, `$1${settings.origin}`)
  serve(site, ['/', '/index.html'], page, settings)
  serve(site, ['/mobile-auth/callback'], callbackPage(page), settings)
  return site
}

/** Signing in ends one folder deeper than the page's own addresses begin. */
export function callbackPage(page: string): string {
  return page.replace(/<head[^>]*>/i, '$&<base href="/">')
}

// The last few bytes would take most of the time in which the page comes.
const params = { [constants.BROTLI_PARAM_QUALITY]: 6 }
const packings = [
  { name: 'br', pack: (page: string) => brotliCompressSync(page, { params }) },
  { name: 'gzip', pack: (page: string) => gzipSync(page) },
]

function serve(site: Hono, paths: string[], page: string, settings: Settings): void {
  // Few servers are asked for each form of each page, and all of them start.
  const packed = new Map<string, Buffer>()
  const policy = contentPolicy(page, settings)
  const tag = createHash('sha1').update(page).update(policy).digest('base64url')
  site.on('GET', paths, (context) => {
    const packing = packings.find(({ name }) => accepts(context, name))
    const read = () => {
      if (!packing) return Buffer.from(page)
      const body = packed.get(packing.name) ?? packing.pack(page)
      packed.set(packing.name, body)
      return body
    }
    return answer(context, {
      type: 'text/html; charset=utf-8',
      tag,
      packing: packing?.name,
      headers: { 'Content-Security-Policy': policy },
      read,
    })
  })
}
