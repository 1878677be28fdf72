/*
 * Checks which parameters a general question becomes for GitHub, Google Calendar and Gmail. Each
 * table pairs a question, and mostly the words a model would search for, with the expected query
 * or days. The expected dates depend on the clock that is set before each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { generalReads } from '#connectors/general-reads'

// That day is a Saturday, so "Monday" is the 28th. Only Date is faked; real timers keep running.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2026-12-26T12:00:00Z') }))
afterEach(() => void vi.useRealTimers())

// A slash alone names no repository: "and/or", "issues/PRs", "12/24" and a path on another host
// must all be passed over.
test.each([
  ['What is new in ann/lakes?', 'is:issue is:open repo:ann/lakes'],
  ['Gibt es offene Pull Requests in ann/lakes?', 'is:pull-request is:open repo:ann/lakes'],
  ['Which tickets and/or bugs are open?', 'is:issue is:open involves:@me'],
  ['Which issues/PRs are open?', 'is:pull-request is:open involves:@me'],
  ['Is an issue of https://github.com/ann/lakes/issues open since 12/24?', 'is:issue is:open repo:ann/lakes'],
  ['See https://a.example/b/c and tell me what is open', 'is:issue is:open involves:@me'],
])('“%s” asks GitHub for %s', (question, q) => {
  expect(generalReads.github!.list!('', question)).toEqual({ q })
})

// Days may come from the words or from the question. Two days in one question, as in "Thursday or
// Friday", set no limits, and the "evening" of a parents evening is no time of day.
test.each([
  ['What comes up on Monday?', 'Monday', '2026-12-28 to 2026-12-29'],
  ['Do I have time on Tuesday evening?', 'Tuesday evening', '2026-12-29 to 2026-12-30'],
  ['And then?', 'jeudi après-midi', '2026-12-31 to 2027-01-01'],
  ['Qu’est-ce que j’ai en janvier ?', '', '2027-01-01 to 2027-01-31'],
  ['When is the parents evening?', 'parents evening', 'all'],
  ['When is the parents evening next week?', 'parents evening', '2026-12-28 to 2027-01-03'],
  ['Am I free on Thursday or on Friday?', 'Friday', 'all'],
  ['What did I do last Tuesday?', 'last Tuesday', '2026-12-22 to 2026-12-29'],
  ['Was war letzte Woche los?', 'letzte Woche', '2026-12-14 to 2026-12-20'],
  ['What was on in November?', 'November', '2026-11-01 to 2026-11-30'],
  ['When is the office party on Tuesday?', 'office party', '2026-12-29 to 2026-12-30'],
])('“%s”, in which a model looks for “%s”, lists %s of a calendar', (question, words, days) => {
  const { timeMin, timeMax } = generalReads.gcal!.list!(words, question)
  const listed = [timeMin, timeMax].map((time) => String(time).slice(0, 10)).join(' to ')
  expect(timeMin ? listed : 'all').toBe(days)
})

// Words that already hold an operator such as `from:` go out unchanged, without the days of the
// question. Only the first search is looked at here; later ones may drop the days.
test.each([
  [
    'card payments December',
    'How many card payments did I make in December?',
    /^card payments after:1\d+ before:1\d+$/,
  ],
  ['Jack Ma offer', 'What did Jack Ma offer last week?', /^Jack Ma offer after:1/],
  ['from:chen offer', 'What did Chen offer last week?', /^from:chen offer$/],
  ['printer offer', 'What did Chen write about the printer?', /^printer offer$/],
])('“%s” looks into Gmail with the days of “%s”', (words, question, q) => {
  expect(generalReads.gmail!.searches!(words, question)[0]!.params.q).toMatch(q)
})

test.each([
  ['When was my last haircut?', '2025-12-26'],
  ['Wann ist das Konzert?', undefined],
])('“%s” searches the calendar from %s on', (question, timeMin) => {
  const { searches, isShort } = generalReads.gcal!
  // The spread adds no `timeMin` key at all where none is expected.
  expect(searches!('haircut', question)[0]!.params).toEqual({ q: 'haircut', ...(timeMin && { timeMin }) })
  expect(isShort!('haircut', question)).toBe(timeMin !== undefined)
})
