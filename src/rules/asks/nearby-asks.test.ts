/*
 * Checks the two tests for questions about places, one for "near me" and one for a named town, and
 * the step that puts a town into the query. Both must turn down sentences that mention a place
 * without looking for one.
 */
import { expect, test } from 'vitest'
import { asksForPlaces, asksNearby, inTheTown } from '#rules/asks/nearby-asks'
import { expectQuick } from '../../../tests/support/hostile'

// In Chinese the town takes the place of the word for "nearby" without an "in".
test.each([
  ['restaurants near me open now', 'restaurants in Graz open now'],
  ['Gibt es eine Apotheke in meiner Nähe?', 'Gibt es eine Apotheke in Graz?'],
  ['farmacia cerca de aqui', 'farmacia in Graz'],
  ['附近的餐厅', 'Graz的餐厅'],
])('"%s" is looked for as "%s"', (text, wanted) => {
  expect(asksNearby(text)).toBe(true)
  expect(inTheTown(text, 'Graz')).toBe(wanted)
})

// The first names no kind of place; the second names one but neither asks nor starts like a
// search.
test.each(['My mother lives near me', 'The bar near me was loud last night'])('"%s" looks for nothing', (text) =>
  expect(asksNearby(text)).toBe(false),
)

// "Pizza in Italian" has the form of a place and a town, so only the check for languages turns it
// down.
test.each([
  ['Best pizza in Graz', true],
  ['Hotels in Lisbon', true],
  ['Wo gibt es in Wien gute Cafés?', true],
  ['Dónde hay buenos restaurantes en Madrid', true],
  ['Best libraries in Python', false],
  ['Pizza in Italian', false],
  ['best pizza', false],
  ['Find a good name for my café in Graz', false],
  ['Yesterday I had a pizza in Graz with my sister', false],
])('"%s": %s', (text, asks) => expect(asksForPlaces(text)).toBe(asks))

test('takes no long time for any text', () => {
  expectQuick(
    (text) => [asksNearby(text), asksForPlaces(text), inTheTown(text.slice(0, 240), 'Graz')],
    ['in A', 'best '],
  )
})
