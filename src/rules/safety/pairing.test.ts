/*
 * Checks that made codes pass the check for typed ones, and that spacing, dashes and case don't
 * matter.
 */
import { expect, test } from 'vitest'
import { foldPairCode, makePairCode, pairCodeProblem150 } from '#rules/safety/pairing'

test('every code that is made can be typed', () => {
  // With 31 signs these draws pick index 0, 15 and 30, so both ends of the alphabet are reached.
  for (const draw of [0, 0.5, 1 - 2 ** -32]) {
    const code = makePairCode(() => draw)
    expect(code).toHaveLength(10)
    expect(pairCodeProblem150(code)).toBe('')
  }
})

// Length is judged before the signs.
test.each([
  [' abcd-efgh 23\n', ''],
  [' - ', 'Type the 10-letter pairing code shown on your other device.'],
  ['ABCDEFGH2', 'That code is 9 characters — it needs 10 letters and numbers, shown on your other device.'],
  [
    'ABCDEFGHI2',
    'That code does not look right — pairing codes never use 0, 1, I, L or O. Check the code shown on your other device.',
  ],
])('what is wrong with "%s"', (typed, problem) => {
  expect(pairCodeProblem150(typed)).toBe(problem)
})

test('a code is the same however it is typed', () => {
  expect(foldPairCode(' abcd-efgh 23\n')).toBe('ABCDEFGH23')
})
