/*
 * Keeps uploaded files in a table until one transfer is complete or ten minutes are over.
 * `staging` decodes a file, stores it under a random token and answers the link; `stagedFiles`
 * streams it in chunks and deletes the row at the end. Both reach the table through `openShelf`,
 * while transfers under way are known only in memory.
 */
import { randomBytes } from 'node:crypto'
import { bodyLimit } from 'hono/body-limit'
import { isRecord } from '#rules/record'
import { keepTable } from '../../tables'
import type { Capability, Ground } from '../ground'
import { readJson } from '../read-json'

export const lifetime = 10 * 60 * 1000
/**
 * Base64 makes 13,981,016 characters of the largest file's 10,485,760 bytes, so this leaves room
 * for its name and the JSON around it.
 */
export const largestBody = 14_680_064
export const largestFile = 10_485_760
const chunk = 64 * 1024

/** Files that wait to be fetched once. */
export function openShelf({ store }: Ground) {
  keepTable(store, 'downloads', [
    `create table if not exists downloads (
      token text primary key,
      name text not null,
      bytes blob not null,
      until integer not null
    ) without rowid`,
  ])
  return {
    clear: store.prepare<[number]>('delete from downloads where until <= ?'),
    put: store.prepare('insert into downloads (token, name, bytes, until) values (?, ?, ?, ?)'),
    get: store.prepare<[string, number], { name: string; bytes: Buffer }>(
      'select name, bytes from downloads where token = ? and until > ?',
    ),
    remove: store.prepare<[string]>('delete from downloads where token = ?'),
  }
}

export const staging: Capability = (relay, ground) => {
  const shelf = openShelf(ground)
  const tooLarge = { ok: false, error: 'file too large (10 MB cap)' }
  const limit = bodyLimit({ maxSize: largestBody, onError: (context) => context.json(tooLarge, 413) })

  relay.post('/dl', limit, async (context) => {
    const body = await readJson(context)
    const { name, b64 } = isRecord(body) ? body : {}
    // The pattern wants at least one character before the padding, so an empty file is refused, as
    // is the URL variant of base64 with `-` and `_`.
    if (typeof b64 !== 'string' || !/^[a-z\d+/]+=*$/i.test(b64)) {
      return context.json({ ok: false, error: 'A file is staged as {name, b64}.' }, 400)
    }
    const bytes = Buffer.from(b64, 'base64')
    // The limit on the body counts encoded characters, so a body that passes it can still decode
    // to too many bytes.
    if (bytes.length > largestFile) return context.json(tooLarge, 413)
    const token = randomBytes(24).toString('base64url')
    // Expired rows are deleted whenever a new file is staged. Until then `get` passes over them by
    // their time.
    shelf.clear.run(Date.now())
    shelf.put.run(token, (typeof name === 'string' && name.slice(0, 120)) || 'download', bytes, Date.now() + lifetime)
    return context.json({ ok: true, url: `/dl/${token}` })
  })
}

/** For everybody who has the link, and only for the first of them. */
export const stagedFiles: Capability = (relay, ground) => {
  const shelf = openShelf(ground)
  // Tokens whose transfer is running. The row must stay until the end in case the transfer breaks
  // off, so this is what turns a second request away meanwhile.
  const underWay = new Set<string>()

  relay.get('/dl/:token{[\\w-]{32}}', (context) => {
    const token = context.req.param('token')
    const file = underWay.has(token) ? undefined : shelf.get.get(token, Date.now())
    if (!file) return context.text('This link has been used or has expired.', 404)
    const headers = {
      // Whatever it is, the browser saves it and shows nothing of it under this address.
      'Content-Type': 'application/octet-stream',
      'Content-Disposition': `attachment; filename*=UTF-8''${encodeURIComponent(file.name)}`,
      'Content-Length': String(file.bytes.length),
      'Cache-Control': 'no-store',
    }
    // Hono sends HEAD requests to this handler too. They are answered before the token is marked,
    // so asking for the headers alone doesn't use up the link.
    if (context.req.method === 'HEAD') return context.body(null, 200, headers)
    underWay.add(token)
    return context.body(
      inChunks(file.bytes, (isComplete) => {
        underWay.delete(token)
        if (isComplete) shelf.remove.run(token)
      }),
      200,
      headers,
    )
  })
}

/** A transfer that breaks off leaves the file for another try. */
export function inChunks(bytes: Buffer, whenOver: (isComplete: boolean) => void): ReadableStream<Uint8Array> {
  let sent = 0
  return new ReadableStream({
    pull(stream) {
      // 100,000 bytes go out as 65,536 and then 34,464: `subarray` stops at the end of the buffer
      // although `sent` runs past it. An empty buffer skips this and closes at once.
      if (sent < bytes.length) {
        stream.enqueue(new Uint8Array(bytes.subarray(sent, sent + chunk)))
        sent += chunk
      }
      if (sent < bytes.length) return
      stream.close()
      whenOver(true)
    },
    // The token is free again and the row is untouched, so the link works until its time is over.
    cancel: () => whenOver(false),
  })
}
