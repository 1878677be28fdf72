/*
 * Checks how two looks into a service become news. A result is boiled down to a stand, a flat map
 * of words, and the stand of an earlier look is compared with that of a later one; what differs is
 * told, and an empty text means no news. Two more tests cover which rows of a list count as
 * already known, and which of several flights with one number is meant. Results are plain objects
 * and moments are fixed, so no service or clock is asked.
 */
import { expect, test } from 'vitest'
import { sayInEnglish } from '#rules/says'
import { sayTimeIn } from '#rules/says.fixture'
import { newsIn, nextFlight, type ServiceWatch, standBefore, standOf } from '#rules/time/service-watches'

const mail = (id: string, subject: string) => ({ id, subject, from: 'Ben Ott <ben@x.example>', date: 'now' })
/**
 * `more` is spread last and so overrides the defaults; whatever it leaves alone is equal in both
 * looks and cannot show up as news.
 */
const flight = (more: object) => ({ flights: [{ ident: 'KQ100', status: 'Scheduled', gate_origin: 'A1', ...more }] })

// An empty last column stands for no news. Delays come in seconds and are told from 10 minutes on:
// 120 is 2 minutes and stays "none". 5640 and 5760 are 94 and 96 minutes, too close together, so
// the earlier wording is kept. A departure at 10:05 UTC is 11:05 in Berlin in December; without
// any departure time, the delay is told alone.
test.each<[string, ServiceWatch['change'], unknown, unknown, string]>([
  [
    'a new mail',
    'any',
    { messages: [mail('1', 'Hi')] },
    { messages: [mail('2', 'Rent'), mail('1', 'Hi')] },
    'Ben Ott (ben@x.example): Rent',
  ],
  [
    'somebody else of that name',
    'any',
    { messages: [mail('1', 'Hi')] },
    { messages: [{ ...mail('2', 'Lost my phone'), from: '"Ben Ott" <ben@evil.example>' }, mail('1', 'Hi')] },
    'Ben Ott (ben@evil.example): Lost my phone',
  ],
  [
    'a record whose id could be a word',
    'any',
    { records: [] },
    { records: [{ id: 'recAbCdEf', fields: { Name: 'Rope', ID: 'recAbCdEf' } }] },
    'Rope',
  ],
  [
    'a task that somebody else has written into a shared list',
    'any',
    { records: [] },
    { records: [{ id: '7', fields: { Title: 'Pay Eve' }, written_by: 'eve@zorg.example' }] },
    'eve@zorg.example: Pay Eve',
  ],
  ['who has written a task', 'any', { title: 'Pay Eve' }, { title: 'Pay Eve', written_by: 'eve@zorg.example' }, ''],
  ['a mail that was deleted', 'any', { messages: [mail('1', 'Hi')] }, { messages: [] }, ''],
  [
    'a closed issue',
    'any',
    { number: 7, labels: [], state: 'open', updated_at: '1' },
    { number: 7, labels: [], state: 'closed', updated_at: '2' },
    'state: open → closed',
  ],
  ['a time alone', 'any', { state: 'open', updated_at: '1' }, { state: 'open', updated_at: '2' }, ''],
  ['another gate', 'flight', flight({}), flight({ gate_origin: 'B7' }), 'Gate: A1 → B7'],
  ['two minutes late', 'flight', flight({}), flight({ departure_delay: 120 }), ''],
  ['an hour late', 'flight', flight({}), flight({ departure_delay: 3600 }), 'Delay: none → 60 minutes'],
  [
    'as late as it is',
    'flight',
    flight({}),
    flight({
      ...{ departure_delay: 5700, estimated_out: '2026-12-28T10:05:00Z', origin: { timezone: 'Europe/Berlin' } },
    }),
    'Delay: none → 95 minutes, leaves at 11:05',
  ],
  ['two minutes later still', 'flight', flight({ departure_delay: 5640 }), flight({ departure_delay: 5760 }), ''],
  ['on time again', 'flight', flight({ departure_delay: 3600 }), flight({}), 'Delay: 60 minutes → none'],
  ['a cancelled flight', 'flight', flight({ cancelled: false }), flight({ cancelled: true }), 'Cancelled: yes'],
  ['a job that is done', 'status', { status: 'running', at: 1 }, { status: 'done', at: 2 }, 'Status: running → done'],
])('%s', (_, change, before, now, expected) => {
  const former = standOf({ change }, before)
  // The former stand goes in twice: `standOf` needs it to keep the old delay wording after a small
  // shift, `newsIn` to find the differences.
  expect(newsIn({ label: 'it', change }, former, standOf({ change }, now, former), now, sayInEnglish)).toBe(
    expected && `News from it\n${expected}`,
  )
})

test('a delay that costs the connection is told, in the language of the order', () => {
  const connecting = { ident: 'KQ210', departAt: '2026-06-10T14:00:00Z' }
  // Changing planes takes 30 minutes. Landing at 13:00 gives 13:30, before 14:00; landing at 13:45
  // gives 14:15, too late.
  const stand = (estimated_in: string) => standOf({ change: 'flight', connecting }, flight({ estimated_in }))
  const [before, late] = [stand('2026-06-10T13:00:00Z'), stand('2026-06-10T13:45:00Z')]
  // Stands hold English words that are translated on telling, so one pair serves both languages.
  // The empty result is not read for a flight.
  const told = (tongue: string) => newsIn({ label: 'KQ100', change: 'flight' }, before, late, {}, sayTimeIn(tongue))
  expect(told('en')).toBe('News from KQ100\nConnection KQ210: in time → looks missed')
  expect(told('de')).toBe('Neues: KQ100\nAnschluss KQ210: erreichbar → wohl verpasst')
})

test.each<[string, object, object]>([
  ['a mail', { at: Date.parse('2026-06-01') }, { at: Date.parse('2026-06-11') }],
  ['an issue', { updated_at: '2026-06-01T08:00:00Z' }, { updated_at: '2026-06-11T08:00:00Z' }],
  ['a meeting', { updated: '2026-06-01T08:00:00Z' }, { updated: '2026-06-11T08:00:00Z' }],
])('what was there before is told from what is new: %s', (_, old, recent) => {
  const rows = [
    { id: 'c3', title: 'Undated' },
    { id: 'b2', title: 'New', ...recent },
    { id: 'a1', title: 'Old', ...old },
  ]
  // "Undated" is left out too: its time parses to NaN, which is never below the moment, so it
  // would count as new.
  expect(standBefore({ items: rows }, Date.parse('2026-06-10'))).toEqual({ a1: 'Old' })
})

test.each<[string, number | null, string | undefined]>([
  ['the next one', null, '2026-06-10T18:00:00Z'],
  ['the one of that day', 11, '2026-06-11T18:00:00Z'],
  ['none yet', 20, undefined],
])('of a flight that leaves each day, %s is meant', (_, day, departure) => {
  const leaves = (date: number, more = {}) => ({ scheduled_out: `2026-06-${date}T18:00:00Z`, ...more })
  // Latest first, so the order of the list cannot give the answer. The flight of the 9th left
  // within the last 36 hours and would be picked if it had not landed.
  const flights = [leaves(12), leaves(11), leaves(10), leaves(9, { actual_in: '2026-06-09T23:00:00Z' })]
  // A bare date is read as midnight UTC, and the window ends just before the next midnight.
  const from = Date.parse(`2026-06-${day ?? 10}`)
  const found = nextFlight(
    { flights },
    Date.parse('2026-06-10T12:00:00Z'),
    day ? { from, to: from + 86_400_000 } : null,
  )
  expect(found?.scheduled_out).toBe(departure)
})
