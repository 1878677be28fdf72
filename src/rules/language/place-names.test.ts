/*
 * Checks which hints behind a town's name are taken to agree with its region or country: letters,
 * full names, and names in other languages.
 */
import { expect, test } from 'vitest'
import { isPartOf } from '#rules/language/place-names'

const place = (name: string, region: string, country: string, countryCode: string) => ({
  ...{ name, region, country, countryCode },
})
const known = {
  austin: place('Austin', 'Texas', 'United States', 'US'),
  newYork: place('New York', 'New York', 'United States', 'US'),
  portland: place('Portland', 'Maine', 'United States', 'US'),
  richmond: place('Richmond', 'Virginia', 'United States', 'US'),
  london: place('London', 'England', 'United Kingdom', 'GB'),
  vienna: place('Vienna', 'Vienna', 'Austria', 'AT'),
}

// "U.K." loses its dots and becomes "gb" by way of "uk". "Reino Unido" is in none of the fields of
// London, so it has to come from the country's Spanish name.
test.each<[keyof typeof known, hint: string, expected: boolean]>([
  ['austin', 'TX', true],
  ['austin', 'Texas', true],
  ['austin', 'USA', true],
  ['newYork', 'NY', true],
  ['london', 'UK', true],
  ['london', 'U.K.', true],
  ['london', 'Reino Unido', true],
  ['vienna', 'Österreich', true],
  ['vienna', 'Autriche', true],
  // These letters stand in its name, and mean another region.
  ['portland', 'OR', false],
  ['richmond', 'IN', false],
  ['london', 'Ontario', false],
])('%s with "%s" behind its name: %s', (name, hint, expected) => {
  expect(isPartOf(known[name], hint)).toBe(expected)
})
