/*
 * Takes a file from the page as base64, lays it on a shelf and answers with an address that yields
 * it once. Each request to these paths first meets the middleware, which settles origin, preflight
 * and token, and serves downloads itself. Only an upload goes on, through the size limit, to the
 * POST route. The shelf and the set of running downloads are shared by both ways.
 */
import { randomBytes } from 'node:crypto'
import { type Context, Hono } from 'hono'
import { bodyLimit } from 'hono/body-limit'
import { isRecord } from '#rules/record'
import { showsToken } from '../entry'
import type { Ground } from '../relay/ground'
import { inChunks, largestBody, largestFile, lifetime, openShelf } from '../relay/published/downloads'
import { readJson } from '../relay/read-json'

/**
 * By the ending in small letters. Endings that are not listed go out as plain bytes.
 */
const types: Readonly<Record<string, string>> = {
  zip: 'application/zip',
  pdf: 'application/pdf',
  js: 'text/javascript',
  json: 'application/json',
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  gif: 'image/gif',
  webp: 'image/webp',
  html: 'text/html',
  css: 'text/css',
  txt: 'text/plain',
  md: 'text/markdown',
  mp3: 'audio/mpeg',
  mp4: 'video/mp4',
  apk: 'application/vnd.android.package-archive',
  docx: 'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
  xlsx: 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
  pptx: 'application/vnd.openxmlformats-officedocument.presentationml.presentation',
  csv: 'text/csv',
  svg: 'image/svg+xml',
  xml: 'application/xml',
  wav: 'audio/wav',
  ogg: 'audio/ogg',
  ico: 'image/x-icon',
  tar: 'application/x-tar',
  gz: 'application/gzip',
}

/** Gives a file of the page a web address for one download: the managers of phones take nothing else. */
export function siteDownloads(ground: Ground): Hono {
  const shelf = openShelf(ground)
  // Keys of downloads that are running. Their files stay on the shelf until the end, but a second
  // request is refused meanwhile.
  const underWay = new Set<string>()
  const { settings, token } = ground
  const site = new Hono()

  // The order matters: the preflight is answered before the token is asked for, because browsers
  // do not send the custom header's value with it, and the token is checked before `f` is looked
  // at.
  site.use('*', async (context, next) => {
    if (!isDownloads(context)) return next()
    const origin = context.req.header('Origin')
    // With no public address set, no other origin is let in, as an empty one never matches.
    if (origin && origin === settings.origin) {
      context.header('Access-Control-Allow-Origin', origin)
      context.header('Vary', 'Origin')
    }
    const { method } = context.req
    if (method === 'OPTIONS') {
      return context.body(null, 204, {
        'Access-Control-Allow-Methods': 'POST, GET, OPTIONS',
        'Access-Control-Allow-Headers': 'Content-Type, X-Vexora-Client',
        'Access-Control-Max-Age': '600',
      })
    }
    if (method === 'POST' && !showsToken(context, token)) return failed(context, 403, 'forbidden')
    const wanted = context.req.query('f')
    // An empty `f` counts as a download too, and fails there as a bad token.
    if (wanted !== undefined) return give(context, wanted)
    // `limit` is defined further down, which works because this runs only when a request comes.
    return method === 'POST' ? limit(context, next) : failed(context, 400, 'bad request')
  })

  const tooLarge = 'file too large (10 MB cap)'
  // This bounds the body before it is parsed. Base64 takes four signs for three bytes, so the
  // decoded file is measured again below.
  const limit = bodyLimit({ maxSize: largestBody, onError: (context) => failed(context, 400, tooLarge) })

  // Keep this pattern in step with isDownloads: a path that matched here alone would skip the
  // token and the limit.
  site.post('/api/:script{(api/)?dl(\\.\\w+)?}', async (context) => {
    const body = await readJson(context)
    if (typeof body !== 'object' || body === null) return failed(context, 400, 'bad request')
    const { name, b64 = '' }: Record<string, unknown> = isRecord(body) ? body : {}
    // Buffer.from skips signs that are not base64 instead of failing, so the form is checked
    // first. Groups of four may end in one padded group, as in `aGk=`.
    if (typeof b64 !== 'string' || !/^(?:[a-z\d+/]{4})*(?:[a-z\d+/]{2}==|[a-z\d+/]{3}=)?$/i.test(b64)) {
      return failed(context, 400, 'invalid file data')
    }
    const bytes = Buffer.from(b64, 'base64')
    if (bytes.length === 0) return failed(context, 400, 'empty file')
    if (bytes.length > largestFile) return failed(context, 400, tooLarge)
    const key = randomBytes(12).toString('hex')
    // Old files are cleared when a new one comes, not by a timer.
    shelf.clear.run(Date.now())
    shelf.put.run(key, cleanName(typeof name === 'string' ? name : ''), bytes, Date.now() + lifetime)
    // Without a leading slash, the address is resolved against that of the page.
    return context.json({ ok: true, url: `api/dl?f=${key}` })
  })

  function give(context: Context, key: string): Response {
    // Twelve random bytes make the 24 hex digits expected here.
    if (!/^[\da-f]{24}$/.test(key)) return failed(context, 404, 'bad token')
    // What was not cleared away yet is given, however old it is.
    const file = underWay.has(key) ? undefined : shelf.get.get(key, 0)
    if (!file) return failed(context, 404, 'not found or already downloaded')
    const headers = {
      'Content-Type': types[/\.(\w+)$/.exec(file.name)?.[1]?.toLowerCase() ?? ''] ?? 'application/octet-stream',
      'Content-Disposition': dispositionFor(file.name),
      'Content-Length': String(file.bytes.length),
      'Cache-Control': 'no-store',
    }
    // This returns before the key is marked, so a look at the headers costs nothing.
    if (context.req.method === 'HEAD') return context.body(null, 200, headers)
    // Nothing is awaited between the lookup and this line, so two requests cannot both get the
    // file.
    underWay.add(key)
    const stream = inChunks(file.bytes, (isComplete) => {
      underWay.delete(key)
      // Only a complete download takes the file away. One that broke off can be asked for again.
      if (isComplete) shelf.remove.run(key)
    })
    return context.body(stream, 200, headers)
  }

  return site
}

/** Apps in use ask with the ending that scripts had, and some of them one folder deeper. */
function isDownloads({ req }: Context): boolean {
  return /^\/api\/(?:api\/)?dl(?:\.\w+)?$/.test(req.path)
}

function failed(context: Context, status: 400 | 403 | 404, error: string): Response {
  return context.json({ ok: false, error }, status)
}

/** No folder, no hidden file, and no sign that could end a line of the answer. */
function cleanName(name: string): string {
  // `C:\docs\a.txt` and `../docs/a.txt` both come down to `a.txt`.
  const last = name.replaceAll('\\', '/').split('/').filter(Boolean).at(-1) ?? ''
  const clean = last.replace(/^\.+/, '').replace(/[\u0000-\u001F\u007F]/g, '') || 'download'
  let short = clean
  // The limit is in bytes, but whole characters are dropped, so none is cut in half: 50 signs of
  // three bytes each are 150 bytes, and 40 remain.
  while (Buffer.byteLength(short) > 120) short = Array.from(short).slice(0, -1).join('')
  return short
}

/** A header takes Latin letters alone. Browsers prefer the second form, which has them all. */
function dispositionFor(name: string): string {
  // A quote would end the quoted name early, so the plain form goes without. The encoded form
  // keeps it as %22.
  const plain = name.replaceAll('"', '')
  const isLatin = /^[\x20-\x7E]*$/.test(plain)
  const latin = `attachment; filename="${plain.replace(/[^\x20-\x7E]/g, '_')}"`
  return isLatin ? latin : `${latin}; filename*=UTF-8''${encodeURIComponent(name)}`
}
