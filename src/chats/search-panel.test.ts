/*
 * Checks, with a false clock and a mocked announcer, that quick typing leads to a single
 * announcement.
 */
import { expect, test, vi } from 'vitest'
import { searchEverywhere } from '#chats/search-panel'
import { announce } from '#kit/announce'
import { says, showChat } from '../../tests/support/conversation'
import { freshState } from '../../tests/support/fresh-state'

vi.mock('#kit/announce')

test('how many are found is heard once, when nothing more is typed', async () => {
  vi.useFakeTimers()
  freshState()
  showChat([says('user', 'Why is the sky blue?'), says('assistant', 'Air scatters blue light.')])
  // No time passes between the three, so only the last text is announced; both messages hold
  // "blue".
  for (const text of ['b', 'bl', 'blue']) searchEverywhere(text)
  await vi.advanceTimersByTimeAsync(3000)
  expect(vi.mocked(announce).mock.calls).toEqual([['2 results']])
})
