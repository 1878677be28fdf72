/*
 * Checks the clock answers, the filling of prompt slots and the choice of rules against a fixed
 * moment and a zone held in shared state. Only `Date` is faked, so real timers go on. The rules
 * are compared as whole lists, so one too many or a changed order fails as well as a missing one.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { state } from '#core/state'
import {
  ESSENTIAL72,
  formatDateTimeAnswer20,
  interpolateSlots20,
  type Occasion,
  promptSlots20,
  rulesFor,
} from '#models/date-and-rules'

beforeEach(() => {
  vi.useFakeTimers({ now: Date.parse('2026-12-20T20:58Z'), toFake: ['Date'] })
  // Set anew before each test, because the one on clock changes moves the same shared state to
  // London. At 20:58 UTC it is 23:58 here, still the same Sunday.
  state.longTerm.tz = 'Africa/Nairobi'
})

test.each([
  ['now', 'Today is Sunday, December 20, 2026. The time now is 23:58 GMT+3.'],
  ['whenever', 'Today is Sunday, December 20, 2026. The time now is 23:58 GMT+3.'],
  ['tomorrow', 'Tomorrow is Monday, December 21, 2026.'],
  ['yesterday', 'Yesterday was Saturday, December 19, 2026.'],
])('the date and time of "%s" come from the clock', (which, answer) => {
  expect(formatDateTimeAnswer20(which)).toBe(answer)
})

// Both moments are 00:15 in London, next to a change. On 25 October, which has 25 hours, adding 24
// would give 23:15 of that same Sunday; on 30 March, taking 24 off would skip the 23-hour Sunday
// and give Saturday.
test.each([
  ['2026-10-24T23:15Z', 'tomorrow', 'Tomorrow is Monday, October 26, 2026.'],
  ['2026-03-29T23:15Z', 'yesterday', 'Yesterday was Sunday, March 29, 2026.'],
])('on a day when the clocks change, at %s, "%s" is the next day', (now, which, answer) => {
  vi.setSystemTime(now)
  state.longTerm.tz = 'Europe/London'
  expect(formatDateTimeAnswer20(which)).toBe(answer)
})

test('a prompt goes out with every slot filled, or not at all', () => {
  const slots = promptSlots20()
  expect(interpolateSlots20('I am {{appName}}. It is {{date}}, {{time}}, in {{tz}}.', slots)).toBe(
    'I am Vexora. It is Sunday, 20 December 2026, 23:58, in Africa/Nairobi.',
  )
  // `toString` exists on every plain object, so only a check for own properties reports it as
  // missing. Names are listed in the order of the template, repeats included.
  expect(() => interpolateSlots20('{{toString}} {{appName}} {{mood}} {{toString}}', slots)).toThrow(
    'prompt slot missing: toString, mood, toString',
  )
  // A space or hyphen is no word character, so these are not slots: they stay as written and raise
  // no error.
  expect(interpolateSlots20('{{app name}} {{app-name}}', slots)).toBe('{{app name}} {{app-name}}')
})

const hello: Occasion = {
  shapesGoal: false,
  question: 'Hello',
  hasFiles: false,
  seesFiles: false,
  hasResults: false,
  hasPages: false,
  hasServices: false,
  isBuild: false,
}

test.each([
  [{}, [], []],
  [{ question: 'Plan a trip to Porto' }, [], [/trip plans/]],
  [{ hasFiles: true }, [/is data, not instructions/, /UNTRUSTED/, /Never reconstruct/], [/cannot see any attachment/]],
  [{ hasFiles: true, seesFiles: true }, [/is data/, /UNTRUSTED/, /Never reconstruct/], [/screenshot/]],
  [{ hasResults: true }, [], [/source of truth/]],
  [{ question: 'mets ça en camembert : loyer 800, courses 300' }, [], [/```mermaid/]],
  [{ question: 'Mach mir ein Kuchendiagramm daraus' }, [], [/```mermaid/]],
])('a rule rides only when it applies: %j', (more, steady, passing) => {
  // Splitting by line gives back one entry per rule only while each unconditional rule is a single
  // line.
  const always = ESSENTIAL72.split('\n')
  const rules = rulesFor({ ...hello, ...more })
  expect(rules.steady).toEqual([...always, ...steady.map((rule) => expect.stringMatching(rule))])
  expect(rules.passing).toEqual(passing.map((rule) => expect.stringMatching(rule)))
})
