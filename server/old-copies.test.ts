/*
 * Tries `nextChange` and `openPast` together on a table in memory, under a clock that the tests
 * set. A restart opens the past anew on the same store, so the starts noted earlier stay.
 */
import Database from 'better-sqlite3'
import { afterEach, expect, test, vi } from 'vitest'
import { nextChange, openPast } from './old-copies'

afterEach(() => void vi.useRealTimers())

const hour = 3_600_000

function openTable() {
  const store = new Database(':memory:')
  store.exec('create table history (changedAt integer not null)')
  const start = () => openPast(store, 'history', 'changedAt')
  let past = start()
  const change = () =>
    store
      .prepare<[object], number>(
        `insert into history values (${nextChange('history', 'changedAt')}) returning changedAt`,
      )
      .pluck()
      .get({ now: Date.now() })!
  return {
    store,
    change,
    restart() {
      past = start()
    },
    isLost: (seen: number) => past.isLost(seen),
  }
}

test('what came after an old copy is lost, also when the copy has gone on since', () => {
  vi.useFakeTimers({ now: 10 * hour })
  const { store, change, restart, isLost } = openTable()
  const before = change()
  vi.advanceTimersByTime(hour)
  const seen = change()
  expect([before, seen].map(isLost)).toEqual([false, false])
  // Without its newest row the table looks like an old copy, ending at 10 h. The restart at 12 h
  // notes both times, and 11 h falls between them.
  store.prepare('delete from history where changedAt = ?').run(seen)
  vi.advanceTimersByTime(hour)
  restart()
  const after = change()
  expect([before, seen, after].map(isLost)).toEqual([false, true, false])
})

test('a clock that was ahead at the start loses nothing once it is right', () => {
  vi.useFakeTimers({ now: 10 * hour })
  const { change, restart, isLost } = openTable()
  // The start was noted at 10 h, so the changes get 10 h and one millisecond more, not 8 h.
  vi.setSystemTime(8 * hour)
  const seen = [change(), change()]
  expect(seen.map(isLost)).toEqual([false, false])
  restart()
  expect([...seen, change()].map(isLost)).toEqual([false, false, false])
})
