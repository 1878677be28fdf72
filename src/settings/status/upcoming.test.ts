/*
 * Runs the list of scheduled tasks and the sheet of a single one against a task mirror in memory,
 * with the relay's answers stood in for by functions set on `late`. Each test presses or changes
 * something through the exported handlers, draws again and reads the text that comes out. The
 * mirror is read back where the stored tasks matter more than the words. Dialogs and notices are
 * mocked, so a test decides what is confirmed and sees what is told.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { late } from '#core/late'
import { state } from '#core/state'
import { confirmDlg132 } from '#kit/dialogs'
import { paint } from '#kit/markup'
import { notify20 } from '#kit/notices'
import { schedulerMirrorRead20, schedulerMirrorWrite20 } from '#schedule/reminders-here'
import { recordRun105 } from '#settings/status/records'
import { closed } from '#settings/status/status-screen'
import { closeTask, drawUpcoming, taskChanges, taskPresses } from '#settings/status/upcoming'
import { freshState } from '../../../tests/support/fresh-state'

// Only the confirmation is replaced; the spread keeps the module's other exports real for the code
// that draws.
vi.mock('#kit/dialogs', async (original) => ({ ...(await original<object>()), confirmDlg132: vi.fn() }))
vi.mock('#kit/notices', async (original) => ({ ...(await original<object>()), notify20: vi.fn() }))

const paused = { status: 'paused', lastResult: 'paused: the site was gone', failCount: 3 }

beforeEach(() => {
  freshState()
  document.body.innerHTML = '<main></main><textarea id="promptInput"></textarea>'
  closed()
  // The first has no `workerId` and goes by its `localId`, the others go by `w2` and `w3`.
  // Handlers called with `lr-2` would find no task.
  schedulerMirrorWrite20([
    { localId: 'lr-1', text: 'Water the plants', rule: { kind: 'weekly', time: '08:00' } },
    { localId: 'lr-2', workerId: 'w2', name: 'News', serverStatus147: paused },
    { localId: 'lr-3', workerId: 'w3', text: 'Tidy up', rule: { kind: 'idle' } },
  ])
  vi.mocked(confirmDlg132).mockResolvedValue(true)
})

/**
 * Draws anew at each call, so it shows the state of that moment. Text of neighbouring elements
 * runs together where no space stands between them, hence "Statuspaused".
 */
function rows(): string[] {
  const main = document.querySelector('main')!
  paint(main, drawUpcoming())
  return Array.from(main.querySelectorAll('.row, .setting-note'), (one) => one.textContent!.replace(/\s+/g, ' ').trim())
}

/**
 * Reads what was painted last, so `rows()` has to be called first.
 */
const names = () => Array.from(document.querySelectorAll('.setting-buttons button'), (one) => one.textContent)

test('the list tells when each task runs next, or what keeps it from running', () => {
  // The run's date is left open in the pattern below, because its wording isn't what is tested
  // here.
  recordRun105(state.runs105, { taskId: 'w2', at: 0, outcome: 'failed', found: 'no answer' })
  expect(rows()).toEqual([
    'Water the plants next run not set yet No runs yet',
    expect.stringMatching(/^News Paused — the site was gone Last run: failed · .* — no answer$/),
    'Tidy up next run not set yet No runs yet',
  ])
})

test('what comes next stands first, and what is over only when it was missed', () => {
  const rule = { kind: 'once' as const }
  schedulerMirrorWrite20([
    { localId: 'a', text: 'Told', rule, nextTs: null, delivered: true },
    { localId: 'b', text: 'Kept', rule, nextTs: 2, done: true },
    { localId: 'c', text: 'Missed', rule, nextTs: null, done: true, serverStatus147: { status: 'missed' } },
    { localId: 'd', text: 'Later', rule, nextTs: 5 },
    { localId: 'e', text: 'Soon', rule, nextTs: 3 },
  ])
  // 3 comes before 5, and the missed one without a time goes last. "Told" and "Kept" are over
  // without trouble and fall out.
  expect(rows().map((row) => row.split(' ')[0])).toEqual(['Soon', 'Later', 'Missed'])
})

test('a task that is denied is paused, and goes on when it is resumed', async () => {
  taskPresses.openTask('w2')
  expect(rows()).toContain('Statuspaused — the site was gone')
  expect(names()).toEqual(['Edit', 'Run now', 'Resume', 'Remove'])
  expect(document.querySelector<HTMLSelectElement>('[name=read]')!.value).toBe('allow')
  late.schedulerPatch20 = vi.fn(async () => ({ ok: true as const }))
  await taskChanges.read('deny')
  expect(late.schedulerPatch20).toHaveBeenLastCalledWith('w2', { enabled: false })
  expect(rows()).toContain('Blocked by a permission you set (Deny).')
  // Resuming has to lift the denial as well, or the sheet would go on calling the task blocked.
  await taskPresses.resumeTask('w2')
  expect(rows()).not.toContain('Blocked by a permission you set (Deny).')
})

test('a task runs again only when the relay says so', async () => {
  taskPresses.openTask('w2')
  late.schedulerPatch20 = vi.fn(async () => ({ ok: false, error: 'The relay is away.' }))
  await taskPresses.resumeTask('w2')
  // A refused resume must leave the mirror as it was: the pause is cleared only after the relay's
  // `ok`.
  expect(schedulerMirrorRead20()[1]!.serverStatus147).toEqual(paused)
  expect(notify20).toHaveBeenLastCalledWith('action', 'The relay is away.')
  late.schedulerPatch20 = async () => ({ ok: true })
  await taskPresses.resumeTask('w2')
  expect(rows()).toContain('Statusscheduled')
})

test('what the user has paused says so and can go on, and a routine of their own can be removed', async () => {
  const enabled = false
  // A pause with no reason given: there is no trouble to tell, so the plain word "Paused" stands
  // in its place.
  schedulerMirrorWrite20([
    { localId: 'lr-4', text: 'Stretch', rule: { kind: 'idle', after_minutes: 30 }, serverStatus147: { enabled } },
  ])
  expect(rows()).toEqual(['Stretch Paused No runs yet'])
  taskPresses.openTask('lr-4')
  expect(rows()).toContain('Statuspaused')
  expect(names()).toContain('Resume')
  await taskPresses.removeTask('lr-4')
  expect(schedulerMirrorRead20()).toEqual([])
})

test('a task goes once nobody holds it any more, and the app keeps its own', async () => {
  // The relay refuses here. `w3` is turned down before it is even asked, `w2` stays because of its
  // answer, and `lr-1` has no `workerId` and goes without a question: two tasks left, one call.
  late.schedulerWorkerConfirm20 = vi.fn(async () => false)
  await taskPresses.removeTask('w3')
  expect(notify20).toHaveBeenLastCalledWith('action', expect.stringMatching(/^This is the idle-time pass/))
  await taskPresses.removeTask('w2')
  expect(schedulerMirrorRead20()).toHaveLength(3)
  await taskPresses.removeTask('lr-1')
  expect([schedulerMirrorRead20().length, vi.mocked(late.schedulerWorkerConfirm20).mock.calls.length]).toEqual([2, 1])
  taskPresses.openTask('lr-1')
  expect(rows()).toEqual(['That task is no longer there.'])
  // Which task is open is module state and would otherwise outlast this test.
  closeTask()
})

test('a change is asked for in the user’s own words, below what stands there', () => {
  const field = document.querySelector('textarea')!
  field.value = 'Hello'
  document.body.insertAdjacentHTML('beforeend', '<div id="settings"></div><div id="settingsDesktop76"></div>')
  taskPresses.editTask('lr-1')
  // What was already written stays, and the blank line keeps the two apart.
  expect(field.value).toBe('Hello\n\nChange my scheduled task "Water the plants" — ')
})
