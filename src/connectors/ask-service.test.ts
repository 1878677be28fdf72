/*
 * Puts a mock in place of fetch and checks both directions of the connector requests: the address,
 * headers and body that go out, and the answer that callers get when the server replies, fails or
 * stays silent. The mock is shared, so it is reset before each test, and what was sent is read
 * from its last call.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { addKey, connectorCall, connectorStatus, connectorUpload } from '#connectors/ask-service'

const sent = vi.fn<(address: string, request: RequestInit) => Promise<Response>>()
const noAnswer = { ok: false, error: 'no_answer' }

beforeEach(() => {
  vi.stubGlobal('fetch', sent)
  // The Response is made anew for each call, because its body can be read only once.
  sent.mockReset().mockImplementation(async () => Response.json({ ok: true }))
})

/**
 * Only for requests with a JSON body; an upload carries FormData, which doesn't parse.
 */
const lastBody = () => JSON.parse(String(sent.mock.lastCall![1].body))

test('a call names the service, the operation and this device', async () => {
  await connectorCall('dropbox', 'createFolder')
  const [address, { headers }] = sent.mock.lastCall!
  expect(address).toMatch(/\/api\/connectors\/call$/)
  expect(lastBody()).toEqual({ service: 'dropbox', op: 'createFolder', params: {}, zone: expect.any(String) })
  expect(headers).toMatchObject({ 'X-Vexora-Human': '1', 'X-Vexo-Install': expect.stringMatching(/^ins_/) })
  await connectorStatus('a/b c')
  expect(sent.mock.lastCall![0]).toMatch(/status\?service=a%2Fb%20c$/)
})

test('what is typed beside a key goes along only when there is something', async () => {
  await addKey('uber', 'k')
  expect(lastBody()).toEqual({ service: 'uber', key: 'k' })
  await addKey('uber', 'k', { customerId: 'c' })
  expect(lastBody()).toEqual({ service: 'uber', key: 'k', extras: { customerId: 'c' } })
})

test('a file is sent after what is said of it', async () => {
  await connectorUpload('onedrive', 'uploadFile', { name: 'a.txt' }, new File(['x'], 'a.txt', { type: 'text/plain' }))
  const { headers, body } = sent.mock.lastCall![1]
  expect([...(body as FormData).keys()]).toEqual(['service', 'op', 'params', 'file'])
  // The browser has to write this header itself, since it holds the boundary between the parts.
  expect(headers).not.toHaveProperty('Content-Type')
})

// A body that is no record counts as silence, even with status 200, as null does. A record is
// passed on whatever the status, so the 429 keeps its own code.
test.each([
  [() => Promise.reject(new TypeError('offline')), noAnswer],
  [async () => new Response('<html>', { status: 502 }), noAnswer],
  [async () => Response.json(null), noAnswer],
  [
    async () => Response.json({ ok: false, error: 'provider_rate_limited' }, { status: 429 }),
    { ok: false, error: 'provider_rate_limited' },
  ],
])('what the server answers comes back as it is, and silence as a code: %#', async (answer, expected) => {
  sent.mockImplementation(answer)
  expect(await connectorCall('github', 'getIssue')).toEqual(expected)
})

test('a silent server is given up, and Stop ends the waiting', async () => {
  vi.useFakeTimers()
  sent.mockImplementation(
    (_, { signal }) => new Promise((_, reject) => signal!.addEventListener('abort', () => reject(signal!.reason))),
  )
  const stop = new AbortController()
  // The controller itself serves as the options, as its `signal` is the one field read from it.
  // The second call has only the time limit to end it.
  const [stopped, silent] = [connectorCall('github', 'getIssue', {}, stop), connectorCall('github', 'getIssue')]
  stop.abort()
  expect(await stopped).toEqual(noAnswer)
  // The limit for a connector call must lie within these two minutes, or `silent` would never
  // settle.
  await vi.advanceTimersByTimeAsync(120_000)
  expect(await silent).toEqual(noAnswer)
  vi.useRealTimers()
})
