/*
 * Checks which of two tasks in one chat is meant by "stop", by an answer in words and by a card
 * that wants to show its page again. Both tasks are entered in order before each test, so Hotel is
 * the latest and Train goes on beside it. The tests then change status and questions on the
 * messages themselves, which the lookups read afresh at each call.
 */
import { beforeEach, expect, test } from 'vitest'
import { takeAnswer } from '#browser/task/ask-user'
import {
  canReopenLiveviewTask20,
  enterLatest,
  lvActive32,
  lvAskWaitForChat76,
  taskAtWork,
  tasksAtWork,
} from '#browser/task/latest'
import { createChat } from '#chats/chat'
import { appendChatMessage20 } from '#chats/message'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { freshState } from '../../../tests/support/fresh-state'

let chat: Chat
let first: Message
let second: Message

beforeEach(() => {
  freshState()
  // The map belongs to the module and would outlast a test. The list of begun tasks can't be
  // reached from here, but lookups by chat.id pass over other chats.
  lvActive32.clear()
  chat = state.chats[createChat()]!
  ;[first, second] = ['Train', 'Hotel'].map((instruction) => {
    const message = appendChatMessage20(chat, { role: 'assistant', content: '', ts: 1 })
    // isAtWork needs jobId107, and isLive needs sessionId.
    message.lvTask = { jobId107: instruction, status: 'working', sessionId: instruction, instruction }
    enterLatest(message, chat.id)
    return message
  }) as [Message, Message]
})

test('of two tasks in a chat “stop” means the latest, and then the other one', () => {
  expect(tasksAtWork(chat.id)).toEqual([second, first])
  expect([first, second].map((message) => canReopenLiveviewTask20(message))).toEqual([true, true])
  second.lvTask!.status = 'completed'
  expect(taskAtWork(chat.id)).toBe(first)
  first.lvTask!.status = 'completed'
  // Its session is still live, but the first task is neither the chat's latest nor at work any
  // more.
  expect([taskAtWork(chat.id), canReopenLiveviewTask20(first)]).toEqual([null, false])
})

test('an answer in words is for the latest task that asks, and the other is answered on its card', () => {
  const ask = (message: Message) => {
    const choices = [{ id: '1', label: 'Two' }]
    message.ask76 = { id: 'q', question: 'For how many?', choices, at: 1, done: false }
    message.lvTask!.status = 'needs-you'
  }
  ask(first)
  // The second is later but still "working", so it is passed over until it asks too.
  expect(lvAskWaitForChat76(chat.id)).toBe(first)
  ask(second)
  expect(lvAskWaitForChat76(chat.id)).toBe(second)
  expect(takeAnswer(first, '', '1')).toBe(true)
  expect([first.lvTask!.userNote77, second.ask76!.done]).toEqual(['For how many? — Two', false])
})
