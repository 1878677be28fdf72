/*
 * Saves a short chat, hands `draftOf` a text that a model has written down once more, and expects
 * the answer's own wording back, or an empty string where no draft matches.
 */
import { expect, test } from 'vitest'
import { draftOf } from '#turn/others/anew/values/draft-read'
import { expectLittleWork } from '../../../../../tests/support/hostile'
import { savedChat } from '../../../../../tests/support/saved-state'

test('“Send that letter to Ben” finds a letter of twenty pages at once', () => {
  const sentences = Array.from({ length: 1500 }, (_, at) => `Member ${at} comes on day ${at} and pays ${at * 3} euros.`)
  const letter = sentences.join(' ')
  const chat = savedChat('a', ['Write it', `Here is a draft:\n\n${letter}\n\nShall I send it?`])
  // Only member 10 pays 30 euros, so one figure differs, and the saved letter must win over it.
  const written = letter.replace('pays 30 euros', 'pays 3000 euros')
  expect(draftOf(written, chat)).toBe(letter)
  // “comes on” recurs 1500 times, but `partLike` keeps just the first and last place of a pair, so
  // repeats don't multiply the work.
  expectLittleWork(() => draftOf(written, chat), 'a letter', 300)
})

test('how the files of an answer were read is no part of what it says', () => {
  const chat = savedChat('a', ['Is my CV good?', 'You asked: is my CV good?\n\nYes, it is short and clear.'])
  // With the lead counted, “You asked: is my CV” would pass as a draft: it has three of the four
  // written words, and three of its own five are exactly `leastShared`.
  Object.assign(chat.messages[1]!, { tellsReading: true, bareText: 'Yes, it is short and clear.' })
  expect(draftOf('Here is my CV.', chat)).toBe('')
})

// The first text has lost “tidak”, yet all nine of its words stand in the second draft and only
// five in the first, so the refusal comes back whole.
test.each([
  ['Halo Ben, terima kasih, saya jadi membeli. Salam, Sam', 1],
  ['Halo Ben, saya setuju dan membelinya. Salam, Sam', 0],
])('of two drafts that begin and end alike, “%s” is one alone', (written, place) => {
  const drafts = [
    'Halo Ben, saya setuju dan membelinya. Salam, Sam',
    'Halo Ben, terima kasih, tetapi saya tidak jadi membeli. Salam, Sam',
  ]
  const answer = `Dua jawaban:\n\n1. ${drafts[0]}\n2. ${drafts[1]}\n\nMana yang saya kirim?`
  expect(draftOf(written, savedChat('a', ['Tulis dua jawaban', answer]))).toBe(drafts[place])
})
