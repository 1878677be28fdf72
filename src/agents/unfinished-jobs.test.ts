/*
 * Checks what happens after a restart to jobs that were still running and to reports not yet
 * delivered. A closed page is imitated by writing records straight into `state`, past the
 * functions that start jobs, so the module under test does not know them as its own. The checks
 * then show which chats get a message, which records are settled and that repeating a check tells
 * nobody twice.
 */
import { beforeEach, expect, test } from 'vitest'
import { r6OutboxFor20 } from '#agents/builds-in-step'
import type { SubagentJob } from '#agents/runtime/jobs'
import type { OutboxRow } from '#agents/runtime/outbox'
import {
  checkSurvivingSubagentJobs132,
  r6RecoverOutbox20,
  r6SettleSubJob20,
  r6StartSubJob20,
} from '#agents/unfinished-jobs'
import { takeBuild } from '#builder/job/lock'
import { newChat } from '#chats/new-chat'
import { countDevice } from '#core/device-store'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { freshState } from '../../tests/support/fresh-state'

beforeEach(() => {
  freshState()
  localStorage.clear()
})

const addChat = (more: Partial<Chat> = {}): Chat => {
  const chat = Object.assign(newChat(), more)
  state.chats[chat.id] = chat
  return chat
}

/** As a page that was closed has left them behind. */
const leave = (...jobs: object[]) => {
  // The whole list is replaced, and a job's own fields win over the two defaults. None of these
  // ids is in the module's map of running jobs, which is what makes them look left behind.
  state.r6SubagentJobs20 = jobs.map((job) => ({ state: 'running', recovery: {}, ...job }) as SubagentJob)
}

test('the newest hundred are kept, and only an end settles one', () => {
  state.chats = { c: newChat() }
  // One more than the limit of 100, so the first job loses its record while it still counts as
  // running.
  const jobs = Array.from({ length: 101 }, (_, place) => r6StartSubJob20('build', `Build: ${place}`, { chatId: 'c' }))
  expect(state.r6SubagentJobs20).toHaveLength(100)
  const last = jobs.at(-1)!
  expect(last).toMatchObject({ notificationId: `outbox-${last.id}`, recovery: { resumable: true, state: 'running' } })
  // The cast gets a state past the types that is no end. It has to be turned down and leave the
  // job running, or the settling as `failed` below would not work.
  expect(r6SettleSubJob20(last.id, 'running' as 'done')).toBeNull()
  expect(r6SettleSubJob20('sub-unknown', 'done')).toBeNull()
  expect(r6SettleSubJob20(last.id, 'failed')).toMatchObject({ state: 'failed', recovery: { state: 'failed' } })
  for (const { id } of jobs) r6SettleSubJob20(id, 'done')
  // Other tabs hear that it's over also of the one whose record has made room.
  expect(countDevice('vexora-turn:')).toBe(0)
})

test('what a closed app has left unfinished is told once, in its chat, and how it can go on', async () => {
  // A null `status` would mean a chat without a build job; a null `said` means that nobody is
  // told. The side conversation has a paused build beside it and still can't resume, since the
  // job's type is looked at first.
  const cases: [job: object, status: string | null, said: string | null][] = [
    [{ type: 'build', title: 'Build: Shop' }, 'paused', 'it didn’t finish. Say continue in this chat to pick it up.'],
    [
      { type: 'build', title: 'Build: Shop' },
      'abandoned',
      '“Build: Shop” was still running when the app closed — it didn’t finish.',
    ],
    [
      { type: 'subagent', title: 'Side conversation: Why?' },
      'paused',
      'It can’t resume from here — nothing was saved to continue from.',
    ],
    [{ type: 'build', title: 'Build: Shop' }, 'verifying', null],
  ]
  for (const [place, [job, status, said]] of cases.entries()) {
    const chat = addChat({ ...(status && { buildJob: { status } }) })
    leave({ id: `sub-${place}`, ...job, metadata: { chatId: chat.id } })
    // Both looks find the job running before either has settled it. The later one sees the change
    // after its wait and stops, and the third finds nothing running, so one message is left.
    await Promise.all([checkSurvivingSubagentJobs132(), checkSurvivingSubagentJobs132()])
    await checkSurvivingSubagentJobs132()
    // The `$` matters for the abandoned build: no offer to continue may follow its notice.
    expect(chat.messages.map(({ content }) => content)).toEqual(
      said ? [expect.stringMatching(new RegExp(`${said}$`))] : [],
    )
    // A build that is `verifying` is skipped and not settled, so its record goes on as `running`.
    expect(state.r6SubagentJobs20).toMatchObject([{ state: said ? 'cancelled' : 'running' }])
  }
  leave({ id: 'sub-silent', type: 'subagent', title: 'x', metadata: { chatId: 'deleted' } })
  // With the chat gone the record is still settled, or it would come up again at each start. It
  // counts as settled and as silent, but not as noticed.
  expect(await checkSurvivingSubagentJobs132()).toEqual({ noticed: 0, skipped: 0, settled: 1, silent: 1 })
})

test('a build that was finished after all, or goes on by itself, is not called unfinished', async () => {
  const chat = addChat({ buildJob: { status: 'done' } })
  leave({ id: 'sub-done', type: 'build', title: 'Build: Shop', metadata: { chatId: chat.id } })
  await checkSurvivingSubagentJobs132()
  const resumed = addChat({ buildJob: { status: 'paused' } })
  leave({ id: 'sub-on', type: 'build', title: 'Build: Shop', metadata: { chatId: resumed.id } })
  // A paused build would get a notice, but holding its lock makes it count as building. The record
  // is then settled without a word, so the look after the release finds nothing to tell either.
  const release = await takeBuild(resumed.id)
  await checkSurvivingSubagentJobs132()
  release?.()
  await checkSurvivingSubagentJobs132()
  expect([...chat.messages, ...resumed.messages]).toEqual([])
  expect(state.r6SubagentJobs20).toMatchObject([{ state: 'cancelled' }])
})

test('what runs in this page has not been left behind', async () => {
  const chat = addChat()
  // Started by the module itself, so its id is in the map of running jobs and the check passes
  // over it.
  const { id } = r6StartSubJob20('subagent', 'Side conversation: Why?', { chatId: chat.id })
  expect(await checkSurvivingSubagentJobs132()).toMatchObject({ settled: 0 })
  r6SettleSubJob20(id, 'done')
  expect(chat.messages).toEqual([])
  const before = [...state.r6SubagentJobs20]
  // A job of a temporary chat is handed back to its caller but never put on record.
  r6StartSubJob20('build', 'Build: a secret', { chatId: addChat({ ephemeral: true }).id })
  expect(state.r6SubagentJobs20).toEqual(before)
})

test('a report that was written down is posted after a restart, once', async () => {
  const [chat, outbox] = [addChat(), r6OutboxFor20()]
  const row = outbox.record('j1', { to: chat.id, kind: 'build-complete', text: 'Your app is ready.' })
  // Its chat does not exist, so posting throws `no-chat`. The row keeps that as its error and is
  // not counted.
  outbox.record('j2', { to: 'deleted', kind: 'build-complete', text: 'x' })
  expect(await r6RecoverOutbox20()).toBe(1)
  expect(chat.messages).toMatchObject([{ role: 'assistant', content: 'Your app is ready.', outboxId20: 'outbox-j1' }])
  expect(state.r6OutboxRows20).toMatchObject([{ state: 'delivered' }, { state: 'failed-delivery', error: 'no-chat' }])
  // The page was closed before the new state of the row had been stored.
  state.r6OutboxRows20 = [{ ...row, state: 'pending' } as OutboxRow]
  // The row counts as delivered again, yet no second message comes: the chat already has one with
  // this row's id, and `post` stops there.
  expect([await r6RecoverOutbox20(), chat.messages.length]).toEqual([1, 1])
})
