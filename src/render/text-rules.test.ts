/*
 * Pins down by examples how archive names are cleaned, which lines pass for code, and which
 * requests mean the whole project.
 */
import { expect, test } from 'vitest'
import { isCodeLine76, isCodeStartLine76, isFullScope96, sanitizeZipName } from '#render/text-rules'

test.each([
  ['  My App: beta!  ', 'My App beta.zip'],
  ['report.ZIP', 'report.ZIP'],
  ['¿?', ''],
  [null, ''],
  ['x'.repeat(100), `${'x'.repeat(60)}.zip`],
])('an archive called "%s" is "%s"', (name, clean) => {
  expect(sanitizeZipName(name)).toBe(clean)
})

// Whatever starts code is code too, never the other way round: "total = 5" has only an equals sign
// to show.
test.each([
  ['    return x', true, true],
  ['from os import path', true, true],
  ['# Notes', true, true],
  ['@property', true, true],
  ['total = 5', false, true],
  ['call(x)', false, true],
  ['Please zip it', false, false],
  ['', false, false],
])('"%s" starts code: %s, is code: %s', (line, starts, isCode) => {
  expect([isCodeStartLine76(line), isCodeLine76(line)]).toEqual([starts, isCode])
})

// "whole-number" fails because a blank must follow "whole".
test.each([
  ['Build the whole web app', true],
  ['make the COMPLETE project', true],
  ['fix the whole-number error in the app', false],
])('"%s" asks for everything: %s', (text, isAll) => {
  expect(isFullScope96(text)).toBe(isAll)
})
