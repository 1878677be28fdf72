import { randomBytes } from 'node:crypto'
import { shape } from '#core/readers'
import { recordOf } from '#rules/record'
import { DAY_MS } from '#rules/time/calendar'
import type { Store } from '../../store'
import { record, stored } from '../../stored'
import { keepTable } from '../../tables'
import type { Capability } from '../ground'
import { readJson } from '../read-json'

/** What the service worker shows. The push names it by a token, with which it's fetched once and may decide once. */
export interface Notification {
  title: string
  body: string
  tag?: string
  url?: string
  actions?: { action: string; title: string }[]
  approvalId?: string
  kind?: string
}

/** A device that was off for longer has missed it. */
const lastsMs = 7 * DAY_MS

/**
 * Notifications wait here until the device that was pushed fetches them, and decisions made in them until the page
 * asks. The worker knows no client token: the one-time token stands for the right to read, and to decide once.
 */
export const push: Capability = (relay, { store, pushes }) => {
  prepare(store)
  const find = store.prepare<[string, number], { notification: string }>(
    'select notification from notifications where token = ? and fetched = 0 and createdAt > ?',
  )
  const markFetched = store.prepare('update notifications set fetched = 1 where token = ?')
  const take = store.prepare<[string, string], { approvalId: string }>(
    'delete from notifications where token = ? and fetched = 1 and approvalId = ? returning approvalId',
  )
  const decide = store.prepare('insert or ignore into decisions (approvalId, action, decidedAt) values (?, ?, ?)')

  relay.get('/push/fetch', (context) => {
    const token = context.req.query('t') ?? ''
    const found = find.get(token, Date.now() - lastsMs)
    if (!found) return context.json({ ok: false, error: 'This notification has been fetched, or is gone.' }, 404)
    markFetched.run(token)
    pushes.shown(token)
    return context.json({ ok: true, notification: stored(found.notification, record) })
  })

  relay.post('/push/action', async (context) => {
    const { token, action, approvalId } = recordOf(await readJson(context))
    const isDecision = action === 'allow' || action === 'deny'
    if (!isDecision || typeof token !== 'string' || typeof approvalId !== 'string' || !take.get(token, approvalId)) {
      return context.json({ ok: false, error: 'This notification asks for no decision any more.' }, 403)
    }
    decide.run(approvalId, action, Date.now())
    return context.json({ ok: true })
  })
}

/** Lays a notification down to be fetched, and answers the token that the push carries. */
export function keepNotification(store: Store, notification: Notification): string {
  prepare(store)
  const now = Date.now()
  const token = randomBytes(24).toString('base64url')
  store.prepare('delete from notifications where createdAt < ?').run(now - lastsMs)
  store
    .prepare('insert into notifications (token, notification, approvalId, createdAt) values (?, ?, ?, ?)')
    .run(token, JSON.stringify(notification), notification.approvalId ?? '', now)
  return token
}

export function notificationOf(store: Store, token: string): Notification | null {
  prepare(store)
  const find = store.prepare<[string], string>('select notification from notifications where token = ?').pluck()
  return stored(
    find.get(token),
    shape<Notification>(() => ({ title: '', body: '' })),
  )
}

export function isFetched(store: Store, token: string): boolean {
  return store.prepare('select 1 from notifications where token = ? and fetched = 1').get(token) !== undefined
}

/** What was decided in a notification. The first decision holds. */
export function decisionOn(store: Store, approvalId: string): 'allow' | 'deny' | null {
  prepare(store)
  const find = store.prepare<[string], { action: 'allow' | 'deny' }>(
    'select action from decisions where approvalId = ?',
  )
  return find.get(approvalId)?.action ?? null
}

export function dropDecision(store: Store, approvalId: string): void {
  prepare(store)
  store.prepare('delete from decisions where approvalId = ?').run(approvalId)
}

function prepare(store: Store): void {
  keepTable(store, 'notifications', [
    `create table if not exists notifications (
      token text primary key,
      notification text not null,
      approvalId text not null,
      fetched integer not null default 0,
      createdAt integer not null
    )`,
  ])
  keepTable(store, 'decisions', [
    `create table if not exists decisions (
      approvalId text primary key,
      action text not null,
      decidedAt integer not null
    )`,
  ])
}
