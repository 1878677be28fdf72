/*
 * Checks by example how remembered keys are scored, searched page by page and mixed across
 * categories. The rows are built with numbered keys, so the expected counts follow from the sizes
 * given.
 */
import { expect, test } from 'vitest'
import { interleaveIndex, memoryScore, PROMPT_MAX_PER_CATEGORY, searchMemoryRows } from '#operations/rules/recall'

// Case and the blanks around a query do not count. A key without a match still scores 1; 0 is for
// a blank query.
test.each([
  ['Home address', 'home', 6],
  ['my home', 'home', 3],
  ['HOME ADDRESS', ' home address ', 10],
  ['car', 'home', 1],
  ['car', ' ', 0],
])('the key "%s" for "%s" scores %i', (key, query, score) => {
  expect(memoryScore(key, query)).toBe(score)
})

const rows = (count: number, name: string) => Array.from({ length: count }, (_, at) => ({ key: `${name} ${at}` }))

test('a blank query pages through everything, any other through its matches', () => {
  // Of 30 rows the first page takes 20 and leaves 10; the 25 that match "home" leave 5.
  const many = [...rows(25, 'home'), ...rows(5, 'car')]
  expect(searchMemoryRows(many, ' ')).toEqual({ rows: many.slice(0, 20), more: 10, emptyQuery: true })
  expect(searchMemoryRows(many, 'home')).toMatchObject({ more: 5, emptyQuery: false })
  expect(searchMemoryRows(many, 'boat')).toEqual({ rows: [], more: 0, emptyQuery: false })
})

test('the best match comes first and equal ones in the order of their keys', () => {
  const keys = ['home z', 'my home', 'home é', 'home', 'home f']
  const found = (list: string[]) =>
    searchMemoryRows(
      list.map((key) => ({ key })),
      'home',
    ).rows.map(({ key }) => key)
  // The exact key leads with 10, three keys share 6 and "my home" has 3. Comparing by locale puts
  // é before f, where plain character codes would put it after z.
  expect(found(keys)).toEqual(['home', 'home é', 'home f', 'home z', 'my home'])
  expect(found(keys.reverse())).toEqual(found(keys))
})

test('categories take turns, and a busy one stops at its limit', () => {
  expect(interleaveIndex({ a: ['a1', 'a2', 'a3'], b: ['b1'], c: ['c1', 'c2'] })).toEqual('a1 b1 c1 a2 c2 a3'.split(' '))
  expect(interleaveIndex({ busy: rows(500, 'x') })).toHaveLength(PROMPT_MAX_PER_CATEGORY)
})
