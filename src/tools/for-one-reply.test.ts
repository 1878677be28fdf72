import { expect, test } from 'vitest'
import { turnShift76 } from '#tools/for-one-reply'

test.each([
  ['Please be Warmer for this reply', 'be warmer'],
  ['explain it, but be more direct about the price this time', 'be more direct'],
  ['Be shorter.', ''],
  ['Be shorter. This time I mean it', ''],
  [`be shorter ${'x'.repeat(60)} this time`, ''],
  ['The bee shorter this time', ''],
])('%s: "%s"', (text, shift) => {
  expect(turnShift76(text)).toBe(shift)
})
