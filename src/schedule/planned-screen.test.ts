/*
 * Tries the planned screen from its presses to the text it draws, with a fresh state, a page and a
 * local relay for each test. The presses are called as functions, with a form that was painted and
 * filled just before, and the screen is then drawn anew to read what became of it. The date stands
 * at a fixed moment and the zone at Vienna, since nearly all expected hours follow from these two.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { state } from '#core/state'
import { paint } from '#kit/markup'
import { keepReminder, keepReminders } from '#schedule/reminders'
import { idOf, schedulerMirrorRead20, schedulerMirrorUpdate20 } from '#schedule/reminders-here'
import { changes, draw, presses } from '#schedule/reminders-screen'
import { runHooks147 } from '#schedule/when-then-rules'
import { freshState } from '../../tests/support/fresh-state'
import { reachLocalRelay } from '../../tests/support/local-relay'
import { openPage } from '../../tests/support/page'
import { savedChat } from '../../tests/support/saved-state'

beforeEach(() => {
  // This is Wednesday, 14:30 in Vienna, which is two hours ahead of UTC in June. Only `Date` is
  // faked, so real timers still run and `vi.waitFor` can wait.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2026-06-10T12:30:00Z') })
  freshState()
  openPage()
  state.longTerm.tz = 'Europe/Vienna'
  vi.spyOn(navigator, 'languages', 'get').mockReturnValue(['en-GB'])
  reachLocalRelay({})
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

const page = () => document.querySelector('main') ?? document.body.appendChild(document.createElement('main'))
/**
 * Paints into the same `main` each time, so an element taken from an earlier drawing may be out of
 * date. The tests therefore ask for their form again before each press.
 */
function drawn(): HTMLElement {
  paint(page(), draw())
  return page()
}
/**
 * Gives back the form it was given, so that it can go straight into a press. Fields that are not
 * named keep what was drawn in them, which is how a test changes the hour alone.
 */
const fill = (form: HTMLElement, fields: Record<string, string>) => {
  for (const [name, value] of Object.entries(fields))
    form.querySelector<HTMLInputElement>(`[name=${name}]`)!.value = value
  return form
}

test('“Run now” reminds, and does not carry out what the reminder says', async () => {
  state.chats.a = savedChat('a', [])
  const rule = { kind: 'daily', time: '08:00' }
  const { localId } = await keepReminder({ text: 'Add milk to the shopping list', rule, chatId: 'a' })
  await presses.runReminder(idOf(schedulerMirrorRead20().find((one) => one.localId === localId)!))
  const { role, content } = state.chats.a.messages.at(-1)!
  expect([role, content]).toEqual(['assistant', expect.stringContaining('Add milk to the shopping list')])
  // A run by hand does not use the reminder up: it still waits for its own time.
  expect(schedulerMirrorRead20()[0]!.delivered).toBeFalsy()
})

test('what is planned is changed, paused and taken up on its screen', async () => {
  const rule = { kind: 'weekly', time: '08:00', days: [1, 5] }
  const { localId } = await keepReminder({ kind: 'task', text: 'Tell me the news', rule }, 'task')
  presses.openReminder(localId)
  const form = () => drawn().querySelector<HTMLElement>('[data-submit="changeReminder"]')!
  const now = () => {
    const [{ text, rule: kept, nextTs } = {}] = schedulerMirrorRead20()
    return { text, rule: kept, next: nextTs && new Date(nextTs).toISOString() }
  }
  // Monday and Friday stay when only the hour is changed.
  await presses.changeReminder(localId, fill(form(), { when: '2026-06-12T09:30' }))
  // 9:30 in Vienna is 7:30 UTC, and 12 June 2026 is a Friday, so the next time is that same day.
  expect(now()).toMatchObject({ rule: { time: '09:30', days: [1, 5] }, next: '2026-06-12T07:30:00.000Z' })
  // The picked date gives the day of the month: 3 July makes `monthly_day` 3. The weekdays of the
  // old rule must be gone, which `toEqual` would notice and `toMatchObject` would not.
  await presses.changeReminder(
    localId,
    fill(form(), { text: 'Tell me a joke', repeat: 'month', when: '2026-07-03T09:30' }),
  )
  expect(now()).toEqual({
    text: 'Tell me a joke',
    rule: { kind: 'monthly', monthly_day: 3, time: '09:30' },
    next: '2026-07-03T07:30:00.000Z',
  })
  await presses.pauseReminder(localId)
  expect(drawn().textContent).toContain('— paused')
  // A paused reminder has no next time. Taking it up again works out the same one from the rule.
  expect(now().next).toBeNull()
  await presses.resumeReminder(localId)
  expect(now().next).toBe('2026-07-03T07:30:00.000Z')
  // 1 June is already over on the 10th, so a single time there is refused with a notice.
  await presses.changeReminder(localId, fill(form(), { repeat: 'once', when: '2026-06-01T09:00' }))
  expect(document.getElementById('notify20')!.textContent).toContain('Pick a time in the future.')
})

test('a watched page tells when it was looked at last, where that brought nothing', async () => {
  const rule = { kind: 'interval', every_minutes: 60 }
  const { localId } = await keepReminder({
    kind: 'watch',
    text: 'Shop',
    rule,
    extra: { pageUrl: 'https://shop.example/' },
  })
  presses.openReminder(localId)
  // Writes what the server last said into the local copy and reads the open row. 11:00 UTC is
  // shown as 13:00 in Vienna.
  const looked = (lastResult: string) => {
    const serverStatus147 = { lastRun: Date.parse('2026-06-10T11:00:00Z'), lastResult }
    schedulerMirrorUpdate20(localId, { serverStatus147 })
    return drawn().querySelector('.record-detail')!.textContent!
  }
  expect(looked('')).toContain('Looked today at 13:00: nothing new')
  expect(looked('It is cheaper.')).not.toContain('Looked')
})

test('what a routine may do is chosen where it stands, for all of its times', async () => {
  const daily = (time: string) => ({ kind: 'weekly', time, days: [1, 2, 3, 4, 5, 6, 7] })
  const given = ['20:00', '08:00'].map((time) => ({ kind: 'task', text: 'Add milk to the list', rule: daily(time) }))
  const [first] = await keepReminders(given)
  presses.openReminder(first!.localId)
  const choice = () => drawn().querySelector<HTMLSelectElement>('[name=write]')!.value
  expect(choice()).toBe('allow')
  // No id is given: the choice goes to the reminder that was opened above.
  await changes.write('deny')
  expect(choice()).toBe('deny')
  const rule = { read: 'allow', write: 'deny' }
  // Both copies carry the new rule, each under its own id, though only one of them was open.
  expect(schedulerMirrorRead20().map((copy) => state.perms105.items[idOf(copy)])).toEqual([rule, rule])
})

test('one thing at several times is shown, changed, paused and deleted as one', async () => {
  const daily = (time: string) => ({ kind: 'weekly', time, days: [1, 2, 3, 4, 5, 6, 7] })
  const text = 'Take the antibiotic'
  const given = ['20:00', '08:00', '14:00'].map((time) => ({ kind: 'reminder', text, rule: daily(time) }))
  const [first] = await keepReminders([...given, { kind: 'reminder', text: 'Water the plants', rule: daily('18:00') }])
  const rows = () => Array.from(drawn().querySelectorAll('#remindersList20 .row-text'), (row) => row.textContent)
  const other = 'Water the plants Every day at 18:00 — next today at 18:00'
  // At 14:30 the doses of 8:00 and 14:00 are over for today, so 20:00 comes next and stands for
  // the set. The plants at 18:00 come before it.
  expect(rows()).toEqual([other, 'Take the antibiotic Every day at 8:00, 14:00 and 20:00 — next today at 20:00'])
  const [{ localId: evening } = { localId: '' }] = schedulerMirrorRead20()
  presses.openReminder(evening)
  const forms = () => Array.from(drawn().querySelectorAll<HTMLElement>('[data-submit="changeReminder"]'))
  await presses.changeReminder(evening, fill(forms()[0]!, { text: 'Take the pill', when: '2026-06-10T21:00' }))
  // The opened time has the first form and the others follow, so the third form is the one of
  // 14:00.
  await presses.leaveOutTime(forms()[2]!.dataset.id!)
  await presses.pauseReminder(evening)
  expect(rows()[1]).toBe('Take the pill Every day at 8:00 and 21:00 — paused')
  // Two copies are left of the pill, both paused. The plants are another task and go on.
  expect(schedulerMirrorRead20().map(({ nextTs }) => nextTs === null)).toEqual([true, true, false])
  await presses.resumeReminder(evening)
  await presses.deleteReminder(first!.localId)
  expect(rows()).toEqual([other])
  // Presses the button of the newest toast, which takes the deletion back.
  document.querySelector<HTMLElement>('#toastWrap132 > :last-child button')!.click()
  await vi.waitFor(() => expect(rows()[1]).toContain('Take the pill Every day at 8:00 and 21:00'))
})

test('a hook posts what the user wants to hear when something happens', async () => {
  state.chats = { a: { ...state.chats.a!, id: 'a', title: 'A', messages: [] } }
  const form = () => drawn().querySelector<HTMLElement>('[data-submit="addHook"]')!
  presses.addHook('', fill(form(), { name: 'Tell', message: '' }))
  // Without a message there is nothing to post, so no hook is kept.
  expect(state.hooks147.list).toEqual([])
  presses.addHook('', fill(form(), { name: 'Tell', event: 'task.missed', message: '{subject}, {subject}: {detail}' }))
  const [{ id = '' } = {}] = state.hooks147.list
  presses.tryHook(id)
  expect(drawn().textContent).toContain('Example reminder, Example reminder: skipped: missed by 30 min')
  // The subject itself looks like a placeholder. It has to be posted as it stands, not filled in a
  // second time.
  await runHooks147('task.missed', 'a', '{detail}', 'late')
  await runHooks147('build.finished', 'a', 'App', 'done')
  // There is no chat of this name, so nothing is posted, but the log on the screen says why.
  await runHooks147('task.missed', 'gone', 'Tea', 'late')
  expect(state.chats.a!.messages.map(({ content }) => content)).toEqual(['{detail}, {detail}: late'])
  expect(drawn().textContent).toMatch(/skipped: no chat for this event[\s\S]*posted/)
  presses.toggleHook(id)
  await runHooks147('task.missed', 'a', 'Tea', 'late')
  expect(state.chats.a!.messages).toHaveLength(1)
  presses.deleteHook(id)
  expect(state.hooks147.list).toEqual([])
})
