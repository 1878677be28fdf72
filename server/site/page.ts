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
  for (const path of ['/', '/index.html']) serve(site, path, page, settings)
  serve(site, '/mobile-auth/callback', callbackPage(page), settings)
  return site
}

/** Signing in ends one folder deeper than the page's own addresses begin. */
export function callbackPage(page: string): string {
  return page.replace(/<head[^>]*>/i, '$&<base href="/">')
}

function serve(site: Hono, path: string, page: string, settings: Settings): void {
  // The last few bytes would take most of the time in which the server starts.
  const params = { [constants.BROTLI_PARAM_QUALITY]: 6 }
  const bodies = [
    { packing: 'br', body: brotliCompressSync(page, { params }) },
    { packing: 'gzip', body: gzipSync(page) },
  ]
  const policy = contentPolicy(page, settings)
  const tag = createHash('sha1').update(page).update(policy).digest('base64url')
  site.get(path, (context) => {
    const packed = bodies.find(({ packing }) => accepts(context, packing))
    return answer(context, {
      type: 'text/html; charset=utf-8',
      tag,
      packing: packed?.packing,
      headers: { 'Content-Security-Policy': policy },
      read: () => packed?.body ?? Buffer.from(page),
    })
  })
}
