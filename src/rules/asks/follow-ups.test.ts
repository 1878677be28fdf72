/*
 * Tests how a short follow-up points to a place in the last answer. Places count from 1, -1 is the
 * last, and null means that none is named. sourceMeant and itemMeant read whole messages,
 * ordinalIn finds an ordinal anywhere in a text, and sourceOfItem turns the place of a list item
 * into the number of its source.
 */
import { expect, test } from 'vitest'
import { itemMeant, ordinalIn, sourceMeant, sourceOfItem } from '#rules/asks/follow-ups'

// "the second world war" gives null because only a word such as "story" or "Artikel" may follow
// the ordinal before the message ends.
test.each([
  ['Tell me more about the second', 2],
  ['more about the first one', 1],
  ['Read [3]', 3],
  ['Mehr zum ersten Artikel', 1],
  ['Erzähl mir mehr über die letzte Meldung', -1],
  ['Cuéntame más sobre la segunda noticia', 2],
  ['第二条呢？', 2],
  ['Tell me more about the second world war', null],
  ['Tell me more', null],
  ['Read the first chapter', null],
])('"%s" means source %s', (text, place) => expect(sourceMeant(text)).toBe(place))

test.each([
  ['And the second one?', 2],
  ['Was steht im zweiten?', 2],
  ['Open the last link', -1],
  ['¿Y el segundo?', 2],
  ['2', null],
  ['The second world war', null],
  ['First, I need milk', null],
])('"%s" means item %s of a list', (text, place) => expect(itemMeant(text)).toBe(place))

// Item 2 cites [1] and [2], and the first one counts. Item 3, also reached by -1, cites nothing,
// and place 4 is past the end. A sentence without a list has no items, so its [1] is ignored.
test('an item of an answer has the source that stands behind it, wherever the search has put that', () => {
  const answer = 'The news:\n1. Snow in Graz [3]\n2. The lakes are frozen [1], as in 2020 [2]\n3. More to come'
  expect([1, 2, 3, -1, 4].map((place) => sourceOfItem(answer, place))).toEqual([3, 1, null, null, null])
  expect(sourceOfItem('The lakes are frozen [1].', 1)).toBeNull()
})

// 第21个 must not be taken for 第2, so a digit after the 2 rules it out.
test.each([
  ['The second one', 2],
  ['de eerste', 1],
  ['ensimmäisen', 1],
  ['másodikat', 2],
  ['yang kedua', 2],
  ['最後の方', -1],
  ['두 번째로 해줘', 2],
  ['последний', -1],
  ['2番目をメモして', 2],
  ['二つ目', 2],
  ['第2个', 2],
  ['第21个', null],
  // These have other meanings as well.
  ['de andra', null],
  ['drugie śniadanie', null],
  ['Δευτέρα στις 9', null],
])('“%s” is in place %s', (text, place) => {
  expect(ordinalIn(text)).toBe(place)
})
