import type { holdOpenings } from '../../server/live-view/hold/hold-openings'
import type { holdSockets } from '../../server/live-view/hold/hold-sockets'
import type { Answer, Asker, holdRequests, Leaving } from './hold-requests'

/** What each worker needs, which can't import anything, and as text what its own workers do. */
export interface Parts extends Pick<Asker, 'formText' | 'data' | 'markOwn'> {
  unheldWays: readonly string[]
  holdRequests: typeof holdRequests
  holdOpenings: typeof holdOpenings
  holdSockets: typeof holdSockets
  holdWorkers: typeof holdWorkers
  beginWorker: typeof beginWorker
}
interface Given {
  parts: string
  /** The name of the channel by which its page is asked. */
  line: string
  isShut: boolean
}
export type OfWorker = { id: string; leaving: Leaving } | { id: string; status: number; text: string } | { is: 'here' }
export type OfPage =
  { isShut: boolean } | { id: string; answer: 'out' | 'no' | 'stays'; isMarked?: boolean | undefined }

/** Where it may, the page's workers ask by this what they may send. Gives what tells them whether they have to. */
export function listenToWorkers(
  parts: Omit<Parts, 'holdWorkers' | 'beginWorker'>,
  ask: Asker['ask'],
  isShut: () => boolean,
): () => void {
  if (!isHeld()) return () => undefined
  const written = (part: unknown) => (Array.isArray(part) ? JSON.stringify(part) : `${part}`)
  const all = Object.entries({ ...parts, holdWorkers, beginWorker }).map(([name, part]) => `${name}: ${written(part)}`)
  const { postMessage } = BroadcastChannel.prototype
  const line = `${Math.random()}`
  let channel: BroadcastChannel | undefined
  const tell = (told: OfPage) => channel && postMessage.call(channel, told)
  const tellAll = () => tell({ isShut: isShut() })
  const heard = new Map<string, Answer>()
  async function hear({ data }: MessageEvent<OfWorker>): Promise<void> {
    if ('is' in data) return void tellAll()
    const { id } = data
    if ('leaving' in data) {
      const answer = await ask(data.leaving)
      heard.set(id, answer)
      const isOut = answer !== null && answer !== 'no'
      return void tell(isOut ? { id, answer: 'out', isMarked: answer.isMarked } : { id, answer: answer ?? 'stays' })
    }
    const answer = heard.get(id)
    heard.delete(id)
    if (answer && answer !== 'no') answer.hear?.(data.status, data.text)
  }
  const given = () => {
    // It binds our part of a worker, too.
    if (document.querySelector('meta[http-equiv="content-security-policy" i]')) return null
    if (!channel) {
      channel = new BroadcastChannel(line)
      channel.onmessage = hear
    }
    return { parts: `return { ${all.join()} }`, line, isShut: isShut() }
  }
  holdWorkers(given, () => document.baseURI)
  return tellAll
}

/** Chrome tells so as the page comes (`tellHeld` in `wall.ts`). */
const isHeld = () => {
  const [page] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[]
  return page?.serverTiming?.some(({ name }) => name === heldName) === true
}
export const heldName = 'vexora'

/**
 * Runs in a page, and in its workers: what these begin asks before it sends anything, as in the server's browser. It begins with a script of ours, which
 * fetches its own one. What comes from elsewhere the browser itself refuses.
 */
export function holdWorkers(given: () => Given | null, home: () => string): void {
  const { createObjectURL, revokeObjectURL } = URL
  // Many a page gives the address up as soon as its worker is on the way.
  const scripts = new Map<string, Blob>()
  URL.createObjectURL = (one) => {
    const url = createObjectURL.call(URL, one)
    if (one instanceof Blob) scripts.set(url, one)
    return url
  }
  URL.revokeObjectURL = (url) => {
    scripts.delete(url)
    revokeObjectURL.call(URL, url)
  }
  const addressOf = (text: string) => createObjectURL.call(URL, new Blob([text], { type: 'text/javascript' }))
  globalThis.Worker = new Proxy(Worker, {
    construct(Own, all: [address: string | URL, how?: WorkerOptions], called) {
      const [address, ...how] = all
      const url = URL.canParse(`${address}`, home()) ? new URL(`${address}`, home()).href : ''
      const script = scripts.get(url)
      const isHere = /^http/.test(url) && new URL(url).origin === location.origin
      const isOwn = script !== undefined || isHere || url.startsWith('data:')
      const its = isOwn && all.length > 0 ? given() : null
      if (!its) return Reflect.construct(Own, all, called)
      const source = JSON.stringify(script ? createObjectURL.call(URL, script) : url)
      const begin = `const parts = (() => { ${its.parts} })(); const load = parts.beginWorker(${JSON.stringify({ ...its, home: url })}, parts)`
      const whole =
        how[0]?.type === 'module'
          ? `import ${JSON.stringify(`data:text/javascript,${encodeURIComponent(begin)}`)}; import ${source}`
          : `{ ${begin}; load(${source}) }`
      const first = addressOf(whole)
      const worker = Reflect.construct(Own, [first, ...how], called)
      revokeObjectURL.call(URL, first)
      return worker
    },
  })
}

/** Runs in a worker before its own script, which finds all as if it had come first. Gives what loads that. */
export function beginWorker(
  { home, line, ...given }: Given & { home: string },
  parts: Parts,
): (source: string) => void {
  const worker = globalThis as unknown as Record<string, (...given: unknown[]) => unknown> & { vexoraIsShut?: boolean }
  const address = new URL(home)
  const whole = (one: unknown) => (one instanceof Request ? one : new URL(`${one}`, home).href)
  Object.defineProperty(worker, 'location', { configurable: true, value: address })
  const { importScripts, fetch } = worker
  worker.importScripts = (...all) => importScripts!.apply(worker, all.map(whole))
  const from = (one: unknown, how?: unknown) => (one instanceof Request ? how : { referrer: home, ...(how as object) })
  worker.fetch = (one, how) => fetch!.call(worker, whole(one), from(one, how))
  for (const name of ['Request', 'EventSource', 'WebSocket']) {
    worker[name] = new Proxy(worker[name]!, {
      construct: (Own, [one, how], called) =>
        Reflect.construct(Own, [whole(one), ...(name === 'Request' ? [from(one, how)] : how ? [how] : [])], called),
    })
  }
  const { open } = XMLHttpRequest.prototype as unknown as Record<string, (...given: unknown[]) => void>
  XMLHttpRequest.prototype.open = function (method: string, url: string | URL, ...more: unknown[]) {
    open!.call(this, method, whole(url), ...more)
  }
  const stores = 'caches' in worker ? [Cache.prototype, CacheStorage.prototype] : []
  // The other names of a `CacheStorage` are those of its caches.
  for (const store of stores as unknown as Record<string, (...given: unknown[]) => unknown>[])
    for (const name of 'put' in store ? ['match', 'matchAll', 'add', 'addAll', 'put', 'delete', 'keys'] : ['match']) {
      const own = store[name]!
      store[name] = function (one, ...more) {
        const all = Array.isArray(one) ? one.map(whole) : one === undefined ? one : whole(one)
        return own.call(this, all, ...more)
      }
    }

  const channel = new BroadcastChannel(line)
  const { postMessage } = channel
  const tell = (told: OfWorker) => postMessage.call(channel, told)
  const waiting = new Map<string, (answer: Answer) => void>()
  const own = `${Math.random()}`
  let latest = 0
  channel.onmessage = ({ data }: MessageEvent<OfPage>) => {
    if ('isShut' in data) worker.vexoraIsShut = data.isShut
    else {
      const { id, answer, isMarked } = data
      const hear = (status: number, text = '') => tell({ id, status, text })
      waiting.get(id)?.(answer === 'out' ? { hear, isMarked } : answer === 'no' ? 'no' : null)
      waiting.delete(id)
    }
  }
  worker.vexoraIsShut = given.isShut
  tell({ is: 'here' })
  const ask = (leaving: Leaving, signal?: AbortSignal | null) =>
    new Promise<Answer>((answer) => {
      latest += 1
      const id = `${own} ${latest}`
      waiting.set(id, answer)
      signal?.addEventListener('abort', () => answer(null))
      tell({ id, leaving })
    })
  const { holdRequests, holdOpenings, holdSockets, holdWorkers, unheldWays, formText, data, markOwn } = parts
  const isFree = () => !worker.vexoraIsShut
  holdRequests({ isFree, ask, home: () => home, formText, data, markOwn })
  holdOpenings('vexoraSocket', unheldWays)
  holdSockets('vexoraSocket', undefined, () => false)
  holdWorkers(
    () => ({ ...given, line, isShut: worker.vexoraIsShut === true }),
    () => home,
  )
  return (source) => {
    try {
      importScripts!.call(worker, source)
    } catch (problem) {
      // Chrome takes the first script of a worker whatever its site calls it, and all others only as JavaScript.
      const request = new XMLHttpRequest()
      request.open('GET', source, false)
      if (`${problem}`.includes(`'${source}' failed to load`)) request.send()
      if (request.status !== 200) throw problem
      const script = new Blob([request.responseText], { type: 'text/javascript' })
      importScripts!.call(worker, URL.createObjectURL(script))
    }
  }
}
