import { createHash } from 'node:crypto'
import { generateRequestDetails, generateVAPIDKeys, type PushSubscription, type VapidKeys } from 'web-push'
import { membersOf, text } from '#core/readers'
import { recordOf } from '#rules/record'
import { cut } from '#rules/text'
import { DAY_MS } from '#rules/time/calendar'
import { type Fetched, guardedFetch } from '../../outside/guarded'
import type { Secrets } from '../../secrets'
import type { Store } from '../../store'
import { stored } from '../../stored'
import { keepTable } from '../../tables'
import type { Owner } from '../work/task-rows'
import { isFetched, keepNotification, notificationOf } from './push'
import { type News, notificationFor } from './push-words'

/** A device that wants to be told of things while the app is closed there. */
export interface Device extends Owner {
  /** What its paired devices know it by. */
  deviceId: string
  subscription: PushSubscription
  language: string
  /** Where the app is opened. */
  site: string
}

export interface Announcement {
  /** What it is about: a kind, then what tells it from all others. Said twice, it's told once. */
  about: string
  news: News
  /** Not before, in milliseconds since 1970. */
  at?: number
}

export interface Pushes {
  readonly publicKey: string
  start(): void
  stop(): void
  subscribe(device: Device): void
  unsubscribe(install: string): void
  /** All devices of this user. */
  devicesOf(owner: Owner): Device[]
  /** True when there is a device to tell. */
  announce(announcement: Announcement, devices: readonly Device[]): boolean
  /** Whatever was to be sent about this isn't. */
  withdraw(about: string): void
  /** Asked right before something of this kind is sent: the user may know it by now. */
  isWanted(kind: string, ask: (about: string[]) => boolean): void
  /** The device has taken the notification and shows it. */
  whenShown(listener: (about: string[]) => void): void
  shown(token: string): void
}

interface Row {
  about: string
  install: string
  token: string
  at: number
  tries: number
}

type Send = (
  url: string,
  request: { headers: Record<string, string>; body: Buffer },
) => Promise<Pick<Fetched, 'status'>>

const minute = 60_000
const rememberedMs = 7 * DAY_MS
const pauses = [0.5, 2, 10, 60, 240].map((minutes) => minutes * minute)
const keysName = 'push-keys'
/** For the push service: how long it keeps a message for a device that is off, in seconds. */
const lastsFor = 24 * 60 * 60

/** In one request, and never to a host of this network. */
const sendNow: Send = (url, request) =>
  guardedFetch(url, { ...request, method: 'POST', redirects: 0, milliseconds: 15_000 })

/**
 * Messages for devices on which the app is closed. Each is written down for each device before it is sent, with a name of
 * its own, so that whoever ends this server in between neither loses nor doubles one.
 */
export function openPushes(store: Store, secrets: Secrets, send: Send = sendNow): Pushes {
  const { subscribe, dropDevice, dropEndpoint, one, mine } = subscriptionsIn(store)
  const { isKnown, add, ready, soonest, close, closeAll, putOff, forget, aboutOf } = pushesIn(store)
  const keys = keysIn(secrets)
  const wanted = new Map<string, (about: string[]) => boolean>()
  const listeners: ((about: string[]) => void)[] = []
  const sending = new Set<string>()
  let timer: NodeJS.Timeout | undefined
  let isOn = false

  async function deliver(row: Row): Promise<void> {
    const { token, install, tries } = row
    const about = row.about.split(' ')
    const device = one.all(install).flatMap(deviceOf)[0]
    const notification = notificationOf(store, token)
    const isNeedless = !device || !notification || isFetched(store, token) || wanted.get(about[0]!)?.(about) === false
    if (isNeedless) return void close.run(token)
    const { subscription, site } = device
    const { title, body, url = '' } = notification
    // Phones that know this form show it even when our own code doesn't run.
    const plain = { web_push: 8030, notification: { title, body, navigate: `${site}/${url}` } }
    const request = generateRequestDetails(subscription, JSON.stringify({ t: token, ...plain }), {
      vapidDetails: { ...keys, subject: subjectFor(site) },
      contentEncoding: 'aes128gcm',
      TTL: lastsFor,
      urgency: 'high',
      // A message that waits for the device gives way to its repetition.
      topic: createHash('sha256').update(row.about).digest('base64url').slice(0, 32),
    })
    const headers = Object.fromEntries(Object.entries(request.headers).map(([name, value]) => [name, String(value)]))
    const { status } = await send(request.endpoint, { headers, body: request.body! })
    if (!store.open) return
    if (status === 404 || status === 410) dropDevice.run(install)
    const isBusy = status === 0 || status === 429 || status >= 500
    const pause = isBusy ? pauses[tries] : undefined
    if (pause) putOff.run(Date.now() + pause, token)
    else close.run(token)
  }

  async function deliverSafely(row: Row): Promise<void> {
    sending.add(row.token)
    try {
      await deliver(row)
    } catch (error) {
      // A subscription that can't be read never will be.
      console.error('Sending a notification:', error)
      if (store.open) close.run(row.token)
    } finally {
      sending.delete(row.token)
      next()
    }
  }

  function next(): void {
    clearTimeout(timer)
    if (!isOn || !store.open) return
    for (const row of ready.all(Date.now())) if (!sending.has(row.token)) void deliverSafely(row)
    const at = soonest.get()
    if (at === null || at === undefined) return
    timer = setTimeout(next, Math.min(minute, Math.max(500, at - Date.now())))
    timer.unref?.()
  }

  return {
    publicKey: keys.publicKey,
    start() {
      isOn = true
      next()
    },
    stop() {
      isOn = false
      clearTimeout(timer)
    },
    subscribe(device) {
      // Whoever has emptied the browser's store comes back under another name.
      dropEndpoint.run(device.install, device.subscription.endpoint)
      subscribe.run({ ...device, subscription: JSON.stringify(device.subscription) })
    },
    unsubscribe: (install) => void dropDevice.run(install),
    devicesOf: ({ install, user }) => mine.all(install, user).flatMap(deviceOf),
    announce({ about, news, at = Date.now() }, devices) {
      forget.run(Date.now() - rememberedMs)
      const tell = store.transaction(() => {
        for (const { install, language } of devices) {
          if (isKnown.get(about, install)) continue
          const notification = { ...notificationFor(news, language), tag: about }
          add.run(about, install, keepNotification(store, notification), at)
        }
      })
      tell()
      next()
      return devices.length > 0
    },
    withdraw: (about) => void closeAll.run(about),
    isWanted: (kind, ask) => void wanted.set(kind, ask),
    whenShown: (listener) => void listeners.push(listener),
    shown(token) {
      const about = aboutOf.get(token)
      if (about) for (const listener of listeners) listener(about.split(' '))
    },
  }
}

function subscriptionsIn(store: Store) {
  keepTable(store, 'subscriptions', [
    `create table if not exists subscriptions (
      install text primary key,
      user text not null,
      deviceId text not null,
      subscription text not null,
      language text not null,
      site text not null
    ) without rowid`,
  ])
  const subscribe = store.prepare(
    `insert or replace into subscriptions (install, user, deviceId, subscription, language, site)
     values (@install, @user, @deviceId, @subscription, @language, @site)`,
  )
  const dropDevice = store.prepare<[string]>('delete from subscriptions where install = ?')
  const dropEndpoint = store.prepare<[string, string]>(
    `delete from subscriptions
     where install <> ? and iif(json_valid(subscription), json_extract(subscription, '$.endpoint'), '') = ?`,
  )
  const one = store.prepare<[string], StoredDevice>('select * from subscriptions where install = ?')
  const mine = store.prepare<[string, string], StoredDevice>(
    "select * from subscriptions where install = ? or (user <> '' and user = ?)",
  )
  return { subscribe, dropDevice, dropEndpoint, one, mine }
}

/** What is to be sent, and what was. */
function pushesIn(store: Store) {
  keepTable(store, 'pushes', [
    `create table if not exists pushes (
      about text not null,
      install text not null,
      token text not null,
      at integer not null,
      tries integer not null default 0,
      isOver integer not null default 0,
      primary key (about, install)
    ) without rowid`,
  ])
  const isKnown = store.prepare<[string, string]>('select 1 from pushes where about = ? and install = ?')
  const add = store.prepare('insert into pushes (about, install, token, at) values (?, ?, ?, ?)')
  const ready = store.prepare<[number], Row>('select * from pushes where isOver = 0 and at <= ? order by at')
  const soonest = store.prepare<[], number | null>('select min(at) from pushes where isOver = 0').pluck()
  const close = store.prepare<[string]>('update pushes set isOver = 1 where token = ?')
  const closeAll = store.prepare<[string]>('update pushes set isOver = 1 where about = ?')
  const putOff = store.prepare<[number, string]>('update pushes set tries = tries + 1, at = ? where token = ?')
  const forget = store.prepare<[number]>('delete from pushes where at < ?')
  const aboutOf = store.prepare<[string], string>('select about from pushes where token = ?').pluck()
  return { isKnown, add, ready, soonest, close, closeAll, putOff, forget, aboutOf }
}

interface StoredDevice extends Omit<Device, 'subscription'> {
  subscription: string
}

export function readSubscription(value: unknown): PushSubscription | null {
  const { endpoint, keys } = recordOf(value)
  const { p256dh, auth } = recordOf(keys)
  const isWhole = typeof endpoint === 'string' && typeof p256dh === 'string' && typeof auth === 'string'
  if (!isWhole || endpoint.length > 2000 || !URL.canParse(endpoint) || !endpoint.startsWith('https:')) return null
  return { endpoint, keys: { p256dh: cut(p256dh, 200), auth: cut(auth, 100) } }
}

/** None where its subscription can't be read. */
function deviceOf(device: StoredDevice): Device[] {
  const subscription = stored(device.subscription, readSubscription)
  return subscription ? [{ ...device, subscription }] : []
}

/** Made by the first start. With others, every device would have to ask anew. */
function keysIn(secrets: Secrets): VapidKeys {
  const kept = stored(secrets.use(keysName), membersOf(text))
  if (kept?.publicKey && kept.privateKey) return { publicKey: kept.publicKey, privateKey: kept.privateKey }
  const made = generateVAPIDKeys()
  secrets.put(keysName, JSON.stringify(made))
  return made
}

/** Push services want to know whom to write to, and Apple's refuses everybody who names a machine of his own. */
function subjectFor(site: string): string {
  const isPublic = site.startsWith('https:') && !/\/\/(localhost|127\.|\[)/.test(site)
  return isPublic ? site : 'mailto:vexora@example.com'
}
