/*
 * Checks that finding the place of a note stays cheap over a whole chat, and that withPlace writes
 * a place behind a kept text without repeating it.
 */
import { expect, test } from 'vitest'
import { placeKept, withPlace } from '#understand/place-read'
import { expectLittleWork } from '../../tests/support/hostile'
import { savedChat } from '../../tests/support/saved-state'

test('a long note is held against each message of a long chat at once', () => {
  const chat = savedChat('a', Array(600).fill('Ann comes at nine.'))
  // placeKept asks for the data in this note once for each of the 600 messages, so they have to be
  // remembered by the text.
  const note = 'On 1 May Ann Ray pays 40 euros and calls +49 30 1234567 before Friday. '.repeat(100)
  expectLittleWork(() => chat.messages.map((message) => placeKept(message, chat, note)), 'one note', 300)
})

// In the first row both quoted titles shrink to clinic.txt, and the second one falls away. The
// last row has no bracket within its quotation marks, so it stays whole and its commas part
// nothing.
test.each([
  ['read before: “Eye test (clinic.txt)”, “Pills (clinic.txt)”', 'Plant garlic (read before: clinic.txt)'],
  ['garden.txt, read before: „Sehtest (klinik.txt)“', 'Plant garlic (garden.txt, read before: klinik.txt)'],
  [
    'lake.example, letto prima: “Cena (letto prima: un’e-mail)”, “Taglio (letto prima: hair.example)”',
    'Plant garlic (lake.example, letto prima: un’e-mail, hair.example)',
  ],
  ['“Bread, butter, bread”', 'Plant garlic (“Bread, butter, bread”)'],
])('behind what is kept, %s stands without a bracket of its own, and each place once', (place, kept) =>
  expect(withPlace('Plant garlic', place)).toBe(kept),
)
