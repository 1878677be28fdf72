import { afterAll, beforeAll, vi } from 'vitest'
import { testSites } from '#browser/run/played-sites.fixture'
import type { BrowserApp } from '../../../tests/support/browser-app'
import { openTasks } from '../../../tests/support/browser-tasks'
import { useOwnChrome } from '../../../tests/support/own-chrome-tasks'

const server = vi.hoisted(() => ({}) as Pick<BrowserApp, 'ask'>)
vi.mock('#relay/live-view', async () => (await import('../../../tests/support/browser-relay')).relayTo(server))
vi.setConfig({ testTimeout: 300_000, maxConcurrency: 6 })

let app: BrowserApp
let leaveChrome: () => Promise<void>

beforeAll(async () => {
  app = await openTasks(server)
  leaveChrome = await useOwnChrome(app)
})
afterAll(async () => {
  await leaveChrome()
  await app.end()
})

// A page that is being left there takes along what it would have said last.
testSites(() => ({ app, how: { browserChoice: 'mychrome' } }), /by leaving the page/)
