import type { BrowserContext } from 'playwright-core'
import { staysWithSite } from '#rules/pages/saved-logins'
import { dropTraces, hasTraces } from './traces'

/**
 * Sites to which the user's own page leads after they have said yes to something there: as a rule to whoever is paid. These have to find the way back to
 * it, and a window of theirs has to tell it how that went, so they open beside it. That is for those alone which couldn't tell who comes: they learn
 * nothing, and can do nothing in the user's name. What they leave behind goes with the page.
 */
export interface Passages {
  has(url: string): boolean
  /** False where the site could tell who comes. */
  open(url: string): Promise<boolean>
  /** The user has said that it may tell. What it leaves behind is theirs. */
  allow(url: string): void
  /** The user does something there themselves: what it leaves behind is theirs from now on. */
  giveUp(url: string): void
  close(): Promise<void>
}

/** Those of all pages that lie in the same part of the browser. */
const openNow = new WeakMap<BrowserContext, Set<Set<string>>>()
const hostIn = (url: string) => (/^https?:/i.test(url) && URL.canParse(url) ? new URL(url).host : '')
const addressesOf = (hosts: readonly string[]) => hosts.flatMap((host) => [`https://${host}/`, `http://${host}/`])

export function openPassages(context: BrowserContext): Passages {
  const own = new Set<string>()
  const allowed = new Set<string>()
  const all = openNow.get(context) ?? new Set()
  openNow.set(context, all.add(own))
  const led = () => [...all].flatMap((hosts) => [...hosts])
  return {
    has: (url) => own.has(hostIn(url)) || allowed.has(hostIn(url)),
    allow: (url) => void allowed.add(hostIn(url)),
    async open(url) {
      const host = hostIn(url)
      const isKnown = led().includes(host)
      if (!host || (!isKnown && (await hasTraces(context, addressesOf([host]), addressesOf(led()))))) return false
      own.add(host)
      return true
    },
    giveUp(url) {
      allowed.clear()
      for (const hosts of all) for (const host of hosts) if (staysWithSite(host, url)) hosts.delete(host)
    },
    async close() {
      all.delete(own)
      const left = [...own].filter((host) => !led().includes(host))
      if (left.length > 0) await dropTraces(context, addressesOf(left))
    },
  }
}
