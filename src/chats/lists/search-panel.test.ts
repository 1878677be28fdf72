/*
 * Checks that typing three texts in quick succession leads to a single announcement, of the last
 * count, in the language of the conversation.
 */
import { expect, test, vi } from 'vitest'
import { searchEverywhere } from '#chats/lists/search-panel'
import { announce } from '#kit/announce'
import { says, showChat } from '../../../tests/support/conversation'
import { everyTongue } from '../../../tests/support/every-tongue'
import { freshState } from '../../../tests/support/fresh-state'

vi.mock('#kit/announce')

// In the Spanish row just the question holds "blue", hence 1 and the singular.
test.each([
  ['Why is the sky blue?', 'Air scatters blue light.', '2 results', 'en'],
  ['Warum ist der Himmel nachts nicht blue?', 'Blue ist er nur am Tag.', '2 Treffer', 'de'],
  ['¿Por qué el cielo no es blue de noche?', 'Lo es de día.', '1 resultado', 'es'],
])('how many are found is heard once, when nothing more is typed: “%s”', async (asked, answered, heard, tongue) => {
  everyTongue()
  vi.mocked(announce).mockClear()
  vi.useFakeTimers()
  freshState()
  showChat([says('user', asked), says('assistant', answered)])
  for (const text of ['b', 'bl', 'blue']) searchEverywhere(text)
  // Well beyond the delay of one second, so a second announcement would be caught too.
  await vi.advanceTimersByTimeAsync(3000)
  expect(vi.mocked(announce).mock.calls).toEqual([[heard, tongue]])
})
