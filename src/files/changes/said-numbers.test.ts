/*
 * Sends a request and the cells a model answered with through `withSaidNumbers`, and compares the
 * resulting cells, written as place and value with "!" behind those marked as said by the user.
 */
import { expect, test } from 'vitest'
import { withSaidNumbers } from '#files/changes/said-numbers'

// B3 isn't added beside B2:B4, as the range already covers it. 504 and 905 stay unmarked because
// the request holds neither number.
test.each([
  ['Set B2 to 5 and the total in B9 to 500', ['B2 5'], ['B2 5!', 'B9 500!']],
  ['Setz B2 auf 5 und die Summe in B9 auf 1.500,50', ['B2 5'], ['B2 5!', 'B9 1500.5!']],
  ['把B2改成5，B9改成500', ['B2 5'], ['B2 5!', 'B9 500!']],
  ['Set B2 to 5 and the total in B9 to 500', ['B2 5', 'B9 500'], ['B2 5!', 'B9 500!']],
  ['Set B2:B4 to 5 and B3 to 5', ['B2:B4 5'], ['B2:B4 5!']],
  ['Set B2 to 5', ['B2 5', 'B9 504'], ['B2 5!', 'B9 504']],
  ['Raise B2 by 5 and B3 by 10', ['B2 905'], ['B2 905']],
  ['Raise B2 by 5 and set B3 to 10 %', ['B2 905'], ['B2 905']],
  ['Put the sum of B2 and B3 into B4', ['B4 =B2+B3'], ['B4 =B2+B3']],
])('“%s” and an answer with %j change %j', (request, answered, changed) => {
  const cells = answered.map((one) => {
    const [cell = '', value = ''] = one.split(' ')
    return { sheet: '', cell, value }
  })
  const { cells: now } = withSaidNumbers({ cells, strips: [], exchanges: [], looks: [] }, request)
  expect(now.map(({ cell, value, isSaid }) => `${cell} ${value}${isSaid ? '!' : ''}`)).toEqual(changed)
})
