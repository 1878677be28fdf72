/*
 * Runs answers through `onlyFound` with two sources and one known site, and compares the whole
 * text that comes back, so spacing and punctuation count as much as the marks.
 */
import { expect, test } from 'vitest'
import { onlyFound } from '#rules/answers/citations'
import { expectQuick } from '../../../tests/support/hostile'

const found = (url: string) => url.startsWith('https://lakes.example')
const checked = (text: string) => onlyFound(text, 2, found)

// With a count of 2, `[3]` goes together with the space before it, while `[2024]` stays, since a
// citation has at most two digits.
test.each([
  ['Frozen [1]. Thick [3].', 'Frozen [1]. Thick.'],
  ['Both [1, 2] and [2,7]', 'Both [1][2] and [2]'],
  [
    'See [the page](https://lakes.example/a_(b)) or [this](https://made.up/x).',
    'See [the page](https://lakes.example/a_(b)) or this.',
  ],
  ['Source: https://made.up/x.', 'Source: .'],
  ['At https://lakes.example/frozen, [1]', 'At https://lakes.example/frozen, [1]'],
  ['```js\nlist[9] // https://made.up\n```', '```js\nlist[9] // https://made.up\n```'],
  ['Use `list[9]` [1]', 'Use `list[9]` [1]'],
  ['In the year [2024] and [x]', 'In the year [2024] and [x]'],
  ['[1](https://lakes.example/a)', '[1](https://lakes.example/a)'],
])('%j becomes %j', (text, kept) => {
  expect(checked(text)).toBe(kept)
})

test('takes no long time for any text', () => {
  expectQuick(checked, ['[a](https://b', '[1', 'https://a.b/'])
})
