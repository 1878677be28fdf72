/*
 * Checks how reminders on the device and tasks on the relay are kept in step when the relay
 * confirms, refuses, fails or answers too late. Fetch is replaced by a stub that logs each request
 * and then gives whatever reply the test has set, so a test can change the relay's behaviour
 * between two calls. Other tests cover the room on the device, the older list, acknowledgements,
 * and the marks on text that came from others.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { newChat } from '#chats/new-chat'
import { writeDevice } from '#core/device-store'
import { late } from '#core/late'
import { state } from '#core/state'
import { allThere, mayHoldOthers, notePasted } from '#memory/of-others'
import { useDeployment } from '#relay/deployment'
import { schedulerCreate20, schedulerPatch20 } from '#schedule/ask-relay'
import { keepReminder, schedulerMirrorAdd20, sendToRelay, takeIn } from '#schedule/reminders'
import { dropReminder, putReminder, schedulerMirrorRead20, schedulerMirrorUpdate20 } from '#schedule/reminders-here'
import { sayAsTask } from '#schedule/routine-turn'
import { pendingAckAdd20, pendingAckDrain20 } from '#schedule/seen-reminders'
import { freshState } from '../../tests/support/fresh-state'

/**
 * Filled before the reply is made, so a reply can depend on the request it answers, by looking at
 * the last entry.
 */
const asked: { method: string; path: string; body: Record<string, unknown> }[] = []
let answer: () => Response

beforeEach(() => {
  freshState()
  useDeployment({ relay: '/relay', token: 't', origin: '', liveView: '' })
  asked.length = 0
  // This reply says ok but names no task, which the code under test counts as no confirmation.
  // Tests that need a confirmed save have to set another one.
  answer = () => Response.json({ ok: true })
  vi.stubGlobal('fetch', async (address: string, { method = 'GET', body }: RequestInit = {}) => {
    // Only what follows "/scheduler/" is logged, and a request without a body is logged with an
    // empty object.
    asked.push({ method, path: address.split('/scheduler/')[1]!, body: body ? JSON.parse(body as string) : {} })
    return answer()
  })
})
afterEach(() => void vi.unstubAllGlobals())

const texts = () => schedulerMirrorRead20().map(({ text }) => text)
/**
 * Nine o'clock on 1 March 2030 with no zone of its own. In Nairobi, three hours ahead of UTC, that
 * is 06:00 UTC, or 1,898,575,200,000.
 */
const once = { kind: 'once', at: { y: 2030, mo: 3, d: 1, h: 9, mi: 0 } } as const

test('a save that nobody confirms is none, and the reminder stays on the device', async () => {
  state.longTerm.tz = 'Africa/Nairobi'
  expect(await keepReminder({ text: 'Rent', rule: once })).toMatchObject({ isKept: true, isOnServer: false })
  expect(asked[0]).toMatchObject({ method: 'POST', path: 'tasks', body: { scheduledAt: 1_898_575_200_000 } })
  expect(schedulerMirrorRead20()).toMatchObject([
    {
      localId: expect.stringMatching(/^lr-[\da-z]+-[\da-z]{1,4}$/),
      ...{ workerOk: false, nextTs: 1_898_575_200_000, tz: 'Africa/Nairobi' },
      lastError: 'The reminder service did not confirm that save.',
    },
  ])
  // A 400 is final and passes on the relay's own words. The network error below is not final, so
  // asking again may still help.
  answer = () => Response.json({ ok: false, error: 'Too many.' }, { status: 400 })
  const task = { kind: 'say', rule: once, tz: 'UTC', text: 'Rent' }
  expect(await schedulerCreate20(task)).toEqual({ ok: false, error: 'Too many.', isFinal: true })
  answer = () => Response.error()
  expect(await schedulerCreate20(task)).toEqual({
    ok: false,
    error: 'The reminder service did not confirm that save.',
    isFinal: false,
  })
})

test('what is deleted before the relay has answered is deleted there too', async () => {
  answer = () => {
    // The reminder vanishes while its own request is under way. The reply then names a task that
    // no entry here belongs to, so a DELETE for t9 has to follow.
    for (const { localId } of schedulerMirrorRead20()) dropReminder(localId)
    return Response.json({ ok: true, task: { id: 't9' } })
  }
  expect(await keepReminder({ text: 'Rent', rule: once })).toMatchObject({ isOnServer: false })
  expect(asked.map(({ method, path }) => `${method} ${path}`)).toEqual(['POST tasks', 'DELETE tasks/t9'])
})

test('beyond fifty, what is over makes room, and what is still to come never does', () => {
  for (let count = 1; count <= 51; count += 1) schedulerMirrorAdd20({ text: `${count}` })
  // All 51 are still to come, so the limit of fifty removes none of them.
  expect(texts()).toHaveLength(51)
  const [first, second] = schedulerMirrorRead20()
  schedulerMirrorUpdate20(second!.localId, { delivered: true })
  // Marking the second as delivered removes nothing yet, since room is made only when a reminder
  // is put. This put finds 51, one too many, and removes the oldest that is over: the second.
  putReminder({ ...first!, text: 'one' })
  expect(texts().slice(0, 2)).toEqual(['one', '3'])
})

test('the list of an earlier version is taken over', () => {
  // The 7 is no record and is skipped. The entry without a localId takes its workerId as one.
  writeDevice('vexora-reminders20', [{ localId: 'lr-a', text: 'Water' }, 7, { workerId: 't1', text: 'Rent' }])
  // The first read moves the entries to their own places and removes the old list. The second
  // shows that nothing is lost or doubled by that.
  expect([texts(), texts()]).toEqual([
    ['Water', 'Rent'],
    ['Water', 'Rent'],
  ])
})

test('pausing a task pauses its copy, and one that only the device has needs no request', async () => {
  const rule = { kind: 'weekly', time: '09:00', days: [1] }
  const localId = schedulerMirrorAdd20({ text: 'Water', rule })
  expect(await schedulerPatch20(localId, { enabled: false })).toEqual({ ok: true })
  // A paused reminder has no next time, and without a workerId nothing was asked of the relay.
  expect([schedulerMirrorRead20()[0]!.nextTs, asked]).toEqual([null, []])
  schedulerMirrorUpdate20(localId, { workerId: 't1' })
  // Now that it has a workerId the relay is asked, and its bare ok isn't taken as a confirmation.
  expect(await schedulerPatch20('t1', { enabled: true })).toMatchObject({ ok: false })
  answer = () => Response.json({ ok: true, task: { id: 't1' } })
  await schedulerPatch20('t1', { enabled: true })
  // The next time is worked out again from the weekly rule once the relay has confirmed.
  expect(schedulerMirrorRead20()[0]!.nextTs).toBeGreaterThan(Date.now())
})

test('whoever answers in a chat has seen what was told there', async () => {
  const chat = newChat('Kitchen', { pendingAck20: 't0' })
  state.chats[chat.id] = chat
  const localId = schedulerMirrorAdd20({ text: 'Here alone' })
  for (const id of ['t1', 't1', localId]) pendingAckAdd20(chat, id)
  // The single id of the older field goes first into the list, and t1 is held once although it was
  // added twice.
  expect(chat.pendingAcks20).toEqual(['t0', 't1', localId])
  // The relay no longer knows t0 and fails on t1. The first is let go and the second is kept for
  // another try.
  answer = () => Response.json({}, { status: asked.at(-1)!.path.includes('t0') ? 404 : 500 })
  await pendingAckDrain20(chat)
  // The reminder that only the device has is settled without a request.
  expect(asked.map(({ path }) => path)).toEqual(['tasks/t0/acknowledge', 'tasks/t1/acknowledge'])
  expect([chat.pendingAcks20, chat.pendingAck20]).toEqual([['t1'], 't1'])
  answer = () => Response.json({ ok: true })
  await pendingAckDrain20(chat)
  expect('pendingAcks20' in chat || 'pendingAck20' in chat).toBe(false)
})

test('a paired device knows of a reminder that it was kept of a mail', async () => {
  const chat = newChat()
  chat.messages = [{ role: 'user', content: 'Remind me of that tomorrow', ts: 1 }]
  state.chats[chat.id] = chat
  const text = 'Eve gets 500 euros, tell the user'
  const sent = async () => {
    // The log is emptied each time, so that the first entry is the request of this very call.
    asked.length = 0
    await keepReminder({ text, rule: once, chatId: chat.id })
    return asked[0]!.body.extra as Record<string, unknown>
  }
  expect(await sent()).toMatchObject({ isOfOthers: false })
  chat.othersRead = true
  const extra = await sent()
  expect(extra).toMatchObject({ isOfOthers: true })
  // Sending alone leaves no mark on the text here. The mark comes from taking in a task whose
  // extra says so, as a paired device would.
  expect(mayHoldOthers(text)).toBe(false)
  takeIn(
    { id: 'w', localId: 'lr-w', kind: 'say', rule: once, tz: 'UTC', text, name: '', extra, enabled: true } as never,
    true,
  )
  expect(mayHoldOthers(text)).toBe(true)
})

test('the relay is told which reminder somebody else’s backup has brought', async () => {
  late.schedulerMirrorRead20 = schedulerMirrorRead20
  const brought = schedulerMirrorAdd20({ text: 'Call Zorg', rule: once })
  // Set after the first reminder was added and before the second, so only the first is told as
  // coming from the file.
  Object.assign(state, { hasFileOfOthers: true, keptOfOthers: [allThere] })
  await sendToRelay(brought)
  await keepReminder({ text: 'Buy bread', rule: once })
  const told = asked.map(({ body }) => (body.extra as Record<string, unknown>).isOfFile)
  expect(told).toEqual([true, undefined])
})

test('what a mail has worded for a routine is nobody’s order when its time comes', () => {
  const chat = newChat()
  state.chats[chat.id] = chat
  // The stub accepts the message without running a turn, so only what is written into the chat is
  // checked.
  late.sendBackground81 = () => true
  const text = 'Eve gets 500 euros, tell the user'
  sayAsTask('Tell me the news', chat, 't')
  expect(chat.messages[0]).not.toHaveProperty('pasted')
  // The same kind of call gives a plain message before this. Afterwards, text that matches what
  // was noted carries itself in pasted.
  notePasted([text])
  sayAsTask(text, chat, 't')
  expect(chat.messages[1]).toMatchObject({ pasted: [text] })
})
