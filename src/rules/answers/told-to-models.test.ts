/*
 * Pins the wording that models are given, and the short summary of a chat, against one fixed
 * instant. Much of it is compared word for word, so a change to a prompt has to be made here too.
 * Beside the usual cases stand those where something is lacking: an unknown zone, an invalid time,
 * a device without browser or voice, a chat that can't be read.
 */
import { expect, test } from 'vitest'
import { sessionSummaryText } from '#rules/answers/session-summary'
import {
  describeCapabilities,
  jobHeaderBlock,
  nowLine,
  taggedMessageRule,
  timeLine,
} from '#rules/answers/told-to-models'
import { expectQuick } from '../../../tests/support/hostile'

/**
 * Late enough in UTC for the zones to disagree about the day: 18:05 on Wednesday in New York, but
 * 01:05 on Thursday in Nairobi. A zone that got lost would show in the date.
 */
const now = Date.parse('2026-06-10T22:05Z')
const use =
  'Use this date and time for any question about today, dates, days or times — never answer from training data. Use it to calculate exact times for reminders.'

// An empty zone gets the default one. An unknown zone leaves the UTC day without a time, and with
// NaN not even that day can be told.
test.each([
  ['America/New_York', now, 'Wednesday, June 10, 2026 (America/New_York, 18:05 EDT)'],
  ['', now, 'Thursday, June 11, 2026 (Africa/Nairobi, 01:05 GMT+3)'],
  ['Mars/Olympus', now, '2026-06-10 (Mars/Olympus)'],
  ['UTC', Number.NaN, 'unknown date (UTC)'],
])('the time line of "%s" at %d', (zone, instant, today) => {
  expect(timeLine(instant, zone)).toBe(`Today is ${today}. ${use}`)
})

test('the identity follows the time', () => {
  const [time, identity] = nowLine(now, 'UTC').split('\n')
  expect(time).toBe(timeLine(now, 'UTC'))
  expect(identity).toMatch(/^\[IDENTITY\] You are Vexora\. Call the user by name, or the ordinary respectful form/)
})

test('what a device lacks is said as a fact', () => {
  expect(describeCapabilities({}).split('\n')).toEqual([
    'You are Vexora.',
    'No live browser is available in this environment, so browser opens are not possible here.',
    'No terminal is connected in this environment.',
    'Voice input and read-aloud are not available on this device.',
    expect.stringMatching(/^You cannot act on .* say what the user has to$/),
    'You never invent a URL or a file path. If you do not know it, say so or find it first.',
  ])
  expect(describeCapabilities({ hasBrowser: true, hasTerminal: true, hasVoice: true })).not.toMatch(
    /^No |not available/m,
  )
})

test('the builder hears the role, the time, the user and the language', () => {
  // The comma after the weekday is optional, since the date's punctuation comes from the locale
  // data of the runtime.
  expect(jobHeaderBlock(now, 'Africa/Nairobi', 'fr').split('\n')).toEqual([
    '[YOUR ROLE: builder] Build exactly what the user asked, from their own words.',
    '[BUDGET] One file per call; each call is time-boxed. Pace the work to fit; you will be told when a call fails.',
    expect.stringMatching(/^\[NOW\] Thursday,? 11 June 2026 at 01:05 \(Africa\/Nairobi, the user’s local time\)\.$/),
    '[USER] Call the user by name.',
    '[LANGUAGE] The user writes in fr; reply and write code comments in that language unless the task says otherwise.',
  ])
  // The `s` flag lets the pattern run over the line breaks from the time to the language, where an
  // empty one becomes "en".
  expect(jobHeaderBlock(now, 'Mars/Olympus', '')).toMatch(/\[NOW\] 2026-06-10T22:05:00\.000Z .* writes in en;/s)
})

// A tag named like an inherited property must get the general rule, not a function.
test.each([
  ['FOLDER_UPLOADED', 'One short sentence, then ask what to change.'],
  ['constructor', 'One short sentence; never read the tag aloud.'],
])('the rule for %s', (tag, rule) => {
  expect(taggedMessageRule(tag)).toBe(rule)
})

const user = (content: string) => ({ role: 'user', content })
const assistant = (content: string) => ({ role: 'assistant', content })

// Blank messages count for nothing: in the first case only two questions remain, and in the last
// the blank answer is passed over for the long one. That one is cut to 130 characters, the
// ellipsis included.
test.each([
  ['two questions', [user('a'), assistant('b'), user('c'), user('  ')], ''],
  ['three questions', [user('a'), user('b'), user(' c\n d '), assistant('e')], 'You asked: c d — I replied: e'],
  ['no answer', [user('a'), user('b'), user('c')], 'You asked: c'],
  [
    'a long answer, then another',
    [user('a'), user('b'), user('c'), assistant('d'), assistant('e'.repeat(200)), assistant(' ')],
    `You asked: c — I replied: ${'e'.repeat(129)}…`,
  ],
])('the summary of a session with %s', (_, messages, summary) => {
  expect(sessionSummaryText({ messages })).toBe(summary)
})

test('a chat that cannot be read has no summary', () => {
  expect(sessionSummaryText(null)).toBe('')
  // Reading `content` from null throws inside the filter, and the summary falls back to an empty
  // string.
  expect(sessionSummaryText({ messages: [null] as never })).toBe('')
})

test('hostile text takes no time', () => {
  // Three copies, because with fewer questions the summary ends before it shortens any text.
  expectQuick((text) => sessionSummaryText({ messages: Array(3).fill(user(text)) }))
})
