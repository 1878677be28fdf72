import { VERSION } from '#rules/version'
import { appPage, filesNamedBy, isAppFile, isAppPage, isShellDocument } from '#worker/app-files'
import { type NotificationData, readNotification, unknownReminder } from '#worker/notification'

declare const self: ServiceWorkerGlobalScope
/**
 * Scripts, styles and fonts, also those that load late, end to end in a few large files: asked for and stored one by one,
 * more than a thousand keep a phone busy for half a minute.
 */
interface Part {
  at: string
  files: [name: string, start: number, end: number][]
  /** Diagrams, charts, rarer fonts and the like: more than the app itself, which must be complete before they come. */
  isLater: boolean
}
declare const __PARTS__: Part[]

declare const __BUILD__: string

const anyCopy = 'vexora-shell-'
const quietMs = 3000
const retryMs = 20_000
/** In milliseconds: a line may accept a request and then say nothing. */
const patience = 3000
/** The same for a notification: a browser ends a worker that shows none, and says something of its own. */
const untilShown = 8000
/** Each build has its own copy, since a page runs only with the scripts that were made with it. */
const cacheName = `${anyCopy}web${VERSION.webVersion}-${__BUILD__}`

/** Where the relay and the nodes are. */
const siteFacts = ['/vexora-settings.json', '/vexora-nodes.json']
const scope = new URL('./', self.location.href).href
const page = appPage(scope)

self.addEventListener('install', (event) => {
  event.waitUntil(Promise.allSettled([self.skipWaiting(), fill()]))
})

self.addEventListener('activate', (event) => {
  event.waitUntil(self.clients.claim())
})

self.addEventListener('fetch', (event) => {
  if (isAppFile(event.request, scope)) event.respondWith(answer(event))
  lastAsked = Date.now()
  rest ??= fillUp().catch(tryAgainLater)
  event.waitUntil(rest)
})

self.addEventListener('message', (event) => {
  if (event.data?.type === 'vexora-notify') event.waitUntil(show(event.data))
  const { source } = event
  if (event.data?.type === 'vexora-from-copy' && source instanceof Client && fromCopy.has(source.id))
    source.postMessage({ type: 'vexora-saved-copy' })
})

self.addEventListener('push', (event) => {
  event.waitUntil(fetchNotification(event.data).then((payload) => show(payload ?? sentAlong(event.data))))
})

self.addEventListener('notificationclick', (event) => {
  const { notification, action } = event
  const data: NotificationData = notification.data ?? { url: page }
  notification.close()
  const decides = (action === 'allow' || action === 'deny') && data.approvalId
  event.waitUntil(decides ? decide(data, action) : openPage(data.url))
})

self.addEventListener('notificationclose', (event) => {
  const data: NotificationData | undefined = event.notification.data
  if (data?.kind === 'approval' && data.approvalId) event.waitUntil(decide(data, 'deny'))
})

/** The app itself. An incomplete copy is better than none, so nothing here fails the installation. */
async function fill(): Promise<void> {
  const cache = await caches.open(cacheName)
  const response = await fetch(page, { cache: 'no-store' })
  if (!response.ok) return
  await cache.put(page, response.clone())
  const own = __PARTS__.filter(({ isLater }) => !isLater).map(({ at }) => at)
  const files = [...filesNamedBy(await response.text(), scope), ...[...own, ...siteFacts].map(absolute)]
  await Promise.allSettled(files.map((file) => store(cache, file)))
}

let rest: Promise<void> | undefined
let lastAsked = 0

/**
 * Goes on where an earlier worker was ended, or where the connection went. What comes later waits while a page asks for
 * anything, since a start would wait behind it.
 */
async function fillUp(): Promise<void> {
  const cache = await caches.open(cacheName)
  for (const { at, isLater } of __PARTS__) {
    if (await cache.match(absolute(at))) continue
    while (isLater && Date.now() - lastAsked < quietMs) await new Promise((goOn) => setTimeout(goOn, quietMs))
    await store(cache, absolute(at))
  }
  await dropOldCopies()
}

/** With whatever a page asks for then: the connection may have been away for a moment. */
function tryAgainLater(): void {
  setTimeout(() => {
    rest = undefined
  }, retryMs)
}

/**
 * Past the browser's own store, where a page that wants the same file would wait for this request, up to 20 seconds for
 * each file. The names of built files hold their content, so one that the browser has already is the right one.
 */
async function store(cache: Cache, file: string): Promise<void> {
  const copy = (file.includes('/built/') && (await fromHere(file))) || (await fetch(file, { cache: 'no-store' }))
  if (copy.ok) await cache.put(file, await whole(copy))
}

/** From the copy of the last build, or from the browser's own store. */
async function fromHere(file: string): Promise<Response | null> {
  const former = await caches.match(file)
  if (former) return former
  const copy = await fetch(file, { cache: 'only-if-cached', mode: 'same-origin' }).catch(() => null)
  return copy?.ok ? copy : null
}

/** While the store waits for the rest of an answer it gives none of its copies, and a line may hang in the middle. */
async function whole(response: Response): Promise<Response> {
  const { status, headers } = response
  return new Response(await response.blob(), { status, headers })
}

async function dropOldCopies(): Promise<void> {
  const old = (await caches.keys()).filter((name) => name.startsWith(anyCopy) && name !== cacheName)
  await Promise.allSettled(old.map((name) => caches.delete(name)))
}

/**
 * The network first; when it gives no answer, or none in time, the saved copy. Of a page, every open one is told then. The
 * names of built files hold their content, so of them a copy is as good.
 */
async function answer(event: FetchEvent): Promise<Response> {
  const { request } = event
  const copy = await findCopy(request)
  if (copy && request.url.includes('/built/')) return copy
  const fresh = askNetwork(request)
  const response = await (copy ? Promise.race([fresh, later(patience)]) : fresh)
  if (response) return response
  if (copy && isShellDocument(request, scope)) {
    fromCopy.add(event.resultingClientId)
    event.waitUntil(tellOfCopy(event.resultingClientId))
  }
  return copy ?? Response.error()
}

/** The windows that were opened from the copy. Each asks once it can listen, since it may have missed what was told before. */
const fromCopy = new Set<string>()

async function tellOfCopy(opening: string): Promise<void> {
  // It is among the windows only once it has what it is waiting for here.
  if (opening) await self.clients.get(opening)
  for (const client of await windows()) client.postMessage({ type: 'vexora-saved-copy' })
}

/** Null when there is no connection. */
async function askNetwork(request: Request): Promise<Response | null> {
  try {
    const response = await fetch(request, isShellDocument(request, scope) ? { cache: 'no-store' } : undefined)
    if (response.ok && response.type === 'basic') void keep(request, response.clone())
    return response
  } catch {
    return null
  }
}

const later = (ms: number) => new Promise<null>((goOn) => setTimeout(goOn, ms, null))

async function keep(request: Request, response: Response): Promise<void> {
  try {
    const complete = await whole(response)
    await (await caches.open(cacheName)).put(request, complete)
  } catch {
    // A full store costs the offline copy, not the answer.
  }
}

async function findCopy(request: Request): Promise<Response | undefined> {
  const cache = await caches.open(cacheName)
  const copy = (await cache.match(request)) ?? (request.mode === 'navigate' ? await cache.match(page) : undefined)
  return copy ?? fromParts(cache, request)
}

/** By their paths: a worker begins anew with nearly each page, and a thousand whole addresses would hold it up. */
const places = new Map(
  __PARTS__.flatMap(({ at, files }) => files.map(([name, start, end]) => [name, { at, start, end }] as const)),
)
const opened = new Map<string, Promise<Blob>>()
const types: Readonly<Record<string, string>> = { css: 'text/css', woff2: 'font/woff2' }

/** What was wanted once is stored by itself, where the browser also keeps what it has compiled. */
async function fromParts(cache: Cache, request: Request): Promise<Response | undefined> {
  const place = places.get(new URL(request.url).pathname)
  const part = place && (await cache.match(absolute(place.at)))
  if (!part) return undefined
  const headers = new Headers(part.headers)
  for (const name of ['Content-Encoding', 'Content-Length', 'ETag']) headers.delete(name)
  headers.set('Content-Type', types[request.url.split('.').pop()!] ?? 'text/javascript')
  if (!opened.has(place.at)) opened.set(place.at, part.blob())
  const file = (await opened.get(place.at)!).slice(place.start, place.end)
  void keep(request, new Response(file, { headers }))
  return new Response(file, { headers })
}

async function show(payload: Record<string, unknown>): Promise<void> {
  const { title, options } = readNotification(payload, page)
  await self.registration.showNotification(title, options).catch(() => undefined)
}

/** Away from home the relay may be out of reach. Push services carry what they can't read. */
function sentAlong(push: PushMessageData | null): Record<string, unknown> {
  try {
    const { title, body, navigate } = push?.json().notification ?? {}
    return title ? { title, body, url: navigate } : unknownReminder
  } catch {
    return unknownReminder
  }
}

/** By a token that works once. With it the relay learns that the device shows it. */
async function fetchNotification(push: PushMessageData | null): Promise<Record<string, unknown> | null> {
  try {
    const token: unknown = push?.json().t
    if (typeof token !== 'string' || !token) return null
    // Away from home nobody may say that there is no way there.
    const signal = AbortSignal.timeout(untilShown)
    const response = await fetch(`${await relay()}/push/fetch?t=${encodeURIComponent(token)}`, { signal })
    const answer = response.ok ? await response.json() : null
    if (answer?.ok !== true || !answer.notification || typeof answer.notification !== 'object') return null
    return { ...answer.notification, token }
  } catch {
    return null
  }
}

/** When the relay can't be reached, the decision can still be made in the app. */
async function decide({ token = '', approvalId }: NotificationData, action: string): Promise<void> {
  try {
    const headers = { 'Content-Type': 'application/json' }
    const body = JSON.stringify({ token, action, approvalId })
    await fetch(`${await relay()}/push/action`, { method: 'POST', headers, body })
    // What has asked may be waiting in the background.
    for (const client of await windows()) client.postMessage({ type: 'vexora-decided' })
  } catch {
    // As above.
  }
}

async function openPage(url: string): Promise<void> {
  const address = absolute(url)
  const open = (await windows()).find((client) => isAppPage(client.url, scope))
  if (!open) return void (await self.clients.openWindow(address))
  // Loaded anew it would lose what is being written there.
  open.postMessage({ type: 'vexora-open', hash: new URL(address).hash })
  await open.focus()
}

function windows(): Promise<readonly WindowClient[]> {
  return self.clients.matchAll({ type: 'window', includeUncontrolled: true })
}

/** The site says where its relay is; without a connection the stored copy of that file does. */
async function relay(): Promise<string> {
  const settings = absolute(siteFacts[0]!)
  const fresh = fetch(settings).catch(() => null)
  const response = (await Promise.race([fresh, later(patience)])) ?? (await caches.match(settings))
  const address: string = response ? (await response.json()).relay : ''
  return absolute(address).replace(/\/+$/, '')
}

function absolute(address: string): string {
  return new URL(address, scope).href
}
