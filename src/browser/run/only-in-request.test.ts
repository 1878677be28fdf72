import { expect, test } from 'vitest'
import { saysAlong } from '#browser/run/only-in-request'

const clue = `The page says: Tables 4 and 5
Sent: POST a.example/tables
table: 4
Sent: POST a.example/tables
table: 5
Agreed to before: Table 4`

test('of several things that are sent at once only what goes along is told, so that nothing else asks about them anew', () => {
  expect(saysAlong(clue, true)).toEqual(['table: 4', 'table: 5'])
  expect(saysAlong(clue)).toEqual([])
})
