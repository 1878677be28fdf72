/*
 * Pins which code and retry advice a provider's status and body lead to, and how a wait is read
 * from its headers.
 */
import { expect, test } from 'vitest'
import { classifyDeepSeekError, retryAfterMs } from '#rules/wire/provider-failures'

// Several rows would fit more than one rule, so they also pin the order: a 403 that mentions
// "context" is still AUTH.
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
  // The HTTP date drops milliseconds and the test itself takes time, so slightly less than 60,000
  // comes back.
  expect(after(new Date(Date.now() + 60_000).toUTCString())).toBeGreaterThan(57_000)
  expect(after(new Date(Date.now() - 60_000).toUTCString())).toBeUndefined()
  expect(retryAfterMs({ 'Retry-After': '2' })).toBe(2000)
})
