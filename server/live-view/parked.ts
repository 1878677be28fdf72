/*
 * Parks files on disk for a limited time and hands them out by link. A table holds what is known
 * of each file, and a folder holds its content under the same id. `put` clears out what has
 * expired, checks the room, writes the content and then the row; `get` finds only rows whose time
 * isn't over, and the route streams what `get` returns.
 */
import { randomBytes } from 'node:crypto'
import { createReadStream, mkdirSync, rmSync, statSync } from 'node:fs'
import { copyFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { Readable } from 'node:stream'
import type { Hono } from 'hono'
import { cut } from '#rules/text'
import type { Store } from '../store'
import { keepTable } from '../tables'

export interface ParkedFile {
  id: string
  name: string
  type: string
  bytes: number
  /**
   * Milliseconds since 1970, as it is compared with `Date.now()`.
   */
  until: number
}

/** Files on their way into a page, or out of one. Whoever has the address of one can read it, until its time is over. */
export interface Parked {
  put(file: Pick<ParkedFile, 'name' | 'type' | 'until'>, from: Buffer | string): Promise<ParkedFile | null>
  get(id: string): (ParkedFile & { path: string }) | null
}

/** Of all together. */
const most = 2_000_000_000

export function openParked(store: Store, dataDir: string): Parked {
  const folder = join(dataDir, 'browser', 'files')
  keepTable(store, 'parked', [
    `create table if not exists parked (
      id text primary key,
      name text not null,
      type text not null,
      bytes integer not null,
      until integer not null
    ) without rowid`,
  ])
  const put = store.prepare(
    'insert into parked (id, name, type, bytes, until) values (@id, @name, @type, @bytes, @until)',
  )
  // An expired file is gone for readers at once, even while its row still waits for the next
  // `clear`.
  const get = store.prepare<[string, number], ParkedFile>('select * from parked where id = ? and until > ?')
  // The deleted rows give back their ids, which tell `clear` what to remove from the folder.
  const old = store.prepare<[number], { id: string }>('delete from parked where until <= ? returning id')
  const sum = store.prepare<[], { bytes: number | null }>('select sum(bytes) as bytes from parked')
  const placeOf = (id: string) => join(folder, id)

  const clear = () => {
    for (const { id } of old.all(Date.now())) rmSync(placeOf(id), { force: true })
  }
  // Removes what ran out while nothing was running.
  clear()

  return {
    async put({ name, type, until }, from) {
      // Comes before the sum, so that expired files take no room from the new one.
      clear()
      const bytes = typeof from === 'string' ? statSync(from).size : from.length
      // The sum of an empty table is null, hence the 0. A file that fills the limit exactly still
      // fits; one byte more gives null before anything is written.
      if ((sum.get()?.bytes ?? 0) + bytes > most) return null
      // 18 bytes make 24 characters in base64url, the length that the route's pattern asks for:
      // change both together.
      const id = randomBytes(18).toString('base64url')
      mkdirSync(folder, { recursive: true, mode: 0o700 })
      if (typeof from === 'string') await copyFile(from, placeOf(id))
      else await writeFile(placeOf(id), from, { mode: 0o600 })
      // The name is for display and download only, since the id decides the place on disk.
      // `a/b.txt` becomes `a_b.txt`, and an empty name `file`.
      const file = { id, name: cut(name.replace(/[/\\\0]/g, '_'), 200) || 'file', type, bytes, until }
      // Comes after the content, so no row leads to a file that is still being written.
      put.run(file)
      return file
    },
    get(id) {
      const file = get.get(id, Date.now())
      return file ? { ...file, path: placeOf(id) } : null
    },
  }
}

/** For everybody who has the link. Nothing that a stranger has made is shown under this address, but for pictures. */
export function parkedFiles(liveView: Hono, parked: Parked): void {
  liveView.get('/files/:id{[\\w-]{24}}/:name?', (context) => {
    const file = parked.get(context.req.param('id'))
    if (!file) return context.text('This file is gone: its link has expired.', 404)
    // SVG is left out, as it can carry scripts: it is downloaded like everything else that isn't
    // listed.
    const isPicture = /^image\/(?:png|jpeg|gif|webp|avif)$/.test(file.type)
    const headers = {
      'Content-Type': /^[\w.+-]+\/[\w.+-]+$/.test(file.type) ? file.type : 'application/octet-stream',
      'Content-Length': String(file.bytes),
      'Content-Disposition': `${isPicture ? 'inline' : 'attachment'}; filename*=UTF-8''${encodeURIComponent(file.name)}`,
      'Content-Security-Policy': "sandbox; default-src 'none'",
      'Cache-Control': 'private, no-store',
    }
    if (context.req.method === 'HEAD') return context.body(null, 200, headers)
    return context.body(Readable.toWeb(createReadStream(file.path)) as ReadableStream, 200, headers)
  })
}
