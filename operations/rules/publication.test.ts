/*
 * Checks that records and stores change only after approval, and that a refusal or a thrown error
 * comes back as a reason. Changes are tried on a copy made through JSON; only then is the given
 * object itself rewritten. Removal is checked as well, including the generation that protects a
 * newer entry from an older disposer.
 */
import { expect, test } from 'vitest'
import { disposeEntry, publish, publishEntry } from '#operations/rules/publication'

const fails = () => {
  throw new Error('disk full')
}

test('an approved change goes into the very record that was given', () => {
  const state: Record<string, unknown> = { a: 1, b: 2 }
  const change = (copy: Record<string, unknown>) => {
    delete copy.a
    copy.c = 3
  }
  const result = publish(state, change, () => ({ ok: true }))
  expect(result).toEqual({ ok: true, state: { b: 2, c: 3 } })
  // Identity matters here: whoever already holds the record must see the change without being
  // handed a new object.
  expect(result.state).toBe(state)
})

test.each([
  [() => ({ ok: false }), 'publication failed validation'],
  [() => ({ ok: false, reason: 'no title' }), 'no title'],
  [() => null, 'publication failed validation'],
  [fails, 'disk full'],
])('a refused change leaves the record alone: %#', (validate, reason) => {
  const state = { a: 1 }
  const change = (copy: { a: number }) => {
    copy.a = 2
  }
  // The change did set `a` to 2, but in the copy. A check that answers null refuses just as `ok:
  // false` does, and a thrown error lends its message as the reason.
  expect(publish(state, change, validate)).toEqual({ ok: false, state: { a: 1 }, reason })
  expect(publish(state, fails)).toMatchObject({ ok: false, reason: 'disk full' })
  expect(publish(null as never, change)).toMatchObject({ ok: false, reason: 'no state to publish into' })
})

test('an entry is put in once it was seen in a copy', () => {
  const store: Record<string, unknown> = { a: 1 }
  const seen: unknown[] = []
  // `push` returns the new length, so this check notes what it was shown and approves in one go.
  const accept = (entry: unknown, copy: unknown) => seen.push(entry, copy) > 0
  expect(publishEntry(store, 'b', 2, accept)).toEqual({ ok: true })
  expect([store, seen]).toEqual([{ a: 1, b: 2 }, [2, { a: 1, b: 2 }]])
  expect(publishEntry(store, 'c', 3, () => false)).toEqual({ ok: false, reason: 'entry failed validation' })
  expect(publishEntry(store, '', 3)).toEqual({ ok: false, reason: 'no key' })
  expect(store).toEqual({ a: 1, b: 2 })
})

test('a disposer removes its own generation only', () => {
  const store = { a: { generation: 2 }, b: 1 }
  expect(disposeEntry(store, 'a', 1)).toEqual({ ok: false, reason: 'stale disposer: entry was replaced' })
  expect(disposeEntry(store, 'a', 2)).toEqual({ ok: true })
  expect(disposeEntry(store, 'a')).toEqual({ ok: false, reason: 'no such entry' })
  // With no generation given nothing is compared, so even an entry that is a plain number can be
  // removed.
  expect(disposeEntry(store, 'b')).toEqual({ ok: true })
  expect(store).toEqual({})
})

test('names that every record inherits are keys like any other', () => {
  const store: Record<string, unknown> = {}
  expect(disposeEntry(store, 'constructor')).toEqual({ ok: false, reason: 'no such entry' })
  for (const key of ['__proto__', 'constructor']) publishEntry(store, key, { admin: true })
  // Had "__proto__" been assigned, `admin` would now be inherited by the store.
  expect(store.admin).toBeUndefined()
  expect(Object.keys(store)).toEqual(['__proto__', 'constructor'])
  // Even without a change, every key is deleted and put back from the copy, so this shows that
  // both odd names survive the round trip.
  publish(store)
  expect(Object.keys(store)).toEqual(['__proto__', 'constructor'])
})
