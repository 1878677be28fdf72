/*
 * Checks how the settings file is loaded, kept and waited for, and which addresses are accepted. A
 * stubbed fetch plays the site, and the exported addresses are read after each load, since loading
 * replaces their values.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { APP_ORIGIN, isSecureAddress, LV_BASE102, loadDeployment, RELAY_CT65, RELAY65 } from '#relay/deployment'

/**
 * The relative relay path resolves against the page, the empty origin becomes the page's own, and
 * the final slash is dropped.
 */
const settings = { relay: '/relay', token: 'one', origin: '', liveView: 'https://view.example/' }
const here = location.origin

beforeEach(() => vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const siteAnswers = (answer: () => Promise<Response>) => vi.stubGlobal('fetch', vi.fn(answer))

test('the last good settings serve without a connection', async () => {
  siteAnswers(async () => Response.json(settings))
  await loadDeployment()
  const known = [`${here}/relay`, 'one', here, 'https://view.example']
  expect([RELAY65, RELAY_CT65, APP_ORIGIN, LV_BASE102]).toEqual(known)
  // One failure has no answer at all, the other a good status with a body that isn't JSON.
  for (const answer of [() => Promise.reject(new TypeError()), async () => new Response('<html>')]) {
    siteAnswers(answer)
    await loadDeployment()
    expect([RELAY65, RELAY_CT65, APP_ORIGIN, LV_BASE102]).toEqual(known)
  }
})

test('a slow site holds up the start only while nothing is known of it, and is heard later', async () => {
  // Without a stored copy the start waits up to 30 seconds, so it is still held at 20.
  localStorage.clear()
  let answer = (_: Response) => {}
  siteAnswers(() => new Promise((resolve) => (answer = resolve)))
  const started = vi.fn()
  void loadDeployment().then(started)
  await vi.advanceTimersByTimeAsync(20_000)
  expect(started).not.toHaveBeenCalled()
  answer(Response.json(settings))
  await vi.advanceTimersByTimeAsync(0)
  expect(started).toHaveBeenCalled()

  // The first load stored a copy, so this one goes on after one second with the old token.
  const again = loadDeployment()
  await vi.advanceTimersByTimeAsync(1000)
  await again
  expect(RELAY_CT65).toBe('one')
  answer(Response.json({ ...settings, token: 'two' }))
  await vi.advanceTimersByTimeAsync(0)
  expect(RELAY_CT65).toBe('two')
})

// The second merely begins with the page's origin, so comparing prefixes would let it through.
test.each(['http://relay.example', `${here}1.example`, 'http://[', 'javascript:alert(1)'])(
  'the relay address %s counts as none',
  async (relay) => {
    siteAnswers(async () => Response.json({ ...settings, relay }))
    await loadDeployment()
    expect(RELAY65).toBe('')
  },
)

// The host must match as a whole, and a port doesn't matter.
test.each([
  ['https://a.example', true],
  ['HTTPS://a.example', true],
  ['http://localhost:8081', true],
  ['http://127.0.0.1', true],
  ['http://[::1]:9', true],
  ['http://localhost.example', false],
  ['http://10.0.0.2', false],
  ['a.example', false],
])('%s: %s', (address, isSecure) => {
  expect(isSecureAddress(address)).toBe(isSecure)
})
