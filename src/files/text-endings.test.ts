import { expect, test } from 'vitest'
import { isTextFileName } from '#files/text-endings'

test.each([
  ['NOTES.TXT', true],
  ['main.cpp', true],
  ['notes.txt.gz', false],
  ['Makefile', false],
  ['page.html5', false],
])('"%s" is shown as text: %s', (name, isText) => {
  expect(isTextFileName(name)).toBe(isText)
})
