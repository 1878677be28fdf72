import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  createScriptedModelR2,
  filterModelCallInputR2,
  retryRunOperationR2,
  validateStructuredOutputR2,
} from '#operations/agent-r2/results'
import {
  applyFieldConstraintsR2,
  buildWebSearchRequestR2,
  createCodeInterpreterToolR2,
  registerDeferredToolsR2,
  runProgrammaticToolCallsR2,
  withToolTimeoutR2,
} from '#operations/agent-r2/tools'
import {
  buildOperatorDashboardSnapshotR2,
  classifyRunFailureR2,
  compactTraceR2,
  createDefaultSpanR2,
  createTraceR2,
  finishTraceR2,
  finishTraceSpanR2,
  flushTraceBatchR2,
  prepareRedactedExportR2,
} from '#operations/agent-r2/traces'

// The fake clock also drives `Date.now`, which the retry test relies on. `void` keeps the hook
// from returning `vi` to the runner.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const named = { type: 'object', required: ['name'], properties: { name: { type: 'string', maxLength: 3 } } }

// No errors in a row means that the value passes. Bounds are asked of a number but not of an
// integer, so 3 passes one rule with a minimum of 10 and fails the other. A record is never an
// allowed value, even when an equal one is listed.
test.each<[value: unknown, schema: unknown, errors: string[]]>([
  [
    [1, 2.5, '3'],
    { type: 'array', maxItems: 2, items: { type: 'integer' } },
    ['$ has too many items', '$[1] must be an integer', '$[2] must be an integer'],
  ],
  [{}, named, ['$.name is required']],
  [{ name: null }, named, ['$.name must be a valid string']],
  [5, { type: 'string', enum: ['a'] }, ['$ must be a valid string', '$ is not an allowed value']],
  [{}, { enum: [{}] }, ['$ is not an allowed value']],
  [3, { type: 'integer', minimum: 10 }, []],
  [3, { type: 'number', minimum: 10 }, ['$ must be a valid number']],
  [{ name: 'Ann', age: 3 }, named, []],
  [7, 'no schema', []],
])('%j as %j', (value, schema, errors) => {
  const code = 'structured_output_invalid'
  // The message is left out, as `toMatchObject` allows. Lists still have to match in length, so
  // one fault too many fails the row.
  const wanted = errors.length > 0 ? { ok: false, code, details: { errors } } : { ok: true, value }
  expect(validateStructuredOutputR2(value, schema)).toMatchObject(wanted)
})

test('a long list of faults is cut', () => {
  const checked = validateStructuredOutputR2(Array(80).fill(''), { type: 'array', items: { type: 'number' } })
  expect(checked).toMatchObject({ details: { errors: { length: 50 } } })
})

test('a failure that may pass is tried again, each time after a longer wait', async () => {
  const times: number[] = []
  const start = Date.now()
  const operation = () => {
    times.push(Date.now() - start)
    // 503 counts as passing trouble, as the last table here shows, so the default judge allows
    // another try.
    throw Object.assign(new Error('busy'), { code: 503 })
  }
  // The expectation is attached before the clock moves, or the rejection would go unhandled for a
  // while. Awaiting it at once would hang, since nothing would move the timers.
  const ended = expect(retryRunOperationR2(operation, { attempts: 3 })).rejects.toThrow('busy')
  await vi.runAllTimersAsync()
  await ended
  // The waits are 250 and then 500, which puts the third try at 750. Its failure is thrown without
  // a further wait.
  expect(times).toEqual([0, 250, 750])
})

test('what a model may see', () => {
  const input = { apiKey: 1, a: { password: 'x' }, b: 2, c: 3 }
  // `apiKey` falls by its name although it is allowed, `b` because dropping beats allowing, and
  // `c` because it isn't listed. `a` stays, with the secret inside it masked.
  expect(filterModelCallInputR2(input, { allowKeys: ['apiKey', 'a', 'b'], dropKeys: ['b'] })).toEqual({
    a: { password: '[redacted]' },
  })
  expect(filterModelCallInputR2(input, { allowKeys: [] })).toEqual({})
})

test('a scripted model follows its script', async () => {
  const model = createScriptedModelR2(['A', new Error('B'), (input: number) => input + 1])
  // All four calls start before any is awaited. The order holds because each takes its answer from
  // the script before it gives up control.
  const answers = await Promise.allSettled([1, 2, 3, 4].map((input) => model.call(input)))
  expect(answers).toMatchObject([
    { value: 'A' },
    { reason: { message: 'B' } },
    { value: 4 },
    { reason: { message: 'The scripted model has no remaining response.' } },
  ])
  // The fourth call finds the script empty, yet it is in the log.
  expect([model.calls.map(({ index }) => index), model.remaining()]).toEqual([[0, 1, 2, 3], 0])
})

test('a search is asked for in clean terms', () => {
  // Only the first domain stays, in lower case; the one with a path and the one with an underscore
  // are left out. A recency that is no number becomes 30, and this form of language becomes null.
  const filters = { domains: ['Example.COM', 'a.test/docs', 'a_b.test'], recencyDays: 'soon', language: 'en-gb' }
  const request = { query: 'tea', domains: ['example.com'], recencyDays: 30, language: null }
  expect(buildWebSearchRequestR2(' tea ', filters)).toEqual(request)
})

test('code reaches the sandbox whole or not at all', async () => {
  const sandbox = vi.fn(() => 'ran')
  const { execute } = createCodeInterpreterToolR2(sandbox)
  expect(await execute({ code: '   ' })).toMatchObject({ code: 'invalid_code', message: 'Code is required.' })
  const long = { code: 'x'.repeat(12_001) }
  expect(await execute(long)).toMatchObject({ code: 'invalid_code', message: 'The code is too long.' })
  expect(await execute({ code: ' 1 + 1 ' })).toBe('ran')
  // A single call in all, so neither refused piece of code got through. The code arrives trimmed,
  // with the language and an empty list of files filled in.
  expect(sandbox.mock.calls).toEqual([[{ code: '1 + 1', language: 'python', files: [] }, {}]])
})

test('tools are registered by their names, the last one wins', () => {
  const registry = {}
  // The two tools share a name and differ only in their description, which tells which of them was
  // kept. The number comes back as a string.
  const tools = [1, 2].map((description) => ({ name: 'a', description, load: () => null }))
  // The name is returned once although it was registered twice, and the tool without a loader is
  // passed over.
  expect(registerDeferredToolsR2(registry, [...tools, { name: 'no loader' }])).toEqual(['default.a'])
  expect(registry).toMatchObject({ 'default.a': { description: '2', deferred: true } })
})

test('calls run one after another, and a failure stops none of them', async () => {
  const calls = Array.from({ length: 40 }, (_, index) => ({ name: `t${index}` }))
  const execute = (_: unknown, { index }: { index: number }) => {
    if (index === 1) throw new Error('broken')
    return { apiKey: 'a' }
  }
  const { ok, results } = await runProgrammaticToolCallsR2(calls, execute, { maxCalls: 100 })
  // Of 40 calls 32 are made, although 100 were asked for. One failure is enough to make the whole
  // not ok.
  expect([ok, results.length]).toEqual([false, 32])
  const done = { ok: true, value: { apiKey: '[redacted]' } }
  expect(results.slice(0, 3)).toMatchObject([done, { code: 'tool_failed', message: 'broken' }, done])
  // A dry run needs no executor, as nothing is carried out.
  const plan = await runProgrammaticToolCallsR2(calls.slice(0, 1), null, { executeTools: false })
  expect(plan).toEqual({ ok: true, dryRun: true, results: [{ name: 't0', status: 'not-executed' }] })
  // Thrown at once and not as a rejection, which is why the call is wrapped in a function and not
  // awaited.
  expect(() => runProgrammaticToolCallsR2([], null)).toThrow('A tool executor is required.')
})

test('a tool has its time, and can be cancelled', async () => {
  const never = vi.fn(() => new Promise(() => {}))
  // As with the retry, the expectation has to be in place before the clock passes the limit.
  const late = expect(withToolTimeoutR2(never, 50)).rejects.toThrow('Tool timed out.')
  await vi.advanceTimersByTimeAsync(100)
  await late
  const stop = new AbortController()
  const cancelled = expect(withToolTimeoutR2(never, 500, stop.signal)).rejects.toThrow('Tool was cancelled.')
  stop.abort()
  await cancelled
  // Cancelling has to clear the timer of 500 ms as well, or it would still be pending here.
  expect(vi.getTimerCount()).toBe(0)
  // The earlier calls are forgotten, so that the last check speaks only of a signal that was
  // aborted before the start.
  never.mockClear()
  await expect(withToolTimeoutR2(never, 500, stop.signal)).rejects.toThrow('Tool was cancelled.')
  expect(never).not.toHaveBeenCalled()
  expect(await withToolTimeoutR2(() => 'done')).toBe('done')
})

// An answer that is a list names the faults; a record is the accepted value. The string '20' is
// not read as a number. In the second row `b` is left out because no constraint names it, and `c`
// may be absent because it isn't required.
test.each<[input: object, constraints: object, answer: object]>([
  [{ age: '20' }, { age: { type: 'number', minimum: 18 } }, ['age is invalid']],
  [{ age: 20, b: 1 }, { age: { type: 'number', minimum: 18 }, c: { type: 'string' } }, { age: 20 }],
  [
    { a: 'xay', b: 'q' },
    { a: { type: 'string', pattern: '^a' }, b: { enum: ['r'] }, c: { required: 1 } },
    ['a is invalid', 'b is not an allowed value', 'c is required'],
  ],
])('%j under %j', (input, constraints, answer) => {
  const wanted = Array.isArray(answer) ? { ok: false, details: { fields: answer } } : { ok: true, value: answer }
  expect(applyFieldConstraintsR2(input, constraints)).toMatchObject(wanted)
})

test('a trace ends once, and its open spans with it', () => {
  const trace = createTraceR2('r1', { password: 'x' })
  const first = createDefaultSpanR2(trace, 'tool', '', { message: { a: 1 } })
  const second = createDefaultSpanR2(trace, '', first.id)
  // `paused` is no status to end with here and is stored as `completed`, as the check below shows.
  expect(finishTraceSpanR2(second, 'paused')).toBe(true)
  expect([finishTraceR2(trace, 'failed'), finishTraceR2(trace, 'completed')]).toEqual([true, false])
  // The open span takes the status of the trace, while the one already finished keeps its own. The
  // second attempt to finish the trace changes nothing.
  expect([trace.status, first.status, second.status]).toEqual(['failed', 'failed', 'completed'])
  expect(trace.metadata).toEqual({ password: '[redacted]' })
  const { spans } = compactTraceR2(trace, true)
  expect(spans).toMatchObject([
    { kind: 'tool', childCount: 1 },
    { kind: 'operation', parentId: first.id },
  ])
  // The processor adds `prompt` itself, and it still comes out hidden, so the hiding also covers
  // what a processor puts in.
  const payload = prepareRedactedExportR2(trace, (value: object) => ({ ...value, prompt: true }))
  const hidden = '[content redacted]'
  expect(payload).toMatchObject({ prompt: hidden, spans: [{ attributes: { message: hidden } }, {}] })
})

test('a queue loses only what has arrived', async () => {
  const queue = Array.from({ length: 250 }, (_, at) => ({ at }))
  const flush = (answer: unknown) => flushTraceBatchR2(queue, () => answer)
  // Neither a vague answer nor a failed one takes anything off the queue, so all 250 are still
  // there to be sent again.
  expect(await flush({ ok: 'yes' })).toMatchObject({ code: 'trace_flush_unconfirmed' })
  expect(await flush(Promise.reject(new Error('')))).toMatchObject({ code: 'trace_flush_failed' })
  expect(queue).toHaveLength(250)
  // Without a limit, 100 go at a time. They leave from the front of the caller's own array, which
  // now begins at 100.
  expect(await flush(true)).toEqual({ ok: true, sent: 100, remaining: 150 })
  expect(queue[0]).toEqual({ at: 100 })
  // With nothing to send, the exporter isn't needed and may be null.
  expect(await flushTraceBatchR2([], null)).toEqual({ ok: true, sent: 0, remaining: 0 })
})

test('the dashboard counts the runs that have ended', () => {
  const runs = [
    { id: 'a', status: 'completed', startedAt: 1000, endedAt: 1300, events: [{ type: 'tool_error' }] },
    { id: 'b', status: 'failed', startedAt: 1000, endedAt: 1101 },
    { id: 'c', status: 'running', startedAt: 1000 },
  ]
  const snapshot = buildOperatorDashboardSnapshotR2([], runs)
  // The two ended runs took 300 and 101 ms, together 401; half of that is 200.5 and is rounded to
  // 201. The running one is left out of the metrics but is still listed, with a null end.
  expect(snapshot.metrics).toEqual({ sessions: 2, completed: 1, failed: 1, durationMs: 401, meanDurationMs: 201 })
  expect(snapshot.runs).toMatchObject([{ events: [{ summary: 'Work updated' }] }, {}, { endedAt: null }])
})

// The code is the error's own code as a string, or else its name in lower case, and `unknown` when
// it has neither. The first row has only its message to mark it as cancelled, and the bare string
// is judged by its text.
test.each<[error: unknown, category: string, retryable: boolean, code: string]>([
  [new Error('Tool was cancelled.'), 'cancelled', false, 'error'],
  [{ code: 503, message: 'x' }, 'transient', true, '503'],
  [Object.assign(new Error(''), { name: 'AbortError' }), 'cancelled', false, 'aborterror'],
  ['offline', 'transient', true, 'unknown'],
  [null, 'permanent', false, 'unknown'],
])('the failure %s', (error, category, retryable, code) => {
  expect(classifyRunFailureR2(error)).toMatchObject({ category, retryable, code })
})
