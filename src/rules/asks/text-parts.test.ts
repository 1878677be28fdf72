/*
 * Checks that a named part of a file is found in several languages and turned into line numbers
 * that fit the file's length.
 */
import { expect, test } from 'vitest'
import { partIn } from '#rules/asks/text-parts'

test.each([
  ['send only the bottom half of bot.js', 101, 'the bottom half', 51, 101],
  ['zeig mir die obere Hälfte von bot.js', 101, 'the top half', 1, 51],
  ['show me the first 20 lines of index.js', 12, 'the first 20 lines', 1, 12],
  ['zeig die letzten 5 Zeilen', 12, 'the last 5 lines', 8, 12],
  ['les 3 premières lignes de a.js', 9, 'the first 3 lines', 1, 3],
  ['lines 20-40 of a.py', 30, 'lines 20 to 40', 20, 30],
  ['zeige Zeile 7', 9, 'line 7', 7, 7],
  ['给我看a.js的第3到9行', 20, 'lines 3 to 9', 3, 9],
])('"%s" of %i lines', (text, count, label, first, last) => {
  const { part } = partIn(text)!
  expect([part.label, ...part.linesOf(count)]).toEqual([label, first, last])
})

test('without one, nothing is found', () => {
  expect(partIn('show me the whole of a.js')).toBeNull()
  expect(partIn('send only the bottom half of bot.js')!.rest).toBe('send only  of bot.js')
})
