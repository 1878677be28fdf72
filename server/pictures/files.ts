import { randomBytes } from 'node:crypto'
import { createReadStream, existsSync, mkdirSync, statSync } from 'node:fs'
import { readdir, readFile, rename, rm, stat, utimes, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { Readable } from 'node:stream'
import type { Context } from 'hono'
import { DAY_MS } from '#rules/time/calendar'
import { readRange } from '../range'

/** In pixels: what a tile of the gallery needs on a sharp screen. */
const smallSide = 384
/** Files that go along with an order are needed until it is made, and what was deleted may be wanted back. */
const passingFor = 2 * DAY_MS

const kinds: readonly { type: string; ending: string; starts: RegExp }[] = [
  { type: 'image/png', ending: 'png', starts: /^\x89PNG/ },
  { type: 'image/jpeg', ending: 'jpg', starts: /^\xff\xd8\xff/ },
  { type: 'image/webp', ending: 'webp', starts: /^RIFF.{4}WEBP/s },
  { type: 'image/gif', ending: 'gif', starts: /^GIF8/ },
  { type: 'video/quicktime', ending: 'mov', starts: /^.{4}ftypqt/s },
  { type: 'video/mp4', ending: 'mp4', starts: /^.{4}ftyp/s },
  { type: 'video/webm', ending: 'webm', starts: /^\x1a\x45\xdf\xa3/ },
  { type: 'audio/wav', ending: 'wav', starts: /^RIFF.{4}WAVE/s },
]

/** What it is by its first bytes, whatever its sender says. Nothing that a browser would run is among them. */
export function kindOf(bytes: Uint8Array): { type: string; ending: string } | undefined {
  const start = Buffer.from(bytes.subarray(0, 16)).toString('latin1')
  return kinds.find(({ starts }) => starts.test(start))
}

export interface SentFile {
  bytes: Buffer
  type: string
}

export interface PictureFiles {
  /** Its name. Whoever knows it may see the file: the page shows pictures without a token. */
  keep(bytes: Uint8Array, options?: { isPassing?: boolean }): Promise<string | null>
  read(name: string): Promise<SentFile | null>
  /** For two days it can come back. */
  remove(name: string): Promise<void>
  bringBack(name: string): Promise<void>
  answer(context: Context, name: string): Promise<Response>
}

export const fileName = /^(?:sent-)?[\da-f]{32}\.[a-z\d]{3,4}$/

export function openPictureFiles(dataDir: string): PictureFiles {
  const folder = join(dataDir, 'gen-media')
  const typeOf = (name: string) => kinds.find(({ ending }) => name.endsWith(`.${ending}`))!.type

  /** Made when it is first asked for, so that those who never open the gallery have none. */
  async function smallCopy(name: string): Promise<string> {
    const small = join(folder, `${name}.small`)
    if (existsSync(small)) return small
    const { default: sharp } = await import('sharp')
    const size = { width: smallSide, height: smallSide, fit: 'inside', withoutEnlargement: true } as const
    const bytes = await sharp(join(folder, name)).rotate().resize(size).webp({ quality: 80 }).toBuffer()
    // Somebody else may ask for it while it is written, and browsers keep what they get for a year.
    const unfinished = `${small}-${randomBytes(4).toString('hex')}`
    await writeFile(unfinished, bytes)
    await rename(unfinished, small)
    return small
  }

  return {
    async keep(bytes, { isPassing = false } = {}) {
      const kind = kindOf(bytes)
      if (!kind) return null
      mkdirSync(folder, { recursive: true, mode: 0o700 })
      await dropOld(folder)
      const name = `${isPassing ? 'sent-' : ''}${randomBytes(16).toString('hex')}.${kind.ending}`
      await writeFile(join(folder, name), bytes)
      return name
    },
    async read(name) {
      if (!fileName.test(name) || !existsSync(join(folder, name))) return null
      return { bytes: await readFile(join(folder, name)), type: typeOf(name) }
    },
    async remove(name) {
      if (!fileName.test(name) || !existsSync(join(folder, name))) return
      const gone = join(folder, `gone-${name}`)
      await rename(join(folder, name), gone)
      await utimes(gone, new Date(), new Date())
      await rm(join(folder, `${name}.small`), { force: true })
    },
    async bringBack(name) {
      const gone = join(folder, `gone-${name}`)
      if (fileName.test(name) && existsSync(gone)) await rename(gone, join(folder, name))
    },
    async answer(context, name) {
      if (!fileName.test(name) || !existsSync(join(folder, name))) return context.text('This file is gone.', 404)
      const isSmall = context.req.query('small') !== undefined && typeOf(name).startsWith('image/')
      const file = isSmall ? await smallCopy(name) : join(folder, name)
      const { size } = statSync(file)
      const headers = {
        'Content-Type': isSmall ? 'image/webp' : typeOf(name),
        'Accept-Ranges': 'bytes',
        'Cache-Control': 'private, max-age=31536000, immutable',
        'Content-Security-Policy': "sandbox; default-src 'none'",
      }
      // Some browsers play no video without its parts.
      const range = readRange(context.req.header('Range') ?? '', size)
      if (range === 'outside') return context.body(null, 416, { 'Content-Range': `bytes */${size}` })
      const { first, last } = range ?? { first: 0, last: size - 1 }
      const stream = Readable.toWeb(createReadStream(file, { start: first, end: last })) as ReadableStream
      return context.body(stream, range ? 206 : 200, {
        ...headers,
        'Content-Length': String(last - first + 1),
        ...(range && { 'Content-Range': `bytes ${first}-${last}/${size}` }),
      })
    },
  }
}

async function dropOld(folder: string): Promise<void> {
  for (const name of await readdir(folder)) {
    if (!/^(?:sent|gone)-/.test(name)) continue
    const file = join(folder, name)
    const changed = (await stat(file).catch(() => null))?.mtimeMs
    if (changed && changed < Date.now() - passingFor) await rm(file, { force: true })
  }
}
