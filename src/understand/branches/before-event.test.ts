/*
 * Checks that withoutThoseBefore drops reminders which only announce another one, and does so with
 * little work on a hundred near-identical texts. Each even place is an appointment, and the odd
 * one after it names that appointment's hour.
 */
import { expect, test } from 'vitest'
import { putReminder } from '#schedule/reminders-here'
import { type Task, taskOfCopy } from '#schedule/tasks'
import { withoutThoseBefore } from '#understand/branches/before-event'
import { freshState } from '../../../tests/support/fresh-state'
import { expectLittleWork } from '../../../tests/support/hostile'

test('of a hundred appointments that are called nearly the same, those that only remind of another are found at once', () => {
  freshState()
  const hour = 3_600_000
  const at = { y: 2999, mo: 1, d: 1, h: 9, mi: 0 }
  // A full hour keeps the “:00” in the texts true, and everything lies ahead, since comesAt passes
  // over what is past.
  const first = Math.ceil(Date.now() / hour) * hour
  const tasks = Array.from({ length: 100 }, (_, place): Task => {
    const [localId, isBefore] = [`r${place}`, place % 2 === 1]
    // Places 0 and 1 come at first + 60 and first + 30 minutes.
    const nextTs = first + (place - (isBefore ? 1 : 0)) * hour + (isBefore ? hour / 2 : hour)
    const text = `Call Ann about ${place - (isBefore ? 1 : 0)}${isBefore ? `, ${new Date(nextTs + hour / 2).getHours()}:00` : ''}`
    putReminder({ localId, text, nextTs, rule: { kind: 'once', at } })
    return taskOfCopy(localId)!
  })
  expect(withoutThoseBefore(tasks).length).toBe(50)
  expectLittleWork(() => withoutThoseBefore(tasks), 'two alike', 500)
})
