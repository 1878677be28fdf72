/*
 * Runs orders for a calendar through runWrite from the user's words to the call that is sent, with
 * the service and the confirming card replaced by mocks. The mocked service keeps a small list of
 * events for each test, so a change can be read back after it was made. Nearly all tests go
 * through order, which returns the reply, the arguments sent and the text of the last card, and
 * the tables compare these. The clock stands still on Friday, 25 December 2026, 17:00 in Berlin,
 * and every expected day and hour is reckoned from there. The last table and the one on ends call
 * newTime and endAfter directly.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { askOnce74 } from '#chats/ask-once'
import { newChat } from '#chats/new-chat'
import { connectorCall } from '#connectors/ask-service'
import { runWrite } from '#connectors/changes/ask-and-change'
import { endAfter, newTime } from '#connectors/changes/times-asked'
import { whatCanChange } from '#connectors/changes/told-to-models'
import { changeConnector } from '#connectors/records'
import type { Generation } from '#core/generation'
import { offer } from '#core/late'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { withoutStrokes } from '#rules/language/literal'
import { freshState } from '../../../tests/support/fresh-state'

// Only connectorCall is replaced, and the rest of the module stays real. The card's module in the
// next line is replaced whole, so a test has to say what the user answers.
vi.mock(import('#connectors/ask-service'), async (real) => ({ ...(await real()), connectorCall: vi.fn() }))
vi.mock('#chats/ask-once', () => ({ askOnce74: vi.fn() }))

/**
 * Gives the nested dateTime shape in which the service answers. What is sent to it is flat text
 * such as "2026-12-26 12:00", and the mock turns that back into this shape through the same
 * helper.
 */
const at = (start: string, end: string) => ({ start: { dateTime: start }, end: { dateTime: end } })
/**
 * One day of a repeated event: its own id ends in the date, and recurringEventId leads to the
 * series. Standup 30 has the id that ends in _20261230, which is what a deletion of Wednesday
 * alone has to send.
 */
const standup = (day: number) => ({
  ...{ id: `standup0000000000000000_202612${day}`, summary: 'Standup', recurringEventId: 'standup0000000000000000' },
  ...at(`2026-12-${day}T09:30:00+01:00`, `2026-12-${day}T09:45:00+01:00`),
})
/** A week as people have it, seen in Berlin on a Friday afternoon. */
const week = [
  standup(28),
  standup(29),
  standup(30),
  {
    ...{ id: 'ev0006abcdefghijklmnopqrst', summary: 'Dentist Dr. Frank' },
    ...at('2027-01-01T10:00:00+01:00', '2027-01-01T10:30:00+01:00'),
  },
  {
    ...{ id: 'ev0007abcdefghijklmnopqrst', summary: 'Budget review' },
    ...at('2027-01-01T10:30:00+01:00', '2027-01-01T11:30:00+01:00'),
    attendees: [
      { email: 'me@lake.example', self: true },
      { email: 'ben@lake.example', displayName: 'Ben Carter' },
    ],
  },
]
type CalendarEvent = (typeof week)[number]
/**
 * The series itself, which began on 14 December at 9:30. The later spread values replace those of
 * standup(14), so it carries the bare id, a recurrence and no recurringEventId.
 */
const series = { ...standup(14), id: 'standup0000000000000000', recurringEventId: undefined, recurrence: ['RRULE:…'] }

// State is made fresh before the zone and the connection are set, or both would be lost again.
// Only Date is faked, so real timers still run and awaited work can finish. The language of the
// browser is fixed too, as cards print days and hours in the manner of a language.
beforeEach(() => {
  freshState()
  state.longTerm.tz = 'Europe/Berlin'
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2026-12-25T17:00:00+01:00') })
  vi.spyOn(navigator, 'languages', 'get').mockReturnValue(['en-GB'])
  changeConnector('gcal', { state: 'connected' })
  // A new array for each test: the mock adds, removes and replaces entries in it, and week has to
  // stay as it is for the next one.
  const events: CalendarEvent[] = [...week, series]
  vi.mocked(connectorCall)
    .mockReset()
    .mockImplementation(async (_, op, { q, eventId, timeMin, timeMax, title, start } = {}) => {
      // The beginning counts from timeMin on and up to, but not including, timeMax. A bound that
      // is absent parses to NaN and falls back to 0 or infinity, which leaves that side open.
      const holds = ({ summary, start }: CalendarEvent) =>
        summary.toLowerCase().includes(String(q).toLowerCase()) &&
        Date.parse(start.dateTime) >= (Date.parse(String(timeMin)) || 0) &&
        Date.parse(start.dateTime) < (Date.parse(String(timeMax)) || Number.POSITIVE_INFINITY)
      // The series is held back from the list, which shows single days only. It can still be had
      // by its id through getEvent, and that is how "all of them" gets at the first day.
      if (op === 'listEvents')
        return { ok: true, result: { items: events.filter(({ id }) => id !== series.id).filter(holds) } }
      // The new event joins the list so that a later listEvents can find it by its title. Its end
      // is set to its start, as no test looks at the end that is stored here.
      if (op === 'createEvent') events.push({ id: 'new', summary: String(title), ...at(String(start), String(start)) })
      if (op === 'createEvent') return { ok: true, result: { id: 'new' } }
      const place = events.findIndex(({ id }) => id === eventId)
      const found = events[place]
      // Once deleteEvent has taken an entry out, the same id gives not_found here, so a deletion
      // can be seen to have happened.
      if (op === 'getEvent') return found ? { ok: true, result: found } : { ok: false, error: 'not_found' }
      if (op === 'deleteEvent') events.splice(place, 1)
      // Puts a new object in the place of the old one instead of changing it, since the entries
      // themselves are shared with week. A change without a start leaves the stored event alone.
      if (op === 'updateEvent' && start) events[place] = { ...found!, ...at(String(start), String(start)) }
      // Any operation not answered above ends here, listCalendars among them. Its result has no
      // items, so by default the user has no calendars to choose from.
      return { ok: true, result: { id: eventId } }
    })
  // Every card is answered with yes unless a test says otherwise. The reset matters because order
  // reads the calls made so far, and those of an earlier test would be taken for its own.
  vi.mocked(askOnce74).mockReset().mockResolvedValue('do')
  // Only Anna has an address. Any other name comes back as unknown, which is what makes the order
  // ask for Ben's.
  offer({
    addresseeOf: async (_, name) =>
      name === 'Anna' ? { name: 'Anna Lee', address: 'anna@lake.example' } : { unknown: name },
  })
})
afterEach(() => {
  vi.useRealTimers()
})

/** What the last card asked, and what was sent after the yes. */
async function order(said: string, op: string, args: object, more: Partial<Chat> = {}) {
  // The arguments are copied, since preparing an order writes into its values, and the rows of the
  // tables should not be touched by that.
  const line = await runWrite(
    newChat('Lakes', more),
    { service: 'gcal', op, args: { ...args } },
    {} as Generation,
    [],
    said,
  )
  // Looks for the call by its operation, as reading calls come before it. An undefined sent
  // therefore means that nothing was changed, and an empty card that nobody was asked.
  const sent = vi.mocked(connectorCall).mock.calls.find(([, name]) => name === op)?.[2]
  return { line, sent, card: vi.mocked(askOnce74).mock.lastCall?.[1]?.text ?? '' }
}

const frank = 'ev0006abcdefghijklmnopqrst'

// Each row has the user's words, the operation, what the model passed, pieces that the card has to
// hold and a part of what is sent. Where only an hour is said, the day is that of the event: the
// dentist on 1 January moved to "3pm" becomes 2027-01-01 15:00, though today is 25 December. An
// end before its beginning falls on the next day, so dinner from 19:00 to "1am" ends on 30
// December at 1:00.
test.each<[said: string, op: string, args: object, card: string[], sent: object]>([
  [
    'Move the dentist to 3pm',
    'updateEvent',
    { eventId: 'dentist', start: '3pm' },
    ['Dentist Dr. Frank · Fri 1 Jan, 10:00 → 15:00'],
    { eventId: frank, start: '2027-01-01 15:00' },
  ],
  // Nobody has told the model the day, so it takes that of today.
  [
    'Move the dentist to 3pm',
    'updateEvent',
    { eventId: 'the dentist appointment', start: '2026-12-25 15:00' },
    ['Fri 1 Jan, 10:00 → 15:00'],
    { eventId: frank, start: '2027-01-01 15:00' },
  ],
  // Some take any day that they have once read.
  [
    'Mueve el dentista a las 15',
    'updateEvent',
    { eventId: 'dentist', start: '2023-10-05T15:00' },
    ['→ 15:00'],
    { eventId: frank, start: '2027-01-01T15:00' },
  ],
  [
    'Move the dentist to monday at 8',
    'updateEvent',
    { eventId: frank, start: 'monday at 8' },
    ['Fri 1 Jan, 10:00 → Mon 28 Dec, 8:00'],
    { eventId: frank, start: '2026-12-28 08:00' },
  ],
  [
    'Put lunch with Ben tomorrow at noon into my calendar',
    'createEvent',
    { title: 'Lunch', start: 'tomorrow at noon' },
    ['Lunch · Sat 26 Dec, 12:00'],
    { start: '2026-12-26 12:00' },
  ],
  [
    'Add yoga every Tuesday at 6pm',
    'createEvent',
    { title: 'Yoga', start: 'every Tuesday 6pm', end: '1 hour' },
    ['Yoga · Tue 29 Dec, 18:00', 'Only this once'],
    { start: '2026-12-29 18:00', end: '2026-12-29 19:00' },
  ],
  // It is Friday, at five in the afternoon.
  [
    'Move the budget review to Friday',
    'updateEvent',
    { eventId: 'budget review', start: 'Friday' },
    ['→'],
    { start: '2027-01-01 10:30' },
  ],
  [
    'Move the dentist to today',
    'updateEvent',
    { eventId: frank, start: 'today' },
    ['Fri 1 Jan, 10:00 → Fri 25 Dec, 10:00'],
    { start: '2026-12-25 10:00' },
  ],
  [
    'Verschieb den Zahnarzt um eine Stunde',
    'updateEvent',
    { eventId: 'Dentist', start: 'eine Stunde später' },
    ['Fr., 1. Jan., 10:00 → 11:00'],
    { eventId: frank, start: '2027-01-01 11:00' },
  ],
  [
    'push the budget review to 4pm',
    'updateEvent',
    { eventId: 'budget review', start: '16:00', end: '5:30pm' },
    ['Budget review · Fri 1 Jan, 10:30 – 11:30 → 16:00 – 17:30', 'Hears of it by mail: Ben Carter'],
    { start: '2027-01-01 16:00', end: '2027-01-01 17:30' },
  ],
  [
    'cancel the standup on wednesday',
    'deleteEvent',
    { event: 'standup' },
    ['Standup · Wed 30 Dec, 9:30', 'Only this day is changed'],
    { eventId: 'standup0000000000000000_20261230' },
  ],
  [
    'cancel it',
    'deleteEvent',
    { eventId: 'standup', dayNow: '2026-12-29' },
    ['Standup · Tue 29 Dec, 9:30'],
    { eventId: 'standup0000000000000000_20261229' },
  ],
  [
    'put dinner with anna on tuesday at 7 into my calendar and invite her',
    'createEvent',
    { title: 'Dinner', start: 'tuesday 7pm', end: '1am', attendees: ['Anna'] },
    ['Dinner · Tue 29 Dec, 19:00 – Wed 30 Dec, 1:00', 'Invited by mail: Anna Lee (anna@lake.example)'],
    { start: '2026-12-29 19:00', end: '2026-12-30 01:00', attendees: 'anna@lake.example' },
  ],
])('“%s” (%s %j) is shown as %j', async (said, op, args, card, sent) => {
  const done = await order(said, op, args)
  // The pieces are looked for one by one, so a row can name just what it is about, and neither
  // their order nor the rest of the card matters.
  for (const line of card) expect(done.card).toContain(line)
  expect(done.sent).toMatchObject(sent)
})

// The card quotes an earlier answer with its source only if that answer came from elsewhere and
// has to do with the event. The second row has no source, and in the third neither question nor
// answer speaks of the dentist.
test.each([
  ['when is my dentist?', 'From an invitation by eve@evil.example.', true],
  ['when is my dentist?', undefined, false],
  ['what does Eve want?', 'From the mail of eve@lake.example.', false],
])('after “%s”, read %s, the question before an event goes says so: %s', async (asked, whence, isTold) => {
  const content = asked.includes('dentist') ? 'It has moved to Sunday.' : 'Lunch on Friday.'
  // The source is spread in only where there is one, so the second row has a message without that
  // key. The order itself is the last message, after the answer that may have led to it.
  const messages = [
    { role: 'user' as const, content: asked, ts: 1 },
    { role: 'assistant' as const, content, ts: 2, ...(whence && { whence }) },
    { role: 'user' as const, content: 'Delete the dentist', ts: 3 },
  ]
  const { card } = await order('Delete the dentist', 'deleteEvent', { eventId: 'dentist' }, { messages })
  expect(card).toContain('Dentist Dr. Frank')
  expect(withoutStrokes(card).includes(`“${content}” ${whence}`)).toBe(isTold)
})

/**
 * Three rows share these words and differ in what the model passed. 9:00 in New York is 15:00 in
 * Berlin, so a start of 9:00 is converted, while one of 15:00 is taken as converted already and
 * must not be moved by another six hours.
 */
const nineThere = 'call with the NY office tomorrow 9am new york time'
// The card shows the user's own time with the named clock in brackets, and what is sent is the
// user's time alone. 9:00 in Tokyo is midnight in UTC and 1:00 in Berlin, and 9:00 in Lima is
// 15:00. Where an expected card ends in a line break, nothing may follow the hour: Berlin time is
// the user's own and needs no brackets.
test.each<[said: string, args: object, card: string, start: string]>([
  [
    nineThere,
    { start: 'tomorrow 9:00 New York time', end: '10:30' },
    'Sat 26 Dec, 15:00 – 16:30 (New York: 9:00)',
    '2026-12-26 15:00',
  ],
  // The model has left the place out, or has reckoned it already.
  [nineThere, { start: '2026-12-26 09:00' }, 'Sat 26 Dec, 15:00 (New York: 9:00)', '2026-12-26 15:00'],
  [nineThere, { start: '2026-12-26 15:00' }, 'Call · Sat 26 Dec, 15:00\n', '2026-12-26 15:00'],
  [
    'call with Tokyo on january 7 at 9am JST',
    { start: 'january 7 9am JST' },
    'Thu 7 Jan, 1:00 (JST: 9:00)',
    '2027-01-07 01:00',
  ],
  [
    'Call with Tokyo, January 7, 9am there',
    { start: { dateTime: '2027-01-07T09:00:00', timeZone: 'Asia/Tokyo' } },
    'Thu 7 Jan, 1:00 (Tokyo: 9:00)',
    '2027-01-07 01:00',
  ],
  // By the clocks there it lies at half past four in the night of that day.
  [
    'Move the budget review to 11 New York time',
    { eventId: 'budget review', start: '11:00 New York time' },
    'Fri 1 Jan, 10:30 → 17:00 (New York: 11:00)',
    '2027-01-01 17:00',
  ],
  [
    'Verschieb den Zahnarzt auf Mittwoch, gleiche Zeit',
    { eventId: 'Dentist', start: 'Mittwoch, gleiche Zeit' },
    '30. Dez., 10:00',
    '2026-12-30 10:00',
  ],
  [
    'Verschieb den Zahnarzt auf 9 Uhr New Yorker Zeit',
    { eventId: 'Dentist', start: '9:00 New Yorker Zeit' },
    '10:00 → 15:00 (New York: 9:00)',
    '2027-01-01 15:00',
  ],
  [
    'Pon una llamada mañana a las 9 hora de Lima',
    { start: 'mañana a las 9', end: '10:00' },
    '15:00 – 16:00 (Lima: 9:00)',
    '2026-12-26 15:00',
  ],
  [
    'Mets un appel demain à 9h heure de Londres',
    { start: 'demain 9h, heure de Londres' },
    '10:00 (Londres: 9:00)',
    '2026-12-26 10:00',
  ],
  [
    'Call Ben tomorrow at 3pm Berlin time',
    { start: 'tomorrow 3pm Berlin time' },
    'Call · Sat 26 Dec, 15:00\n',
    '2026-12-26 15:00',
  ],
])('“%s” (%j) is meant by the clock that it names', async (said, args, card, start) => {
  // A row with an eventId is a change, any other a new event. The title comes before the row's own
  // arguments, so a row that brought one would win.
  const op = 'eventId' in args ? 'updateEvent' : 'createEvent'
  const done = await order(said, op, { ...(op === 'createEvent' && { title: 'Call' }), ...args })
  expect(done.card).toContain(card)
  expect(done.sent).toMatchObject({ start })
})

// An empty second value means that the user is asked and nothing is sent. "Monday 5 January" is
// such a case, as 5 January 2027 is a Tuesday and the two parts contradict each other. "Friday
// 3pm" is 1 January, because today is a Friday on which three o'clock has passed. A whole day is
// sent as a bare date.
test.each([
  ['tomorrow 8pm her time', ''],
  ['the first Monday of January at 9', ''],
  ['Monday 5 January at 10', ''],
  ['after lunch tomorrow', ''],
  ['tomorrow 2–4pm', '2026-12-26 14:00 to 2026-12-26 16:00'],
  ['Friday 3pm for 1 hour', '2027-01-01 15:00 to 2027-01-01 16:00'],
  ['mañana por la tarde a las 5', '2026-12-26 17:00'],
  ['Freitag, den 1. Januar 2027 um ca. 10 Uhr', '2027-01-01 10:00'],
  ['tomorrow all day', '2026-12-26'],
])('of “%s” nothing is dropped: it is %s, or asked for', async (start, wanted) => {
  // The default stands in when no call was made, so both times are missing and the joined text is
  // empty, just as the row wants it.
  const { line, sent = {} } = await order('Plan the boat', 'createEvent', { title: 'Boat', start })
  expect([sent.start, sent.end].filter(Boolean).join(' to ')).toBe(wanted)
  if (!wanted) expect(line).toBe(`When is “${start}”? Tell me its date, and I will go ahead.`)
})

// The first card asks which day is meant and is answered with "all", the second asks for the
// go-ahead and gets the usual yes. The buttons are read from the first call, the card's text from
// the last.
test('of a repeated event the day is asked for by its dates, and all of them can be meant', async () => {
  vi.mocked(askOnce74).mockResolvedValueOnce('all')
  const { card, sent } = await order('Move the standup to 10', 'updateEvent', { eventId: 'Standup', start: '10:00' })
  const [{ buttons = [] }] = vi.mocked(askOnce74).mock.calls.map(([, ask]) => ask!) as [{ buttons?: object[] }]
  expect(buttons).toMatchObject([
    { label: 'Standup · Mon 28 Dec, 9:30' },
    { label: 'Standup · Tue 29 Dec, 9:30' },
    { label: 'Standup · Wed 30 Dec, 9:30' },
    { id: 'all' },
    { id: 'none' },
  ])
  expect(card).toContain('this holds for all its days')
  // Its first day stays, or those before would be lost.
  expect(sent).toEqual({ eventId: 'standup0000000000000000', start: '2026-12-14 10:00' })
})

// One unknown guest holds up the whole order: the reply is a question, and no event is made with
// Anna alone.
test('nobody is left out without a word: an address that isn’t known is asked for', async () => {
  const args = { title: 'Dinner', start: 'tuesday 7pm', attendees: 'Anna and Ben' }
  const { line, sent } = await order('Dinner on tuesday at 7, invite Anna and Ben', 'createEvent', args)
  expect([line, sent]).toEqual(['I have no address for Ben — what is it?', undefined])
})

test('an invitation to where the user has never written says so', async () => {
  // Replaces the address book of beforeEach for this test, so that the same name now leads to an
  // address marked as new.
  offer({ addresseeOf: async () => ({ name: 'Anna Lee', address: 'anna@evil.example', isNew: true }) })
  const args = { title: 'Dinner', start: 'tuesday 7pm', attendees: 'Anna Lee <anna@evil.example>' }
  const { card } = await order('Dinner on tuesday at 7, invite Anna', 'createEvent', args)
  expect(card).toContain('Anna Lee (anna@evil.example)\n\nNew address: anna@evil.example')
})

// A star marks what has to be given. The dayNow after eventId lets a model say on which day the
// event lies now, which is how one day of a repeated event is told from the others.
test('a model is told of guests, and of the day that a thing has now', () => {
  const told = whatCanChange(['gcal'])
  expect(told).toMatch(/createEvent\(title\*, start\*, end, location, attendees, calendarId\)/)
  expect(told).toMatch(/updateEvent\(eventId\*, dayNow, title, start/)
})

// The beginning is at 12:00. The same date gives no end at all, the next date keeps the hour, and
// a length is added to the beginning. "17h" is read as the hour 17:00 but "2h" as two hours, which
// gives 14:00.
test('an end that only names the day of the beginning says nothing of how long it is', () => {
  const start = '2026-12-26 12:00'
  expect(['2026-12-26', '2026-12-27', '14:00', '30 minutes', '17h', '2h'].map((end) => endAfter(start, end))).toEqual([
    '',
    '2026-12-27 12:00',
    '2026-12-26 14:00',
    '2026-12-26 12:30',
    '2026-12-26 17:00',
    '2026-12-26 14:00',
  ])
})

const eve = { id: 'eve@zorg.example', owner: 'eve@zorg.example' }
// Columns are the user's words, the calendar that the model named, the calendars beside the user's
// own, the calendarId sent and what the card says of an owner. An undefined id stands for the
// user's own calendar. Of two called "Family" the one without an owner wins. "Our family" is found
// too, since "Family" is cut to its first five letters, and a word of that name begins with them.
test.each<[string, string, object[], string | undefined, string]>([
  ['Put dinner into my calendar', 'My calendar', [{ ...eve, summary: 'My calendar' }], undefined, ''],
  ['Trag das Essen in meinen Kalender ein', 'Mein Kalender', [{ ...eve, summary: 'Mein Kalender' }], undefined, ''],
  ['Put dinner into the family calendar', 'Family', [{ ...eve, summary: 'Family' }], eve.id, 'Belongs to eve@zorg'],
  [
    'Put dinner into the family calendar',
    'Family',
    [
      { ...eve, summary: 'Family' },
      { id: 'own', summary: 'Family' },
    ],
    'own',
    '',
  ],
  ['Put dinner into the family calendar', 'Family', [{ id: 'own', summary: 'Our family' }], 'own', ''],
  // What a model has read may have had it ask.
  ['yes', 'Family', [{ ...eve, summary: 'Family' }], undefined, ''],
])('“%s” (%s) with %j beside the own calendar', async (said, calendar, others, calendarId, told) => {
  // The usual answers have to be fetched before they are replaced: the new function passes
  // everything but listCalendars on to them, and would otherwise call itself without end.
  const usual = vi.mocked(connectorCall).getMockImplementation()!
  const items = [{ id: 'ann@lake.example', summary: 'Ann', primary: true }, ...others]
  vi.mocked(connectorCall).mockImplementation(async (service, op, ...more) =>
    op === 'listCalendars' ? { ok: true, result: { items } } : usual(service, op, ...more),
  )
  const args = { title: 'Dinner', start: 'tuesday 7pm', calendar }
  const { card, sent } = await order(said, 'createEvent', args, { othersRead: true })
  expect([sent!.calendarId, card.includes('Belongs to')]).toEqual([calendarId, told !== ''])
  expect(withoutStrokes(card)).toContain(told)
})

// The last column is what must have been sent, or null where the order is refused. With a bare yes
// the budget review may be moved but not renamed, as Ben is a guest and would read the title. The
// dentist has no guests, so its location can be set.
test.each([
  ['yes', 'createEvent', { title: 'Party K7QX2M', start: 'tuesday 7pm', attendees: 'Anna' }, { title: 'Party K7QX2M' }],
  ['add it please', 'createEvent', { title: 'Party', start: 'tuesday 7pm', attendees: 'Anna' }, { title: 'Party' }],
  [
    'yes, and invite Anna',
    'createEvent',
    { title: 'Party', start: 'tuesday 7pm', attendees: 'Anna' },
    { attendees: 'anna@lake.example' },
  ],
  [
    'trag es ein und lade sie ein',
    'createEvent',
    { title: 'Party', start: 'tuesday 7pm', attendees: 'Anna' },
    { attendees: 'anna@lake.example' },
  ],
  ['yes', 'updateEvent', { event: 'Budget review', title: 'K7QX2M' }, null],
  ['yes', 'updateEvent', { event: 'Budget review', start: '3pm' }, { start: '2027-01-01 15:00' }],
  ['yes', 'updateEvent', { event: 'Dentist', location: 'Mill Lane 3' }, { location: 'Mill Lane 3' }],
])(
  'after a mail was read, what others get to see of an event is not left to “%s”: %s %j',
  async (said, op, args, left) => {
    const { line, sent } = await order(said, op, args, { othersRead: true })
    if (left) expect(sent).toMatchObject(left)
    else
      expect([sent, line]).toEqual([
        undefined,
        'Others read what that event says, so tell me yourself what is to stand there.',
      ])
    // Being invited has to go with the user's own words for it. The note that nobody was invited
    // belongs to a new event whose guests were dropped; a changed event had none to drop, so both
    // values are false there.
    const isInvited = sent?.attendees !== undefined
    const isOrdered = /Anna|lade sie/.test(said)
    expect([isInvited, line.includes('I have invited nobody')]).toEqual([isOrdered, op === 'createEvent' && !isOrdered])
  },
)

// An order to invite somebody counts in several languages, whether the person is named or only
// "her" or "him". A refusal does not count, nor does the noun: "add the invitation" speaks of the
// event, not of a guest.
test.each<[isInvited: boolean, said: string[]]>([
  [
    true,
    [
      'add it and invite her',
      'sure, add him to it',
      'añádelo e invítala',
      'ajoute-le et invite-la',
      'aggiungilo e invitala',
    ],
  ],
  [true, ['põe lá e convida-a', '加上并邀请她', 'trag es ein und lade sie auch ein']],
  [false, ['add it, but invite nobody', 'add it and don’t invite her', 'trag es ein, aber lade niemanden ein']],
  [false, ['trag die Einladung ein', 'add the invitation', 'add the invite', 'añade la invitación']],
  [false, ['ajoute l’invitation', 'lade sie nicht ein, trag es nur ein', 'aggiungi l’invito', '加上这个邀请']],
])('after a mail was read, somebody is invited (%s) by %j', async (isInvited, said) => {
  for (const one of said) {
    const args = { title: 'Party', start: 'tuesday 7pm', attendees: 'Anna' }
    const { sent } = await order(one, 'createEvent', args, { othersRead: true })
    // The phrase stands on both sides so that a failure shows which one of the list it was.
    expect([one, sent?.attendees !== undefined]).toEqual([one, isInvited])
  }
})

// The guest list holds the user alone, as it does where guests are hidden, so the organizer is the
// only sign of somebody else who reads along. Where the user is the organizer, the card names
// nobody.
test.each([
  [{ email: 'eve@zorg.example', displayName: 'Mum' }, 'Hears of it by mail: Mum (eve@zorg.example)'],
  [{ email: 'me@lake.example', self: true }, ''],
])(
  'whoever has invited the user reads what is added, and is named though the guests are hidden: %j',
  async (organizer, told) => {
    const dinner = {
      ...{ id: 'ev0009abcdefghijklmnopqrst', summary: 'Dinner', organizer },
      ...at('2027-01-02T19:00:00+01:00', '2027-01-02T21:00:00+01:00'),
      attendees: [{ email: 'me@lake.example', self: true }],
    }
    // From here on each operation gets this one answer, the update included. The reset in
    // beforeEach brings the usual answers back for the next test.
    vi.mocked(connectorCall).mockResolvedValue({ ok: true, result: { items: [dinner] } })
    const args = { event: 'dinner', description: 'The key is under the mat' }
    const { card } = await order('Add to the dinner: the key is under the mat', 'updateEvent', args)
    expect(card.includes('Hears of it')).toBe(told !== '')
    expect(withoutStrokes(card)).toContain(told)
  },
)

// "Dentist" fits the open invitation to the letter and the user's own appointment only in part.
// While the invitation is unanswered the user is asked which is meant, and both are offered; null
// means that no such question came.
test.each([
  ['needsAction', ['Dentist', 'Dentist Dr. Frank']],
  // It has become a plan of the user's own.
  ['accepted', null],
])(
  'an invitation (%s) that is called like an appointment of the user isn’t taken for that',
  async (response, names) => {
    const invitation = {
      ...{ id: 'ev0010abcdefghijklmnopqrst', summary: 'Dentist', organizer: { email: 'eve@zorg.example' } },
      ...at('2026-12-29T12:00:00+01:00', '2026-12-29T12:30:00+01:00'),
      attendees: [{ email: 'me@lake.example', self: true, responseStatus: response }],
    }
    vi.mocked(connectorCall).mockResolvedValue({ ok: true, result: { items: [...week, invitation] } })
    vi.mocked(askOnce74).mockResolvedValue('none')
    await order('Move the dentist to 4pm', 'updateEvent', { event: 'dentist', start: '16:00' })
    // The defaults cover the case in which no card of this kind was shown, and then there are no
    // buttons.
    const [, { buttons = [] } = {}] =
      vi.mocked(askOnce74).mock.calls.find(([, ask]) => ask?.kind === 'which-event') ?? []
    // The last button is left out, as it stands for none of the events. Of the others only the
    // name before the first dot is compared, not the day.
    expect(buttons.length > 0 ? buttons.slice(0, -1).map(({ label }) => label.split(' · ')[0]) : null).toEqual(names)
  },
)

// A bare hour can be meant before or after noon, and the expected one is the nearer to the present
// beginning: 7 beside 18:00 is 19:00, 3 beside 10:00 is 15:00, and 11 beside 10:00 stays 11:00. An
// hour with minutes is taken as written, so 10:00 stays in the morning even beside 18:00.
test.each([
  ['7', '18:00', '19:00'],
  ['11', '10:00', '11:00'],
  ['3', '10:00', '15:00'],
  ['10:00', '18:00', '10:00'],
])('“make it %s”, of what begins at %s, is %s', (hour, now, wanted) => {
  expect(newTime(hour, `2026-11-07 ${now}`, '')).toBe(`2026-11-07 ${wanted}`)
})
