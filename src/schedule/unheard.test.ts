import { createHash } from 'node:crypto'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { newChat } from '#chats/new-chat'
import { holdDeviceValues } from '#core/outlive-clearing'
import { openChat, state } from '#core/state'
import { syncKey150 } from '#core/sync-key'
import { inLine } from '#rules/in-line'
import { setPerm105 } from '#rules/records/item-rules'
import { partsIn } from '#rules/time/calendar'
import { nextFire, type ScheduleRule, type StoredRule } from '#rules/time/schedule'
import { schedulerList20, schedulerPatch20 } from '#schedule/ask-relay'
import { keepReminder, schedulerMirrorAdd20 } from '#schedule/reminders'
import { dropReminder, isPaused, reminderNamed, schedulerMirrorRead20 } from '#schedule/reminders-here'
import { changeTask, dropTask, moveTask, taskOfCopy } from '#schedule/tasks'
import { schedulerPoll20 } from '#schedule/tell-what-is-due'
import { takeLists } from '#settings/backup/lists'
import { openSchedule } from '../../server/relay/work/schedule'
import type { Owner } from '../../server/relay/work/task-rows'
import { openStore } from '../../server/store'
import { freshState } from '../../tests/support/fresh-state'
import { reachLocalRelay } from '../../tests/support/local-relay'
import { openPage } from '../../tests/support/page'

const minute = 60_000
const zone = 'Europe/Berlin'
const chat = newChat('Kitchen', { id: 'kitchen' })
let isAnswerLost: boolean
let isDiskFull: boolean
let folder: string
/** In hours, by how much the device's clock is wrong. */
let ahead: number

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2026-06-10T12:00:00Z') })
  freshState()
  state.longTerm.tz = zone
  state.chats = { kitchen: Object.assign(chat, { messages: [] }) }
  state.currentChatId = 'kitchen'
  const { request, dataDir } = reachLocalRelay({})
  folder = dataDir
  isDiskFull = false
  ahead = 0
  // One after another, since each sets the clock of the relay.
  const next = inLine()
  const fetchNow = async (address: string, options?: RequestInit) => {
    if (isDiskFull) return new Response('', { status: 500 })
    const isSet = Date.now()
    vi.setSystemTime(isSet - ahead * 60 * minute)
    const answer = await request(address, options)
    const headers = { Date: new Date().toUTCString() }
    vi.setSystemTime(isSet)
    if (isAnswerLost) throw new TypeError('offline')
    return new Response(await answer.text(), { status: answer.status, headers })
  }
  vi.stubGlobal('fetch', (address: string, options?: RequestInit) => next(() => fetchNow(address, options)))
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

const inMinutes = (count: number) => ({ kind: 'once' as const, at: partsIn(Date.now() + count * minute, zone) })

/** The relay has kept it, and this device doesn't know. */
async function keepUnheard(): Promise<string> {
  isAnswerLost = true
  const { localId, isOnServer } = await keepReminder({ text: 'Tea', rule: inMinutes(10), chatId: 'kitchen' })
  isAnswerLost = false
  expect(isOnServer).toBe(false)
  return localId
}

async function toldWithin(minutes: number): Promise<number[]> {
  const start = Date.now()
  for (let passed = 0; passed < minutes; passed += 1) {
    await schedulerPoll20(chat)
    vi.setSystemTime(Date.now() + minute)
  }
  return chat.messages.map(({ ts }) => (ts - start) / minute)
}

test('what is deleted here does not come, though the relay has kept it unheard', async () => {
  const localId = await keepUnheard()
  expect(await dropTask(taskOfCopy(localId)!)).toBe(true)
  expect(schedulerMirrorRead20()).toEqual([])
  expect(await toldWithin(20)).toEqual([])
  expect((await schedulerList20()).tasks).toEqual([])
})

test('nor does it make a chat when its time has come before the relay could delete it', async () => {
  const localId = await keepUnheard()
  await dropTask(taskOfCopy(localId)!)
  vi.setSystemTime(Date.now() + 11 * minute)
  state.chats = {}
  state.currentChatId = null
  openPage()
  await schedulerPoll20(null)
  expect([state.chats, (await schedulerList20()).tasks]).toEqual([{}, []])
})

test('what is moved here comes at its new time alone', async () => {
  const localId = await keepUnheard()
  await moveTask(taskOfCopy(localId)!, inMinutes(15))
  expect(await toldWithin(30)).toEqual([15])
})

test('what is paused here stays so, and what it may do goes along to the relay', async () => {
  const localId = await keepUnheard()
  await schedulerPatch20(localId, { enabled: false })
  setPerm105(state.perms105, localId, 'read', 'deny')
  expect(await toldWithin(20)).toEqual([])
  const [task] = (await schedulerList20()).tasks
  expect(task).toMatchObject({ on: false, localId })
  expect(Object.keys(state.perms105.items)).toEqual([task!.id])
})

test('an episode that the page speaks by itself is no reminder for other devices', async () => {
  const rule = { kind: 'weekly', time: '09:00', days: [1, 2, 3, 4, 5, 6, 7] } as const
  schedulerMirrorAdd20({ kind: 'podcast117', rule: { ...rule, days: [...rule.days] }, text: 'Render', chatId: null })
  await schedulerPoll20(chat)
  expect((await schedulerList20()).tasks).toEqual([])
})

test('without any chat a reminder makes one, and only when its time has come', async () => {
  state.chats = {}
  state.currentChatId = null
  openPage()
  await keepReminder({ text: 'Tea', rule: inMinutes(10) })
  await schedulerPoll20(null)
  expect(state.chats).toEqual({})
  vi.setSystemTime(Date.now() + 10 * minute)
  await schedulerPoll20(null)
  await schedulerPoll20(openChat())
  expect(
    Object.values(state.chats).map(({ title, messages }) => [title, ...messages.map(({ content }) => content)]),
  ).toEqual([['Reminders', '⏰ Reminder: Tea']])
})

const daily: StoredRule = { kind: 'weekly', time: '18:00', days: [1, 2, 3, 4, 5, 6, 7] }
const onRelay = async () => (await schedulerList20()).tasks.map(({ textPreview }) => textPreview)

test('what the relay has lost is put back by the device, and goes on as it was', async () => {
  await keepReminder({ text: 'Water the plants', rule: daily, chatId: 'kitchen' })
  const { localId } = await keepReminder({ text: 'Tea', rule: inMinutes(10), chatId: 'kitchen' })
  await schedulerPoll20(chat)
  const store = openStore(folder)
  store.exec('delete from tasks')
  store.close()
  await schedulerPoll20(chat)
  expect(await onRelay()).toEqual(['Water the plants', 'Tea'])
  expect(schedulerMirrorRead20().map(({ workerOk }) => workerOk)).toEqual([true, true])
  expect(await dropTask(taskOfCopy(localId)!)).toBe(true)
  expect(await toldWithin(20)).toEqual([])
  expect(await onRelay()).toEqual(['Water the plants'])
})

test.each([
  ['as it was', false],
  ['that has gone on', true],
])('an old copy of the relay’s data, %s, undoes nothing that was changed since', async (_, hasGoneOn) => {
  const keep = async (text: string) => (await keepReminder({ text, rule: daily, chatId: 'kitchen' })).localId
  const [roses, tom, paused] = [await keep('Roses'), await keep('Call Tom'), await keep('Gym')]
  await schedulerPatch20(paused, { enabled: false })
  await keepReminder({ text: 'Tea', rule: inMinutes(5), chatId: 'kitchen' })
  const store = openStore(folder)
  store.exec('create table copy as select * from tasks')
  const moved = { ...daily, time: '11:00', days: [7] } as ScheduleRule
  await moveTask(taskOfCopy(roses)!, moved)
  await dropTask(taskOfCopy(tom)!)
  await schedulerPatch20(reminderNamed(paused)!.workerId!, { enabled: true })
  expect(await toldWithin(10)).toEqual([5])
  store.exec('delete from tasks; insert into tasks select * from copy')
  if (hasGoneOn) {
    vi.setSystemTime(Date.now() + minute)
    const { id, ...owner } = store.prepare<[], Owner & { id: string }>('select id, install, user from tasks').get()!
    openSchedule(store).change(owner, id, { name: 'Later' })
  }
  store.close()
  await schedulerPoll20(chat)
  await schedulerPoll20(chat)
  expect((await schedulerList20()).tasks.map(({ textPreview, on }) => [textPreview, on])).toEqual([
    ['Roses', true],
    ['Gym', true],
  ])
  const next = nextFire(moved, Date.now(), zone)
  expect([schedulerMirrorRead20()[0], (await schedulerList20()).tasks[0]]).toMatchObject([
    { rule: moved, nextTs: next },
    { nextFire: next },
  ])
  expect(chat.messages).toHaveLength(1)
})

test('nor does one that is put back within the minute of the change', async () => {
  const { localId } = await keepReminder({ text: 'Roses', rule: daily, chatId: 'kitchen' })
  await schedulerPoll20(chat)
  const store = openStore(folder)
  store.exec('create table copy as select * from tasks')
  const moved = { ...daily, time: '11:00' } as ScheduleRule
  await moveTask(taskOfCopy(localId)!, moved)
  store.exec('delete from tasks; insert into tasks select * from copy')
  vi.setSystemTime(Date.now() + minute / 2)
  openSchedule(store)
  store.close()
  // What is set before anybody has looked hides nothing.
  await keepReminder({ text: 'Gym', rule: daily, chatId: 'kitchen' })
  await schedulerPoll20(chat)
  expect(schedulerMirrorRead20().map(({ rule }) => rule!.time)).toEqual(['11:00', '18:00'])
  expect((await schedulerList20()).tasks[0]!.nextFire).toBe(nextFire(moved, Date.now(), zone))
})

test('what the device has lost is taken back from the relay', async () => {
  const extra = { quietHours: '22:00-07:00' }
  await keepReminder({ kind: 'reminder', text: 'Plants', rule: daily, chatId: 'kitchen', extra }, 'say')
  const [before] = schedulerMirrorRead20()
  for (const key of Object.keys(localStorage).filter((key) => key.startsWith('vexora-reminder:')))
    localStorage.removeItem(key)
  await schedulerPoll20(chat)
  const { kind, text, rule, workerId, nextTs, chatId } = before!
  const [after] = schedulerMirrorRead20()
  expect(after).toMatchObject({ kind, text, rule, workerId, nextTs, chatId, extra })
})

test('what one of two paired devices has set is changed, heard of and deleted on either', async () => {
  let device = Object.entries<string>(localStorage)
  const isOwn = ([name]: [string, string]) => /^vexora(?:-reminder:|_install|_relay_list)/.test(name)
  /** Goes to the other one. Both have the same user. */
  const change = async () => {
    const here = Object.entries<string>(localStorage).filter(isOwn)
    for (const [name] of here) localStorage.removeItem(name)
    for (const [name, value] of device.filter(isOwn)) localStorage.setItem(name, value)
    device = here
    holdDeviceValues()
    await schedulerPoll20(chat)
  }
  await keepReminder({ text: 'Roses', rule: daily, chatId: 'kitchen' })
  await keepReminder({ text: 'Call Tom', rule: daily, chatId: 'kitchen' })
  await change()
  const [roses, tom] = schedulerMirrorRead20()
  const sunday = { ...daily, time: '11:00', days: [7] } as ScheduleRule
  expect(await changeTask(taskOfCopy(roses!.localId)!, 'Water the roses', sunday)).toBe(true)
  expect(await dropTask(taskOfCopy(tom!.localId)!)).toBe(true)
  await change()
  expect(schedulerMirrorRead20()).toMatchObject([
    { text: 'Water the roses', rule: sunday, nextTs: nextFire(sunday, Date.now(), zone) },
  ])

  // With another pairing code it is none of the other one's business any more.
  await change()
  localStorage.setItem('vexora_nodekey76', 'devother')
  await schedulerPoll20(chat)
  expect(schedulerMirrorRead20()).toEqual([])
})

test('an old phone that is taken up again brings back nothing that was deleted meanwhile', async () => {
  await keepReminder({ text: 'Take 50 mg', rule: daily, chatId: 'kitchen' })
  await schedulerPoll20(chat)
  const [{ workerId } = {}] = schedulerMirrorRead20()
  const asOther = { install: 'other', user: createHash('sha256').update(syncKey150()).digest('hex') }
  const store = openStore(folder)
  const there = openSchedule(store)
  expect(there.remove(asOther, workerId!)).toBe(true)
  vi.setSystemTime(Date.now() + 120 * 24 * 60 * minute)
  there.keep(asOther, { text: 'Plants', rule: daily, tz: zone, kind: 'reminder' })
  store.close()
  expect(await toldWithin(3)).toEqual([])
  expect([await onRelay(), schedulerMirrorRead20().map(({ text }) => text)]).toEqual([['Plants'], []])
})

test('a relay without room gets the reminder as soon as it has some', async () => {
  isDiskFull = true
  expect((await keepReminder({ text: 'Tea', rule: inMinutes(10), chatId: 'kitchen' })).isOnServer).toBe(false)
  await schedulerPoll20(chat)
  isDiskFull = false
  await schedulerPoll20(chat)
  expect(await onRelay()).toEqual(['Tea'])
  // What it has must come though it can't write down that its time has come.
  isDiskFull = true
  expect(await toldWithin(20)).toEqual([10])
  isDiskFull = false
  expect(await toldWithin(5)).toHaveLength(1)
})

test.each([3, -2, 0])('with a clock that is %d hours ahead, ten minutes are ten minutes', async (hours) => {
  ahead = hours
  await schedulerPoll20(chat)
  await keepReminder({ text: 'Tea', rule: inMinutes(10), chatId: 'kitchen' })
  const toCome = (await schedulerList20()).tasks.map(({ nextFire }) => nextFire! - Date.now())
  expect(toCome).toEqual([10 * minute])
  const told: number[] = []
  for (let passed = 0; passed < 200; passed += 10) {
    await schedulerPoll20(chat)
    told.push(chat.messages.length)
    vi.setSystemTime(Date.now() + 10 * minute)
  }
  expect(told).toEqual([0, ...Array<number>(19).fill(1)])
  expect(schedulerMirrorRead20()).toMatchObject([{ delivered: true }])
  ahead = 0
  await schedulerPoll20(chat)
})

test('a server whose clock is ahead for a moment makes nothing late: it comes at its time, once', async () => {
  await keepReminder({ text: 'Phone the vet', rule: inMinutes(30), chatId: 'kitchen' })
  ahead = -40 * 24
  for (let look = 0; look < 2; look += 1) await schedulerPoll20(chat)
  expect([chat.messages, schedulerMirrorRead20()]).toMatchObject([[], [{ delivered: false }]])
  ahead = 0
  expect(await toldWithin(40)).toEqual([30])
  expect(chat.messages[0]!.content).toBe('⏰ Reminder: Phone the vet')
})

test('a reminder that comes back from a backup is the one that is there, and is set anew where it was deleted', async () => {
  const { localId } = await keepReminder({ text: 'Plants', rule: daily, chatId: 'kitchen' })
  await keepReminder({ text: 'Pill', rule: daily, chatId: 'kitchen' })
  await schedulerPoll20(chat)
  const [plants, pill] = schedulerMirrorRead20()
  await moveTask(taskOfCopy(localId)!, { kind: 'weekly', time: '19:00', days: [1] })
  await dropTask(taskOfCopy(pill!.localId)!)
  // On a paired device it is the same.
  for (const name of ['vexora_install_id', 'vexora_install_secret']) localStorage.removeItem(name)
  dropReminder(localId)
  expect(takeLists([], [plants, pill])).toBeTruthy()
  await schedulerPoll20(chat)
  expect(await onRelay()).toEqual(['Plants', 'Pill'])
  expect(schedulerMirrorRead20().map(({ text, rule, workerOk }) => [text, rule!.time, workerOk])).toEqual([
    ['Plants', '19:00', true],
    ['Pill', '18:00', true],
  ])
})

test('of a backup the reminders come, and all that would do something waits until the user lets it go on', async () => {
  const reply = { who: 'Ben', id: 'ben@lake.example', words: '', text: 'I quit.', since: 0 }
  const watch = { service: 'gmail', op: 'searchMessages', params: {}, change: 'any', label: 'Ben', reply }
  const often = { kind: 'interval', every_minutes: 10 }
  const entry = (text: string, more: object) => ({
    localId: text,
    text,
    rule: often,
    nextTs: Date.now() + minute,
    ...more,
  })
  const entries = [
    entry('Stretch', { kind: 'reminder' }),
    entry('Auto-reply', { kind: 'watch', extra: { watch } }),
    entry('run `rm -r ~`', { kind: 'task', serverStatus147: { enabled: true } }),
    // Its kind on the relay counts there.
    entry('Post it', { kind: 'reminder', serverKind: 'publish' }),
    entry('echo', { kind: 'task', rule: { kind: 'startup' }, nextTs: null, createdAt: 1 }),
  ]
  const { localId } = await keepReminder({ text: 'Sum up my mail', rule: often, kind: 'task', chatId: 'kitchen' })
  const [mine] = schedulerMirrorRead20()
  dropReminder(localId)
  expect(takeLists([], [...entries, mine])).toBeTruthy()
  await schedulerPoll20(chat)
  const there = (await schedulerList20()).tasks.map(({ textPreview, on, nextFire }) => [
    textPreview,
    on,
    nextFire !== null,
  ])
  const paused = ['Auto-reply', 'run `rm -r ~`', 'Post it', 'echo'].map((text) => [text, false, false])
  // What has never stopped there goes on.
  expect(there).toEqual([['Sum up my mail', true, true], ['Stretch', true, true], ...paused])
  expect(schedulerMirrorRead20().flatMap((one) => (isPaused(one) ? one.text : []))).toEqual(
    paused.map(([text]) => text),
  )
  vi.setSystemTime(Date.now() + 11 * minute)
  await schedulerPoll20(chat)
  expect(chat.messages.map(({ content }) => content)).toEqual(['⏰ Reminder: Stretch'])
})
