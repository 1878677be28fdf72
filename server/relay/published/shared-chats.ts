/*
 * Keeps copies of chats in the shares table and hands them out to whoever has the link. One
 * capability takes a chat from a request, reduces it to title, messages, file names and a notice,
 * and stores it under a random id together with a random ending. The other reads it back by that
 * id, as JSON or as a page. Each opens a shelf of its own, so what they share is the table. A row
 * counts until the time in its until column; reading ignores it from then on, and the next chat
 * that is stored clears it away.
 */
import { randomInt } from 'node:crypto'
import { shape } from '#core/readers'
import { isRecord } from '#rules/record'
import { noticeOfShare } from '#rules/records/shared-notice'
import { DAY_MS } from '#rules/time/calendar'
import { relayAddress, siteOrigin } from '../../site/facts'
import { stored } from '../../stored'
import { keepTable } from '../../tables'
import type { Capability, Ground } from '../ground'
import { readJson } from '../read-json'
import { type SharedChat, sharePage, sharePolicy } from './shared-chat-page'

const lifetime = 90 * DAY_MS
const mostMessages = 200

/** Chats that users share, as texts of their own: what changes in the chat afterwards doesn't reach them. */
function openShelf({ store }: Ground) {
  keepTable(store, 'shares', [
    `create table if not exists shares (
      id text primary key,
      chat text not null,
      until integer not null
    ) without rowid`,
    // Of older ones nobody knows it.
    "alter table shares add column ending text not null default ''",
  ])
  // A row whose time is exactly now is over here and in the reading query alike: this one takes
  // until <= now, that one asks for until > now.
  const clear = store.prepare('delete from shares where until <= ?')
  const put = store.prepare('insert into shares (id, chat, until, ending) values (?, ?, ?, ?)')
  const get = store.prepare<[string, number], { chat: string }>('select chat from shares where id = ? and until > ?')
  // Id and ending are compared in the statement that deletes, so the number of changed rows tells
  // whether both fitted. Zero stands for an unknown id as well as for a wrong ending.
  const remove = store.prepare("delete from shares where id = ? and ending in ('', ?)")
  return {
    put(chat: SharedChat): { id: string; ending: string } {
      const [id, ending] = [newId(), newId()]
      clear.run(Date.now())
      put.run(id, JSON.stringify(chat), Date.now() + lifetime, ending)
      return { id, ending }
    },
    get(id: string): SharedChat | null {
      return stored(get.get(id, Date.now())?.chat, readShared)
    },
    remove: (id: string, ending: string) => remove.run(id, ending).changes > 0,
  }
}

const readShared = shape<SharedChat>(() => ({ title: '', messages: [], notice: '' }), ['messages'])

const signs = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789'

/** Whoever knows it may read what stands there, so it can't be guessed. */
export function newId(): string {
  // Twelve draws from 62 signs make about 3 × 10^21 names, and randomInt favours none of them. The
  // length is fixed elsewhere too: the routes ask for twelve signs, and deleting splits its
  // parameter after the twelfth.
  return Array.from({ length: 12 }, () => signs[randomInt(signs.length)]).join('')
}

const route = '/share/:id{[A-Za-z0-9]{12}}'

export const sharing: Capability = (relay, ground) => {
  const shelf = openShelf(ground)

  relay.post('/share', async (context) => {
    const chat = readChat(await readJson(context))
    if (!chat) return context.json({ ok: false, error: 'There is no message to share.' }, 400)
    const { id, ending } = shelf.put(chat)
    return context.json({ ok: true, id, ending, url: `${relayAddress(context, ground.settings)}/share/${id}` })
  })

  /** Everybody who has the link knows its name. Whoever has made it knows how it ends as well. */
  relay.delete('/share/:id{[A-Za-z0-9]{12,24}}', (context) => {
    const whole = context.req.param('id')
    // Of 24 signs the first twelve are the id and the other twelve the ending. With twelve signs
    // alone the ending is empty.
    const id = whole.slice(0, 12)
    if (shelf.remove(id, whole.slice(12))) return context.json({ ok: true })
    // The delete can't say why it changed nothing. A chat that still stands gives 403, one that is
    // missing or over gives 404.
    return shelf.get(id) ? context.json({ ok: false, error: 'of_somebody_else' }, 403) : context.json(gone, 404)
  })
}

const gone = { ok: false, error: 'This shared chat is no longer there.' }

/** For everybody who has the link. */
export const sharedChats: Capability = (relay, ground) => {
  const shelf = openShelf(ground)

  relay.get(route, (context) => {
    const chat = shelf.get(context.req.param('id'))
    // Set before the branches part, so that it covers JSON, page and 404 alike: a kept copy would
    // outlive the deletion.
    context.header('Cache-Control', 'no-store')
    if (context.req.query('format') === 'json') return chat ? context.json(chat) : context.json(gone, 404)
    context.header('Content-Security-Policy', sharePolicy)
    context.header('X-Robots-Tag', 'noindex')
    // The page is also made without a chat, so a dead link shows a page with its 404.
    return context.html(sharePage(chat, siteOrigin(context, ground.settings.origin)), chat ? 200 : 404)
  })
}

function readChat(body: unknown): SharedChat | null {
  if (!isRecord(body) || !Array.isArray(body.messages)) return null
  // The cut comes before the sorting out: of 250 messages the last 200 are looked at, and if ten
  // of those are blank, 190 remain.
  const messages = body.messages.slice(-mostMessages).flatMap((message: unknown) => {
    if (!isRecord(message) || typeof message.content !== 'string' || !message.content.trim()) return []
    const named = (Array.isArray(message.files) ? message.files : []).flatMap((file: unknown) =>
      isRecord(file) && typeof file.name === 'string' ? [file.name] : [],
    )
    // The same file comes twice: as it was sent, and as it was read.
    const files = [...new Set(named)]
    const role = message.role === 'assistant' ? ('assistant' as const) : ('user' as const)
    // Without files the key is left out altogether, which is why the count below falls back to an
    // empty list.
    return [{ role, content: message.content, ...(files.length > 0 && { files }) }]
  })
  if (messages.length === 0) return null
  const text = (value: unknown) => (typeof value === 'string' ? value.slice(0, 500) : '')
  const count = messages.reduce((sum, { files = [] }) => sum + files.length, 0)
  const isShortened = body.messages.some((message) => isRecord(message) && message.contentTruncated === true)
  // Whoever shares it doesn't word it: the page would say it in the name of Vexora.
  const notice = noticeOfShare(mostMessages, body.truncated === true, isShortened, count)
  return { title: text(body.title) || 'Vexora chat', messages, notice }
}
