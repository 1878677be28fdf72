/*
 * Pins how a commitment is built, marked done and claimed. A record from `commitmentRecord` goes
 * through `commitmentDone`, which changes it in place and either closes it or moves it to its next
 * time. Claims are apart from that: they live under `delivery` and run out by the clock passed in,
 * so no test depends on the real time.
 */
import { expect, test } from 'vitest'
import { type ClaimableTask, claimDue, claimExpired, commitmentDone, commitmentRecord } from '#rules/time/commitments'
import type { StoredRule } from '#rules/time/schedule'

const zone = 'Europe/London'
const wednesday = Date.parse('2026-06-10T12:00Z')

test('a commitment keeps the words, not the blanks between them', () => {
  expect(commitmentRecord('  call   mum  ', { dueTs: '7000' }, 5000, zone)).toEqual({
    kind: 'commitment',
    text: 'call mum',
    timesDone: 0,
    lastDoneAt: null,
    done: false,
    createdAt: 5000,
    nextTs: 7000,
    rule: null,
    tz: zone,
  })
  // `nextTs` 2 wins over `dueTs` 3, and the given `createdAt` and `tz` win over the arguments 5000
  // and London.
  const given = { createdAt: 1, nextTs: 2, rule: { time: '09:00' }, tz: 'Asia/Tokyo' }
  expect(commitmentRecord('run', { ...given, dueTs: 3 }, 5000, zone)).toMatchObject(given)
  expect(() => commitmentRecord('   ', null, 5000, zone)).toThrow('a commitment needs some text')
})

// Wednesday noon UTC is 13:00 in London, so 09:00 has passed and the weekly row moves on seven
// days. The unreadable time keeps 7000 and stays open, though it still counts as done once.
test.each<[string, StoredRule | null, boolean, number | null]>([
  ['one-off', { kind: 'once' }, true, null],
  ['without a rule', null, true, null],
  ['without a kind', { time: '09:00' }, true, null],
  ['weekly', { kind: 'weekly', time: '09:00', days: [3] }, false, Date.parse('2026-06-17T08:00Z')],
  ['with a rule that nobody can read', { kind: 'weekly', time: 'noon' }, false, 7000],
])('marking a commitment done: %s', (_, rule, done, nextTs) => {
  const record = commitmentRecord('run', { rule, nextTs: 7000 }, 5000, zone)
  expect(commitmentDone(record, wednesday)).toBe(record)
  expect(record).toMatchObject({ timesDone: 1, lastDoneAt: wednesday, done, nextTs })
})

test('an entry without a zone is read in the zone of its time', () => {
  // With no `tz`, `DEFAULT_ZONE` is used: 15:01 there is one minute after 12:00 UTC.
  const record = { kind: 'commitment', rule: { kind: 'weekly', time: '15:01' } }
  expect(commitmentDone(record, wednesday)).toMatchObject({ timesDone: 1, nextTs: wednesday + 60_000 })
})

test('nothing but a commitment can be marked done', () => {
  expect(() => commitmentDone(null as never, 1)).toThrow('a commitment record is needed')
  expect(() => commitmentDone({ kind: 'weekly' }, 1)).toThrow('only a commitment can be marked done')
})

test('a claim holds for ten minutes', () => {
  const task: ClaimableTask = {}
  expect(claimExpired(task, 1000)).toBe(true)
  expect(claimDue(task, 'c_1', 1000)).toBe(task)
  expect(task.delivery?.claimed).toEqual({ chatId: 'c_1', at: 1000 })
  // 601_000 - 1000 is exactly `CLAIM_MS`, which still holds; one millisecond more ends it.
  expect([claimExpired(task, 601_000), claimExpired(task, 601_001)]).toEqual([false, true])
  expect(claimDue(null, 'c_1', 1000)).toBeNull()
})
