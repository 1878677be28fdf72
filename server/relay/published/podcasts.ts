import type { Context } from 'hono'
import { readRange } from '../../range'
import { relayAddress } from '../../site/facts'
import { keepTable } from '../../tables'
import { askerOf } from '../devices/asker'
import type { Capability, Ground } from '../ground'

const MB = 1024 * 1024
const largest = { audio: 25 * MB, feed: MB }
/** For all that one device has here. */
const room = 1024 * MB

const types = { audio: 'audio/wav', feed: 'application/rss+xml; charset=utf-8' } as const
type Kind = keyof typeof types

/** Episodes and feeds, each under the id that its device has given it. */
function openEpisodes({ store }: Ground) {
  keepTable(store, 'podcasts', [
    `create table if not exists podcasts (
      id text not null,
      kind text not null,
      install text not null,
      bytes blob not null,
      changedAt integer not null,
      primary key (id, kind)
    )`,
  ])
  const isThere = 'id = @id and kind = @kind'
  const put = store.prepare(
    `insert into podcasts (id, kind, install, bytes, changedAt) values (@id, @kind, @install, @bytes, @at)
     on conflict (id, kind) do update set bytes = @bytes, changedAt = @at where install = @install`,
  )
  const remove = store.prepare(`delete from podcasts where ${isThere} and install = @install`)
  const find = store.prepare<[object], { size: number; changedAt: number }>(
    `select octet_length(bytes) as size, changedAt from podcasts where ${isThere}`,
  )
  const part = store.prepare<[object], { bytes: Buffer }>(
    `select substr(bytes, @from, @length) as bytes from podcasts where ${isThere}`,
  )
  const size = store.prepare<[string, string], { bytes: number }>(
    'select coalesce(sum(octet_length(bytes)), 0) as bytes from podcasts where install = ? and id <> ?',
  )
  return {
    hasRoom: (install: string, id: string, bytes: number) => size.get(install, id)!.bytes + bytes <= room,
    /** False where the id belongs to another device. */
    put: (id: string, kind: Kind, install: string, bytes: Buffer) =>
      put.run({ id, kind, install, bytes, at: Date.now() }).changes > 0,
    remove: (id: string, kind: Kind, install: string) => remove.run({ id, kind, install }).changes > 0,
    find: (id: string, kind: Kind) => find.get({ id, kind }),
    read: (id: string, kind: Kind, first: number, length: number) =>
      part.get({ id, kind, from: first + 1, length })?.bytes ?? Buffer.alloc(0),
  }
}

const path = '/api/podcast/:kind{audio|feed}/:id{[\\w-]{8,80}}'
const askedOf = (context: Context) => [context.req.param('id') ?? '', context.req.param('kind') as Kind] as const

/** Only the device that has put an episode there can change it or take it away. */
export const podcastHosting: Capability = (relay, ground) => {
  const episodes = openEpisodes(ground)

  relay.put(path, async (context) => {
    const [id, kind] = askedOf(context)
    const { install } = askerOf(context)
    if (!install) return context.json({ ok: false, error: 'no_device' }, 401)
    const bytes = Buffer.from(await context.req.arrayBuffer())
    if (bytes.length === 0) return context.json({ ok: false, error: 'empty' }, 400)
    if (bytes.length > largest[kind]) return context.json({ ok: false, error: 'too_large' }, 413)
    if (!episodes.hasRoom(install, id, bytes.length)) return context.json({ ok: false, error: 'no_room' }, 413)
    const isMine = episodes.put(id, kind, install, bytes)
    return isMine ? context.json({ ok: true }) : context.json({ ok: false, error: 'not_yours' }, 403)
  })

  relay.delete(path, (context) => {
    const [id, kind] = askedOf(context)
    const isGone = episodes.remove(id, kind, askerOf(context).install)
    return isGone ? context.json({ ok: true }) : context.json({ ok: false, error: 'not_found' }, 404)
  })
}

/** For the players of everybody who has the address. */
export const podcasts: Capability = (relay, ground) => {
  const episodes = openEpisodes(ground)

  relay.get(path, (context) => {
    const [id, kind] = askedOf(context)
    const found = episodes.find(id, kind)
    if (!found) return context.text('This podcast is no longer online.', 404)
    const headers = {
      'Content-Type': types[kind],
      // Whatever stands in it, nothing runs under our address.
      'Content-Security-Policy': "default-src 'none'; sandbox",
      'Last-Modified': new Date(found.changedAt).toUTCString(),
      'Cache-Control': 'no-cache',
      'X-Robots-Tag': 'noindex',
    }
    if (kind === 'feed') {
      const feed = episodes.read(id, kind, 0, found.size).toString()
      return context.body(underName(feed, relayAddress(context, ground.settings)), 200, headers)
    }
    const { size } = found
    const range = readRange(context.req.header('Range') ?? '', size)
    if (range === 'outside') return context.body(null, 416, { 'Content-Range': `bytes */${size}` })
    const { first, last } = range ?? { first: 0, last: size - 1 }
    const length = last - first + 1
    const ofPart = range && { 'Content-Range': `bytes ${first}-${last}/${size}` }
    const isHead = context.req.method === 'HEAD'
    return new Response(isHead ? null : new Uint8Array(episodes.read(id, kind, first, length)), {
      status: range ? 206 : 200,
      headers: { ...headers, ...ofPart, 'Accept-Ranges': 'bytes', 'Content-Length': String(length) },
    })
  })
}

/** The page has written the feed for the name that it was opened by. A player on the phone may know the server by another. */
function underName(feed: string, address: string): string {
  // No part of a path has a colon, so what is searched for one address is never searched for the next.
  const known = /https?:\/\/[^\s"'<>/]+(?:\/[^\s"'<>/:]+)*?(?=\/api\/podcast\/(?:audio|feed)\/)/g
  return feed.replace(known, () => address)
}
