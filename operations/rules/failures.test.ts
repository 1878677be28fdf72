/*
 * Checks how thrown values become failure records and how the pause before another try is worked
 * out. The table feeds values of many kinds to normalizeFailure and compares the fields it could
 * establish. The later tests cover getters, the growth of the pause and a server's own wish for a
 * wait.
 */
import { expect, test, vi } from 'vitest'
import { normalizeFailure, retryDelayFor, retryDelayMs } from '#operations/rules/failures'
import { dsErr } from '#rules/wire/provider-routes'

/**
 * Code and message sit on the prototype here, and only own properties are read, so the record
 * stays UNKNOWN.
 */
const inherited = Object.create({ code: 'SERVER', message: 'not its own' })

const nothing = 'The call returned nothing usable.'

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
  // A getter's descriptor has no value, so the message counts as absent and run is never called.
  const thrown = Object.defineProperty({}, 'message', { get: run })
  expect([normalizeFailure(thrown).message, run.mock.calls]).toEqual([nothing, []])
})

test('only some failures are worth another try, and not after a long wait', () => {
  expect([0, 1, 4, 5, 50, Number.NaN].map((attempt) => retryDelayMs(attempt))).toEqual([
    500, 1000, 8000, 10_000, 10_000, 500,
  ])
  // 2000 ms plus half of a tenth gives 2100; the chance 5 is held just below 1, so 10,000 ends at
  // 10,999.
  expect([retryDelayMs(2, 0.5), retryDelayMs(9, 5)]).toEqual([2100, 10_999])
  const wait = (seconds: string) => ({ 'retry-after': seconds })
  expect(retryDelayFor('RATE_LIMIT', wait('3'), 0)).toBeUndefined()
  expect(retryDelayFor('SERVER', wait('7'), 0)).toBe(7000)
  // 120 s is over the cap of 10 s, so the call is given up, not made sooner than asked.
  expect(retryDelayFor('SERVER', wait('120'), 0)).toBeUndefined()
  expect(retryDelayFor('TIMEOUT', null, 1)).toBe(1000)
})
