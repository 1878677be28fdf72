/*
 * Runs the task helpers on tables of input and expected output. Time, zone and random source are
 * fixed here and passed in, so ids, file names and activity lines can be compared letter by
 * letter. The tables lean towards the edges: text that is empty or too long, numbers out of range,
 * and values of the wrong type.
 */
import { expect, test } from 'vitest'
import {
  describeActivity,
  eventHint,
  providerConfigSnapshot,
  repeatCallDedup,
  reportFilename,
  shortTaskIdOk,
  steerBlock,
  stopWriteUp,
  taskId,
  validateAgentProfile,
} from '#operations/rules/tasks'

/**
 * Three hours ahead of UTC all year, so the expected times hold in June as well as in March.
 */
const zone = 'Africa/Nairobi'

/** 3 March 2026, 00:30 in Nairobi and still 2 March in Greenwich. */
const now = Date.UTC(2026, 2, 2, 21, 30)

/**
 * 0.999 × 256 is 255.7, rounded down to 255, so each of the three bytes reads ff.
 */
const random = () => 0.999

test('a task id carries the local date', () => {
  expect(taskId(now, random, zone)).toBe('t0303ffffff')
  // The same moment is still the day before in UTC, and zero bytes keep both their digits.
  expect(taskId(now, () => 0, 'UTC')).toBe('t0302000000')
  expect(shortTaskIdOk(taskId(now, Math.random, zone))).toBe(true)
})

// In turn: capitals, a digit too many, a digit too few, something in front, a line break behind,
// and nothing. Without the m flag, $ does not match before a final line break.
test.each(['t0303A1B2C3', 't03031a1b2c3', 't0303a1b2c', 'xt0303a1b2c3', 't0303a1b2c3\n', ''])(
  '%j is no task id',
  (id) => {
    expect(shortTaskIdOk(id)).toBe(false)
  },
)

// A title without Latin letters or digits falls back to "task". The fourth row dates the file by
// startedAt but makes the missing id from now. In the last, 39 letters and a hyphen fill the 40
// places, so that hyphen meets the one before the id.
test.each([
  [{ title: '  Weekly   Sales/Report!  ', id: 't0303a1b2c3' }, '2026-03-03-weekly-sales-report-t0303a1b2c3.md'],
  [{ title: '!!!', id: 't1' }, '2026-03-03-task-t1.md'],
  [{ title: 'Отчёт 📈', id: 't1' }, '2026-03-03-task-t1.md'],
  [{ startedAt: Date.UTC(2026, 0, 1) }, '2026-01-01-task-t0303ffffff.md'],
  [{ title: `${'a'.repeat(39)} b`, id: 't1' }, `2026-03-03-${'a'.repeat(39)}--t1.md`],
])('the report of %j is called %s', (task, name) => {
  expect(reportFilename(task, now, random, zone)).toBe(name)
})

test('prompt blocks', () => {
  expect(stopWriteUp()).toMatch(/^\[STOP — the time or round budget is spent\] Do not call/)
  expect(stopWriteUp('the user left')).toMatch(/^\[STOP — the user left\] /)
  expect(steerBlock('use metres')).toBe('[UPDATE FROM THE USER, while you work]\nuse metres')
})

// An empty query is passed over, and action wins over path whatever their order in the call. An
// emoji that would straddle the limit of 120 is dropped whole, which leaves 119 characters.
test.each([
  [{ query: '', url: 'https://a.example' }, 'https://a.example'],
  [{ path: 'b', action: ' open \n the  page ' }, 'open the page'],
  [{ query: ['a', 'b'] }, '["a","b"]'],
  [{ query: `${'x'.repeat(119)}😀` }, 'x'.repeat(119)],
  [{ text: 'no hint' }, ''],
])('the hint of %j is %j', (args, hint) => {
  expect(eventHint(args)).toBe(hint)
})

test.each(['Researcher', 'r', 'a b', '2nd', 'é-agent', 'a'.repeat(33), 'agent\n'])(
  'no profile is called %j',
  (name) => {
    expect(validateAgentProfile({ name })).toEqual({ ok: false, reason: 'bad profile name' })
  },
)

// Zero and NaN count as not given and bring the usual value, whereas -3 is a number and rises to
// 1. Digits in a string are read; an object is not.
test.each([
  [{}, { minutes: 10, rounds: 40 }],
  [
    { minutes: 0, rounds: -3 },
    { minutes: 10, rounds: 1 },
  ],
  [
    { minutes: 5000, rounds: Number.NaN },
    { minutes: 720, rounds: 40 },
  ],
  [
    { minutes: '25', rounds: { valueOf: 1 } },
    { minutes: 25, rounds: 40 },
  ],
])('a profile with %j works with %j', (given, limits) => {
  const profile = { name: 'data_2', tone: 'dry', ...given }
  expect(validateAgentProfile(profile)).toEqual({ ok: true, profile: { name: 'data_2', tone: 'dry', ...limits } })
})

test('a repeated call is answered from its first result', () => {
  const guard = repeatCallDedup<string | undefined>()
  guard.record('search', { q: 'tea', page: { n: 1 } }, 'found')
  // JSON.parse makes "__proto__" an ordinary key of its own, which an object literal would not.
  // The result undefined shows that a stored nothing still counts as an answer.
  guard.record('search', JSON.parse('{"__proto__":1}'), undefined)
  // The keys come in another order than when recorded, and the call still counts as the same.
  expect(guard.check('search', { page: { n: 1 }, q: 'tea' })).toEqual({ repeat: true, cached: 'found' })
  expect(guard.check('search', { page: { n: 2 }, q: 'tea' })).toEqual({ repeat: false })
  expect(guard.check('read', { q: 'tea', page: { n: 1 } })).toEqual({ repeat: false })
  expect(guard.check('search', {})).toEqual({ repeat: false })
  expect(guard.check('search', JSON.parse('{"__proto__":1}'))).toEqual({ repeat: true, cached: undefined })
})

// A missing time or NaN reads "recently", while 1e99 lies beyond what a date can hold, so
// formatting throws and the whole line falls back.
test.each([
  [{ kind: 'memory' }, 'recently — memory'],
  [
    { at: Date.UTC(2026, 5, 10, 11, 30), text: '', summary: 'Learnt a fact', kind: 'x' },
    '10 Jun, 14:30 — Learnt a fact',
  ],
  [{ at: now }, '3 Mar, 00:30 — an activity'],
  [{ at: Number.NaN }, 'recently — an activity'],
  [{ at: 1e99, text: 'never' }, 'an activity'],
])('the activity %j reads "%s"', (activity, line) => {
  expect(describeActivity(activity, zone)).toBe(line)
})

test('a snapshot of settings that cannot be read has no time', () => {
  expect(providerConfigSnapshot({ model: 'm1' }, 5)).toEqual({ model: 'm1', effort: '', voice: '', mode: '', at: 5 })
  expect(providerConfigSnapshot(null as never, 5)).toEqual({ model: '', effort: '', voice: '', mode: '', at: 0 })
})
