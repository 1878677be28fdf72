import { existsSync, type Stats } from 'node:fs'
import { type FileHandle, open, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { Hono } from 'hono'
import { readRange } from '../range'

const name = 'Vexora.apk'
const pieceSize = 8192

/**
 * The Android app, as whoever runs the site has put it into the folder, with its checksum beside it if they like.
 * A download that broke off can be taken up again, and a new package is served at once.
 */
export function androidPackage(folder: string): Hono {
  const site = new Hono()
  // Apps in use ask with the ending that scripts had where they were downloaded.
  site.all('/api/:script{getapk(\\.\\w+)?}', async ({ req }) => {
    const file = await openPackage(folder)
    if (file === 'missing') return say(404, `${name} is not on the server yet.`)
    if (file === 'unreadable') return say(500, `${name} could not be read.`)
    const response = answer(req.raw, file, await readChecksum(folder))
    if (!response.body) await file.handle.close()
    return response
  })
  return site
}

/** Where pages find it. Empty while there is none. */
export function packageAt(folder: string): string {
  return existsSync(join(folder, name)) ? '/api/getapk' : ''
}

function say(status: number, text: string): Response {
  return new Response(text, { status, headers: { 'Content-Type': 'text/plain; charset=utf-8' } })
}

interface OpenFile {
  handle: FileHandle
  stats: Stats
}

async function openPackage(folder: string): Promise<OpenFile | 'missing' | 'unreadable'> {
  let handle: FileHandle | undefined
  try {
    handle = await open(join(folder, name))
    const stats = await handle.stat()
    if (stats.isFile()) return { handle, stats }
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return 'missing'
  }
  await handle?.close()
  return 'unreadable'
}

/** Alone, or as the usual tools write it: the digest, then the name of the file. */
async function readChecksum(folder: string): Promise<string | undefined> {
  const text = await readFile(join(folder, `${name}.sha256`), 'utf8').catch(() => '')
  const digest = text.split(/\s+/).find((piece) => /^[\da-f]{64}$/i.test(piece))
  return digest?.toLowerCase()
}

function answer(request: Request, { handle, stats }: OpenFile, checksum: string | undefined): Response {
  const { size, mtimeMs } = stats
  const changed = Math.floor(mtimeMs / 1000)
  const tag = `"${size}-${changed}"`
  const headers = new Headers({
    'Content-Type': 'application/vnd.android.package-archive',
    'Content-Disposition': `attachment; filename="${name}"`,
    'Cache-Control': 'no-cache',
    ETag: tag,
    'Last-Modified': new Date(changed * 1000).toUTCString(),
    'Accept-Ranges': 'bytes',
    ...(checksum && { 'X-APK-SHA256': checksum }),
  })
  const asked = request.headers.get('Range')
  const isRange = asked !== null && !asked.includes(',')
  if (!isRange && request.headers.get('If-None-Match')?.trim() === tag) {
    return new Response(null, { status: 304, headers })
  }
  const range = isRange ? readRange(asked, size) : null
  if (range === 'outside') {
    headers.set('Content-Range', `bytes */${size}`)
    return new Response(null, { status: 416, headers })
  }
  const { first, last } = range ?? { first: 0, last: size - 1 }
  if (range) headers.set('Content-Range', `bytes ${first}-${last}/${size}`)
  headers.set('Content-Length', String(last - first + 1))
  const body = last >= first && request.method !== 'HEAD' ? piecesOf(handle, first, last) : null
  return new Response(body, { status: range ? 206 : 200, headers })
}

/** Read only as fast as the other end takes it. */
function piecesOf(handle: FileHandle, first: number, last: number): ReadableStream<Uint8Array> {
  let place = first
  return new ReadableStream<Uint8Array>({
    async pull(stream) {
      const piece = new Uint8Array(Math.min(pieceSize, last + 1 - place))
      const { bytesRead } = await handle.read(piece, 0, piece.length, place).catch(() => ({ bytesRead: 0 }))
      place += bytesRead
      if (bytesRead > 0) stream.enqueue(piece.subarray(0, bytesRead))
      if (bytesRead > 0 && place <= last) return
      await handle.close()
      if (place > last) stream.close()
      // The package was exchanged meanwhile. An end here would pass for the end of the file.
      else stream.error(new Error(`${name} broke off`))
    },
    cancel: () => handle.close(),
  })
}
