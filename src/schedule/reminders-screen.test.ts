/*
 * Drives the reminder form as a user would and checks three things: the answer shown, what is kept
 * on the device, and how the list words it. The helper paints the screen, fills the form, hands it
 * straight to the press handler and paints again. The clock stands still at 12:30 UTC, which is
 * 8:30 in New York, and the expected times depend on that.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { state } from '#core/state'
import { paint } from '#kit/markup'
import { partsIn } from '#rules/time/calendar'
import { schedulerMirrorRead20 } from '#schedule/reminders-here'
import { draw, presses } from '#schedule/reminders-screen'
import { freshState } from '../../tests/support/fresh-state'
import { reachLocalRelay } from '../../tests/support/local-relay'
import { openPage } from '../../tests/support/page'

beforeEach(() => {
  // Only Date is replaced, so real timers keep running for whatever has to be waited for.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2026-06-10T12:30:00Z') })
  freshState()
  openPage()
  state.longTerm.tz = 'America/New_York'
  vi.spyOn(navigator, 'languages', 'get').mockReturnValue(['en-GB'])
  reachLocalRelay({})
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

function drawn(): HTMLElement {
  const body = document.querySelector('main') ?? document.body.appendChild(document.createElement('main'))
  paint(body, draw())
  return body
}

/** What the form answers, and the notice beside it. */
async function add(text: string, when: string, comes = ''): Promise<string> {
  const form = drawn().querySelector('form')!
  form.querySelector<HTMLInputElement>('[name=text]')!.value = text
  form.querySelector<HTMLInputElement>('[name=when]')!.value = when
  form.querySelector<HTMLSelectElement>('[name=comes]')!.value = comes
  await presses.addReminder('', form)
  // An empty status line means success, since the form clears its answer then and the notice takes
  // over.
  return (
    drawn().querySelector('[role=status]')!.textContent! || document.getElementById('notify20')!.textContent!.trim()
  )
}

test('a reminder is added by hand for the user’s own clock, and deleted with a way back', async () => {
  expect(drawn().textContent).toContain('No reminders yet.')
  expect(await add(' ', '2026-06-10T18:00')).toBe('Write what the reminder is for first.')
  expect(await add('Tea', '')).toBe('Pick a date and time first.')
  // 08:30 in New York is exactly now, and now doesn't count as future.
  expect(await add('Tea', '2026-06-10T08:30')).toBe('Pick a time in the future.')
  expect(await add('Tea', '2026-06-10T09:00')).toContain('You will be reminded today at 9:00.')
  const [{ localId, nextTs } = { localId: '', nextTs: 0 }] = schedulerMirrorRead20()
  // 9:00 in New York is 13:00 UTC in June, four hours ahead.
  expect(partsIn(nextTs!, 'UTC')).toMatchObject({ d: 10, h: 13 })
  expect(drawn().querySelector('#remindersList20')!.textContent).toMatch(/Tea\s+Today at 9:00/)
  await presses.deleteReminder(localId)
  expect(schedulerMirrorRead20()).toEqual([])
  document.querySelector<HTMLElement>('#toastWrap132 > :last-child button')!.click()
  // The way back is asynchronous, so the list is polled until the reminder is there again.
  await vi.waitFor(() => expect(schedulerMirrorRead20()).toMatchObject([{ text: 'Tea', workerOk: true }]))
})

test('one that comes when the app opens, or after a time of quiet, needs no hour', async () => {
  expect(await add('Stretch', '', 'startup')).toContain('You will be reminded each time you open the app.')
  // The select gives "30" as a string, and the rule must hold it as a number.
  expect(await add('Drink', '', '30')).toContain('You will be reminded when you have been quiet for 30 minutes.')
  expect(schedulerMirrorRead20().map(({ rule }) => rule)).toEqual([
    { kind: 'startup' },
    { kind: 'idle', after_minutes: 30 },
  ])
})
