/*
 * Pins how connector answers are turned into kept contacts and events, which questions those can
 * answer, and when another device's copy replaces them. One data set is built up front by passing
 * two answers through withAnswer in turn, and the tests then only read it. The times handed in all
 * derive from one fixed moment, so the results don't depend on the day of the run.
 */
import { expect, test } from 'vitest'
import { adoptSharedData150, answerFrom, normDeviceData150, withAnswer } from '#rules/records/device-data'

const now = Date.UTC(2026, 5, 10)
const hour = 3_600_000
const none = normDeviceData150(null)

const person = (name: string, more = {}) => ({
  names: [{ displayName: name }],
  emailAddresses: [{ value: `${name.toLowerCase()}@a.example` }],
  resourceName: `people/${name}`,
  ...more,
})
const event = (id: string, day: string, more = {}) => ({
  id,
  summary: id,
  start: { date: day },
  end: { date: day },
  ...more,
})

/**
 * The empty record has no name and is dropped, so Ada and Bo remain and the result can't be null.
 */
const people = withAnswer(
  none,
  'gcontacts',
  'listConnections',
  {},
  { connections: [person('Ada'), {}, person('Bo')] },
  now,
)!
const events = [event('e1', '2026-06-10'), event('e2', '2026-06-12'), { summary: 'no id' }]
/**
 * Built on the previous result, so the contacts carry over while the calendar is filled. The event
 * without an id is left out.
 */
const data = withAnswer(people, 'gcal', 'listEvents', {}, { items: events }, now)!

test('what a connector has answered is kept, and nothing replaces it with nothing', () => {
  expect(data).toMatchObject({ updatedAt: now, source: 'google', deletedAt: 0 })
  expect(data.contacts[0]).toEqual({ name: 'Ada', emails: ['ada@a.example'], phones: [], resourceName: 'people/Ada' })
  expect(data.calendar.map(({ id, start, calendarId }) => [id, start, calendarId])).toEqual([
    ['e1', '2026-06-10', 'primary'],
    ['e2', '2026-06-12', 'primary'],
  ])
  expect(normDeviceData150(JSON.parse(JSON.stringify(data)))).toEqual(data)
  // An empty answer gives null rather than data with an empty calendar, so the caller can keep
  // what it had.
  expect(withAnswer(data, 'gcal', 'listEvents', {}, [], now)).toBe(null)
  expect(withAnswer(data, 'gmail', 'listThreads', {}, [person('Cy')], now)).toBe(null)
  // A bare list is accepted as well as one under "connections". Of the 600 only the first 500 are
  // kept.
  const crowd = Array.from({ length: 600 }, (_, index) => person(`P${index}`))
  expect(withAnswer(none, 'gcontacts', 'listConnections', {}, crowd, now)!.contacts).toHaveLength(500)
})

// An empty list is a hit that found nothing, while null is a miss and the service has to be asked.
// The end of a time range is exclusive: e2 starts on 2026-06-12, so a timeMax of that day leaves
// only e1.
test.each([
  ['gcontacts', 'searchContacts', { query: ' ADA@ ' }, ['Ada']],
  ['gcontacts', 'searchContacts', { query: 'zoe' }, []],
  ['gcontacts', 'searchContacts', { query: ' ' }, null],
  ['gcontacts', 'getContact', { resourceName: 'people/Zoe' }, null],
  ['gcontacts', 'listConnections', {}, ['Ada', 'Bo']],
  ['gcal', 'listEvents', { timeMin: '2026-06-11', timeMax: '2026-06-13' }, ['e2']],
  ['gcal', 'listEvents', { timeMax: '2026-06-12' }, ['e1']],
  ['gcal', 'listEvents', { calendarId: 'work' }, []],
  ['gmail', 'listThreads', {}, null],
])('%s %s %o is answered from the device with %o', (service, operation, params, answer) => {
  const found = answerFrom(data, service, operation, params, now + hour)
  const names = (rows: unknown) => (rows as { name?: string; id?: string }[]).map(({ name, id }) => name ?? id)
  expect(found.hit ? names(found.data) : null).toEqual(answer)
})

test('after a day the answer says that it is old', () => {
  // 25 hours exceed the one-day limit. Stale data is still a hit, only marked as old.
  expect(answerFrom(data, 'gcontacts', 'listConnections', {}, now + 25 * hour)).toMatchObject({
    hit: true,
    stale: true,
  })
  expect(answerFrom(none, 'gcal', 'listEvents', {}, now)).toEqual({ hit: false })
})

// Each row is judged one hour after now, so a copy dated two hours ahead counts as coming from the
// future. Equal times keep the local data, since only a newer copy may replace data that isn't
// empty.
test.each([
  ['nothing is here', none, data, true],
  ['the shared data is empty', none, { ...none, updatedAt: now }, false],
  ['the user has deleted it since', { ...none, deletedAt: now + 1 }, data, false],
  ['what is here is as new', data, data, false],
  ['it is said to come from the future', none, { ...data, updatedAt: now + 2 * hour }, false],
  ['what is here is older', { ...data, updatedAt: now - 1 }, data, true],
])('shared data when %s', (_, local, shared, isTaken) => {
  expect(adoptSharedData150(local, shared, now + hour)).toEqual(isTaken ? { ...data, source: 'paired' } : null)
})
