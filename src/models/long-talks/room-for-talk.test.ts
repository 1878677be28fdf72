/*
 * Checks how many characters of a talk a model gets, from its noted tokens, its catalogue entry,
 * its speed and its refusals.
 */
import { beforeEach, expect, test } from 'vitest'
import { noteContext, noteFirstWord, noteTooMuch, roomForTalk } from '#models/long-talks/room-for-talk'
import { freshState } from '../../../tests/support/fresh-state'

beforeEach(() => {
  localStorage.clear()
  freshState()
})

test.each([
  ['nothing is known', undefined, 8000],
  ['it takes little', 2048, 3072],
  ['it takes much', 32_768, 49_152],
  ['it takes a million tokens', 1_000_000, 100_000],
])('when %s, a model gets as much of the talk as suits it', (_, tokens, room) => {
  // The size noted first has to go when undefined follows, or the room would be 6144 instead of
  // the usual 8000.
  noteContext('', 4096)
  noteContext('', tokens)
  expect(roomForTalk('')).toBe(room)
})

test('the catalogue knows more models than have answered, and one that reads slowly gets less', () => {
  expect(roomForTalk('google/gemma-4-31b-it:free')).toBe(100_000)
  noteContext('slow', 32_768)
  // Five seconds are under the limit of twenty, so 32,768 × 1.5 still holds.
  noteFirstWord('slow', 5000)
  expect(roomForTalk('slow')).toBe(49_152)
  noteFirstWord('slow', 25_000)
  expect(roomForTalk('slow')).toBe(8000)
  // A refusal halves the room that holds at that moment, here the 8000 of a slow model.
  noteTooMuch('slow')
  expect(roomForTalk('slow')).toBe(4000)
})
