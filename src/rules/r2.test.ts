/*
 * Stops the clock at a known moment to check that rules called through `R2` read the time
 * themselves.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { R2 } from '#rules/r2'

afterEach(() => vi.useRealTimers())

test('rules that need a clock get the real one under their published names', () => {
  vi.useFakeTimers({ now: Date.parse('2026-06-10T12:00Z') })
  // 15:01 is 12:01 UTC only in a local zone three hours ahead.
  expect(R2.nextFire({ time: '15:01' })).toBe(Date.parse('2026-06-10T12:01Z'))
  expect(R2.inQuietHours(null, { start: '11:30', end: '12:30' }, 'UTC')).toBe(true)
  // At noon 11am has passed, so the result is tomorrow's.
  expect(R2.parseDateExpression('today at 11am', 'UTC')).toBe('2026-06-11 11:00')
  expect(R2.stallArm({ deadline: null })).toBe(Date.now() + 30_000)
  expect(R2.archiveFolded([]).at).toBe(Date.now())
  expect(R2.nowLine()).toMatch(/^Today is \w+, June 1[01], 2026 .*\n\[IDENTITY\]/)
  expect(R2.timeLine()).toBe(R2.nowLine().split('\n')[0])
  expect(R2.jobHeaderBlock()).toMatch(/^\[NOW\] \w+,? 1[01] June 2026 /m)
})
