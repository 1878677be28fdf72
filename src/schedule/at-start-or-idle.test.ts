/*
 * Drives schedulerPoll20 with a clock set by hand against a local relay, to see when routines with
 * an hour, of the start and of quiet begin, wait or stay silent. Each call of later moves the time
 * and polls once, so everything that fell due in between meets a single poll. No model answers
 * here: sendBackground81 is replaced by a function that notes the words in started and opens a
 * generation, which answered closes with a reply.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { newChat } from '#chats/new-chat'
import { writeDeviceText } from '#core/device-store'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { genEnd81, genStart, isAnswering, newestGeneration } from '#core/running'
import { state } from '#core/state'
import { keepReminder } from '#schedule/reminders'
import { type Reminder, reminderNamed, schedulerMirrorRead20, schedulerMirrorUpdate20 } from '#schedule/reminders-here'
import { schedulerPoll20 } from '#schedule/tell-what-is-due'
import { freshState } from '../../tests/support/fresh-state'
import { reachLocalRelay } from '../../tests/support/local-relay'
import { openPage } from '../../tests/support/page'

const minute = 60_000
const text = 'Tell me the weather in Graz'
let chat: Chat
let started: string[]

beforeEach(() => {
  // Only Date is faked, so real timers go on and vi.waitFor can work. 04:30 UTC is 06:30 in Vienna
  // in June, half an hour before the 07:00 of the daily rule.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2026-06-10T04:30:00Z') })
  freshState()
  openPage()
  sessionStorage.clear()
  state.longTerm.tz = 'Europe/Vienna'
  reachLocalRelay({})
  chat = newChat('Weather', { id: 'weather' })
  state.chats = { weather: chat, other: newChat('Other', { id: 'other' }) }
  state.currentChatId = 'weather'
  started = []
  const begun = new Set<string>()
  // A second start for the same message is noted with "again", which tells a run that was taken up
  // once more from a new firing with the same words.
  late.sendBackground81 = (chatId, words, messageId) => {
    const { id20 } = chat.messages.find((message) => message.id20 === messageId)!
    started.push(begun.has(id20!) ? `again ${words}` : words)
    begun.add(id20!)
    genStart(chatId).messageId20 = id20!
    return isAnswering(chatId)
  }
})
afterEach(() => {
  for (const id of Object.keys(state.chats)) while (newestGeneration(id)) genEnd81(newestGeneration(id)!)
  delete (late as Partial<typeof late>).sendBackground81
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

const daily = { kind: 'weekly', time: '07:00', days: [1, 2, 3, 4, 5, 6, 7] }
const keep = (rule: NonNullable<Reminder['rule']>, kind = 'task') =>
  keepReminder({ kind, text, rule, chatId: 'weather' }, kind)
const later = async (minutes: number) => {
  vi.setSystemTime(Date.now() + minutes * minute)
  await schedulerPoll20(chat)
}
/**
 * Needs an open generation and a message to reply to. The reply is pushed first, so the chat
 * already holds it when the generation ends.
 */
const answered = (failure = false) => {
  const content = failure ? 'That answer could not come through: it broke.' : 'Sunny.'
  const reply = { role: 'assistant' as const, content, ts: Date.now(), replyTo: chat.messages.at(-1)!.id20! }
  chat.messages.push({ ...reply, ...(failure && { failure: { kind: 'fault' as const } }) })
  genEnd81(newestGeneration('weather')!)
}

test('a routine runs once when its time has come, also after days without the app', async () => {
  await keep(daily)
  await later(20)
  expect(started).toEqual([])
  // From 06:50 to 07:20 three days later, 07:00 has passed four times, yet only one run may come
  // of it.
  await later(3 * 24 * 60 + 30)
  expect(started).toEqual([text])
  answered()
  await later(1)
  await later(60)
  expect(started).toEqual([text])
  await later(24 * 60)
  expect(started).toEqual([text, text])
})

test('one that has begun does not begin anew where the page was closed before it could say so', async () => {
  const { localId } = await keep(daily)
  const { nextTs = null } = reminderNamed(localId)!
  const open = fetch
  vi.stubGlobal('fetch', (address: string, options?: RequestInit) =>
    address.endsWith('/delivered') ? Promise.reject(new TypeError('offline')) : open(address, options),
  )
  await later(45)
  answered()
  // Puts the copy on this device back to what it was before the firing, as if the page had closed
  // too early to note it. The moment is due again by this copy, and still nothing may start.
  schedulerMirrorUpdate20(localId, { nextTs, postedFiredAt20: 0 })
  await later(1)
  expect(started).toEqual([text])
})

test('it runs in its own chat, whichever is open', async () => {
  await keep(daily)
  state.currentChatId = 'other'
  vi.setSystemTime(Date.now() + 45 * minute)
  // Polls with the open chat instead of through later, which would hand over the routine's own
  // chat and prove nothing.
  await schedulerPoll20(state.chats.other!)
  expect([started, isAnswering('weather'), isAnswering('other')]).toEqual([[text], true, false])
})

test('it waits for whoever types or waits for an answer, and makes room for a question', async () => {
  await keep(daily)
  const field = document.querySelector<HTMLTextAreaElement>('#promptInput')!
  field.value = 'Hm'
  // It is 07:15 and the routine is due, but the words in the field hold it back; after that the
  // open question in the other chat does.
  await later(45)
  field.value = ''
  const question = genStart('other')
  await later(1)
  expect(started).toEqual([])
  genEnd81(question)
  await later(1)
  expect(started).toEqual([text])
  // A question that begins during the routine's run ends that run. Once the question is over, the
  // same message starts again without another poll.
  const own = genStart('other')
  await vi.waitFor(() => expect(isAnswering('weather')).toBe(false))
  genEnd81(own)
  await vi.waitFor(() => expect(started).toEqual([text, `again ${text}`]))
})

test('a service that stays away leaves one failure in the chat', async () => {
  await keep(daily)
  for (const _ of [1, 2, 3]) {
    await later(24 * 60)
    answered(true)
  }
  expect(started).toHaveLength(3)
  // The routine's message and one failure. Three runs that each left both would make six.
  expect(chat.messages).toHaveLength(2)
})

test('a rule of the start comes once with each opening, and none with the one in which it was made', async () => {
  // Sets the start of the app at 06:30. The rule is made a minute later, so it is too young for
  // this start.
  await schedulerPoll20(chat)
  await later(1)
  await keep({ kind: 'startup' }, 'reminder')
  const told = () => chat.messages.filter(({ content }) => content.includes('⏰')).length
  await later(5)
  expect(told()).toBe(0)
  for (const times of [1, 2]) {
    // An emptied sessionStorage stands for a newly opened tab: the next poll takes its own time as
    // the start, and the poll five minutes later finds that start already told.
    sessionStorage.clear()
    await later(60)
    await later(5)
    expect(told()).toBe(times)
  }
})

test('an idle routine comes once in each time of quiet', async () => {
  await keep({ kind: 'idle', after_minutes: 30 }, 'reminder')
  const told = () => chat.messages.filter(({ content }) => content.includes('⏰')).length
  writeDeviceText('vexora-last-active20', String(Date.now()))
  await later(20)
  expect(told()).toBe(0)
  // These polls come after 40, 60 and 80 minutes of quiet. The first tells the firing meant for
  // minute 30; with no at_most_every_minutes, the next waits for new activity.
  for (const _ of [1, 2, 3]) await later(20)
  expect(told()).toBe(1)
  writeDeviceText('vexora-last-active20', String(Date.now()))
  await later(31)
  expect([told(), schedulerMirrorRead20().length]).toEqual([2, 1])
})
