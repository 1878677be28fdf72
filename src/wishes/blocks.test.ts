import { expect, test } from 'vitest'
import { untilOrder } from '#wishes/blocks'

test.each([
  ['```podcast\nmake | bread', ''],
  ['I’ll do that.\n\n```podcast', 'I’ll do that.'],
  ['```python\nprint(1)', '```python\nprint(1)'],
])('of %j the user sees %j while it is written', (reply, shown) => {
  expect(untilOrder(reply)).toBe(shown)
})
