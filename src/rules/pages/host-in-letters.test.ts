/*
 * Checks that hosts encoded by URL come back in their letters.
 */
import { expect, test } from 'vitest'
import { hostInLetters } from '#rules/pages/host-in-letters'

test.each([
  '退订.shop.example',
  'kündige-ja.example',
  'müller.пример.example',
  'plain.example',
  'zrušit-smlouvu.example',
])('a host is read as “%s”', (host) => {
  expect(hostInLetters(new URL(`https://${host}`).host)).toBe(host)
})

test('what stands for no letters stays as it is', () => {
  // Each 9 is worth 35, so the first number never ends.
  expect(hostInLetters('xn--99999999999.example')).toBe('xn--99999999999.example')
})
