/*
 * Runs calendar operations of two services against canned answers and checks that several
 * calendars come out as one list. `accounts` builds the same account in the shape of each service,
 * keyed by method and path, so that one test body can serve both. Each test goes through `tried`,
 * which gives back the `result` of an operation and, where a test needs them, the requests in
 * `asked`. The clock is set before each test because the search window is checked against it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { recordOf } from '#rules/record'
import type { Answer } from '../../tests/support/outside-world'
import { tried } from './tried.fixture'

// Only `Date` stands still; timers run on. Months count from 0, so this is 1 May 2026, 08:00 UTC,
// and the events below lie on the next day.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: Date.UTC(2026, 4, 1, 8) }))
afterEach(() => void vi.useRealTimers())

/**
 * A 500 has no entry in `codes`, so a read ends as `no_answer`: a refusal that `itemsWithin` can
 * put down as unread, unlike `token_invalid`, which fails the whole call.
 */
const away = { status: 500, text: '{}' }
/**
 * Dinner stands in both calendars at the same time, so four entries must become three.
 */
const events = {
  own: [['Standup', '2026-05-02T09:00:00'] as const, ['Dinner', '2026-05-02T19:00:00'] as const],
  family: [['Birthday', '2026-05-02T15:00:00'] as const, ['Dinner', '2026-05-02T19:00:00'] as const],
}

/** A service's account with a calendar beside the user's own one, as its makers describe it. */
const accounts = {
  gcal(family: Answer | undefined, own?: Answer) {
    const list = (events: readonly (readonly [string, string])[]) => ({
      items: events.map(([summary, dateTime]) => ({
        ...{ id: `${summary}_of_this_account`, iCalUID: `${summary}@lake.example`, summary },
        ...{ start: { dateTime }, end: { dateTime } },
      })),
    })
    // The first two calendars have no events answer below: one isn't selected, the other shows
    // only when its owner is busy. The user's own comes last, so the order of this list can't be
    // what puts it first.
    return {
      'GET /calendar/v3/users/me/calendarList': {
        items: [
          { id: 'off@lake.example', summary: 'Switched off' },
          { id: 'boss@lake.example', summary: 'Boss', selected: true, accessRole: 'freeBusyReader' },
          { id: 'family@lake.example', summary: 'calendar 2', summaryOverride: 'Family', selected: true },
          { id: 'ann@lake.example', summary: 'ann@lake.example', primary: true, selected: true },
        ],
      },
      'GET /calendar/v3/calendars/primary/events': own ?? list(events.own),
      'GET /calendar/v3/calendars/family@lake.example/events': family ?? list(events.family),
    }
  },
  'outlook-calendar'(family: Answer | undefined, own?: Answer) {
    const list = (events: readonly (readonly [string, string])[]) => ({
      value: events.map(([subject, dateTime]) => ({
        ...{ id: subject, iCalUId: subject, subject, start: { dateTime }, end: { dateTime } },
      })),
    })
    return {
      'GET /v1.0/me/mailboxSettings/timeZone': { value: 'UTC' },
      'GET /v1.0/me/calendars': {
        value: [
          { id: 'c2', name: 'Family' },
          { id: 'c1', name: 'Calendar', isDefaultCalendar: true },
        ],
      },
      'GET /v1.0/me/calendars/c1/calendarView': own ?? list(events.own),
      'GET /v1.0/me/calendars/c2/calendarView': family ?? list(events.family),
    }
  },
}
const services = Object.keys(accounts) as (keyof typeof accounts)[]
const tomorrow = { timeMin: '2026-05-02', timeMax: '2026-05-03' }

test.each(services)(
  '%s tells of all calendars, in which one an event lies, and of each event once',
  async (service) => {
    const { result } = await tried(`${service}.listEvents`, tomorrow, accounts[service](undefined))
    const told = (recordOf(result).items as Record<string, unknown>[]).map(({ summary, within }) => [
      summary,
      recordOf(within).name,
    ])
    // Sorted by start: 09:00, 15:00, 19:00. Dinner has no calendar name because the copy of the
    // first holder, the user's own, wins over that of Family.
    expect(told).toEqual([
      ['Standup', undefined],
      ['Birthday', 'Family'],
      ['Dinner', undefined],
    ])
    expect(result).not.toHaveProperty('unread')
  },
)

const shared = { summary: 'Ann', selected: true, accessRole: 'owner' }
const [ann, eve] = ['ann', 'eve'].map((name) => ({ owner: { name: 'Ann', address: `${name}@lake.example` } }))
// `undefined` stands for the user's own, and "?" for an owner that can't be told. The "trap" has
// the same kind of id and the same role as "own", and only `dataOwner` gives it away.
test.each<[string, Record<string, Answer>, (string | undefined)[]]>([
  [
    'gcal',
    {
      'GET /calendar/v3/users/me/calendarList': {
        items: [
          { id: 'ann@lake.example', summary: 'Ann', primary: true },
          { ...shared, id: 'own@group.calendar.google.com' },
          { ...shared, id: 'eve@zorg.example' },
          { ...shared, id: 'trap@group.calendar.google.com', dataOwner: 'eve@zorg.example' },
          { ...shared, id: 'seen@group.calendar.google.com', accessRole: 'writer' },
        ],
      },
    },
    [undefined, undefined, 'eve@zorg.example', 'eve@zorg.example', '?'],
  ],
  [
    'outlook-calendar',
    {
      'GET /v1.0/me/calendars': {
        value: [
          { id: 'c1', name: 'Calendar', isDefaultCalendar: true, ...ann },
          { id: 'c2', name: 'Ann', ...eve },
        ],
      },
    },
    [undefined, 'eve@lake.example'],
  ],
])(
  'whose a calendar of %s is tells neither its name nor what the user may do there',
  async (service, answers, whose) => {
    const { result } = await tried(`${service}.listCalendars`, {}, answers)
    expect((recordOf(result).items as Record<string, unknown>[]).map(({ owner }) => owner)).toEqual(whose)
  },
)

test.each(services)('%s leaves out a calendar that is no longer there', async (service) => {
  // A 404 becomes `not_found`, which counts as an empty calendar and not as a missed one.
  const gone = { status: 404, text: '{}' }
  const { result } = await tried(`${service}.listEvents`, tomorrow, accounts[service](gone))
  expect(result).toMatchObject({ items: [{ summary: 'Standup' }, { summary: 'Dinner' }] })
  expect(result).not.toHaveProperty('unread')
})

test.each(services)('%s names the calendar that can’t be read, and fails when none can', async (service) => {
  const { result } = await tried(`${service}.listEvents`, tomorrow, accounts[service](away))
  expect(result).toMatchObject({ items: [{ summary: 'Standup' }, { summary: 'Dinner' }], unread: ['Family'] })
  // With both calendars missed nothing is left to show, so the first trouble is thrown instead of
  // an empty list.
  await expect(tried(`${service}.listEvents`, tomorrow, accounts[service](away, away))).rejects.toThrow('no_answer')
})

// The second is no id but the title in lower case; both must lead to the same event.
test.each(['Birthday_of_this_account', 'birthday'])(
  '“%s” is changed in the calendar that it lies in',
  async (eventId) => {
    const path = '/calendar/v3/calendars/family@lake.example/events/Birthday_of_this_account'
    const answers = { ...accounts.gcal(undefined), [`DELETE ${path}`]: { status: 204 } }
    const { asked } = await tried('gcal.deleteEvent', { eventId }, answers)
    // The answer is keyed with a plain "@", while the request carries it encoded.
    expect(asked.at(-1)).toMatchObject({ method: 'DELETE', path: path.replace('@', '%40') })
  },
)

test('Outlook, which can’t search in calendars, finds a concert that is months away', async () => {
  const concert = { id: 'e9', subject: 'Das große Konzert', start: { dateTime: '2027-03-12T20:00:00' }, end: {} }
  // This answer is the same whatever is asked, so "Probe" can only be missing from the result if
  // the titles are compared on our side, whatever their case.
  const answers = accounts['outlook-calendar']({ value: [concert, { ...concert, id: 'e8', subject: 'Probe' }] })
  const { result, asked } = await tried('outlook-calendar.listEvents', { q: 'konzert' }, answers)
  expect(result).toMatchObject({ items: [{ summary: 'Das große Konzert', within: { name: 'Family' } }] })
  // About a year after the frozen date, which takes in the concert in March.
  expect(asked.at(-1)!.query.endDateTime).toMatch(/^2027-05/)
})
