/*
 * Runs one hold from start to lapse on a fake clock, reading `chat.conv20` afresh after each step
 * because every transition puts a new record there.
 */
import { expect, test, vi } from 'vitest'
import { ensureConversationState20, releaseExpiredHold, transitionConversationState20 } from '#builder/conversation'
import { setBuildHold20 } from '#builder/job/hold-builds'
import { newChat } from '#chats/new-chat'

test('a hold takes back a permission, lapses after 90 seconds, and leaves a shown plan waiting', () => {
  vi.useFakeTimers()
  const chat = newChat()
  ensureConversationState20(chat).buildPermission20 = 'GRANTED'
  setBuildHold20(chat, true)
  expect([chat.conv20?.buildPermission20, chat.conv20?.stage, chat.buildHold]).toEqual(['NONE', 'HOLD', true])
  transitionConversationState20(chat, { stage: 'AWAITING_PLAN_APPROVAL' })
  // Exactly 90,000 ms on, the hold still stands, since `releaseExpiredHold` lets go only when the
  // clock is past `holdUntil20`.
  vi.advanceTimersByTime(90_000)
  releaseExpiredHold(chat)
  expect(chat.conv20?.holdBuilds).toBe(true)
  vi.advanceTimersByTime(1)
  releaseExpiredHold(chat)
  expect([chat.conv20?.holdBuilds, chat.conv20?.stage]).toEqual([false, 'AWAITING_PLAN_APPROVAL'])
  vi.useRealTimers()
})
