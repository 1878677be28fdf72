/*
 * Checks the connection monitor from outside: a stubbed fetch plays the relay and the site, a test
 * runs probes by hand, and the resulting state, the pill's text and the queueing answer are
 * compared. The monitor keeps its state in module variables, so it is imported anew before each
 * test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'

type Answer = 'good' | 'web page' | 'error' | 'silence' | 'half'
let answers: { relay: Answer; site: Answer }
let monitor: typeof import('#relay/connection')
const reconnected = vi.fn()

const respond = (answer: Answer): Promise<Response> => {
  // fetch rejects with a TypeError when nobody answers, whereas an HTTP error such as 503 still
  // resolves.
  if (answer === 'silence') return Promise.reject(new TypeError('Failed to fetch'))
  if (answer === 'half') return Promise.resolve(new Response(brokenOff()))
  if (answer === 'error') return Promise.resolve(new Response('', { status: 503 }))
  return Promise.resolve(answer === 'good' ? Response.json({ ok: true }) : new Response('<html>'))
}

/**
 * The head arrives with status 200, then reading the body fails, so the monitor gets no whole
 * answer.
 */
const brokenOff = () =>
  new ReadableStream({
    start(answer) {
      answer.enqueue(new TextEncoder().encode('{"ok":'))
      answer.error(new TypeError('network error'))
    },
  })

beforeEach(async () => {
  // Each probe sets a timer for the next one; on a fake clock it can't fire in the middle of a
  // test.
  vi.useFakeTimers()
  vi.resetModules()
  document.body.innerHTML = '<p id="vexoNetPill20" class="hidden"></p>'
  answers = { relay: 'good', site: 'good' }
  vi.stubGlobal('fetch', (address: string) => respond(address === '/' ? answers.site : answers.relay))
  // Imported after the reset, so that the address is set in the same module instance that the
  // monitor reads.
  const { useDeployment } = await import('#relay/deployment')
  useDeployment({ relay: '/relay', token: 't', origin: '', liveView: '' })
  monitor = await import('#relay/connection')
  reconnected.mockClear()
  window.addEventListener('vexora:reconnected', reconnected)
})

afterEach(() => {
  window.removeEventListener('vexora:reconnected', reconnected)
  // A report left behind would outrank the probes of the next test.
  delete window.VexoraNetwork
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const pill = () => {
  const element = document.getElementById('vexoNetPill20')!
  return element.classList.contains('hidden') ? '' : element.textContent
}

test.each([
  ['good', 'connected', '', false],
  ['web page', 'captive_portal', 'Sign in to the network to continue', true],
  ['error', 'server_unavailable', 'Server unavailable', true],
] as const)('the relay answers: %s', async (answer, state, text, queues) => {
  answers.relay = answer
  await monitor.probe()
  expect([monitor.getState(), pill(), monitor.shouldQueue()]).toEqual([state, text, queues])
  expect(reconnected).toHaveBeenCalledTimes(answer === 'good' ? 1 : 0)
})

test.each([
  ['good', 'server_unavailable'],
  ['silence', 'no_network'],
] as const)('only the third silence counts, and the site (%s) tells whose it is', async (site, state) => {
  answers = { relay: 'silence', site }
  await monitor.probe()
  await monitor.probe()
  // Two silences leave the first state as it was, and nothing is queued yet.
  expect([monitor.getState(), monitor.shouldQueue()]).toEqual(['checking', false])
  await monitor.probe()
  expect(monitor.getState()).toBe(state)
})

test('a busy server whose answer breaks off is no page to sign in on', async () => {
  answers.relay = 'half'
  await monitor.probe()
  expect([monitor.getState(), monitor.shouldQueue()]).toEqual(['checking', false])
})

test('the device knows better than a probe', async () => {
  await monitor.probe()
  // The report is needed in both places: the call changes the state, while hasUsableNetwork reads
  // the window again.
  window.VexoraNetwork = { getNetworkState: () => '{"hasNetwork":true,"hasInternet":false}' }
  monitor.VexoraAndroidNetwork20('{"hasNetwork":true,"hasInternet":false}')
  expect([monitor.getState(), monitor.hasUsableNetwork(), pill()]).toEqual(['no_network', false, 'Connection lost'])
  monitor.VexoraAndroidNetwork20('nonsense')
  expect(monitor.getState()).toBe('no_network')
})

test('an answer that was under way when the connection went proves nothing', async () => {
  const onLine = vi.spyOn(navigator, 'onLine', 'get')
  // The probe has already found the device online and asked the relay when onLine turns false, so
  // only its second look at the device can notice.
  const looking = monitor.probe()
  onLine.mockReturnValue(false)
  await looking
  expect([monitor.getState(), monitor.shouldQueue()]).toEqual(['no_network', true])
})
