import type { BrowserTask } from '#browser/task/task-record'
import { readDevice, writeDevice } from '#core/device-store'
import { isRecord } from '#core/readers'

/** How tasks have gone on each site, by the browser they ran in: the next one there asks for the one that works. */
interface SiteRecord {
  host: string
  tasks: number
  reached: number
  failed: number
  lastAt: number
  engines: Record<string, EngineRecord>
}

interface EngineRecord {
  ok: number
  fail: number
  lastOkAt: number
  lastFailAt: number
}

const KEY = 'vexora_browser_site_stats145_v1'
const most = 200
/** Hosted browsers, in the order in which a worker tries them by itself. */
const engines = ['hyperbrowser', 'cloudflare', 'browserbase']
const enough = { attempts: 2, rate: 0.5, restMs: 600_000 }

export function lvSiteStatsLoad145(): Record<string, SiteRecord> {
  const isSite = (site: unknown): site is SiteRecord => isRecord(site) && isRecord(site.engines)
  const read = (stored: unknown) =>
    Object.fromEntries(Object.entries(isRecord(stored) ? stored : {}).filter(([, site]) => isSite(site)))
  return readDevice(KEY, read) as Record<string, SiteRecord>
}

/** A task that was done in part neither speaks for its browser nor against it. */
export function lvSiteRecord145(host: string, engine: string, status: BrowserTask['status']): boolean {
  const name = host.toLowerCase()
  if (!name) return false
  const sites = lvSiteStatsLoad145()
  const now = Date.now()
  const site = sites[name] ?? { host: name, tasks: 0, reached: 0, failed: 0, lastAt: 0, engines: {} }
  site.tasks += 1
  site.lastAt = now
  if (status === 'completed') site.reached += 1
  if (status === 'failed') site.failed += 1
  if (engine && (status === 'completed' || status === 'failed')) {
    const before = site.engines[engine.toLowerCase()] ?? { ok: 0, fail: 0, lastOkAt: 0, lastFailAt: 0 }
    site.engines[engine.toLowerCase()] =
      status === 'completed'
        ? { ...before, ok: before.ok + 1, lastOkAt: now }
        : { ...before, fail: before.fail + 1, lastFailAt: now }
  }
  const latest = Object.entries({ ...sites, [name]: site }).toSorted(([, one], [, other]) => one.lastAt - other.lastAt)
  return writeDevice(KEY, Object.fromEntries(latest.slice(-most)))
}

/** Empty where the worker had better choose by itself. One that has just failed there isn't asked for. */
export function lvSitePick145(host: string): string {
  const known = lvSiteStatsLoad145()[host.toLowerCase()]?.engines ?? {}
  const rated = engines.flatMap((name) => {
    const { ok = 0, fail = 0, lastFailAt = 0 } = known[name] ?? {}
    const rate = ok / (ok + fail)
    const isTrusted = ok + fail >= enough.attempts && rate >= enough.rate && Date.now() - lastFailAt >= enough.restMs
    return isTrusted ? [{ name, rate }] : []
  })
  return rated.toSorted((one, other) => other.rate - one.rate)[0]?.name ?? ''
}
