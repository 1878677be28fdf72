/*
 * Runs due reminders through the scheduler on a stopped clock and checks what the user sees:
 * messages in the chats, the banner above the chat, toasts, the run history and the approval list.
 * Many tests go through one helper that stores an hourly reminder, moves the clock to its first
 * time and looks twice, so a second message, question or history line would show up. All of them
 * share the global state and two chats, one open and one not, which are built anew before each
 * test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { newChat } from '#chats/new-chat'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { byId, findId } from '#kit/page'
import { createGoal104 } from '#memory/goals/goals'
import { setPerm105 } from '#rules/records/item-rules'
import { deliver } from '#schedule/deliver'
import { gates } from '#schedule/may-be-told'
import { type NewReminder, schedulerMirrorAdd20 } from '#schedule/reminders'
import { type Reminder, schedulerMirrorRead20, waitingAbove } from '#schedule/reminders-here'
import { schedulerLocalDue20 } from '#schedule/tell-what-is-due'
import { decideApproval105 } from '#settings/status/records'
import { freshState } from '../../tests/support/fresh-state'
import { openPage } from '../../tests/support/page'

const start = Date.parse('2026-06-10T12:00:00Z')
let [chat, other]: Chat[] = []

beforeEach(() => {
  // Only Date is faked. Real timers keep running, so vi.waitFor can still poll for what a click
  // changes a moment later.
  vi.useFakeTimers({ toFake: ['Date'], now: start })
  freshState()
  openPage()
  // Fixes the zone, so that hours written as text, such as quiet hours, mean the same on every
  // machine.
  state.longTerm.tz = 'UTC'
  ;[chat, other] = [newChat('Here'), newChat('Kitchen')]
  state.chats = { [chat.id]: chat, [other.id]: other }
  state.currentChatId = chat.id
})
afterEach(() => void vi.useRealTimers())

/** Keeps something for every hour, and looks twice after the first one. */
async function due(more: NewReminder = {}, before?: (reminder: Reminder) => unknown): Promise<Reminder> {
  // The interval puts the first time at 13:00 UTC, one hour after start. Fields in more replace
  // the defaults, and before gets the stored reminder while it isn't due yet, which is when a test
  // can set a permission by its localId.
  schedulerMirrorAdd20({ text: 'Tea', rule: { kind: 'interval', every_minutes: 60 }, ...more })
  before?.(schedulerMirrorRead20()[0]!)
  vi.setSystemTime(start + 3_600_000)
  await look()
  await look()
  return schedulerMirrorRead20()[0]!
}
/**
 * Looks with the first chat as the open one, whatever currentChatId says by then.
 */
const look = () => schedulerLocalDue20(chat!)
const buttonNamed = (name: string) =>
  Array.from(byId('dueElsewhere').querySelectorAll('button')).find(({ textContent }) => textContent === name)!
const overScreen = () => Array.from(document.querySelectorAll('.toast132 span'), ({ textContent }) => textContent)
const said = (one: Chat | undefined = chat) => one!.messages.map(({ content }) => content)
const runs = () => state.runs105.list.map(({ outcome, found }) => `${outcome}: ${found}`)
/**
 * 14:00, the hour after the one that falls due. A reminder that stands here is through with 13:00,
 * while one that is held still stands at 13:00.
 */
const next = start + 2 * 3_600_000

test('what is due is told once, and goes on to its next time', async () => {
  // No chat has the id "gone", so the gate for another chat lets the firing pass and it is told in
  // the open one.
  expect(await due({ chatId: 'gone' })).toMatchObject({ nextTs: next, delivered: false })
  expect([said(), runs()]).toEqual([['⏰ Reminder: Tea'], ['delivered: Tea']])
})

test('“Done” above the chat is for this time: it is told no more, and the next one comes', async () => {
  await due({ chatId: other!.id })
  buttonNamed('Done').click()
  await vi.waitFor(() => expect(findId('dueElsewhere')).toBe(null))
  // Looking with the other chat as the open one would tell what still waits there, so its empty
  // list of messages shows that “Done” has settled this time.
  await schedulerLocalDue20(other!)
  expect([said(other), schedulerMirrorRead20()]).toMatchObject([[], [{ done: false, nextTs: next }]])
  // Nothing new is there any more.
  expect(other!.hasNew76).toBeUndefined()
})

test('“Done” above the chat leaves the mark of an answer that nobody has seen', async () => {
  await due({ chatId: other!.id })
  // Makes the chat look changed after the reminder marked it, as an answer arriving there would.
  // “Done” may then clear the banner, but not the mark.
  Object.assign(other!, { updated: Date.now() + 1 })
  buttonNamed('Done').click()
  await vi.waitFor(() => expect(findId('dueElsewhere')).toBe(null))
  expect(other!.hasNew76).toBe(true)
})

test('what belongs to another chat waits there, in view until it is opened, and is said aloud when it is due', async () => {
  const speak = vi.fn(async () => ({ ok: false as const }))
  late.speakDeliveryText117 = speak
  byId('settings').classList.add('open')
  await due({ chatId: other!.id })
  expect(overScreen()).toEqual(['⏰ Reminder: Tea'])
  expect(speak.mock.calls).toEqual([['Reminder: Tea', { speak: false }]])
  // Neither chat has the message yet: the firing waits, and only the mark, the banner, the toast
  // and the voice tell of it.
  expect([said(), said(other), other!.hasNew76]).toEqual([[], [], true])
  expect(byId('dueElsewhere').textContent).toContain('⏰ Tea — it waits in “Kitchen”.')
  buttonNamed('Open').click()
  expect([state.currentChatId, findId('dueElsewhere')]).toEqual([other!.id, null])
  await schedulerLocalDue20(other!)
  // Opening the chat writes the message there, but the count of spoken calls stays at 1, since it
  // was said aloud when it fell due.
  expect([said(other), speak.mock.calls.length]).toEqual([['⏰ Reminder: Tea'], 1])
})

// The open chat gets its message in both rows. The toast comes on top only where settings cover
// that chat.
test.each([
  ['over a screen that hides its chat', 'settings', ['⏰ Reminder: Tea']],
  ['in its chat alone where that is in view', 'messages', []],
])('it is told once %s', async (_, open, told) => {
  byId(open).classList.add('open')
  await due({ chatId: chat!.id })
  expect([said(), overScreen()]).toEqual([['⏰ Reminder: Tea'], told])
})

test('it is told in the language of the reminder', async () => {
  await due({ text: 'Appeler le médecin pour la petite', chatId: other!.id })
  expect(byId('dueElsewhere').textContent).toContain('Appeler le médecin pour la petite — t’attend dans « Kitchen ».')
  expect(buttonNamed('Ouvrir')).toBeDefined()
  buttonNamed('Fermer').click()
})

test('whoever has closed it hears of the next time again', async () => {
  await due({ chatId: other!.id })
  buttonNamed('Close').click()
  await look()
  expect(findId('dueElsewhere')).toBe(null)
  // The same firing stays closed when looked at again at 13:00. At 14:00 the interval has come
  // round, and that brings the banner back.
  vi.setSystemTime(start + 2 * 3_600_000)
  await look()
  await vi.waitFor(() => expect(findId('dueElsewhere')).not.toBe(null))
})

test.each<[string, NewReminder, (reminder: Reminder) => unknown, string]>([
  ['a build', {}, () => Object.assign(chat!, { buildJob: { status: 'building' } }), 'deferred: a build is running'],
  [
    'quiet hours',
    { extra: { quietHours: '12:30-14:00' } },
    () => {},
    'deferred: held back by quiet hours (12:30-14:00)',
  ],
  [
    'a permission',
    {},
    ({ localId }) => setPerm105(state.perms105, localId, 'read', 'deny'),
    'skipped: blocked by a permission you set',
  ],
])('%s holds it back, and the history says so once', async (_, more, before, run) => {
  // A held firing keeps its time, here 13:00, so that it can still be told once nothing holds it.
  // That goes for the denied one too, though its history says “skipped”.
  expect((await due(more, before)).nextTs).toBe(start + 3_600_000)
  expect([said(), runs()]).toEqual([[], [run]])
})

test('nobody is reminded of a goal that is muted', async () => {
  const goal = createGoal104(state.goals104, { title: 'Run' }, start)
  // createGoal104 gives back a string instead of a goal when it makes none, so the test stops with
  // that text.
  if (typeof goal === 'string') throw new Error(goal)
  goal.muted = true
  // Muted means over and not held: the reminder moves on to 14:00 and keeps the decision that was
  // made about it.
  expect(await due({ goalId: goal.id })).toMatchObject({ nextTs: next, decision149: 'skip' })
  expect([said(), runs()]).toEqual([[], ['skipped: muted — you asked for quiet on this']])
})

test('a task that wants a yes is asked about once, and runs with it', async () => {
  late.schedulerRunNow20 = vi.fn(async () => ({ ok: true, error: '' }))
  late.schedulerMirrorRead20 = schedulerMirrorRead20
  const { localId } = await due({ kind: 'task' }, ({ localId }) => setPerm105(state.perms105, localId, 'read', 'ask'))
  expect(state.approvals105.list).toMatchObject([{ title: 'Run scheduled task "Tea"', status: 'pending' }])
  decideApproval105(state.approvals105, state.approvals105.list[0]!.id, 'allowed')
  expect(late.schedulerRunNow20).toHaveBeenCalledWith(localId)
  // The yes has already started the task, so this look tells nothing and only moves it on to
  // 14:00.
  await look()
  expect([schedulerMirrorRead20()[0]!.nextTs, said(), state.approvals105.list.length]).toEqual([next, [], 1])
  // The yes was given at 13:00 and doesn't cover 14:00, so a second question is asked then. At
  // 15:00 and 16:00 that one is still pending and is found again, which leaves two in the list,
  // the newest first.
  for (const hours of [2, 3, 4]) {
    vi.setSystemTime(start + hours * 3_600_000)
    await look()
  }
  // Nobody has answered, and nobody is to say yes three times.
  expect(state.approvals105.list.map(({ status }) => status)).toEqual(['pending', 'allowed'])
  // This yes comes at 16:00 and settles 14:00, 15:00 and 16:00 together, so the next time is
  // 17:00, start plus five hours.
  decideApproval105(state.approvals105, state.approvals105.list[0]!.id, 'allowed')
  await look()
  expect([schedulerMirrorRead20()[0]!.nextTs, state.approvals105.list.length]).toEqual([start + 5 * 3_600_000, 2])
})

test('a reminder that wants a yes is told with it', async () => {
  await due({}, ({ localId }) => setPerm105(state.perms105, localId, 'read', 'ask'))
  expect(said()).toEqual([])
  decideApproval105(state.approvals105, state.approvals105.list[0]!.id, 'allowed')
  // Unlike a task, a reminder has done nothing with the yes itself. The first look tells it, and
  // the second must add nothing.
  await look()
  await look()
  expect([said(), state.approvals105.list.length]).toEqual([['⏰ Reminder: Tea'], 1])
})

test('a post that is out is told, whatever is permitted by then', async () => {
  const firing = {
    id: 'p1',
    kind: 'publish',
    text: 'Ice',
    chatId: '',
    firedAt: start,
    isRelayThere: false,
    entry: null,
  }
  // With “ask”, any other kind would wait for an answer here. The permission gate lets a publish
  // firing through before it reads the level.
  setPerm105(state.perms105, 'p1', 'read', 'ask')
  await deliver({ ...firing, result: 'Published to Instagram (post p1).' }, chat!)
  expect([said(), state.approvals105.list]).toEqual([['Published to Instagram (post p1).'], []])
})

test('a device whose clock is behind asks once as well', async () => {
  setPerm105(state.perms105, 't1', 'read', 'ask')
  const firing = {
    id: 't1',
    kind: 'say',
    text: 'Tea',
    chatId: '',
    firedAt: start + 60_000,
    isRelayThere: true,
    entry: null,
  }
  const permission = gates.find(({ name }) => name === 'permission')!
  // The firing is a minute ahead of this device. The first call records a question, and the second
  // finds it pending and adds none.
  expect([1, 2].map(() => permission.stops(firing, chat!))).toEqual(['waits', 'waits'])
  expect(state.approvals105.list).toHaveLength(1)
})

test('of a week of evenings that were missed, the last one is told, here as well as above another chat', async () => {
  // Three single reminders that share a set, so a later evening can stand for the earlier ones.
  // Each chat gets a set of its own, and neither overtakes the other.
  const evenings = (chatId: string, set: string) => {
    for (const day of [10, 11, 12])
      schedulerMirrorAdd20({
        ...{ text: `Pill of ${set}`, chatId, extra: { set } },
        rule: { kind: 'once', at: { y: 2026, mo: 6, d: day, h: 21, mi: 0 } },
      })
  }
  evenings(chat!.id, 'Ann')
  evenings(other!.id, 'Ben')
  // Noon on 15 June, when the evenings of the 10th, 11th and 12th have all passed. Only the 12th
  // is left to tell in each set.
  vi.setSystemTime(start + 5 * 86_400_000)
  await look()
  expect(said()).toEqual([expect.stringContaining('Pill of Ann')])
  expect(waitingAbove(chat!.id)).toMatchObject([{ text: 'Pill of Ben', nextTs: Date.parse('2026-06-12T21:00:00Z') }])
})

test('the pill of the morning is told though that of the evening has come since', async () => {
  for (const h of [8, 21])
    schedulerMirrorAdd20({
      ...{ text: `Pill`, chatId: chat!.id, extra: { set: 'pills' } },
      rule: { kind: 'weekly', days: [1, 2, 3, 4, 5, 6, 7], time: `${h}:00`.padStart(5, '0') },
    })
  // Midnight after 11 June: 08:00 has passed once and 21:00 twice. Two messages are expected,
  // since the two hours share text and set but are separate weekly reminders.
  vi.setSystemTime(start + 36 * 3_600_000)
  await look()
  expect(said()).toHaveLength(2)
})
