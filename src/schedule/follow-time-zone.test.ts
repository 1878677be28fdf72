/*
 * Walks a user between Berlin and New York and checks when kept reminders come, on the device and
 * at a local relay. Each step goes through look, which sets the zone and the faked clock together
 * and then polls once; nothing becomes due between two looks. The expectations compare the
 * device's own copies, the relay's list and the times of the chat's messages, each written as wall
 * time in a named zone. The chat object and isRelayThere are shared by the tests, so beforeEach
 * has to reset both.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { newChat } from '#chats/new-chat'
import { state } from '#core/state'
import { whenOf } from '#core/when'
import { instantIn, wallTimeOf } from '#rules/time/calendar'
import type { StoredRule } from '#rules/time/schedule'
import { schedulerList20 } from '#schedule/ask-relay'
import { keepReminder } from '#schedule/reminders'
import { schedulerMirrorRead20 } from '#schedule/reminders-here'
import { ruleHere } from '#schedule/tasks'
import { schedulerPoll20 } from '#schedule/tell-what-is-due'
import { freshState } from '../../tests/support/fresh-state'
import { reachLocalRelay } from '../../tests/support/local-relay'

const [berlin, newYork] = ['Europe/Berlin', 'America/New_York']
const daily: StoredRule = { kind: 'weekly', time: '07:10', days: [1, 2, 3, 4, 5, 6, 7] }
const chat = newChat('Health', { id: 'health' })
let isRelayThere: boolean

beforeEach(async () => {
  // Only the date is faked: timers run on, so whatever awaits one during a poll still finishes.
  vi.useFakeTimers({ toFake: ['Date'] })
  freshState()
  // Messages are emptied on the same object, since look and told hold on to chat itself; a new one
  // here would leave them reading the old messages.
  state.chats = { health: Object.assign(chat, { messages: [] }) }
  state.currentChatId = 'health'
  isRelayThere = true
  const { request } = reachLocalRelay({})
  // The flag is read at each call, so a test can cut off the relay and bring it back halfway. A
  // TypeError is what fetch itself rejects with when the network fails.
  vi.stubGlobal('fetch', async (address: string, options?: RequestInit) => {
    if (!isRelayThere) throw new TypeError('offline')
    return request(address, options)
  })
  await look('2026-03-03 12:00', berlin)
})
afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

/** The device is there, and its clock shows this. */
async function look(time: string, zone: string): Promise<void> {
  state.longTerm.tz = zone
  vi.setSystemTime(instantIn(wallTimeOf(time)!, zone))
  await schedulerPoll20(chat)
}

const keep = (text: string, rule: StoredRule) => keepReminder({ text, rule, kind: 'reminder', chatId: 'health' }, 'say')
/**
 * Swedish style gives "2026-03-04 07:10", the form the tests are written in. A missing time passes
 * through as it is.
 */
const shown = (at: number | null | undefined, zone: string) =>
  at && new Date(at).toLocaleString('sv-SE', { timeZone: zone, dateStyle: 'short', timeStyle: 'short' })
const here = (zone: string) => schedulerMirrorRead20().map(({ nextTs }) => shown(nextTs, zone))
const there = async (zone: string) => (await schedulerList20()).tasks.map(({ nextFire }) => shown(nextFire, zone))
const told = (zone: string) => chat.messages.map(({ ts }) => shown(ts, zone))

test('what repeats comes by the clock on the wall, wherever the user is; a moment that was settled stays', async () => {
  await keep('Pills', daily)
  await keep('Rent', { kind: 'monthly', monthly_day: 31, time: '18:00' })
  // 15:00 in Berlin is 14:00 UTC. New York has summer time by the 20th, four hours behind UTC,
  // hence 10:00 there and not 9:00.
  await keep('Call Ann', { kind: 'once', at: wallTimeOf('2026-03-20 15:00')! })
  await look('2026-03-03 13:00', newYork)
  const abroad = ['2026-03-04 07:10', '2026-03-31 18:00', '2026-03-20 10:00']
  expect([here(newYork), await there(newYork)]).toEqual([abroad, abroad])
  // Settings and the chat tell it by the clock there, too.
  expect(whenOf(ruleHere(schedulerMirrorRead20()[2]))).toContain('March 20 at 10:00')
  // Summer time begins there on the 8th.
  await look('2026-03-08 12:00', newYork)
  expect([here(newYork)[0], (await there(newYork))[0]]).toEqual(['2026-03-09 07:10', '2026-03-09 07:10'])
  // It is 3:00 in New York, so that day's 7:10 hasn't come there, but in Berlin it has passed: the
  // pills are next due on the 10th.
  await look('2026-03-09 08:00', berlin)
  const home = ['2026-03-10 07:10', '2026-03-31 18:00', '2026-03-20 15:00']
  expect([here(berlin), await there(berlin)]).toEqual([home, home])
})

test('what has come on the way is told once, and next by the clock there', async () => {
  await keep('Pills', daily)
  // 7:10 in Berlin was 1:10 in New York, so the pills are already due at this first look there.
  // They keep that time until told, and only then is 7:10 in New York reckoned.
  await look('2026-03-04 02:00', newYork)
  for (const time of ['2026-03-04 02:01', '2026-03-04 07:09', '2026-03-04 07:10', '2026-03-04 07:11'])
    await look(time, newYork)
  expect(told(newYork)).toEqual(['2026-03-04 02:00', '2026-03-04 07:10'])
})

test('without the relay it comes at its time there all the same, and the relay follows', async () => {
  await keep('Pills', daily)
  isRelayThere = false
  // The first look is at 2:00 in Berlin, before the pills are due, and moves them. At 1:10, which
  // is 7:10 in Berlin, nothing may be told any more.
  for (const time of ['2026-03-03 20:00', '2026-03-04 01:10', '2026-03-04 07:10']) await look(time, newYork)
  expect(told(newYork)).toEqual(['2026-03-04 07:10'])
  isRelayThere = true
  await look('2026-03-04 07:12', newYork)
  expect([told(newYork).length, await there(newYork)]).toEqual([1, ['2026-03-05 07:10']])
})

test.each([
  ['that nobody looks at', berlin, 'hidden'],
  ['that hides where it is', 'UTC', 'visible'],
] as const)('a device %s leaves the times where the user is, and follows them', async (_, zone, sight) => {
  await keep('Pills', daily)
  await look('2026-03-03 13:00', newYork)
  // Only after the look in New York, which has to count as seen for the pills to move there at
  // all.
  vi.spyOn(document, 'visibilityState', 'get').mockReturnValue(sight)
  await look('2026-03-03 21:00', zone)
  expect([here(newYork), await there(newYork)]).toEqual([['2026-03-04 07:10'], ['2026-03-04 07:10']])
})
