import { beforeEach, expect, test, vi } from 'vitest'
import { clearChatNew76, markChatNew76, markSeen, newDotHtml149 } from '#chats/lists/unseen'
import { newChat } from '#chats/new-chat'
import { readState } from '#core/seen-replies'
import { state } from '#core/state'
import { freshState } from '../../../tests/support/fresh-state'

beforeEach(() => {
  freshState()
  state.chats = { open: newChat('Open', { id: 'open' }), other: newChat('Other', { id: 'other' }) }
  state.currentChatId = 'open'
  Object.assign(readState, { cleared: {}, dirty: false })
})

test('a mark only gets worse, and keeps its time', () => {
  vi.spyOn(Date, 'now').mockReturnValueOnce(5)
  const outcomes = ['odd', 'empty', 'success', 'failure', 'empty']
  expect(outcomes.map((outcome) => markChatNew76('other', outcome))).toEqual([true, true, false, true, false])
  expect(state.chats.other).toMatchObject({ hasNew76: true, unreadAt76: 5, newOutcome149: 'failure' })
  expect(newDotHtml149(state.chats.other!).text).toContain('aria-label="A reply failed"')
})

test('the open chat and a missing one are never marked', () => {
  expect([markChatNew76('open', 'success'), markChatNew76('nowhere', 'success')]).toEqual([false, false])
  expect(newDotHtml149(state.chats.open!).text).toBe('')
})

test('what was seen here is told to the other devices', () => {
  markChatNew76('other', 'success')
  expect([clearChatNew76('other'), clearChatNew76('other'), clearChatNew76('nowhere')]).toEqual([true, false, false])
  expect(state.chats.other).not.toHaveProperty('unreadAt76')
  expect(readState).toEqual({ cleared: { other: expect.any(Number) }, dirty: true })
})

test('a failure counts as seen once the chat was opened', () => {
  markSeen(state.chats.other!)
  expect(state.chats.other!.attentionSeen172).toBe(true)
})
