/*
 * Checks which town homeTown reads out of one sentence, in several languages, and that a flat, a
 * sister's town or a town merely liked gives none.
 */
import { expect, test } from 'vitest'
import { state } from '#core/state'
import { homeTown } from '#tools/live/places'

test.each([
  ['The user lives in Graz with a cat', 'Graz'],
  ['I live in Graz', 'Graz'],
  ['ich wohne in St. Pölten', 'St. Pölten'],
  ['ich in Kiel wohne', 'Kiel'],
  ['vivo en Lugo desde 2019', 'Lugo'],
  ["J'habite à Lyon", 'Lyon'],
  ["I'm living in New York now", 'New York'],
  ['I live in a flat', ''],
  ['My sister lives in Porto', ''],
  ['I like Vienna', ''],
])('of “%s” the home is “%s”', (fact, town) => {
  // The identity is emptied because homeTown reads it as well as the facts.
  Object.assign(state, { facts: [fact], longTerm: { ...state.longTerm, identity: '' } })
  expect(homeTown()).toBe(town)
})
