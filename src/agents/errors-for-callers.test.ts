/*
 * Checks what callers from outside get from the relay helpers: an error with a readable message
 * and only those fields that the reported body really gave, and headers that name an origin only
 * if there is one.
 */
import { expect, test } from 'vitest'
import { affinityHeaders131, typedWorkerError132 } from '#agents/errors-for-callers'

test('a failure that the relay reports says what the user may read, and carries what was given alone', () => {
  // A blank userMessage gives way to the code, and a missing code to 'provider_error'. Retries
  // count only as a list, so 2 is dropped and [1] kept; an empty reason leaves no reason132.
  const cases: [body: object, message: string, fields: object][] = [
    [{ code: 'ALL_LEGS_EXHAUSTED' }, 'ALL_LEGS_EXHAUSTED', { status: 503, code72: 'ALL_LEGS_EXHAUSTED' }],
    [{ userMessage: ' ', code: 'X', retries: 2 }, 'X', { status: 503, code72: 'X' }],
    [{}, 'provider_error', { status: 503, code72: 'provider_error' }],
    [
      { userMessage: ' Try later. ', retryable: true, retries: [1], error: { type: 'limit', reason: '' } },
      'Try later.',
      {
        ...{ status: 503, code72: 'provider_error', retryable72: true, retries72: [1] },
        ...{ tag72: { type: 'limit', reason: '' }, type132: 'limit' },
      },
    ],
  ]
  for (const [body, message, fields] of cases) {
    const error = typedWorkerError132({ status: 'provider_error', ...body }, 503)
    expect([error instanceof Error, error.message, { ...error }]).toEqual([true, message, fields])
  }
})

// An empty affinity adds no header at all, rather than an empty one.
test('only a forked chat names where it comes from', () => {
  const headers = { Accept: 'x' }
  expect([affinityHeaders131({ affinity: 'a' }, headers), affinityHeaders131({ affinity: '' }, headers)]).toEqual([
    { Accept: 'x', 'X-Vexora-Affinity': 'a' },
    headers,
  ])
})
