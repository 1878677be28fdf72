/*
 * Runs what testErrands sets up against one app, started by openTasks, with the live-view relay
 * replaced by one that goes to `server`.
 */
import { afterAll, beforeAll, vi } from 'vitest'
import { errandTimeout, testErrands } from '#browser/run/played-errands.fixture'
import type { BrowserApp } from '../../../tests/support/browser-app'
import { openTasks } from '../../../tests/support/browser-tasks'

const server = vi.hoisted(() => ({}) as Pick<BrowserApp, 'ask'>)
vi.mock('#relay/live-view', async () => (await import('../../../tests/support/browser-relay')).relayTo(server))
vi.setConfig({ testTimeout: errandTimeout })

let app: BrowserApp
/**
 * Handed over as a function, since `app` is set only in beforeAll, before begin().
 */
const { begin } = testErrands(() => ({ app }))

beforeAll(async () => {
  app = await openTasks(server, '')
  begin()
})
afterAll(() => app.end())
