/*
 * Runs the scheduler through its routes, and where the relay's own work or a restart matters,
 * through `openSchedule` on the same data directory. Only `Date` is faked: `later` moves the
 * clock, and what has come due fires when the next request or call looks at it. Each test starts
 * at 12:00:30 UTC, half a minute past the full hour, so moving on by whole minutes lands just
 * after a firing and not on it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { localApp } from '../../../tests/support/local-app'
import { openStore } from '../../store'
import { openSchedule } from './schedule'

const minute = 60_000
/**
 * `device` and `paired` are two installs with one user key, so they share their tasks. `stranger`
 * has an empty key, which matches nobody: it sees by its install alone.
 */
const device = { 'X-Vexo-Install': 'ins_1', 'X-Vexo-Secret': 's1', 'X-Vexora-User-Key': 'ours' }
const paired = { ...device, 'X-Vexo-Install': 'ins_2' }
const stranger = { 'X-Vexo-Install': 'ins_3', 'X-Vexo-Secret': 's3', 'X-Vexora-User-Key': '' }

beforeEach(() => void vi.useFakeTimers({ now: Date.parse('2026-06-10T12:00:30Z'), toFake: ['Date'] }))
afterEach(() => void vi.useRealTimers())

/**
 * Negative minutes turn the clock back.
 */
const later = (minutes: number) => vi.setSystemTime(Date.now() + minutes * minute)
const once = (at: string) => ({
  kind: 'say',
  rule: { kind: 'once' },
  scheduledAt: Date.parse(at),
  text: 'Tea',
  tz: 'UTC',
})
/**
 * Its times lie on the full hour: kept at 12:00:30, it first fires at 13:00:00.
 */
const hourly = { kind: 'say', rule: { kind: 'interval', every_minutes: 60 }, text: 'Stretch', tz: 'UTC' }

/**
 * Pass the `DATA_DIR` of an earlier app to open a second one on the same tasks. `due` gives the
 * texts alone, in the order in which the tasks were kept.
 */
function open(settings = {}) {
  const app = localApp(settings)
  const ask = async (path: string, body?: object, headers = device, method?: string) =>
    (await app.ask(`/relay/scheduler/${path}`, { headers, ...(body && { body }), ...(method && { method }) })).json()
  const due = async (headers = device) =>
    (await ask('due', undefined, headers)).tasks.map((task: { text: string }) => task.text)
  return { ...app, ask, due }
}

test('what has fired is due until it was reported, for the devices of one user alone', async () => {
  const { ask, due } = open()
  const { task } = await ask('tasks', { ...once('2026-06-10T12:10:00Z'), localId: 'lr-1', extra: { chatId: 'c1' } })
  expect(task).toMatchObject({ enabled: true, text: 'Tea', extra: { chatId: 'c1' } })
  // The same `localId` finds the row that is there already, so a request that is sent twice makes
  // one task.
  expect((await ask('tasks', { ...once('2026-06-10T12:10:00Z'), localId: 'lr-1' })).task.id).toBe(task.id)
  expect(await due()).toEqual([])
  later(10)
  expect([await due(), await due(paired), await due(stranger)]).toEqual([['Tea'], ['Tea'], []])
  // To a stranger the task is as good as unknown, whether it is read, changed, removed or
  // reported.
  for (const [path, method] of [
    ['', 'GET'],
    ['', 'PATCH'],
    ['', 'DELETE'],
    ['/delivered', 'POST'],
  ] as const) {
    expect(await ask(`tasks/${task.id}${path}`, method === 'GET' ? undefined : {}, stranger, method)).toMatchObject({
      ok: false,
    })
  }
  // The report of one device closes the one-off for both. The row stays as 'gone', which is why
  // the repeated report, "done" and the removal below still find it and succeed.
  expect(await ask(`tasks/${task.id}/delivered`, {}, paired)).toEqual({ ok: true })
  // Its answer may have been lost.
  expect(await ask(`tasks/${task.id}/delivered`, {}, paired)).toEqual({ ok: true })
  // "Done", once it has come, and then "delete it": nothing is left to be done, and nothing has gone wrong.
  expect(await ask(`tasks/${task.id}`, { done: true }, device, 'PATCH')).toMatchObject({ ok: true })
  expect(await ask(`tasks/${task.id}`, {}, device, 'DELETE')).toMatchObject({ ok: true })
  // Other than "done", a change to a closed task is refused: its text has been emptied, and there
  // is nothing left to change.
  expect(await ask(`tasks/${task.id}`, { text: 'Coffee' }, device, 'PATCH')).toMatchObject({ ok: false })
  expect(await due()).toEqual([])
  expect(await ask('tasks')).toMatchObject({ tasks: [], closed: [{ id: task.id }] })
})

test('a series is over once its last time was told', async () => {
  const { ask, due } = open()
  // Without `days` it comes daily, and `until` still includes its own minute. That leaves two
  // times: 12:10 on the 10th and 12:10 on the 11th.
  const rule = { kind: 'weekly', time: '12:10', until: '2026-06-11 12:10' }
  const { task } = await ask('tasks', { ...hourly, rule })
  const told = async () => {
    expect(await due()).toEqual(['Stretch'])
    await ask(`tasks/${task.id}/delivered`, {})
    return (await ask('tasks')).tasks.length
  }
  later(10)
  expect(await told()).toBe(1)
  // It is 12:20:30 on the 11th. The last time has fired, and its report closes the task instead of
  // leaving it for a next time.
  later(24 * 60 + 10)
  expect(await told()).toBe(0)
})

test('a device that is paired later gets what was set before, and one that is shut out gets it no more', async () => {
  const { ask, due } = open()
  await ask('tasks', once('2026-06-10T12:10:00Z'), { ...device, 'X-Vexora-User-Key': 'alone' })
  later(10)
  expect(await due(paired)).toEqual([])
  // The order counts: it is this request, with the new key, that moves the device's tasks to the
  // shared user. Only after it does the paired device see them.
  expect(await due(device)).toEqual(['Tea'])
  expect(await due(paired)).toEqual(['Tea'])
  await due({ ...device, 'X-Vexora-User-Key': 'new code' })
  expect(await due(paired)).toEqual([])
})

test('of all devices and tabs one tells a firing, and another one when that one falls silent', async () => {
  const { ask } = open()
  const { task } = await ask('tasks', once('2026-06-10T12:10:00Z'))
  const firedAt = Date.parse('2026-06-10T12:10:00Z')
  const claim = async (holder: string, at = firedAt) =>
    (await ask(`tasks/${task.id}/claim`, { firedAt: at, holder })).claim
  expect(await claim('a')).toBe('later')
  // It is 12:09:00 now. The claim names 12:10:00, which is near enough to the task's `nextFire`
  // for `claim` to fire it ahead of its time.
  later(8.5)
  // Half a minute ahead of us.
  expect(await claim('a')).toBe('yours')
  // The holder may ask again and keeps its claim; everyone else is held off meanwhile.
  expect([await claim('b'), await claim('a')]).toEqual(['held', 'yours'])
  // After eleven minutes without a word from 'a' its claim has run out, so 'b' takes over, and now
  // 'a' is the one held off.
  later(11)
  expect([await claim('b'), await claim('a')]).toEqual(['yours', 'held'])
  await ask(`tasks/${task.id}/delivered`, { firedAt })
  expect(await claim('a')).toBe('told')
  expect(await ask('tasks/unknown/claim', { firedAt, holder: 'a' })).toMatchObject({ ok: false })
})

test('what a device asks for a little early is done and announced as at its time', async () => {
  const { dataDir } = open()
  const store = openStore(dataDir)
  const owner = { install: 'a', user: '' }
  const schedule = openSchedule(store)
  const heard: string[] = []
  schedule.runs('watch', async () => ({ tells: true, result: 'It is 9 now' }))
  schedule.whenFired(({ text }) => heard.push(text))
  const [watch, reminder] = [{ kind: 'watch', text: 'Price' }, {}].map((more) =>
    schedule.keep(owner, { ...hourly, ...more }),
  )
  // 12:59:30, half a minute before both tasks fire.
  later(59)
  const claim = ({ id, nextFire }: typeof watch & object) => schedule.claim(owner, id, nextFire!, 'page')
  // Both fire with this claim. The watch has work to do first and answers 'later' until its result
  // is there; the reminder has none and can be told at once.
  expect([claim(watch!), claim(reminder!)]).toEqual(['later', 'yours'])
  await vi.waitFor(() => expect(claim(watch!)).toBe('yours'))
  // The watch was claimed first but is announced last, since it is heard of only with its result.
  expect(heard).toEqual(['Stretch', 'Price'])
  schedule.stop()
  store.close()
})

test('a relay that was off tells the last missed time alone, and one that is killed forgets no firing', async () => {
  const { ask, due, dataDir } = open()
  const { task } = await ask('tasks', hourly)
  later(60 * 24 * 7)
  // A week of hourly times has passed, and one firing stands for all of them: the latest, at
  // 12:00:00 on the 17th.
  expect(await due()).toEqual(['Stretch'])
  const store = openStore(dataDir)
  const restarted = openSchedule(store)
  restarted.start()
  const { tasks } = (await ask('due')) as { tasks: { firedAt: number }[] }
  expect(tasks.map(({ firedAt }) => new Date(firedAt).toISOString())).toEqual(['2026-06-17T12:00:00.000Z'])
  // One run, although a second schedule has started on the same data: the firing was stored, not
  // made again.
  expect((await ask('tasks')).tasks[0]).toMatchObject({ runs: 1, nextFire: Date.parse('2026-06-17T13:00:00Z') })
  restarted.stop()
  store.close()
  later(60)
  // The report of an hour ago comes late, and settles nothing of now.
  await ask(`tasks/${task.id}/delivered`, { firedAt: Date.parse('2026-06-17T12:00:00Z') })
  expect(await due()).toEqual(['Stretch'])
  // Without `firedAt` the report is for the latest firing, here the one of 13:00.
  await ask(`tasks/${task.id}/delivered`, {})
  expect(await due()).toEqual([])
})

test('a one-off that nobody was there for is missed; with a page open it stays due', async () => {
  const { ask, due } = open()
  await ask('tasks', once('2026-06-10T12:10:00Z'))
  await ask('tasks', { ...once('2026-06-10T15:00:00Z'), text: 'Call' })
  later(180)
  // It is 15:00:30. 'Tea' is first asked for 2 hours 50 minutes late and is marked as missed;
  // 'Call' is half a minute late and counts as seen.
  expect(await due()).toEqual(['Call'])
  // Three hours on, 'Call' is not missed: lateness is judged once, when a page first sees the
  // firing.
  later(180)
  expect(await due()).toEqual(['Call'])
  expect((await ask('tasks')).tasks).toMatchObject([
    { textPreview: 'Tea', status: 'missed', missedAt: Date.parse('2026-06-10T12:10:00Z') },
    { textPreview: 'Call', status: '' },
  ])
})

test.each([
  ['while it runs', false],
  ['before it was started again', true],
])(
  'a clock that was ten days ahead %s, and then behind, changes nothing that is still to come',
  async (_, isRestarted) => {
    const first = open()
    await first.ask('tasks', { ...hourly, rule: { kind: 'weekly', time: '07:00', days: [1, 2, 3, 4, 5, 6, 7] } })
    await first.ask('tasks', once('2026-06-11T14:00:00Z'))
    const times = async ({ ask } = first) =>
      (await ask('tasks')).tasks.map(({ nextFire, status }: { nextFire: number; status: string }) => [
        new Date(nextFire).toISOString(),
        status,
      ])
    const before = await times()
    // On the 20th both tasks fire, and 'Tea' is marked as missed. All of that has to be undone
    // once the clock is right again.
    later(10 * 24 * 60)
    await first.due()
    later(-10 * 24 * 60)
    const then = isRestarted ? open({ DATA_DIR: first.dataDir }) : first
    expect([await then.due(), await times(then)]).toEqual([[], before])
    // As with an empty battery on the board.
    later(-400 * 24 * 60)
    await then.due()
    later(400 * 24 * 60)
    await then.due()
    // 26 hours after 12:00:30 it is 14:00:30 on the 11th, just past 07:00 for the series and 14:00
    // for the one-off.
    later(26 * 60)
    expect(await then.due()).toEqual(['Stretch', 'Tea'])
  },
)

test('a task is paused, moved and ended; a promise stays open until it is kept', async () => {
  const { ask, due } = open()
  const { task } = await ask('tasks', hourly)
  const patch = (change: object, id = task.id) => ask(`tasks/${id}`, change, device, 'PATCH')
  expect((await patch({ enabled: false })).task).toMatchObject({ enabled: false, nextFire: null })
  later(90)
  expect(await due()).toEqual([])
  // Resumed at 13:30:30, it counts from now: 14:00 is next, and the 13:00 that fell into the pause
  // isn't made up for.
  expect((await patch({ enabled: true })).task.nextFire).toBe(Date.parse('2026-06-10T14:00:00Z'))
  expect(await patch({ rule: { kind: 'once', at: { y: 2020, mo: 1, d: 1, h: 9, mi: 0 } } })).toEqual({
    ok: false,
    error: 'Pick a time in the future.',
  })
  expect(await patch({ rule: { kind: 'weekly', time: 'noon' } })).toMatchObject({ ok: false })
  const promise = (await ask('tasks', { ...once('2026-06-10T13:40:00Z'), kind: 'commitment', text: 'Run' })).task
  // 13:50:30, past the time of the promise. A report leaves it in the list; `done` closes it,
  // because its rule is a one-off.
  later(20)
  await ask(`tasks/${promise.id}/delivered`, {})
  expect((await ask('tasks')).tasks).toHaveLength(2)
  await patch({ done: true }, promise.id)
  await ask(`tasks/${task.id}`, undefined, device, 'DELETE')
  expect((await ask('tasks')).tasks).toEqual([])
})

test('work of the relay is told when there is something to tell, taken up after a crash, and paused when it keeps failing', async () => {
  const { dataDir } = open()
  const store = openStore(dataDir)
  const owner = { install: 'a', user: '' }
  // Plays a new process on the same store: `start` takes up what the one before has left, and
  // after `stop` the test goes on through direct calls such as `due` and `list`.
  const start = (work: () => Promise<{ tells: boolean; result?: string }>) => {
    const schedule = openSchedule(store)
    schedule.runs('watch', work)
    const heard: string[] = []
    schedule.whenFired(({ text }) => heard.push(text))
    schedule.start()
    schedule.stop()
    return { ...schedule, heard }
  }
  start(async () => ({ tells: true })).keep(owner, { ...hourly, kind: 'watch', text: 'Price' })
  later(60)
  // This work never ends, so the task is left 'running', as if the process had been killed in the
  // middle of it.
  start(() => new Promise(() => {}))
  const again = start(async () => ({ tells: true, result: 'It is 9 now' }))
  await vi.waitFor(() => expect(again.due(owner).tasks).toMatchObject([{ text: 'Price', result: 'It is 9 now' }]))
  expect(again.heard).toEqual(['Price'])
  const failing = start(() => Promise.reject(new Error('no answer')))
  // One failure an hour. `due` fires the task, but the work fails a moment later, so each count is
  // waited for before the clock moves on. The third failure pauses the task.
  for (const failures of [1, 2, 3]) {
    later(60)
    failing.due(owner)
    await vi.waitFor(() => expect(failing.list(owner).tasks[0]).toMatchObject({ failCount: failures }))
  }
  expect(failing.list(owner).tasks[0]).toMatchObject({ on: false, status: 'paused', lastResult: 'paused: no answer' })
  store.close()
})
