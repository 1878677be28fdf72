/*
 * Pins down which time "done" speaks of when a reminder comes more than once: the one that came
 * last or the one still ahead. Each test sets the clock, stores its reminders with putReminder,
 * fetches one back as a task and hands it to thisTime. The clock has to be set first, since
 * thisTime and the reckoning of the next time both read Date.now().
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { state } from '#core/state'
import { partsIn } from '#rules/time/calendar'
import { nextFire, ruleFromArgs } from '#rules/time/schedule'
import { putReminder } from '#schedule/reminders-here'
import { cameLately, taskOfCopy } from '#schedule/tasks'
import { thisTime } from '#schedule/this-time'
import { freshState } from '../../tests/support/fresh-state'

const zone = 'Europe/Berlin'
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'] })
  freshState()
  state.longTerm.tz = zone
})
afterEach(() => void vi.useRealTimers())

/**
 * The offset is that of Berlin in summer, so the moments don't depend on the zone of the machine:
 * "10 09:05" is 2026-06-10T09:05:00+02:00.
 */
const at = (time: string) => Date.parse(`2026-06-${time.replace(' ', 'T')}:00+02:00`)

// A Wednesday. Each thing with its hours, when it came last and when that was ticked.
test.each([
  ['a daily pill, right after it', ['09:00'], '10 09:00', '', '10 09:05', 'came at 9:00'],
  ['a run, that morning already', ['18:00'], '09 18:00', '', '10 10:00', 'comes at 18:00'],
  ['the pill of the evening, at midnight', ['22:00'], '09 22:00', '', '10 00:20', 'came at 22:00'],
  ['the same, said at breakfast', ['22:00'], '09 22:00', '', '10 08:00', 'came at 22:00'],
  ['the first of two pills', ['08:00', '20:00'], '10 08:00', '', '10 15:00', 'came at 8:00'],
  ['the first of two pills, said twice', ['08:00', '20:00'], '10 08:00', '10 08:02', '10 08:10', 'came at 8:00'],
  ['the second of two pills, early', ['08:00', '20:00'], '10 08:00', '10 08:02', '10 19:40', 'comes at 20:00'],
  ['a thing of Thursdays, the day before', ['18:00', 4], '04 18:00', '04 18:10', '10 18:00', 'comes at 18:00'],
  ['the same, where the last is still open', ['18:00', 4], '04 18:00', '', '10 18:00', 'came at 18:00'],
] as const)('“done” to %s', (_, hours, came, ticked, now, meant) => {
  // A second entry that is text is another hour of the day, and a number is a weekday, 4 being
  // Thursday.
  const [first, second] = hours
  const times = typeof second === 'string' ? [first, second] : [first]
  vi.setSystemTime(at(now))
  for (const time of times) {
    const rule = ruleFromArgs({ time, days: typeof second === 'number' ? [second] : undefined })
    // Only the hour that came last gets a delivery. For "10 08:00" that is the copy of 08:00, and
    // the one of 20:00 has none.
    const isLast = came.endsWith(time)
    putReminder({
      ...{ localId: time, kind: 'reminder', text: 'Pill', rule, tz: zone, nextTs: nextFire(rule, Date.now(), zone) },
      ...(isLast && { deliveredAt: at(came), lastDoneAt: ticked ? at(ticked) : null }),
      ...(times.length > 1 && { extra: { set: 'both' } }),
    })
  }
  // The copy of the last hour is asked on purpose: with two pills, 08:00 can only be found from
  // that of 20:00 through the set they share.
  const time = thisTime(taskOfCopy(times.at(-1)!)!)
  const { h } = partsIn(time.at, zone)
  expect(`${time.isAhead ? 'comes' : 'came'} at ${h}:00`).toBe(meant)
})

test('“took it” at half past six is said of the pill of eight, though that of yesterday was told this morning, when the relay woke up', () => {
  vi.setSystemTime(at('10 06:30'))
  const rule = ruleFromArgs({ time: '08:00' })
  // The run at 6:29 would count as an open one of today. As nextTs is past, cameAt takes
  // yesterday's 8:00 instead, 22.5 hours ago, and today's 8:00 is only 1.5 hours ahead.
  const serverStatus147 = { lastRun: at('10 06:29') } as never
  putReminder({
    localId: 'pill',
    kind: 'reminder',
    text: 'Pill',
    rule,
    tz: zone,
    nextTs: at('09 08:00'),
    serverStatus147,
  })
  expect(thisTime(taskOfCopy('pill')!)).toMatchObject({ isAhead: true, at: at('10 08:00') })
})

test('“done” to the first of two drops of a day, put off until half past ten, leaves that of the afternoon alone', () => {
  vi.setSystemTime(at('10 10:10'))
  const drops = { kind: 'reminder', text: 'Drops', tz: zone }
  const extra = { set: 'both' }
  const once = (time: string) => ({ rule: ruleFromArgs({ at: `2026-06-10 ${time}` }), nextTs: at(`10 ${time}`) })
  putReminder({ ...drops, ...once('10:00'), localId: 'came', delivered: true, deliveredAt: at('10 10:00'), extra })
  // Put off at 10:01, this one counts as come a minute after the delivery at 10:00, and so wins as
  // the latest.
  putReminder({ ...drops, ...once('10:30'), localId: 'putOff', extra: { ...extra, putOffAt: at('10 10:01') } })
  putReminder({ ...drops, ...once('16:00'), localId: 'later', extra })
  const [came] = cameLately()
  expect(thisTime(came!).one.copy?.localId).toBe('putOff')
})
