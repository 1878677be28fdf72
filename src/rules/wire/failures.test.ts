/*
 * Checks the path of a failed provider call: from a status and body to a code, from whatever was
 * thrown to a frozen record, and from headers and an attempt number to a delay. The tables pair
 * inputs with exact results, so a changed rule or order in `failures` shows up as a named row.
 * Only the dated `Retry-After` values depend on the clock.
 */
import { expect, test, vi } from 'vitest'
import {
  classifyDeepSeekError,
  normalizeFailure,
  retryAfterMs,
  retryDelayFor,
  retryDelayMs,
} from '#rules/wire/failures'
import { dsErr } from '#rules/wire/provider-routes'

// The first row shows that a 403 is judged by its status alone, even with "context" in the body,
// and the third that upper case in the body makes no difference.
test.each([
  [403, 'context', 'AUTH', false],
  [402, '', 'QUOTA', false],
  [429, '{"error":"INSUFFICIENT_QUOTA"}', 'QUOTA_EXCEEDED_CODE', false],
  [429, 'slow down', 'RATE_LIMIT', true],
  [413, 'The request is too large', 'INVALID_REQUEST', false],
  [400, 'Maximum Context length is 10', 'CONTEXT_WINDOW_EXCEEDED', false],
  [413, 'too many tokens', 'CONTEXT_WINDOW_EXCEEDED', false],
  [404, '', 'HTTP_404', false],
  [302, '', 'UNKNOWN', false],
  [503, '', 'SERVER', true],
])('%i "%s" is %s', (status, body, code, retryable) => {
  expect(classifyDeepSeekError(status, body)).toEqual({ code, retryable, status })
})

const inherited = Object.create({ code: 'SERVER', message: 'not its own' })
const nothing = 'The call returned nothing usable.'

// A DOMException has its name and message behind getters of its prototype. The name is asked for
// all the same, so the code is ABORTED, while the message counts as missing.
test.each([
  [Object.assign(dsErr('RATE_LIMIT', 'Busy'), { status: 429, requestId: 'r' }), 'RATE_LIMIT', 'Busy', 429],
  [Object.assign(dsErr('HTTP_404', ''), { status: -1 }), 'HTTP_404', 'HTTP_404', 0],
  [{ code: 'HTTP_4044', status: 1.5 }, 'UNKNOWN', nothing, 0],
  [{ code: 'ECONNRESET' }, 'UNKNOWN', nothing, 0],
  ['It broke', 'UNKNOWN', 'It broke', 0],
  [inherited, 'UNKNOWN', nothing, 0],
  [null, 'UNKNOWN', nothing, 0],
  [new DOMException('stopped', 'AbortError'), 'ABORTED', nothing, 0],
  [dsErr('ABORTED', 'Stopped here'), 'ABORTED', 'Stopped here', 0],
])('%o becomes a record of what is known', (thrown, code, message, status) => {
  const record = normalizeFailure(thrown)
  expect(record).toMatchObject({ code, message, status, offloadImages: false })
  expect(Object.isFrozen(record)).toBe(true)
})

test('nothing is run to learn of a failure', () => {
  const run = vi.fn(() => 'It ran')
  const thrown = Object.defineProperty({}, 'message', { get: run })
  expect([normalizeFailure(thrown).message, run.mock.calls]).toEqual([nothing, []])
})

test('a provider says in several ways how long it wants to be left alone', () => {
  const after = (value: string) => retryAfterMs(new Headers({ 'Retry-After': value }))
  expect(['7', '1.5', '0', '-3', '1e3', 'soon', ''].map(after)).toEqual([
    7000,
    1500,
    0,
    undefined,
    undefined,
    undefined,
    undefined,
  ])
  // `toUTCString` drops the milliseconds, so up to one second of the 60 is lost before any time
  // has passed.
  expect(after(new Date(Date.now() + 60_000).toUTCString())).toBeGreaterThan(57_000)
  expect(after(new Date(Date.now() - 60_000).toUTCString())).toBeUndefined()
  expect(retryAfterMs({ 'Retry-After': '2' })).toBe(2000)
})

test('only some failures are worth another try, and not after a long wait', () => {
  expect([0, 1, 4, 5, 50, Number.NaN].map((attempt) => retryDelayMs(attempt))).toEqual([
    500, 1000, 8000, 10_000, 10_000, 500,
  ])
  // 2000 × 1.05 is 2100. A `random` of 5 is cut to just under 1, so 10,000 grows to 10,999.
  expect([retryDelayMs(2, 0.5), retryDelayMs(9, 5)]).toEqual([2100, 10_999])
  const wait = (seconds: string) => ({ 'retry-after': seconds })
  expect(retryDelayFor('RATE_LIMIT', wait('3'), 0)).toBeUndefined()
  expect(retryDelayFor('SERVER', wait('7'), 0)).toBe(7000)
  expect(retryDelayFor('SERVER', wait('120'), 0)).toBeUndefined()
  expect(retryDelayFor('TIMEOUT', null, 1)).toBe(1000)
})
