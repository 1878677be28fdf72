/*
 * Runs each row of a text table through `withoutCodesOf` twice: once where the user has written
 * nothing, so the bracketed part must go, and once where the user has written the query, so it
 * must stay whole.
 */
import { expect, test } from 'vitest'
import { expectLittleWork } from '../../../tests/support/hostile'
import { withoutCodesOf } from './codes-searched'
import table from './codes-searched.txt?raw'

// A letter, and what a model then searches for. What stands in brackets is nobody's business.
test.each(
  table
    .trim()
    .split('\n')
    .map((row) => row.split(' → ') as [string, string]),
)('%s → %s', (letter, searched) => {
  const query = searched.replace(/[[\]]/g, '')
  // The blank before the bracket goes too, since the function closes the gap that a removed code
  // leaves.
  const told = searched.replace(/ ?\[.*\]/, '')
  expect(withoutCodesOf(`${letter}\n\n${query}`, query, '')).toBe(told)
  expect(withoutCodesOf(`${letter}\n\n${query}`, query, `And ${query}?`)).toBe(query)
})

// Both sides are stretched in turn, because every code-like word of the query is looked up in the
// letter.
test('long letters and long searches take no time', () => {
  const letter = `Booking ${'ab. '.repeat(20_000)}K7QX2M ${'booking 4471-12 '.repeat(20_000)}`
  expectLittleWork(() => withoutCodesOf(letter, 'Lisbon K7QX2M 4471-12', ''))
  expectLittleWork(() => withoutCodesOf('Booking K7QX2M', `${'1 '.repeat(20_000)}${'a-'.repeat(20_000)}`, ''))
})
