/*
 * Merges two edited versions of a text against the line hashes of their common start, and checks
 * which lines survive and in what order.
 */
import { expect, test } from 'vitest'
import { hash76 } from '#rules/hash'
import { joinLines } from '#rules/records/join-lines'

const former = '- milk\n- eggs\n- bread'

test.each([
  ['both add', `${former}\n- butter`, `${former}\n- cheese`, '- milk\n- eggs\n- bread\n- cheese\n- butter'],
  ['one adds, the other takes out', `${former}\n- butter`, '- eggs\n- bread', '- eggs\n- bread\n- butter'],
  ['both take out', '- milk\n- eggs', '- eggs\n- bread', '- eggs'],
  [
    'one ticks off, the other adds first',
    '- milk\n- [x] eggs\n- bread',
    `- tea\n${former}`,
    '- tea\n- milk\n- [x] eggs\n- bread',
  ],
  ['both write the same', `${former}\n- tea`, `${former}\n- tea`, `${former}\n- tea`],
])('%s', (_, mine, theirs, joined) => {
  // Where both add at the same place, the lines of `theirs` come first: cheese before butter.
  expect(joinLines(mine, theirs, former.split('\n').map(hash76))).toBe(joined)
})

test('of texts that never were the same, both stay', () => {
  expect(joinLines('- milk', '- eggs', [])).toBe('- eggs\n- milk')
})

test('a letter keeps its order, and its blank lines', () => {
  const letter = ['Plan', '', 'First we paint.', '', 'Then we move in.']
  // The changed line counts as taken out at place 2 and added there, so the new wording lands
  // where the old one stood.
  const mine = letter.with(2, 'First we paint the hall.')
  expect(joinLines(mine.join('\n'), [...letter, '', 'At last we rest.'].join('\n'), letter.map(hash76))).toBe(
    [...mine, '', 'At last we rest.'].join('\n'),
  )
})

test('what was joined before is not joined once more', () => {
  const [mine, theirs] = [`${former}\n\n- tea`, `${former}\n\n- rice`]
  const hashes = former.split('\n').map(hash76)
  const once = joinLines(mine, theirs, hashes)
  // The first result already begins its additions with those of `theirs`, so the longer list is
  // taken as it is.
  expect(joinLines(once, theirs, hashes)).toBe(once)
})
