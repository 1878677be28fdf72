/*
 * Runs a pasted code through the whole exchange: a task waits, takeCode finds it and puts a
 * question in the chat, and the answer decides whether the code can be peeked at. Each test starts
 * with one working task whose wait is already registered. takeCode stays pending until its
 * question is answered, so the tests start it, answer, and only then await it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { lvCodePeek107, lvCodeWaitMarker107, takeCode, waitForCode } from '#browser/task/codes'
import { lvActive32 } from '#browser/task/latest'
import { lvRt5 } from '#browser/task/runs'
import { invalidateLiveviewTask20, newRun } from '#browser/task/task-record'
import { resolveAsk74 } from '#chats/ask-once'
import { createChat } from '#chats/chat'
import { appendChatMessage20 } from '#chats/message'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { freshState } from '../../../tests/support/fresh-state'

let chat: Chat
let message: Message

beforeEach(() => {
  freshState()
  // Only Date is faked. The polling of vi.waitUntil needs real timers, or no question would ever
  // be answered.
  vi.useFakeTimers({ toFake: ['Date'] })
  chat = state.chats[createChat()]!
  message = appendChatMessage20(chat, { role: 'assistant', content: '', ts: 1 })
  // The store outlives a single test as it belongs to the module, so a random id keeps the key of
  // one test's wait apart from the others.
  message.lvTask = { jobId107: `job107-a-${Math.random()}`, status: 'working', host: 'mail.example' }
  lvActive32.set(chat.id, message)
  lvRt5.set(message, newRun())
  waitForCode(message)
})
afterEach(() => {
  invalidateLiveviewTask20(message)
  vi.useRealTimers()
})

/** Presses a button of the question that comes. */
async function answering(choice: string): Promise<void> {
  await vi.waitUntil(() => {
    const card = chat.messages.find(({ confirm74 }) => confirm74 && !confirm74.resolved)?.confirm74
    return card && resolveAsk74(card.id, choice)
  })
}

test('whoever finds the code late can still paste it, and is asked before it goes out', async () => {
  expect(lvCodeWaitMarker107()).toContain('on mail.example')
  // 900 seconds are more than the 600 that a wait lasts, so the store has dropped it. takeCode
  // registers it anew for the task that it finds by the chat.
  vi.setSystemTime(Date.now() + 900_000)
  expect(lvCodeWaitMarker107()).toBe('')
  const taken = takeCode(chat.id, ' 481516 ')
  await answering('share')
  expect([await taken, lvCodePeek107(message)]).toEqual([message, '481516'])
})

// The new job has neither a registered wait nor a codeWait74; its sign-in status has to be enough
// for takeCode to find it.
test('whoever signs in by hand can paste the code before they have said that they are done', async () => {
  invalidateLiveviewTask20(message)
  const { host } = message.lvTask!
  message.lvTask = { jobId107: 'job107-b', status: 'needs-you', wallKind77: 'sign-in', host }
  delete message.codeWait74
  lvActive32.set(chat.id, message)
  const taken = takeCode(chat.id, '552931')
  await answering('share')
  expect([await taken, lvCodePeek107(message)]).toEqual([message, '552931'])
})

// The message is quoted only if at least three words are left once the code is replaced. The first
// row has them; “it says …” has two, so the question goes straight on to its next sentence. The
// first row also writes the code with a space, and neither form may show up in the question.
test.each([
  ['Your code to sign the contract DataMax: 481 516', '“Your code to sign the contract DataMax: …”'],
  ['481516', 'Say yes only if'],
  ['it says 481516', 'Say yes only if'],
])('what a code is for is told in the words that it came with: %s', async (content, words) => {
  appendChatMessage20(chat, { role: 'user', content, ts: 2 }, 'typed')
  const taken = takeCode(chat.id, '481516')
  await answering('share')
  await taken
  const asked = chat.messages.at(-1)!.content
  const saved = 'The code goes only to that sign-in, once, and is never saved.'
  const isTold = [words, `Its message says: ${words}`].some((one) => asked.includes(`${saved} ${one}`))
  expect([isTold, asked.includes('481')]).toEqual([true, false])
})

// Refusing deletes the code but leaves the wait, which is why the marker still has something to
// tell.
test('a code that is not to be shared is forgotten, and another one can follow', async () => {
  const taken = takeCode(chat.id, '481516')
  await answering('cancel')
  expect([await taken, lvCodePeek107(message), message.codeWait74]).toEqual([null, '', { done: false }])
  expect(lvCodeWaitMarker107()).not.toBe('')
})

test('a task that has ended takes no code, not even one that was on its way', async () => {
  const taken = takeCode(chat.id, '481516')
  // The question has to be open before the task is ended. This way it is the second check in
  // takeCode, after the answer, that turns “share” into null.
  await vi.waitUntil(() => chat.messages.at(-1)?.confirm74)
  invalidateLiveviewTask20(message)
  await answering('share')
  expect([await taken, await takeCode(chat.id, '1234')]).toEqual([null, null])
  expect(lvCodeWaitMarker107()).toBe('')
})
