/*
 * Plants two reminders and checks that the list_scheduled tool numbers both and marks the disabled
 * one as paused.
 */
import { expect, test } from 'vitest'
import { late } from '#core/late'
import '#schedule/offers'
import { putReminder } from '#schedule/reminders-here'
import { recordTools } from '#tools/native/records'

test('of what is planned a model hears when it comes next, or that it is paused', async () => {
  localStorage.clear()
  const entry = { kind: 'reminder', createdAt: 1 }
  putReminder({ ...entry, localId: 'a', text: 'Water the plants' } as never)
  putReminder({ ...entry, localId: 'b', text: 'Call Ben', serverStatus147: { enabled: false } } as never)
  // Were no reader offered, this would fail on undefined, before the tool could pass that off as
  // an empty schedule.
  expect(late.schedulerMirrorRead20?.()).toHaveLength(2)
  const { output } = await recordTools.list_scheduled!.run({}, {} as never)
  expect(output).toBe('[TOOL OUTPUT — list_scheduled]\n1. Water the plants\n2. Call Ben (paused)')
})
