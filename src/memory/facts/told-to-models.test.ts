/*
 * Checks what `toldOf` gives a model about the user: what a chat was told first, what has come
 * since, and what other chats still have waiting.
 */
import { beforeEach, expect, test } from 'vitest'
import { newChat } from '#chats/new-chat'
import { state } from '#core/state'
import { toldOf } from '#memory/facts/told-to-models'
import { freshState } from '../../../tests/support/fresh-state'

beforeEach(freshState)

test('what a slow model is still to learn is known in a new chat, and not repeated in its own', () => {
  const [old, next] = [newChat('Old'), newChat('New')]
  state.pendingFacts87 = [
    { t: 'Vivo en Sevilla', n: 1, c: old.id },
    ...['¿Me ha escrito Carla?', 'Refais-le, mais en anglais', 'Write me that in French'].map((t) => ({
      t,
      n: 1,
      c: old.id,
    })),
  ]
  const said = ['The user has just said: “Vivo en Sevilla”']
  // The second call finds what the first one stored for `next` and must give the same. `old` gets
  // nothing, as the sentence was said there.
  expect([toldOf(next).since, toldOf(next).since, toldOf(old).since]).toEqual([said, said, []])
  state.pendingFacts87 = []
  state.facts = ['El usuario vive en Sevilla']
  expect(toldOf(next).since).toEqual(state.facts)
})

// Italian differs from the stored language, so that line is held back. With “ok” it stays, as no
// other language is recognised.
test.each([
  ['buongiorno, oggi vado presto nell’orto', []],
  ['good morning, I am off to the garden', ['Preferred language: English']],
  ['ok', ['Preferred language: English']],
])('the language of the browser is told where “%s” is in no other', (content, told) => {
  state.facts = ['Preferred language: English']
  expect(toldOf(newChat('Any', { messages: [{ role: 'user', content, ts: 1 }] })).known).toEqual(told)
})
