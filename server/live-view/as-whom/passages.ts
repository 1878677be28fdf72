import type { BrowserContext } from 'playwright-core'
import { staysWithSite } from '#rules/pages/saved-logins'
import { siteOf } from '#rules/pages/site-of'
import { dropTraces, emptyCache, hasTraces } from './traces'

/**
 * Sites to which the user's own page leads after they have said yes to something there: as a rule to whoever is paid. These have to find the way back to
 * it, and a window of theirs has to tell it how that went, so they open beside it. That is for those alone which couldn't tell who comes: they learn
 * nothing, and can do nothing in the user's name. What they leave behind goes with the page.
 */
export interface Passages {
  has(url: string): boolean
  hosts(): string[]
  /** False where the site could tell who comes. */
  open(url: string): Promise<boolean>
  /** The user is there themselves, in whichever tab: what that site leaves behind is theirs from now on. */
  giveUp(url: string): void
  close(): Promise<void>
}

/**
 * Hosts whose traces are to go again, and whether the user has been beside them: their sign-in at “login.shop.example” holds for “pay.shop.example”,
 * too.
 */
type Passing = Map<string, boolean>
type Listed = readonly [host: string, isBeside: boolean][]

/** Of all pages that lie in the same part of the browser. What is written down outlives it. */
interface Open {
  all: Set<Passing>
  write(hosts: Listed): void
}
const openNow = new WeakMap<BrowserContext, Open>()
const listOf = ({ all }: Open): Listed => [...all].flatMap((hosts) => [...hosts])

const hostIn = (url: string) => (/^https?:/i.test(url) && URL.canParse(url) ? new URL(url).host : '')
const addressesOf = (hosts: readonly string[]) => hosts.flatMap((host) => [`https://${host}/`, `http://${host}/`])

/** Where pages of theirs had led as the browser before this one has crashed, nothing stays either. */
export async function keepPassages(context: BrowserContext, left: Listed, write: Open['write']): Promise<void> {
  const now = { all: new Set<Passing>(), write }
  openNow.set(context, now)
  await drop(context, now, new Map(left))
}

async function drop(context: BrowserContext, now: Open, passing: Passing): Promise<void> {
  now.all.delete(passing)
  const others = listOf(now).map(([host]) => host)
  const left = [...passing].filter(([host]) => !others.includes(host))
  const beside = left.flatMap(([host, isBeside]) => (isBeside ? host : []))
  if (left.length > 0) await dropTraces(context, addressesOf(left.map(([host]) => host)), addressesOf(beside))
  now.write(listOf(now))
}

export function openPassages(context: BrowserContext): Passages {
  const open = new Set<string>()
  const passing: Passing = new Map()
  const now = openNow.get(context) ?? { all: new Set(), write: () => undefined }
  openNow.set(context, now)
  now.all.add(passing)
  const led = () => listOf(now).map(([host]) => host)
  return {
    has: (url) => open.has(hostIn(url)),
    hosts: () => [...open],
    async open(url) {
      const host = hostIn(url)
      const isKnown = led().includes(host)
      if (!host || (!isKnown && (await hasTraces(context, addressesOf([host]), addressesOf(led()))))) return false
      if (!isKnown) await emptyCache(context)
      open.add(host)
      passing.set(host, false)
      now.write(listOf(now))
      return true
    },
    giveUp(url) {
      const site = siteOf(url)
      for (const hosts of now.all)
        for (const host of hosts.keys()) {
          if (staysWithSite(host, url)) hosts.delete(host)
          else if (siteOf(`https://${host}`) === site) hosts.set(host, true)
        }
      now.write(listOf(now))
    },
    close: () => drop(context, now, passing),
  }
}
