/*
 * Checks, on a faked clock, the wait for a late answer and the closing of a page left idle. The
 * helpers put a task into a chat message, kept in one shared variable, and replace the worker's
 * snapshot with text that depends on the seconds gone by. Each test starts the wait or arms the
 * timer first, then moves the clock, and only then looks at the outcome.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { putOnScreen } from '#browser/live/session'
import * as worker from '#browser/run/act'
import { listLiveSessions, updateSession } from '#browser/sessions'
import { lvCloseTaskSession14, lvVerifyPoll19 } from '#browser/task/closing'
import { goalOf, pageOf, runOf, saying } from '#browser/task/judging.fixture'
import type { BrowserTask, Run } from '#browser/task/record'
import { lvRt5 } from '#browser/task/runs'
import { createChat } from '#chats/chat'
import { appendChatMessage20 } from '#chats/message'
import type { Message } from '#core/records'
import { state } from '#core/state'
import { lvPost5 } from '#relay/live-view'
import { freshState } from '../../../tests/support/fresh-state'

vi.mock('#relay/live-view', () => ({ lvPost5: vi.fn(async () => ({ ok: true })) }))

let message: Message

beforeEach(() => {
  freshState()
  // Date has to move along with the timers, as the code under test compares `Date.now()` with its
  // own deadlines.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
})
afterEach(() => vi.useRealTimers())

/**
 * A second call replaces `message`, so a test with two tasks must keep the first one itself. What
 * is passed in `more` wins over the defaults.
 */
function begin(more: Partial<BrowserTask>, run?: Run): Message {
  const chat = state.chats[state.currentChatId ?? createChat()]!
  message = appendChatMessage20(chat, { role: 'assistant', content: '', ts: Date.now() })
  message.lvTask = { host: 'shop.example', jobId107: 'job107-a-b', status: 'working', goals: [], ...more }
  if (run) lvRt5.set(message, run)
  return message
}

/** What the page says at which second. */
function says(pages: [number, string][]): { looks: number } {
  // Seconds count from this call. The pages must stand in rising order and begin at 0, or the
  // first look finds none and throws.
  const start = Date.now()
  const seen = { looks: 0 }
  vi.spyOn(worker, 'lvAct102').mockImplementation(async () => {
    seen.looks += 1
    const text = pages.findLast(([second]) => Date.now() - start >= second * 1000)![1]
    return { ok: true, snapshot: pageOf(text) } as never
  })
  return seen
}

const answered = (): Partial<BrowserTask> => ({
  instruction: 'Ask what a red lamp costs',
  taken: ['Sent?'],
  goals: [goalOf('Read the answer', saying('39 euros'))],
})

// The looks fall at 0 and 4 seconds, then every 1.2 once the page rests. The ninth comes at 12.4,
// so a mere count of looks would give up too early. While the page shows only the question the
// limit is 32 seconds, and the look at 20.8 finds the price.
test('an answer that takes twenty seconds is still heard', async () => {
  const run = runOf('type What does a red lamp cost?', 'key Enter')
  says([
    [0, 'What does a red lamp cost?'],
    [20, 'What does a red lamp cost?\nA red lamp costs 39 euros.'],
  ])
  // Not awaited yet: the wait pauses on a faked timer, and would hang until the clock is moved.
  const isProved = lvVerifyPoll19(begin({ ...answered() }, run), run)
  await vi.advanceTimersByTimeAsync(25_000)
  expect(await isProved).toBe(true)
  expect(message.lvTask!.lines).toContain('Waiting for the answer to appear…')
})

// The usual window allows four looks, here at 0, 3.5, 4.5 and 5.5 seconds.
test('where nothing was sent the wait is short, and Stop ends any', async () => {
  const seen = says([[0, 'Lamps']])
  const run = runOf('click Lamps')
  const start = Date.now()
  const isProved = lvVerifyPoll19(begin({ ...answered(), taken: [] }, run), run)
  await vi.advanceTimersByTimeAsync(60_000)
  expect([await isProved, seen.looks]).toEqual([false, 4])
  expect(message.lvTask!.lines ?? []).not.toContain('Waiting for the answer to appear…')
  const other = runOf('type What does a red lamp cost?', 'key Enter')
  const isHeard = lvVerifyPoll19(begin({ ...answered() }, other), other)
  await vi.advanceTimersByTimeAsync(1000)
  // The flag ends the loop and the abort ends the pause of four seconds. The clock stands still
  // from here, so without the abort the wait would never return.
  other.stopped = true
  other.stop.abort()
  expect(await isHeard).toBe(false)
  expect(start).toBeLessThan(Date.now())
})

function openFor(more: Partial<BrowserTask>): Message {
  const session = { targetId: null, engine: 'local', title: '', viewUrl: '', mintedAt: 1, profile: 'shared' }
  putOnScreen({ ...session, sessionId: 's1', url: 'https://shop.example/' })
  return begin({ status: 'completed', sessionId: 's1', ...more })
}

const minutes = (count: number) => vi.advanceTimersByTimeAsync(count * 60_000)

// The timer fires at minute 10, finds the page used two minutes before, and is set again for the
// eight that are left. It closes at minute 18, between the looks at 16 and 19.
test('a page that nobody has used for ten minutes after its task is closed', async () => {
  lvCloseTaskSession14(openFor({}))
  await minutes(8)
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

// The first timer gives way to another live task with the same session and isn't set again. The
// second finds its own task still working.
test('a page that a newer task has taken over stays, and so does one whose task is at work again', async () => {
  lvCloseTaskSession14(openFor({}))
  const first = message
  begin({ sessionId: 's1' })
  await minutes(30)
  expect([listLiveSessions().length, first.lvTask!.ended]).toEqual([1, undefined])
  lvCloseTaskSession14(message)
  await minutes(30)
  expect(listLiveSessions()).toHaveLength(1)
})
