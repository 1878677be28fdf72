import * as streams from 'node:stream/web'
import 'fake-indexeddb/auto'
import { afterAll, afterEach, beforeAll, beforeEach, expect, vi } from 'vitest'
import { databases, deviceKeys } from '#core/device-keys'
import { late } from '#core/late'
import { paintNow } from '#core/shows'
import { bringSoon } from '#core/soon'
import { everyTongue } from './every-tongue'

// Browsers have them, jsdom does not.
for (const [name, stream] of Object.entries(streams))
  if (!(name in globalThis)) Object.assign(globalThis, { [name]: stream })

// jsdom plays nothing and gives nothing, where a browser gives a promise: “read it aloud” would fail there alone.
HTMLMediaElement.prototype.play = async () => undefined
HTMLMediaElement.prototype.pause = () => undefined

// What happens in a test happens by the clock of that test.
Object.defineProperty(Event.prototype, 'timeStamp', { get: () => performance.now() })

// The app loads a language before it speaks it. Here, most tests call what speaks without the way there.
everyTongue()

const timers = new Set<NodeJS.Timeout>()
let isClosed = false
for (const name of ['setTimeout', 'setInterval'] as const) {
  const begin = globalThis[name] as (...given: unknown[]) => NodeJS.Timeout
  const noted = (...given: unknown[]) => {
    const timer = begin(...given)
    timers.add(timer)
    if (isClosed) clearTimeout(timer)
    return timer
  }
  globalThis[name] = Object.assign(noted, begin) as never
}
/** A page that is closed does nothing more. Here it would go on, and miss its window, as would a part of the app that comes only then. */
afterAll(async () => {
  isClosed = true
  for (const timer of timers) clearTimeout(timer)
  await vi.dynamicImportSettled()
})

/** As for whoever was here before. */
beforeAll(bringSoon)

beforeEach(() => {
  // A frame that the last test has asked for never comes when its timers were no real ones.
  paintNow()
  localStorage.clear()
  sessionStorage.clear()
})

/** A reset could neither take away nor keep what it doesn't know of. */
afterEach(async () => {
  const keys = Object.keys(localStorage).filter((key) => key.startsWith('vexora'))
  const names = [...Object.keys(deviceKeys), ...Object.keys(databases)]
  const isListed = (key: string) => names.some((name) => (name.endsWith(':') ? key.startsWith(name) : key === name))
  const stores = await indexedDB.databases()
  const found = [...keys, ...stores.map(({ name = '' }) => name)]
  expect(
    found.filter((name) => !isListed(name)),
    'has no row in src/core/device-keys.ts',
  ).toEqual([])
})

const unanswered = new Set<string>()

/** What a test has not put into `late` does nothing there. Where the test fails, that may be why, so it is told by name. */
Object.setPrototypeOf(
  late,
  new Proxy(
    {},
    {
      get(_, name) {
        if (typeof name === 'string') unanswered.add(name)
      },
    },
  ),
)

beforeEach(({ onTestFailed }) => {
  unanswered.clear()
  onTestFailed(() => {
    if (unanswered.size > 0) console.log(`Nobody answered in this test: late.${[...unanswered].join(', late.')}`)
  })
})
