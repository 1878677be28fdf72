/*
 * Checks how tracked items are reviewed, suggested and found, and how days are added, with a fixed
 * moment in place of the clock.
 */
import { beforeEach, expect, test } from 'vitest'
import type { TrackedItem } from '#core/records'
import { findRecords } from '#memory/find-record'
import { createTracked104, planTracked, reviewTracked104, setBlocked104, suggestions104 } from '#memory/lists/to-dos'
import { daysAfter } from '#memory/log/days'
import { DAY_MS } from '#rules/time/calendar'
import { freshState } from '../../../tests/support/fresh-state'

beforeEach(freshState)

const now = new Date(2026, 2, 10, 18).getTime()
/**
 * Items are made in the order of the keys, so `list[3]` below is the visa.
 */
const store = (titles: Record<string, string>) => {
  const made = { list: [] as TrackedItem[] }
  for (const [title, due] of Object.entries(titles)) createTracked104(made, { title, due }, now)
  return made
}

test('what needs attention goes by the days of the calendar', () => {
  // Today is 10 March and "soon" reaches three days on, so the 13th is in and the 14th is out.
  const items = store({ Passport: '2026-03-10', Dentist: '2026-03-13', Car: '2026-03-14', Visa: '2026-03-09' })
  const visa = items.list[3]!
  setBlocked104(visa, '', now)
  // A new item has its title as next step; only blanking it brings the visa under `noNextStep`.
  planTracked(visa, { nextAction: ' ' }, now)
  const { overdue, dueSoon, blocked, noNextStep } = reviewTracked104(items, now)
  const names = [overdue, dueSoon, blocked, noNextStep].map((list) => list.map(({ title }) => title))
  expect(names).toEqual([['Visa'], ['Passport', 'Dentist'], ['Visa'], ['Visa']])
  planTracked(visa, { due: '2026-02-30' }, now)
  expect(visa.due).toBe('')
})

test('what rests is brought up, and what is there twice', () => {
  const items = store({ 'Renew the passport': '', 'Passport: renew it': '' })
  setBlocked104(items.list[0]!, 'No photo', now)
  expect(suggestions104(items, now + 13 * DAY_MS)).toEqual([
    '"Renew the passport" has been blocked for 13 days — hand it to someone else?',
    '"Renew the passport" and "Passport: renew it" look like the same thing — combine them?',
  ])
  // On day 14 both items also count as resting: two such lines, one for the blocked item and one
  // for the pair.
  expect(suggestions104(items, now + 14 * DAY_MS)).toHaveLength(4)
})

test('a week more is a week, also when the clocks change', () => {
  // Where clocks go back on 25 October, seven times 24 hours would end on the 30th.
  expect([daysAfter('2026-10-24', 7), daysAfter('2026-12-31', 30), daysAfter('none', 1)]).toEqual([
    '2026-10-31',
    '2027-01-30',
    '',
  ])
})

test.each([
  ['b2', ['Run']],
  ['run', ['Run']],
  ['run a', ['Run a mile']],
  ['mile', ['Run a mile', 'Walk a mile']],
  ['my goal to walk a mile', ['Walk a mile']],
  ['法语', ['学习法语']],
  ['constructor', []],
  [' ', []],
])('"%s" finds %s', (reference, titles) => {
  // The ids are b0 to b3, so "b2" means "Run". The full title "run" also wins over the longer "Run
  // a mile".
  const records = ['Run a mile', 'Walk a mile', 'Run', '学习法语'].map((title, place) => ({ id: `b${place}`, title }))
  expect(findRecords(records, reference).map(({ title }) => title)).toEqual(titles)
})
