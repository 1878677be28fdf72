/*
 * Plays reminders through on a faked clock, with one or two simulated browsers asking a real relay
 * app that keeps its data in a folder. Requests go through a stubbed `fetch`, where `way` decides
 * whether one arrives and whether its answer comes back. Each test sets the clock, keeps reminders
 * on a device, lets devices look at chosen moments, and compares what their chats then hold. The
 * devices take turns with the same global state and `localStorage`, so their calls have to be
 * awaited one after another.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { newChat } from '#chats/new-chat'
import { holdDeviceValues } from '#core/outlive-clearing'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { instantIn, type WallTime } from '#rules/time/calendar'
import type { StoredRule } from '#rules/time/schedule'
import { keepReminder, schedulerMirrorAdd20 } from '#schedule/reminders'
import { schedulerMirrorRead20 } from '#schedule/reminders-here'
import { schedulerPoll20 } from '#schedule/tell-what-is-due'
import { type App, createApp } from '../../server/app'
import { readSettings } from '../../server/settings'
import { freshState } from '../../tests/support/fresh-state'
import { reachLocalRelay } from '../../tests/support/local-relay'

const minute = 60_000
const day = 24 * 60 * minute
const zone = 'Europe/Berlin'

let server: App
/** What becomes of a request: it may never arrive, and its answer may be lost. */
let way: (address: string) => 'open' | 'closed' | 'answer lost'

beforeEach(() => {
  // Only `Date` is faked: timers and promises run on as usual, and time moves only where a test
  // sets it.
  vi.useFakeTimers({ toFake: ['Date'] })
  freshState()
  state.longTerm.tz = zone
  way = () => 'open'
  const { dataDir, request, close } = reachLocalRelay({})
  server = { request, close, fetch: (sent) => request(sent) }
  // Kept so that `restart` can open the same data again.
  folder = dataDir
  vi.stubGlobal('fetch', async (address: string, options?: RequestInit) => {
    // Asked before the relay is, so a `restart` inside `way` already serves this request. With
    // "answer lost" the relay has done its work although the caller sees the same error as with
    // "closed".
    const state = way(new URL(address).pathname)
    const answer = state === 'closed' ? null : await server.request(address, options)
    if (!answer || state === 'answer lost') throw new TypeError('offline')
    return answer
  })
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

let folder = ''
let servers: App[] = []
/** Nothing is put in order before: another process begins with what is on the disk. */
function restart(): void {
  // The old app is left open and is closed only after the test.
  servers.push(server)
  server = createApp(readSettings({ DATA_DIR: folder }))
}
afterEach(() => {
  for (const one of [...servers, server]) one.close()
  servers = []
})

const at = (text: string): WallTime => {
  const [y, mo, d, h, mi] = text.match(/\d+/g)!.map(Number)
  return { y: y!, mo: mo!, d: d!, h: h!, mi: mi! }
}
const now = (text: string) => vi.setSystemTime(instantIn(at(text), zone))

/** A browser of its own: what it keeps comes and goes with it. Both are paired, so they share their key. */
function device(name: string) {
  const chat = newChat(name, { id: name })
  let kept = new Map<string, string>([['vexora_pair150', JSON.stringify('ours')]])
  // Puts this device's storage and chat in place, does the work, and takes the storage out again.
  // `holdDeviceValues` comes after the storage is filled. If the work throws, `kept` stays as it
  // was before.
  const inUse = async <Result>(work: (chat: Chat) => Promise<Result>): Promise<Result> => {
    localStorage.clear()
    for (const [key, value] of kept) localStorage.setItem(key, value)
    holdDeviceValues()
    state.chats = { [name]: chat }
    state.currentChatId = name
    const result = await work(chat)
    kept = new Map(Object.keys(localStorage).map((key) => [key, localStorage.getItem(key)!]))
    return result
  }
  return {
    chat,
    keep: (text: string, rule: StoredRule) =>
      inUse(() => keepReminder({ text, rule, kind: 'reminder', chatId: name }, 'say')),
    note: (text: string, rule: StoredRule) => inUse(async () => schedulerMirrorAdd20({ text, rule, chatId: name })),
    look: () => inUse((chat) => schedulerPoll20(chat)),
    list: () => inUse(async () => schedulerMirrorRead20()),
    told: () => chat.messages.map(({ content, ts }) => ({ text: content.replace('⏰ Reminder: ', ''), ts })),
  }
}

/**
 * The Swedish form gives "2026-06-10 12:10", the same that `at` reads, so expected and told times
 * compare as text.
 */
const shown = (ts: number) =>
  new Date(ts).toLocaleString('sv-SE', { timeZone: zone, dateStyle: 'short', timeStyle: 'short' })

test('a reminder is told once and in its minute, whoever looks first', async () => {
  now('2026-06-10 12:00')
  const [desk, phone] = [device('desk'), device('phone')]
  expect(await desk.keep('Tea', { kind: 'once', at: at('2026-06-10 12:10') })).toMatchObject({ isOnServer: true })
  // Thirty looks of both, from 12:00 to 12:29. The phone looks first in each minute, so it is the
  // one that tells at 12:10, and the desk has to stay silent.
  for (let passed = 0; passed < 30; passed += 1) {
    await phone.look()
    await desk.look()
    vi.setSystemTime(Date.now() + minute)
  }
  expect(phone.told()).toHaveLength(1)
  expect([...desk.told(), ...phone.told()].map(({ text, ts }) => `${text} ${shown(ts)}`)).toEqual([
    'Tea 2026-06-10 12:10',
  ])
  // The desk's own list knows that it is over, although the phone has told it.
  expect(await desk.list()).toMatchObject([{ delivered: true, nextTs: null }])
})

/** The same at each run, and as good as chance. */
function dice(seed: number): () => number {
  let last = seed
  return () => {
    // The product stays far below 2^53, so the remainder is exact. Seed 7 gives 337897 first, a
    // chance of about 0.00016; a seed of 0 would stay 0 for good.
    last = (last * 48_271) % 2_147_483_647
    return last / 2_147_483_647
  }
}

test('in a year with both clock changes, lost answers and restarts none is lost, none doubled, none late', async () => {
  now('2026-01-01 00:00')
  const chance = dice(7)
  const [desk, phone] = [device('desk'), device('phone')]
  const rules: Record<string, StoredRule> = {
    night: { kind: 'weekly', time: '02:30', days: [1, 2, 3, 4, 5, 6, 7] },
    work: { kind: 'weekly', time: '09:00', days: [1, 5] },
    rent: { kind: 'monthly', monthly_day: 31, time: '18:00' },
  }
  for (const [name, rule] of Object.entries(rules)) await desk.keep(name, rule)
  const planned: { text: string; at: number }[] = []
  // Steps of 24 hours from noon stay at 11:00 UTC, which is 12:00 or 13:00 in Berlin. So the clock
  // changes never move a step onto another date, and the UTC weekday is the local one.
  for (let noon = Date.now() + day / 2; noon < instantIn(at('2027-01-01 00:00'), zone); noon += day) {
    const date = new Date(noon).toLocaleDateString('sv-SE', { timeZone: zone })
    const weekday = new Date(noon).getUTCDay()
    const isLast = new Date(noon + day).getUTCDate() === 1
    // Within a day the calls go from the earliest time to the latest, which keeps `planned` in
    // order: the clock is later set from it, and the sorted tellings are compared with it.
    const on = (text: string, time: string) => planned.push({ text, at: instantIn(at(`${date} ${time}`), zone) })
    // The clocks go from two to three on that day.
    on('night', date === '2026-03-29' ? '03:30' : '02:30')
    if (weekday === 1 || weekday === 5) on('work', '09:00')
    // Day 31 means the last day in shorter months: in February the rent is expected on the 28th.
    if (isLast) on('rent', '18:00')
  }
  let lost = 0
  way = (address) => {
    const luck = chance()
    if (luck < 0.01) restart()
    if (!address.endsWith('/delivered')) return 'open'
    // A connection that fails comes back before another device may step in.
    lost = luck < 0.3 && lost < 2 ? lost + 1 : 0
    // Only reports of a telling fail, at most two in a row. A luck of 0.2 loses the answer after
    // the relay has noted the report, 0.1 keeps the report from arriving, and the third try gets
    // through.
    if (lost === 0) return 'open'
    return luck > 0.15 ? 'answer lost' : 'closed'
  }
  for (const { at } of planned) {
    // One look half a minute too early, which must tell nothing, and three afterwards, which leave
    // room to repeat a lost report.
    for (const seconds of [-30, 10, 70, 130]) {
      vi.setSystemTime(at + seconds * 1000)
      for (const one of chance() < 0.5 ? [desk, phone] : [phone, desk]) await one.look()
    }
  }
  const told = [...desk.told(), ...phone.told()].sort((one, other) => one.ts - other.ts)
  // Whole lists are compared, so a reminder that is missing, doubled or told under another minute
  // shows.
  expect(told.map(({ text, ts }) => `${text} ${shown(ts)}`)).toEqual(
    planned.map(({ text, at }) => `${text} ${shown(at)}`),
  )
  // Of 481 tellings (365 nights, 104 workdays, 12 rents) each device must have a fair part, or the
  // two would hardly have competed.
  expect(Math.min(desk.told().length, phone.told().length)).toBeGreaterThan(100)
  // Browsers give a site little room for this.
  expect(JSON.stringify(await desk.list()).length).toBeLessThan(15_000)
}, 600_000)

test('with the relay away the device tells what it knows, once, and goes on in step when it is back', async () => {
  now('2026-03-27 12:00')
  const [desk, phone] = [device('desk'), device('phone')]
  await desk.keep('Water', { kind: 'weekly', time: '08:00', days: [1, 2, 3, 4, 5, 6, 7] })
  way = () => 'closed'
  expect(await desk.keep('Tea', { kind: 'once', at: at('2026-03-27 12:10') })).toMatchObject({ isOnServer: false })
  await desk.keep('Later', { kind: 'once', at: at('2026-03-29 12:00') })
  // The look at 08:01 must add nothing to the one at 08:00.
  for (const time of ['2026-03-27 12:10', '2026-03-28 08:00', '2026-03-28 08:01', '2026-03-29 08:00']) {
    now(time)
    await desk.look()
  }
  restart()
  way = () => 'open'
  for (const time of ['2026-03-29 09:00', '2026-03-29 12:00', '2026-03-29 12:01', '2026-03-30 08:00']) {
    now(time)
    // The desk looks first, so it can report what it told alone before the phone asks; the phone
    // must end up with nothing.
    for (const one of [desk, phone, desk]) await one.look()
  }
  expect(desk.told().map(({ text, ts }) => `${text} ${shown(ts)}`)).toEqual([
    ...['Tea 2026-03-27 12:10', 'Water 2026-03-28 08:00', 'Water 2026-03-29 08:00'],
    ...['Later 2026-03-29 12:00', 'Water 2026-03-30 08:00'],
  ])
  expect(phone.told()).toEqual([])
})

test('after a week off the last of the missed times is told, and of a one-off when it was due', async () => {
  now('2026-07-01 12:00')
  const desk = device('desk')
  await desk.keep('Water', { kind: 'weekly', time: '08:00', days: [1, 2, 3, 4, 5, 6, 7] })
  await desk.keep('Call Ann', { kind: 'once', at: at('2026-07-02 17:00') })
  now('2026-07-09 10:00')
  // Eight times of "Water" have passed, from July 2 to 9, and only today's is told. The further
  // looks must not repeat it.
  for (let looks = 0; looks < 3; looks += 1) await desk.look()
  expect(desk.told().map(({ text }) => text)).toEqual(
    expect.arrayContaining([
      expect.stringMatching(/^Water \(due today at 8:00/),
      expect.stringMatching(/^⏰ You missed a reminder: Call Ann. It was due on July 2 at 5:00/),
    ]),
  )
  expect(desk.told()).toHaveLength(2)
  expect(await desk.list()).toMatchObject([
    { text: 'Water', delivered: false, nextTs: instantIn(at('2026-07-10 08:00'), zone) },
    { text: 'Call Ann', delivered: true, serverStatus147: { status: 'missed' } },
  ])
})

test('what was missed is told once the relay answers again', async () => {
  now('2026-07-01 12:00')
  const desk = device('desk')
  await desk.keep('Call Ann', { kind: 'once', at: at('2026-07-02 17:00') })
  now('2026-07-09 10:00')
  // The relay still answers everything but claims. Without a claim the device stays silent instead
  // of risking a second telling.
  way = (address) => (address.endsWith('/claim') ? 'closed' : 'open')
  await desk.look()
  expect(desk.told()).toEqual([])
  way = () => 'open'
  for (let looks = 0; looks < 3; looks += 1) await desk.look()
  expect(desk.told()).toEqual([
    expect.objectContaining({ text: expect.stringContaining('You missed a reminder: Call Ann') }),
  ])
})

test('a page that was closed before the relay had answered sends its reminder again', async () => {
  now('2026-07-01 12:00')
  const desk = device('desk')
  // Goes straight into the device's list, past `keepReminder`; after one look the entry must carry
  // an id from the relay.
  await desk.note('Call Ann', { kind: 'once', at: at('2026-07-02 17:00') })
  await desk.look()
  expect(await desk.list()).toMatchObject([{ workerOk: true, workerId: expect.stringMatching(/^task_/) }])
})
