/*
 * Drives the client against a stubbed fetch and a fake clock, so no call goes out and no wait
 * takes real time. Before each test the deployment points at a relay whose address has a path of
 * its own, and the stub answers with a plain JSON body again; a test that needs another answer
 * replaces the stub's implementation. What was sent is read from the stub's recorded calls. Tests
 * that wait start the work, attach their expectation, move the clock and only then await the
 * outcome, since nothing else moves the timers.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ApiSdk164 } from '#operations/services/client'
import { createFetchDeduper164 } from '#operations/services/client/deduper'
import { relayDoctor164 } from '#operations/services/client/doctor'
import { useDeployment } from '#relay/deployment'

const { request, validateSchema, pollReady, runToolsBounded } = ApiSdk164
const relay = 'https://relay.example/base'
const sent = vi.fn<(address: string, request: RequestInit) => Promise<Response>>()

beforeEach(() => {
  vi.useFakeTimers()
  useDeployment({ relay, token: 'c0ffee', origin: '', liveView: '' })
  // The reset also forgets earlier calls, so calls[0] is the first call of the test at hand.
  sent.mockReset().mockImplementation(async () => Response.json({ ok: true }))
  vi.stubGlobal('fetch', sent)
})

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

// The first two fail on their leading slash, the third on its written-out dots. The encoded dots
// pass that check, but the URL parser resolves them to "/health". It also drops the tab, which
// turns the fifth path into "//evil.example/v1", another origin. The last one fails because "v1"
// must be followed by a slash or the end.
test.each([
  ['//evil.example/v1', 'A same-origin API path is required.'],
  ['v1/keys', 'A same-origin API path is required.'],
  ['/v1/../health', 'The API path is not valid.'],
  ['/v1/%2e%2e/health', 'Only the public /v1 API can be called through this operation.'],
  ['/\t/evil.example/v1', 'Only the public /v1 API can be called through this operation.'],
  ['/v1beta/keys', 'Only the public /v1 API can be called through this operation.'],
])('the path %j is refused', async (path, message) => {
  await expect(request(path)).rejects.toThrow(message)
  expect(sent).not.toHaveBeenCalled()
})

test('a call carries the key and the headers of the relay', async () => {
  // The fragment "#top" is missing from the expected address because only path and query are sent
  // on.
  await request('/v1/keys?page=2#top', { apiKey: 'secret', headers: { 'x-vexora-human': '2' } })
  const [address, { headers, cache }] = sent.mock.calls[0]!
  expect([address, cache]).toEqual([`${relay}/v1/keys?page=2`, 'no-store'])
  expect(Object.fromEntries(headers as Headers)).toEqual({
    accept: 'application/json',
    authorization: 'Bearer secret',
    'x-vexora-client': 'c0ffee',
    'x-vexora-human': '2',
  })
})

// The default is one replay. Form data is not among the bodies that may be repeated, and retry409
// set to false turns the replay off even for a text.
test.each([
  ['a text', 'text', {}, 2],
  ['form data', new FormData(), {}, 1],
  ['a text, without a wish for it', 'text', { retry409: false }, 1],
])('a conflict over %s', async (_, body, options, times) => {
  // A new response for each call, since the body of the first is cancelled before the replay.
  sent.mockImplementation(async () => new Response('', { status: 409 }))
  const answer = request('/v1/jobs', { method: 'post', body, ...options })
  // Exactly the pause before a replay. The second 409 is then returned as the answer, not thrown.
  await vi.advanceTimersByTimeAsync(150)
  expect((await answer).status).toBe(409)
  expect(sent).toHaveBeenCalledTimes(times)
})

test('a call ends when its time is over or its caller stops', async () => {
  // This fetch never answers; it only rejects once its signal is aborted.
  sent.mockImplementation((_, { signal }) => {
    return new Promise((_, reject) => signal!.addEventListener('abort', () => reject(signal!.reason)))
  })
  const stop = new AbortController()
  // The two paths differ, so that each call has a fetch of its own.
  const late = expect(request('/v1/jobs', { timeoutMs: 1000 })).rejects.toThrow('timeout')
  const stopped = expect(request('/v1/others', { signal: stop.signal })).rejects.toMatchObject({ name: 'AbortError' })
  // The caller's reason is not passed on: the error is an AbortError made by the client.
  stop.abort('enough')
  await vi.advanceTimersByTimeAsync(1000)
  await Promise.all([late, stopped])
})

test('equal requests share one answer, and one of them may leave', async () => {
  const { get, pendingCount } = createFetchDeduper164()
  const answers: ((response: Response) => void)[] = []
  sent.mockImplementation(() => new Promise((resolve) => answers.push(resolve)))
  const stop = new AbortController()
  const key = (value: string) => ({ headers: { Authorization: value } })
  const leaving = get('/a', { ...key('one'), fetchOptions: { signal: stop.signal } })
  const staying = [get('/a', key('one')), get('/a', key('one'))]
  const other = new AbortController()
  const alone = get('/a', { ...key('two'), fetchOptions: { signal: other.signal } })
  // The fetches have already started, because get runs up to its first await at once. Three equal
  // calls make one fetch and the call with the other key makes the second.
  expect([sent.mock.calls.length, pendingCount()]).toEqual([2, 2])

  stop.abort()
  other.abort()
  await expect(leaving).rejects.toMatchObject({ name: 'AbortError' })
  await expect(alone).rejects.toMatchObject({ name: 'AbortError' })
  // Two callers still wait for the first fetch, so it goes on. The second lost its only caller and
  // is aborted.
  expect(sent.mock.calls.map(([, { signal }]) => signal!.aborted)).toEqual([false, true])

  answers[0]!(new Response('shared'))
  // Both can read the text because each holds a clone.
  expect(await Promise.all(staying.map(async (response) => (await response).text()))).toEqual(['shared', 'shared'])
  expect(pendingCount()).toBe(0)
})

// A wrong type ends the check of that value, so 1.5 gets no word about the minimum. Bounds and
// pattern are both reported for "ab". For an object the order is fixed: missing fields, then known
// members, then additional ones.
test.each([
  [null, { type: ['string', 'null'] }, []],
  [1.5, { type: 'integer', minimum: 2 }, ['$ Expected integer.']],
  ['ab', { minLength: 3, pattern: '^b' }, ['$ String is too short.', '$ String does not match pattern.']],
  ['ab', { pattern: '(' }, ['$ Schema pattern is invalid.']],
  [
    { a: [1, 'x'], b: 0 },
    { required: ['c'], properties: { a: { items: { type: 'number' } } }, additionalProperties: false },
    ['$.c Required field is missing.', '$.a[1] Expected number.', '$.b Additional field is not allowed.'],
  ],
  [1, 'any', ['$ Unsupported or excessively deep schema.']],
])('%j against %j', (value, schema, expected) => {
  const { valid, issues } = validateSchema(value, schema)
  expect(issues.map(({ path, message }) => `${path} ${message}`)).toEqual(expected)
  expect(valid).toBe(expected.length === 0)
})

test('a check ends after 50 issues, and in a schema that holds itself', () => {
  expect(validateSchema(Array(60).fill(1), { items: { type: 'string' } }).issues).toHaveLength(50)
  const schema: Record<string, unknown> = {}
  schema.items = schema
  // Wrapped 40 times, the empty array makes 41 levels. Depths 0 to 32 are checked, and the array
  // at depth 33 gives the single issue.
  let nested: unknown[] = []
  for (let depth = 0; depth < 40; depth += 1) nested = [nested]
  expect(validateSchema(nested, schema).issues).toHaveLength(1)
})

test('typed values are told apart from missing and broken ones', () => {
  const { parseTyped } = ApiSdk164
  expect(parseTyped(0, { parent: { a: null }, key: 'a' })).toMatchObject({ ok: true, isNull: true })
  // An inherited member such as toString counts as missing.
  expect(parseTyped(0, { parent: {}, key: 'toString' })).toMatchObject({ missing: true, error: 'missing' })
  expect(parseTyped('{')).toMatchObject({ ok: false, error: 'invalid-json' })
  expect(parseTyped('[1]', { schema: { type: 'object' } })).toMatchObject({ error: 'schema-invalid' })
  // JSON.parse makes "__proto__" an ordinary key of the object, where an object literal would set
  // the prototype. It must not reach the result, and the protected "model" keeps its value.
  const extra = JSON.parse('{"__proto__":{"bad":1},"model":"x","top":2}')
  expect(ApiSdk164.applyExtraParams({ model: 'a' }, extra, ['model'])).toEqual({ model: 'a', top: 2 })
})

test('a conversation becomes typed items', () => {
  // Empty text is dropped and the rest joined by a line break. Missing arguments become "{}", and
  // entries with an unknown role or that are no objects vanish.
  const items = ApiSdk164.normaliseHistory([
    { role: 'User', content: ['Hi', { text: '' }, { type: 'text', text: 'there' }] },
    { role: 'assistant', content: null, tool_calls: [{ id: 'c1', function: { name: 'look' } }] },
    { role: 'tool', tool_call_id: 'c1', content: 'found' },
    { role: 'narrator', content: 'no' },
    'no',
  ])
  expect(items).toEqual([
    { type: 'message', role: 'user', content: [{ type: 'input_text', text: 'Hi\nthere' }] },
    { type: 'function_call', call_id: 'c1', name: 'look', arguments: '{}' },
    { type: 'function_call_output', call_id: 'c1', output: 'found' },
  ])
})

test('polling slows down, and ends with its time', async () => {
  const start = Date.now()
  const reads: number[] = []
  // The interval of 100 is raised to 250. The delays are 250, 375 and 563, which gives reads at 0,
  // 250, 625 and 1188; the next would come at 2033, after the end. The reader returns a number,
  // which is neither ready nor failed.
  const never = pollReady(() => reads.push(Date.now() - start), { intervalMs: 100, timeoutMs: 2000 })
  const failure = expect(never).rejects.toMatchObject({ code: 'POLL_TIMEOUT' })
  await vi.advanceTimersByTimeAsync(2000)
  await failure
  expect(reads).toEqual([0, 250, 625, 1188])

  const failed = { status: 'Failed' }
  await expect(pollReady(() => failed)).rejects.toMatchObject({ result: failed })
  expect(await pollReady(() => ({ status: 'DONE' }))).toEqual({ status: 'DONE' })
})

test('tools run one by one, each within its time', async () => {
  const tasks = Array.from({ length: 25 }, (_, index) => index)
  // Of 25 tasks 20 are the most that can be asked for, and 12 are taken by default.
  expect(await runToolsBounded(tasks, (task) => task, { maxTools: 40 })).toMatchObject({ completed: 20, total: 20 })
  expect(await runToolsBounded(tasks, (task) => task)).toMatchObject({ total: 12 })

  const stop = new AbortController()
  // The first never settles and runs out of time, the second rejects with a code. The third
  // returns normally but has aborted the run's signal, so it counts as failed. The fourth is not
  // started and only leaves the row "cancelled".
  const work = [
    () => new Promise(() => {}),
    () => Promise.reject(Object.assign(new Error('no'), { code: 'E1' })),
    () => stop.abort(new Error('enough')),
    () => 'never reached',
  ]
  const run = runToolsBounded(work, (task) => task(), { perToolTimeoutMs: 500, signal: stop.signal })
  await vi.advanceTimersByTimeAsync(500)
  const { results } = await run
  expect(results.map((row) => (row.ok ? 'ok' : row.error + row.code))).toEqual([
    'Tool timed out.TOOL_TIMEOUT',
    'noE1',
    'enough',
    'cancelled',
  ])
})

// The third answers with status 200 but without ok in its body, which is not enough. The fourth
// has an error without a message, so the fallback word appears.
test.each([
  [() => Response.json({ ok: true }), 'The relay answered.'],
  [() => new Response('', { status: 502 }), 'The relay could not be confirmed: HTTP 502'],
  [() => Response.json({}), 'The relay could not be confirmed: no health response.'],
  [() => Promise.reject(new Error('')), 'The relay could not be confirmed: unreachable'],
])('what the check of the relay says, case %#', async (answer, detail) => {
  sent.mockImplementation(async () => answer())
  const { ok, checks } = await relayDoctor164()
  expect(checks[0]).toEqual({ name: 'relay', ok: detail === 'The relay answered.', detail })
  // Even when the relay answers, the whole is not ok: no other node is marked live here. The null
  // of the vault doesn't count as a failure.
  expect([ok, checks[2]!.ok]).toEqual([false, null])
})
