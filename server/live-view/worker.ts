import { randomBytes } from 'node:crypto'
import { existsSync, mkdirSync, renameSync, rmSync } from 'node:fs'
import type { Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { setInterval } from 'node:timers'
import { setTimeout as rest } from 'node:timers/promises'
import type { BrowserContext } from 'playwright-core'
import { isNobody, normaliseProfile107, ownProfile } from '#rules/pages/browser-profiles'
import { type Way, wayOut, wayTo } from '../outside/way-out'
import type { Settings } from '../settings'
import { hasTraces } from './as-whom/traces'
import { openUnsaid, type Unsaid } from './as-whom/unsaid'
import { findChromium, launchChromium, openForNobody, usualSize, type Wanted } from './chromium'
import { type Downloads, openDownloads } from './downloads'
import { inTime } from './in-time'
import { watchMemory } from './memory'
import { Refusal } from './refusal'
import { openTab, type Tab } from './tab'
import { webAddress } from './web-address'

export interface Session {
  id: string
  owner: string
  profile: string
  /** Of pages that are nobody's: all that these were told and have kept, which goes with them. */
  guest(): Promise<BrowserContext> | undefined
  tab: Tab
  downloads: Downloads
  unsaid: Unsaid
  tongue: string
  /** While a saved login is filled in, nothing else is done in the page. */
  signingIn?: Promise<unknown>
  lastUse: number
  /** How many look at it just now. */
  viewers: number
}

export interface SessionWish {
  url: string
  profile: string
  language: string
  /** The language that the user writes in, where it is known. */
  tongue?: string
  /** Of a browser that starts for this session: where the clocks of the user are. */
  zone?: string
  size?: { width: number; height: number }
  /** Of a browser that starts for this session: how many pixels of the screen show one of the page. */
  density?: 1 | 2
}

export interface Worker {
  /** Empty when pages can be opened; else why not, and how they could. */
  trouble(): string
  open(owner: string, wish: SessionWish): Promise<Session>
  /** Only whoever has opened it has it. */
  get(owner: string, id: string): Session | null
  /** For whoever shows in another way that the session is theirs. */
  find(id: string): Session | null
  end(session: Session): Promise<void>
  /** The address that is meant, if it may be gone to. */
  address(typed: string): Promise<string>
  /** Whether pages at one of these addresses could tell by what lies in the profile who comes. */
  isKnownAt(owner: string, profile: string, addresses: readonly string[], zone: string): Promise<boolean>
  clearProfile(owner: string, profile: string): Promise<void>
  renameProfile(owner: string, from: string, to: string): Promise<void>
  /** All sign-ins of an owner, who has another name now. Under the former one nobody finds them any more. */
  giveProfiles(from: string, to: string, isAdded?: boolean): Promise<void>
  close(): Promise<void>
}

interface Running {
  context: Promise<BrowserContext>
  density: 1 | 2
  sessions: Set<Session>
  emptySince: number
  /** It has begun to end. Two browsers can't share one folder. */
  ending?: Promise<void>
}

const minute = 60_000
const mostPages = 12
const mostBrowsers = 4
/** Nobody asks for a session any more, or only looks at it. */
const longestRest = { alone: 30 * minute, watched: 180 * minute }
const emptyBrowserStays = 3 * minute
/** Someone who needs the place more gets that of a session which has not been used for so long. */
const giveWayAfter = 2 * minute

export function openWorker(settings: Settings): Worker {
  const { dataDir, chrome, webSearch, closedHosts } = settings
  const home = join(dataDir, 'browser')
  const way: Way = { who: 'Pages', closedHosts }
  const sessions = new Map<string, Session>()
  const browsers = new Map<string, Running>()
  let server: Promise<Server> | undefined
  let memory: { close(): void } | undefined
  let isClosed = false

  const sweeper = setInterval(() => void sweep(), 30_000)
  sweeper.unref?.()

  async function sweep(): Promise<void> {
    const now = Date.now()
    for (const session of sessions.values()) {
      const longest = session.viewers > 0 ? longestRest.watched : longestRest.alone
      if (now - session.lastUse > longest) await end(session)
    }
    for (const [folder, browser] of browsers) {
      if (browser.sessions.size === 0 && now - browser.emptySince > emptyBrowserStays) await quit(folder)
    }
  }

  /** The port of the proxy, which is there as long as any browser. */
  async function port(): Promise<number> {
    server ??= new Promise((ready, fail) => {
      const opened = wayOut({ ...way, connections: 600 })
      opened.on('error', fail).listen(0, '127.0.0.1', () => ready(opened))
    })
    return ((await server).address() as AddressInfo).port
  }

  /** Takes its place at once: whoever comes meanwhile waits for the same one, since two can't share a folder. */
  async function browserFor(folder: string, seen: Pick<Wanted, 'language' | 'density' | 'zone'>): Promise<Running> {
    const known = browsers.get(folder)
    if (known && !known.ending) {
      await known.context
      return known
    }
    const found = findChromium(chrome)
    if ('trouble' in found) throw new Refusal('NO_BROWSER', found.trouble)
    const start = async () => {
      await known?.ending
      if (browsers.size > mostBrowsers) await makeRoomForBrowser()
      const downloads = join(folder, 'downloads')
      rmSync(downloads, { recursive: true, force: true })
      mkdirSync(downloads, { recursive: true, mode: 0o700 })
      return launchChromium({
        path: found.path,
        folder,
        downloads,
        way: await port(),
        socketWay: way,
        ...seen,
      })
    }
    const running: Running = { context: start(), density: seen.density, sessions: new Set(), emptySince: Date.now() }
    browsers.set(folder, running)
    memory ??= watchMemory()
    try {
      const context = await running.context
      context.on('close', () => forget(folder, running))
      return running
    } catch (error) {
      forget(folder, running)
      throw error
    }
  }

  function forget(folder: string, running: Running): void {
    for (const session of running.sessions) sessions.delete(session.id)
    if (browsers.get(folder) === running) browsers.delete(folder)
    if (browsers.size > 0) return
    memory?.close()
    memory = undefined
    server?.then(
      (opened) => {
        opened.close()
        opened.closeAllConnections()
      },
      () => undefined,
    )
    server = undefined
  }

  function quit(folder: string): Promise<void> {
    const running = browsers.get(folder)
    if (!running) return Promise.resolve()
    running.ending ??= (async () => {
      // Browsers let out what still waits when nobody holds it back any more.
      await inTime(Promise.all([...running.sessions].map(({ tab }) => tab.close())), 1000)
      const context = await running.context.catch(() => null)
      // Asked to close, it writes down its cookies. One that hangs ends with this server.
      await Promise.race([context?.close().catch(() => undefined), rest(5000, undefined, { ref: false })])
      forget(folder, running)
    })()
    return running.ending
  }

  async function makeRoomForBrowser(): Promise<void> {
    const mayEnd = ({ sessions, emptySince }: Running) =>
      sessions.size > 0 ? [...sessions].every(mayGiveWay) : Date.now() - emptySince > 10_000
    const [folder] = [...browsers].find(([, running]) => mayEnd(running)) ?? []
    if (!folder) throw new Refusal('TOO_MANY', tooMany, minute)
    await quit(folder)
  }

  const tooMany = 'The browser has as many pages open as this computer bears. Close one, or try again in a minute.'
  const mayGiveWay = (session: Session) => session.viewers === 0 && Date.now() - session.lastUse > giveWayAfter

  async function end(session: Session): Promise<void> {
    if (!sessions.delete(session.id)) return
    const running = [...browsers.values()].find((browser) => browser.sessions.delete(session))
    if (running) running.emptySince = Date.now()
    await session.tab.close()
    await session
      .guest()
      ?.then((guest) => guest.close())
      .catch(() => undefined)
  }

  function use(id: string): Session | null {
    const session = sessions.get(id)
    if (session) session.lastUse = Date.now()
    return session ?? null
  }

  const ownerFolder = (owner: string) => join(home, owner ? owner.slice(0, 24) : 'everybody')
  /** As the page names them, and nothing that could lead out of the folder. */
  const folderOf = (owner: string, profile: string) =>
    join(ownerFolder(owner), normaliseProfile107(ownProfile(profile)))

  return {
    trouble() {
      const found = findChromium(chrome)
      return 'trouble' in found ? found.trouble : ''
    },
    async open(owner, { profile, language, tongue = language, zone = '', size = usualSize, density = 1 }) {
      if (isClosed) throw new Refusal('NO_BROWSER', 'This server is about to stop.')
      if (sessions.size >= mostPages) {
        const [oldest] = [...sessions.values()].filter(mayGiveWay).sort((a, b) => a.lastUse - b.lastUse)
        if (!oldest) throw new Refusal('TOO_MANY', tooMany, minute)
        await end(oldest)
      }
      const folder = folderOf(owner, profile)
      const running = await browserFor(folder, { language, density, zone })
      const id = randomBytes(18).toString('base64url')
      const downloads = openDownloads(join(folder, 'downloads'))
      const unsaid = openUnsaid()
      const own = await running.context
      let guest: Promise<BrowserContext> | undefined
      const asNobody = () => {
        guest ??= openForNobody(own, language, running.density)
        return guest
      }
      const who = isNobody(profile) ? { profile, context: await asNobody() } : { profile, context: own, asNobody }
      const tab = await openTab(id.slice(0, 12), who, size, downloads, unsaid, tongue, () => {
        const session = sessions.get(id)
        if (session) void end(session)
      })
      const session: Session = {
        ...{ id, owner, profile, tab, downloads, unsaid, tongue, guest: () => guest },
        ...{ lastUse: Date.now(), viewers: 0 },
      }
      sessions.set(id, session)
      running.sessions.add(session)
      return session
    },
    get: (owner, id) => (sessions.get(id)?.owner === owner ? use(id) : null),
    find: use,
    end,
    async address(typed) {
      const address = webAddress(typed, webSearch)
      if (!address) throw new Refusal('ADDRESS', 'Only addresses that begin with http:// or https:// can be opened.')
      const { hostname, port, protocol } = new URL(address)
      const found = await wayTo(hostname, Number(port) || (protocol === 'https:' ? 443 : 80), way)
      if ('refusal' in found) throw new Refusal('ADDRESS', `${found.refusal}.`)
      return address
    },
    async isKnownAt(owner, profile, addresses, zone) {
      const running = await browserFor(folderOf(owner, profile), { language: '', density: 1, zone })
      return hasTraces(await running.context, addresses)
    },
    async clearProfile(owner, profile) {
      const folder = profile ? folderOf(owner, profile) : ownerFolder(owner)
      for (const open of [...browsers.keys()])
        if (open === folder || open.startsWith(join(folder, '/'))) await quit(open)
      rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
    },
    async renameProfile(owner, from, to) {
      const [old, fresh] = [folderOf(owner, from), folderOf(owner, to)]
      if (old === fresh || !existsSync(old)) return
      await quit(old)
      await quit(fresh)
      rmSync(fresh, { recursive: true, force: true, maxRetries: 5 })
      renameSync(old, fresh)
    },
    async giveProfiles(from, to, isAdded = false) {
      const [old, fresh] = [ownerFolder(from), ownerFolder(to)]
      const isDone = () => old === fresh || !existsSync(old) || (isAdded && existsSync(fresh))
      if (isDone()) return
      const isOfThem = (open: string) => [old, fresh].some((folder) => open.startsWith(join(folder, '/')))
      await Promise.all([...browsers.keys()].filter(isOfThem).map(quit))
      // Whoever has asked for the same meanwhile has done it.
      if (isDone()) return
      rmSync(fresh, { recursive: true, force: true, maxRetries: 5 })
      renameSync(old, fresh)
    },
    async close() {
      isClosed = true
      clearInterval(sweeper)
      await Promise.all([...browsers.keys()].map(quit))
    },
  }
}
