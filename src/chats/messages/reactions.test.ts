/*
 * Takes reactions from an emoji through its stored key and the counts on a message to the chips in
 * its row, and then tests the picker with its list of recent emoji. The earlier tests work on bare
 * messages; the last two need a chat that is shown.
 */
import { beforeEach, expect, test } from 'vitest'
import { openPicker173, readFreq173, recordFreq173 } from '#chats/messages/emoji-picker'
import { keyOf, normReactions105, react, toggleReaction105 } from '#chats/messages/reactions'
import type { Message } from '#core/records'
import { paintNow } from '#core/shows'
import { press, rowOf, says, showChat, wordsOf } from '../../../tests/support/conversation'
import { freshState } from '../../../tests/support/fresh-state'

beforeEach(freshState)

test.each([
  ['👍', 'plus'],
  ['❤️', 'heart'],
  ['\u2764', 'heart'],
  ['🔥', 'fire'],
  ['🎉', '🎉'],
  ['🧑‍💻', '🧑‍💻'],
])('%s is stored as "%s"', (emoji, key) => {
  expect(keyOf(emoji)).toBe(key)
  expect(Object.keys(toggleReaction105(says('user', 'Hi'), key)!.counts)).toEqual([key])
})

// Plain letters count only if they name a usual reaction. The family is an emoji, but takes 11
// UTF-16 units where a key may have 8; the person at a computer above takes 5.
test.each(['', 'yes', 'x', '👨‍👩‍👧‍👦', null])('%j is no reaction', (key) => {
  const message = says('user', 'Hi')
  expect(toggleReaction105(message, key as string)).toBeNull()
  expect(message.reactions105).toBeUndefined()
})

test('reactions keep their order, and what is stored may be anything', () => {
  // Too high a count is capped, while a zero, a count in text and an unknown plain key are
  // dropped.
  const stored = { counts: { fire: 5000, sad: 0, wow: '3', '<b>': 2, plus: 2, '🎉': 1 }, mine: ['plus', 7, 'x'] }
  const message = says('assistant', 'Hi', { reactions105: stored as never })
  expect(normReactions105(message)).toEqual({ counts: { fire: 999, plus: 2, '🎉': 1 }, mine: ['plus'] })
  // "plus" is the user's own at first, so it goes 2, 1, 2, 1. It never reaches zero, which would
  // delete it and lose its place.
  toggleReaction105(message, 'plus')
  toggleReaction105(message, '🎉')
  toggleReaction105(message, 'plus')
  toggleReaction105(message, 'plus')
  toggleReaction105(message, 'heart')
  // Compared as lists of entries, because `toEqual` on objects doesn't look at the order of keys.
  expect(Object.entries(message.reactions105!.counts)).toEqual(
    Object.entries({ fire: 999, plus: 1, '🎉': 2, heart: 1 }),
  )
  for (const reactions105 of [7, null, { counts: [], mine: {} }] as never[]) {
    expect(normReactions105({ ...message, reactions105 } as Message)).toEqual({ counts: {}, mine: [] })
  }
})

test('a chip shows a reaction and takes it back', () => {
  const message = says('assistant', 'Hi')
  const chat = showChat([message])
  react(chat, message, '👍')
  react(chat, message, '🎉')
  paintNow()
  expect(wordsOf(rowOf(message), '.react-row105 button')).toEqual(['👍 1', '🎉 1'])
  // The chip carries the stored key, not the emoji, and `keyOf` hands that back unchanged. The
  // count falls from 1 to 0, so the chip goes.
  press(rowOf(message), '[data-react105="plus"]')
  expect(wordsOf(rowOf(message), '.react-row105 button')).toEqual(['🎉 1'])
})

test('the picker finds by name and remembers what was picked, without the usual ones', () => {
  const message = says('assistant', 'Hi')
  const chat = showChat([message])
  const shown = () => wordsOf(document, '#reactPickerGrid173 h2:first-child + div button')
  openPicker173(message, chat)
  expect(shown()).toEqual(['👍', '❤️', '😂', '😮', '😢', '🙏'])
  const search = document.querySelector<HTMLInputElement>('#reactPicker173 input')!
  const find = (words: string) => {
    search.value = words
    search.dispatchEvent(new Event('input'))
  }
  find(' HEART ')
  expect(shown()).toEqual(['😍', '🫶', '❤️'])
  find('<b>')
  expect(wordsOf(document, '#reactPickerGrid173 p')).toEqual(['No reactions match "<b>".'])
  find('')
  press(document, '#reactPickerGrid173 [title="rocket"]')
  // The rocket was already picked above, so it moves to the front without a second entry, and the
  // thumb is left out.
  for (const emoji of ['🎯', '👍', '🚀']) recordFreq173(emoji)
  expect(readFreq173()).toEqual(['🚀', '🎯'])
  // These 17 and the two before make 19, of which the newest 16 stay.
  for (const emoji of '🐶🐱🦁🦊🐼🐸🦄🐝🍕🍔🍩🍦🍎🍰🍓🏀🎸') recordFreq173(emoji)
  expect([readFreq173().length, readFreq173()[0]]).toEqual([16, '🎸'])
  openPicker173(message, chat)
  const pickers = document.querySelectorAll('#reactPicker173')
  // Fewer are shown than are remembered: 8 of the 16.
  expect(wordsOf(pickers[pickers.length - 1]!, 'h2:first-child + div button')).toHaveLength(8)
  localStorage.setItem('vexora_react_freq173', '{"a":1}')
  expect(readFreq173()).toEqual([])
})
