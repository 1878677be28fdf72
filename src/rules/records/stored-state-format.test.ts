/*
 * Checks how a saved state is classified by its version, how steps carry an older one up to
 * version 4, and how a failed read is told apart from an absent value. Failures are expected as
 * returned results with a reason, not as thrown errors.
 */
import { expect, test } from 'vitest'
import { classifyBlob, migrateBlob, triStateRead } from '#rules/records/stored-state-format'

test.each([
  ['{}', 'migration-required', 3],
  ['[]', 'migration-required', 3],
  ['{"formatVersion":"4"}', 'migration-required', 3],
  [{ formatVersion: 2 }, 'migration-required', 2],
  [{ formatVersion: 4 }, 'current', 4],
  [{ formatVersion: 5 }, 'unsupported', 5],
  [{ formatVersion: 0 }, 'unsupported', 0],
  ['null', 'malformed', null],
  ['{"chats":', 'malformed', null],
  [0, 'malformed', null],
])('%j is %s at %s', (blob, state, version) => {
  expect(classifyBlob(blob)).toEqual({ state, version })
})

/**
 * The 99 must not survive: the version is set again after each step, so a state of version 2
 * passes through 3 and ends at 4, in whatever order the steps are listed.
 */
const same = (from: number) => ({ from, migrate: (blob: Record<string, unknown>) => ({ ...blob, formatVersion: 99 }) })

test.each([
  [{ formatVersion: 2 }, [same(3)], { ok: false, reason: 'no migration from version 2' }],
  [{ formatVersion: 2, a: 1 }, [same(3), same(2)], { ok: true, value: { formatVersion: 4, a: 1 } }],
  ['{"a":1}', [same(3)], { ok: true, value: { formatVersion: 4, a: 1 } }],
  [{ formatVersion: 9 }, [], { ok: false, reason: 'cannot migrate a unsupported blob' }],
])('migrating %j', (blob, steps, result) => {
  const before = JSON.stringify(blob)
  expect(migrateBlob(blob, steps)).toEqual(result)
  // Migration works on a copy, so the input must read the same afterwards.
  expect(JSON.stringify(blob)).toBe(before)
})

test('a step that throws leaves a reason', () => {
  const broken = {
    from: 3,
    migrate: () => {
      throw new Error('no chats')
    },
  }
  expect(migrateBlob({}, [broken])).toEqual({ ok: false, reason: 'migration failed: no chats' })
})

test('a store that cannot be read is not an empty one', () => {
  const locked = () => {
    throw new Error('locked')
  }
  // An empty string is a stored value; null is not.
  expect(triStateRead(() => '', 'k')).toEqual({ state: 'present', value: '' })
  expect(triStateRead(() => null, 'k')).toEqual({ state: 'absent', value: null })
  expect(triStateRead(locked, 'k')).toEqual({ state: 'unavailable', value: null, error: 'locked' })
})
