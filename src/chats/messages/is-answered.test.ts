/*
 * Checks which messages count as the reply to a question, and what is cleared away when a question
 * is asked anew. Each row of the table changes one plain assistant message that follows the
 * question `m1`, so the outcome hangs on the fields of that row alone. The second test replaces
 * the approvals in the shared `state` and reads them back from there.
 */
import { expect, test } from 'vitest'
import { dropOpenQuestions, turnAlreadyReplied81 } from '#chats/messages/is-answered'
import { newChat } from '#chats/new-chat'
import type { Approval, Message } from '#core/records'
import { state } from '#core/state'

/**
 * Unresolved, and of a kind that doesn't begin with `which-`: whether it is an open question
 * depends on `toKeep` alone.
 */
const card = { id: 'a1', kind: 'keep-read', buttons: [], resolved: '' }
const toKeep = {
  order: { intent: 'chat' as const, what_user_wants: '', requirements: [] },
  clause: 'Note it',
  what: 'Bring a towel',
}

test.each<[what: string, message: Partial<Message>, isReply: boolean]>([
  ['an answer', {}, true],
  ['an answer to another message', { turnId177: 'other' }, false],
  ['a finished build', { buildDone: true }, false],
  ['a build that could not finish', { buildJobId20: 'j1' }, false],
  ['a card whose page went while it was read', { decision158: { pending: true } }, false],
  ['a word on what happens', { narration76: true }, false],
  ['a card that keeps something at any time', { confirm74: card, toKeep }, true],
  [
    'a card before the answer to what was asked besides',
    { confirm74: card, toKeep: { ...toKeep, isBeforeAnswer: true } },
    false,
  ],
])('a message is taken up again after a reload unless it has its reply: %s', (_, message, isReply) => {
  const question: Message = { role: 'user', content: 'Why?', ts: 1, id20: 'm1' }
  // The message has no `turnId177` unless the row gives one, and then counts as part of the turn
  // of `m1`.
  const chat = Object.assign(newChat(), {
    messages: [question, { role: 'assistant', content: 'Here.', ts: 2, id20: 'm2', ...message } as Message],
  })
  expect(turnAlreadyReplied81(chat, 'm1')).toBe(isReply)
})

test('a question that is asked anew after a reload waits once, also on the Status screen', () => {
  const question: Message = { role: 'user', content: 'Book it', ts: 1, id20: 'm1' }
  const asks = { role: 'assistant', content: 'Shall I?', ts: 2, confirm74: { ...card, approvalId: 'p1' } } as Message
  const chat = Object.assign(newChat(), { messages: [question, asks] })
  // Both are pending, so only the link from the card to `p1` decides which one goes.
  state.approvals105.list = ['p1', 'p2'].map((id) => ({ id, status: 'pending' }) as Approval)
  dropOpenQuestions(chat, 'm1')
  expect(chat.messages).toEqual([question])
  expect(state.approvals105.list.map(({ id }) => id)).toEqual(['p2'])
})
