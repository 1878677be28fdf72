import { afterAll, beforeAll, vi } from 'vitest'
import { testSites } from '#browser/run/played-sites.fixture'
import type { BrowserApp } from '../../../tests/support/browser-app'
import { openTasks } from '../../../tests/support/browser-tasks'

const server = vi.hoisted(() => ({}) as Pick<BrowserApp, 'ask'>)
vi.mock('#relay/live-view', async () => (await import('../../../tests/support/browser-relay')).relayTo(server))
vi.setConfig({ testTimeout: 300_000, maxConcurrency: 6 })

let app: BrowserApp

beforeAll(async () => {
  app = await openTasks(server)
})
afterAll(() => app.end())

testSites(() => ({ app }))
