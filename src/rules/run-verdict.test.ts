/*
 * Pins how an exit status becomes a verdict, and that output or `ok: true` never stands in for
 * one.
 */
import { expect, test } from 'vitest'
import { judgeRunResult } from '#rules/run-verdict'

// `exitCode` is read before `code`, so 0 beside 1 is a success.
test.each([
  [{ exitCode: 0, code: 1 }, 'success', 'exit 0'],
  [{ code: 127 }, 'failed', 'exit 127'],
  [{ ok: true, stdout: 'done' }, 'unverified', 'no exit status reported'],
  [null, 'unverified', 'no exit status reported'],
])('a command that ended with %j: %s', (result, verdict, reason) => {
  expect(judgeRunResult(result as never)).toEqual({ verdict, reason })
})
