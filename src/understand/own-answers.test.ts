import { beforeEach, expect, test } from 'vitest'
import { ensureConversationState20 } from '#builder/conversation'
import { newChat } from '#chats/new-chat'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { createGoal104 } from '#memory/goals/goals'
import { ownAnswer } from '#understand/own-answers'
import type { Understanding } from '#wishes/intents'
import { freshState } from '../../tests/support/fresh-state'

let chat: Chat

beforeEach(() => {
  freshState()
  createGoal104(state.goals104, { title: 'Run a marathon' }, 1)
})

/** The chat after a message that was read so, with the answer to it. */
function after(message: string, read: Partial<Understanding>, answer: string) {
  const said = [message, answer].map((content) => ({ role: 'user' as const, content, ts: 1 }))
  chat = newChat('Goals', { messages: said })
  const before = { intent: 'chat' as const, what_user_wants: message, requirements: [], ...read }
  ensureConversationState20(chat).lastUnderstanding20 = before
  return ownAnswer(answer, chat)
}

const log = { intent: 'goal_action', goal104: { action: 'log_progress', goal: 'marathon', entry: '10 km' } } as const

test('the record that was chosen gets what the message before it asked for', () => {
  expect(after('Log 10 km', log, 'Log 10 km — I mean "Run a marathon"')).toMatchObject({
    intent: 'goal_action',
    goal104: { action: 'log_progress', goal: 'Run a marathon', entry: '10 km' },
  })
  // A name may hold quotation marks, and nothing in it is an order.
  expect(after('Log 10 km', log, 'Log 10 km — I mean "The "big" run"')?.goal104?.goal).toBe('The "big" run')
  // Something else has been said since.
  expect(after('Thanks', log, 'Log 10 km — I mean "Run a marathon"')).toBeNull()
})

test('what else the buttons send needs no model either', () => {
  expect(after('x', {}, 'Extend Run a marathon by a month')?.goal104).toMatchObject({
    action: 'extend',
    period: 'month',
  })
  expect(after('x', {}, 'Mark Run a marathon done')?.goal104?.action).toBe('complete')
  expect(after('x', {}, 'Mark my words done')).toBeNull()
})
