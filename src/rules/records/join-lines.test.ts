import { expect, test } from 'vitest'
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
  expect(joinLines(mine, theirs, (line) => former.split('\n').includes(line))).toBe(joined)
})

test('of texts that never were the same, both stay', () => {
  expect(joinLines('- milk', '- eggs', () => false)).toBe('- eggs\n- milk')
})
