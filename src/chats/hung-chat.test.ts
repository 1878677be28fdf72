/*
 * Moves a fake clock between the opening of a chat and `leaveHungChat`, which closes the chat only
 * if the note of its opening is still there and at least five seconds old.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { leaveHungChat } from '#chats/hung-chat'
import { state } from '#core/state'
import { says, showChat } from '../../tests/support/conversation'
import { freshState } from '../../tests/support/fresh-state'

beforeEach(() => {
  vi.useFakeTimers()
  freshState()
  localStorage.clear()
})

test('a chat that held up the page until it was given up stays closed at the next start, once', () => {
  const chat = showChat([says('user', 'Hi')])
  // The page stands still: no timer of it runs any more.
  vi.setSystemTime(Date.now() + 20_000)
  leaveHungChat()
  expect(state.currentChatId).toBeNull()
  state.currentChatId = chat.id
  // The first call has removed the note, so the same chat may open now.
  leaveHungChat()
  expect(state.currentChatId).toBe(chat.id)
})

// In the first two cases the note is gone, by its timer after 1000 ms or by `pagehide`. In the
// third it is there, but 500 ms are fewer than 5000.
test.each([
  ['has been opened', () => vi.advanceTimersByTime(20_000)],
  ['was left while it opened', () => window.dispatchEvent(new Event('pagehide'))],
  ['is just being opened in another tab', () => vi.setSystemTime(Date.now() + 500)],
])('one that %s opens as ever', (_, happens) => {
  const chat = showChat([says('user', 'Hi')])
  happens()
  leaveHungChat()
  expect(state.currentChatId).toBe(chat.id)
})
