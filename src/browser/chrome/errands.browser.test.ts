/*
 * Runs the shared errands with `browserChoice: 'mychrome'` in one app that is started once and
 * serves them all. Errands with a `user` entry, or whose name matches `beyond`, are left out.
 */
import { afterAll, beforeAll, vi } from 'vitest'
import { errands } from '#browser/run/errands.fixture'
import { errandTimeout, testErrands } from '#browser/run/played-errands.fixture'
import { isWhole } from '#turn/samples.fixture'
import type { BrowserApp } from '../../../tests/support/browser-app'
import { openTasks } from '../../../tests/support/browser-tasks'
import { useOwnChrome } from '../../../tests/support/own-chrome-tasks'

/**
 * Vitest moves `vi.mock` above the imports, so the object its factory uses must be hoisted too.
 * `openTasks` is later given the same object.
 */
const server = vi.hoisted(() => ({}) as Pick<BrowserApp, 'ask'>)
vi.mock('#relay/live-view', async () => (await import('../../../tests/support/browser-relay')).relayTo(server))
vi.setConfig({ testTimeout: errandTimeout })

let app: BrowserApp
let leaveChrome: () => Promise<void>

// Their page stays open there.
const beyond = /only when it is left/
const doable = Object.entries(errands).filter(([name, { user }]) => !user && !beyond.test(name))
/**
 * Unless `isWhole` is set, this takes the errands at 0, 4, 8 and so on, and those whose names
 * begin with one of the three words.
 */
const sample = doable.filter(([name], at) => isWhole || at % 4 === 0 || /^a (?:form|download|question)/.test(name))
const { begin } = testErrands(() => ({ app, how: { browserChoice: 'mychrome' } }), Object.fromEntries(sample))

beforeAll(async () => {
  app = await openTasks(server, '')
  leaveChrome = await useOwnChrome(app)
  begin()
})
afterAll(async () => {
  await leaveChrome()
  await app.end()
})
