/*
 * Checks which browser is picked for a site from its past tasks, and that only the 200 sites used
 * last are kept.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { lvSitePick145, lvSiteRecord145, lvSiteStatsLoad145 } from '#browser/task/site-records'

beforeEach(() => {
  localStorage.clear()
  vi.useFakeTimers({ toFake: ['Date'], now: 1_800_000_000_000 })
})
afterEach(() => vi.useRealTimers())

function went(engine: string, ...ends: ('completed' | 'failed' | 'partly')[]): void {
  for (const end of ends) lvSiteRecord145('Shop.example', engine, end)
}

test('a browser is asked for where it has earned trust', () => {
  went('hyperbrowser', 'completed')
  expect(lvSitePick145('shop.example')).toBe('')
  went('hyperbrowser', 'completed', 'failed')
  expect(lvSitePick145('shop.example')).toBe('')
  // Two of three succeeded, which is rate enough, but the last failure must be 600,000 ms old
  // before the browser is picked again.
  vi.setSystemTime(Date.now() + 600_000)
  expect(lvSitePick145('shop.example')).toBe('hyperbrowser')
  went('cloudflare', 'completed', 'completed', 'partly')
  expect(lvSitePick145('SHOP.example')).toBe('cloudflare')
  // 'local' is not among the browsers that are rated, so three successes change the totals but not
  // the pick.
  went('local', 'completed', 'completed', 'completed')
  expect(lvSitePick145('shop.example')).toBe('cloudflare')
  expect(lvSiteStatsLoad145()['shop.example']).toMatchObject({ tasks: 9, reached: 7, failed: 1 })
})

test('the sites that were used last are remembered', () => {
  for (let count = 0; count <= 200; count += 1) {
    // Gives each site a later time, which makes site0 the oldest and the one dropped.
    vi.setSystemTime(Date.now() + 1)
    lvSiteRecord145(`site${count}.example`, '', 'completed')
  }
  expect(Object.keys(lvSiteStatsLoad145())).toHaveLength(200)
  expect(lvSiteStatsLoad145()['site0.example']).toBeUndefined()
})
