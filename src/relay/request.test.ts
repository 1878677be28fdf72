/*
 * Checks how requests are spread over the nodes and the relay, with network and timers both faked.
 * A test writes into `answers` what an address is to say and reads from `asked` which addresses
 * were tried, in their order. The node state belongs to the module and outlives a test, so the
 * setup resets the choice and loads a fresh list while both health addresses answer: a test starts
 * with one live node and the relay behind it. Limits run out only when a test advances the timers.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useDeployment } from '#relay/deployment'
import { execBase76, execNode76, loadNodes76, noteNodeDown76, probeNodes76, relayBases76, state } from '#relay/nodes'
import { deepseekFetch76, nodeFetch76, relayFetch76, relayHeaders65, withTimeout } from '#relay/request'

const node = 'https://a.example'
const relay = 'https://relay.example'

/** What each address answers: a status, a body, "down", or "silent" until it is aborted. */
let answers: Record<string, number | object | 'down' | 'silent'>
const asked: string[] = []

beforeEach(async () => {
  vi.useFakeTimers()
  answers = { [`${node}/health`]: { ok: true }, [`${relay}/health`]: { ok: true } }
  vi.stubGlobal('fetch', (address: string, { signal }: RequestInit = {}) => {
    asked.push(address)
    // An exact address wins over its origin, so `answers[node] = 530` covers `/usage` and the
    // other routes while `/health` keeps its own entry. What matches neither gets a 404.
    const answer = answers[address] ?? answers[new URL(address).origin] ?? 404
    if (answer === 'down') return Promise.reject(new TypeError('Failed to fetch'))
    if (answer === 'silent') {
      return new Promise((_, reject) => {
        const stop = () => reject(signal!.reason)
        // A signal that is aborted already fires no further event, so a listener alone would leave
        // this promise pending.
        if (signal?.aborted) stop()
        signal?.addEventListener('abort', stop)
      })
    }
    return Promise.resolve(typeof answer === 'number' ? new Response('', { status: answer }) : Response.json(answer))
  })
  useDeployment({ relay, token: 'c0ffee', origin: 'https://app.example', liveView: '' })
  state.nodeOverride129 = 'auto'
  await useList({ nodes: [`${node}/`], exec: true })
})

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/**
 * Empties `asked` after loading, so that it holds only what the test itself causes. It is emptied
 * in place, since the fetch stub goes on pushing into the same array.
 */
async function useList(list: object) {
  answers['https://app.example/vexora-nodes.json'] = list
  await loadNodes76()
  asked.length = 0
}

// A 530 is a server fault, so the node is dropped and the relay asked. A 429 is below 500 and goes
// back to the caller as it is, and the node stays. The relay's 503 is returned too, because there
// is no base after it.
test.each([
  ['answers 530', 530, 200, relay, false],
  ['answers 429', 429, 200, node, true],
  ['is down', 'down', 503, relay, false],
] as const)('a node that %s', async (_, nodeAnswers, relayAnswers, from, stays) => {
  answers[node] = nodeAnswers
  // A node reported down is probed anew, and a good health answer could put it back into
  // `state.live`.
  answers[`${node}/health`] = 'down'
  answers[relay] = relayAnswers
  const response = await relayFetch76('/usage')
  expect(asked.filter((address) => address.endsWith('/usage')).at(-1)).toBe(`${from}/usage`)
  expect(response.status).toBe(from === relay ? relayAnswers : nodeAnswers)
  expect(state.live.includes(node)).toBe(stays)
})

test('a page that is left asks nothing more, until it is back', async () => {
  answers[relay] = 200
  // From here on the walk waits on a promise that only `pageshow` settles. It is kept in the
  // module, so without that event later tests would hang as well.
  dispatchEvent(new Event('pagehide'))
  const answer = relayFetch76('/chat')
  await vi.advanceTimersByTimeAsync(1000)
  expect(asked).toEqual([])
  dispatchEvent(new Event('pageshow'))
  await answer
  expect(asked).not.toEqual([])
})

test('a silent node costs six seconds once', async () => {
  answers[node] = 'silent'
  answers[`${node}/health`] = 'down'
  answers[relay] = 200
  const answer = relayFetch76('/usage')
  await vi.advanceTimersByTimeAsync(6000)
  expect((await answer).status).toBe(200)
  expect(state.live).toEqual([])
})

// Without a reason the abort fails with an `AbortError`; with one, the request fails with that
// very reason. The second row shows that the name doesn't decide: an aborted signal of the caller
// is enough to end the walk before the relay is asked.
test.each([
  [undefined, 'AbortError'],
  [new DOMException('too late', 'TimeoutError'), 'TimeoutError'],
])("the caller's Stop ends the walk and blames nobody, reason %s", async (reason, name) => {
  answers[node] = 'silent'
  const stop = new AbortController()
  const answer = relayFetch76('/usage', { signal: stop.signal })
  answer.catch(() => {})
  await vi.advanceTimersByTimeAsync(1000)
  stop.abort(reason)
  const error = await answer.catch((reason) => reason)
  expect([error.name, error.nodeTimeout76]).toEqual([name, undefined])
  expect(asked).toEqual([`${node}/usage`])
  expect(state.live).toEqual([node])
})

test('a failure of the relay says that no service was reached', async () => {
  answers[node] = answers[relay] = 'down'
  await expect(relayFetch76('/usage')).rejects.toMatchObject({ nodeRouting76: true })
})

test('a node without the route is passed over, and stays', async () => {
  // A 404 counts as an answer, so `nodeFetch76` gives null instead of throwing, and the node isn't
  // reported. Once it is down there is no answer, only a failure, which is thrown. That failure
  // takes it out of `state.live`, so the last call has no base to try and gives null again.
  answers[node] = 404
  answers[relay] = 200
  expect((await deepseekFetch76('/decision')).status).toBe(200)
  expect(state.live).toEqual([node])
  expect(await nodeFetch76('/zai')).toBe(null)
  answers[node] = 'down'
  await expect(nodeFetch76('/zai')).rejects.toThrow('Failed to fetch')
  expect(await nodeFetch76('/zai')).toBe(null)
})

test('while the relay is slow, what it has said of its services still holds', async () => {
  answers[`${relay}/health`] = 'silent'
  answers[`${node}/health`] = 'silent'
  const probed = probeNodes76()
  // The probe has given up on both silent addresses by now. The relay's earlier health entry
  // outlasts that, the node's doesn't.
  await vi.advanceTimersByTimeAsync(5000)
  await probed
  expect(Object.keys(state.health)).toEqual([relay])
})

test('a list with wrong entries', async () => {
  // The http address and the number are dropped, and the string 'true' doesn't count as true. The
  // configuration keeps the slash at the end of the address, the bases lose it.
  await useList({ nodes: [`${node}/`, 'http://b.example', 7], exec: 'true', historySync: true })
  expect(relayBases76()).toEqual([node, relay])
  expect(state.cfg).toEqual({ nodes: [`${node}/`], exec: false, historySync: true })
  expect([execNode76(), execBase76()]).toEqual([null, relay])
  answers[`${node}/health`] = { ok: false }
  await probeNodes76()
  expect(asked).toEqual([`${node}/health`, `${relay}/health`])
  expect([state.live, relayBases76(), Object.keys(state.health)]).toEqual([[], [relay], [relay]])
  // Something other than an array leaves the earlier nodes in place.
  await useList({ nodes: 'none' })
  expect(state.cfg.nodes).toEqual([`${node}/`])
})

// A chosen node moves to the front and the others keep their order. The relay comes last and once,
// though this list names it in the middle. A choice that isn't in the list changes nothing in the
// order.
test.each([
  ['worker', [relay]],
  ['https://b.example', ['https://b.example', node, relay]],
  ['https://gone.example', [node, 'https://b.example', relay]],
])('routing by the choice "%s"', async (choice, bases) => {
  answers['https://b.example/health'] = { ok: true }
  await useList({ nodes: [node, relay, 'https://b.example'] })
  state.nodeOverride129 = choice
  expect(relayBases76()).toEqual(bases)
})

test('two reports of one node start one new probe, which brings it back', async () => {
  noteNodeDown76(node)
  noteNodeDown76(node)
  // Read before anything is awaited: the node is out at once, and only the finished probe puts it
  // back.
  expect(relayBases76()).toEqual([relay])
  await state.probing
  expect(asked.filter((address) => address === `${node}/health`)).toHaveLength(1)
  expect(relayBases76()).toEqual([node, relay])
})

test('headers and time limits', async () => {
  expect(relayHeaders65({ 'X-Vexora-Human': '2' })).toEqual({ 'X-Vexora-Client': 'c0ffee', 'X-Vexora-Human': '2' })
  const controller = new AbortController()
  const never = withTimeout(new Promise(() => {}), 50, controller)
  // The limit strikes while the timers are being advanced, before `expect` has attached its
  // handler, and the rejection would otherwise count as unhandled.
  never.catch(() => {})
  await vi.advanceTimersByTimeAsync(50)
  await expect(never).rejects.toThrow('timeout')
  expect(controller.signal.aborted).toBe(true)
})
