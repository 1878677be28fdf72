/*
 * Boots the fleet against a local relay whose answers can be turned into 503 by address, and
 * checks that chats saved during such an outage reach the server's history afterwards. Time is
 * moved by hand, so the repeated looks of bootFleet76 run without real waiting.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { claimMainTab } from '#core/main-tab'
import { state } from '#core/state'
import { save } from '#core/storage'
import { syncKey150 } from '#core/sync-key'
import { probe } from '#relay/connection'
import { state as fleet, probeNodes76 } from '#relay/nodes'
import { bootFleet76 } from '#shell/find-nodes'
import { reachLocalRelay } from '../../tests/support/local-relay'
import { savedChat } from '../../tests/support/saved-state'
import '#core/offers'

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('what is said while the server is too busy to answer is backed up soon after', async () => {
  const app = reachLocalRelay({})
  const relay = fetch
  let tooMuch: RegExp | null = null
  // tooMuch is read at each request, so assigning it changes the server in mid-test. The real
  // fetch was kept beforehand, or this stub would call itself.
  vi.stubGlobal('fetch', async (address: string, options?: RequestInit) =>
    tooMuch?.test(address) ? new Response('', { status: 503 }) : relay(address, options),
  )
  await Promise.all([claimMainTab(), probe()])
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  tooMuch = /nodes\.json$|health$/
  await bootFleet76(true)
  state.chats.a = savedChat('a', ['Which lakes are near?', 'Lake Como.'])
  save()
  const knowsNodes = async () => {
    await vi.advanceTimersByTimeAsync(1000)
    return fleet.cfg.nodes.length
  }
  tooMuch = /health$/
  await vi.waitFor(async () => expect(await knowsNodes()).toBe(1), { interval: 10 })
  expect(fleet.live).toEqual([])
  tooMuch = null
  // A list of models looks for the nodes too, and leaves it at that.
  await probeNodes76()
  const copyAfter = async (milliseconds: number) => {
    await vi.advanceTimersByTimeAsync(milliseconds)
    return (await app.ask(`/relay/history/${syncKey150()}`)).text()
  }
  await vi.waitFor(async () => expect(await copyAfter(1000)).toContain('Lake Como.'), { interval: 10 })

  tooMuch = /health$/
  await probeNodes76()
  state.chats.b = savedChat('b', ['Which one is larger?', 'Lake Garda.'])
  save()
  // The 14 seconds cover at least one look, 5 seconds apart while in step. It notices the missing
  // node, so a later find by probeNodes76 alone still leads to a sync.
  expect(await copyAfter(14_000)).not.toContain('Lake Garda.')
  tooMuch = null
  await probeNodes76()
  await vi.waitFor(async () => expect(await copyAfter(1000)).toContain('Lake Garda.'), { interval: 10 })
})
