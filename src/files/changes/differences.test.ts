import { expect, test } from 'vitest'
import { differencesOf } from '#files/changes/differences'

const clause = (number: number) =>
  `${number}. The tenant pays the rent on the first day of each month, and keeps room ${number} in good order.`
const old = Array.from({ length: 40 }, (_, number) => clause(number))
const now = old.with(20, old[20]!.replace('rent', 'rent and 900 euros'))

/** As a page of that width breaks them. */
const broken = (lines: readonly string[], width: number) =>
  lines.join(' ').replace(new RegExp(`(.{1,${width}})(?: |$)`, 'g'), '$1\n')

test.each([
  ['the same lines', old.join('\n'), now.join('\n')],
  ['another margin', broken(old, 90), `[Page 1]\n${broken(now, 77)}`],
  ['other blanks', old.join('\n'), now.join('\n').replaceAll(' ', '\u00A0')],
])('what a new edition changes is found: %s', (_, one, other) => {
  const told = differencesOf({ name: 'old.pdf', text: one }, { name: 'new.pdf', text: other }, 4000)
  expect(told).toMatch(/new\.pdf says:\n20\. The tenant pays the rent and 900 euros/)
  expect(told).toMatch(/All 39 other lines are the same\.$/)
})

test('two different texts are not held against each other', () => {
  const other = old.map((_, place) => `Bread number ${place} needs flour and water.`).join('\n')
  expect(differencesOf({ name: 'a', text: old.join('\n') }, { name: 'b', text: other }, 4000)).toBe('')
})
