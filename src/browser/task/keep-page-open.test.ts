/*
 * Checks on a fake clock when the page of an ended task is closed and when it has to stay. Each
 * test puts session s1 on screen, attaches a task to a new message, arms the idle timer and lets
 * minutes pass. The helpers share `message`, which holds the one begun last.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { putOnScreen } from '#browser/live/session'
import { listLiveSessions, updateSession } from '#browser/sessions'
import { lvCloseTaskSession14 } from '#browser/task/keep-page-open'
import type { BrowserTask } from '#browser/task/task-record'
import { createChat } from '#chats/chat'
import { appendChatMessage20 } from '#chats/message'
import type { Message } from '#core/records'
import { state } from '#core/state'
import { lvPost5 } from '#relay/live-view'
import { freshState } from '../../../tests/support/fresh-state'

// Vitest hoists this above the imports, so the closing code gets the fake post and no request goes
// out.
vi.mock('#relay/live-view', () => ({ lvPost5: vi.fn(async () => ({ ok: true })) }))

let message: Message

beforeEach(() => {
  freshState()
  // Date has to move together with the timers, since closeIdle compares Date.now() with the
  // session's last use.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
})
afterEach(() => vi.useRealTimers())

function begin(more: Partial<BrowserTask>): Message {
  const chat = state.chats[state.currentChatId ?? createChat()]!
  message = appendChatMessage20(chat, { role: 'assistant', content: '', ts: Date.now() })
  message.lvTask = { host: 'shop.example', jobId107: 'job107-a-b', status: 'working', goals: [], ...more }
  return message
}

function openFor(more: Partial<BrowserTask>): Message {
  const session = { targetId: null, engine: 'local', title: '', viewUrl: '', mintedAt: 1, profile: 'shared' }
  putOnScreen({ ...session, sessionId: 's1', url: 'https://shop.example/' })
  return begin({ status: 'completed', sessionId: 's1', ...more })
}

/**
 * The async form also lets promises settle between timers.
 */
const minutes = (count: number) => vi.advanceTimersByTimeAsync(count * 60_000)

test('a page that nobody has used for ten minutes after its task is closed', async () => {
  lvCloseTaskSession14(openFor({}))
  await minutes(8)
  // Use at minute 8 makes the timer of minute 10 find two idle minutes and arm itself for the
  // remaining eight. So the page is still there at minute 16 and goes at minute 18.
  updateSession('s1', { lastAction: 'click' })
  await minutes(8)
  expect(listLiveSessions()).toHaveLength(1)
  await minutes(3)
  expect([listLiveSessions(), message.lvTask]).toMatchObject([
    [],
    { status: 'completed', ended: true, sessionClosed14: true },
  ])
  expect(lvPost5).toHaveBeenCalledWith('/close', { sessionId: 's1' }, expect.anything())
})

test('a page that a newer task has taken over stays, and so does one whose task is at work again', async () => {
  lvCloseTaskSession14(openFor({}))
  // Kept now, because the next begin() replaces `message`.
  const first = message
  // Same session, but status "working": the first task's timer sees that another live task holds
  // s1 and gives up without arming again.
  begin({ sessionId: 's1' })
  await minutes(30)
  expect([listLiveSessions().length, first.lvTask!.ended]).toEqual([1, undefined])
  // This task is still at work when its own timer fires, so that one closes nothing either.
  lvCloseTaskSession14(message)
  await minutes(30)
  expect(listLiveSessions()).toHaveLength(1)
})
