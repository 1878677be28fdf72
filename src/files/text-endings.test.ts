import { expect, test } from 'vitest'
import { isTextFileName, oc2IsBinary130 } from '#files/text-endings'

test.each([
  ['NOTES.TXT', true],
  ['main.cpp', true],
  ['notes.txt.gz', false],
  ['Makefile', false],
  ['page.html5', false],
])('"%s" is shown as text: %s', (name, isText) => {
  expect(isTextFileName(name)).toBe(isText)
})

test('a binary file is known by its beginning', () => {
  expect(
    [`a\0`, `${'a'.repeat(8192)}\0`, '', 'a\tb\r\n', '\x01'.repeat(4) + 'a'.repeat(6)].map(oc2IsBinary130),
  ).toEqual([...[true, false, false, false, true]])
})
