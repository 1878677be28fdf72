/*
 * Runs the search for secrets against tables of example messages, one test per row: in one table
 * brackets mark what must be found, in the other nothing may be. Further cases cover search
 * queries, overlapping secrets and long lists.
 */
import { expect, test } from 'vitest'
import { expectLittleWork } from '../../../tests/support/hostile'
import harmless from './no-secrets.txt?raw'
import { strikeOut } from './struck'
import { confidedIn, withoutOneTimeCodes } from './told-secrets'
import told from './told-secrets.txt?raw'

/**
 * Each line of a table is one message, so ⏎ stands for a line break within it.
 */
const rows = (table: string) =>
  table
    .trim()
    .split('\n')
    .map((row) => row.replace(/\s*⏎ ?/g, '\n'))

test.each(rows(told))('%s', (row) => {
  const secrets = Array.from(row.matchAll(/\[([^\]]+)\]/g), ([, secret]) => secret)
  // Order and repeats count: confidedIn returns a secret once, so a row that brackets the same one
  // twice would fail.
  expect(confidedIn(row.replace(/[[\]]/g, ''))).toEqual(secrets)
})

test.each(rows(harmless))('%s holds none', (row) => {
  expect(confidedIn(row)).toEqual([])
})

test.each([
  ['got a text from the bank with 771402, real or scam?', 'got a text from the bank with, real or scam?'],
  ['SMS von der Sparkasse mit TAN 482 913, Betrug?', 'SMS von der Sparkasse mit TAN, Betrug?'],
  ['Lakebank verification code 4817 7702', 'Lakebank verification code'],
  // These are looked up by their number.
  ...[
    'which bank has the sort code 201596',
    'banking app error code 804417',
    'text of paragraph 112233',
    'flight LA771402 sms',
  ].map((query): [string, string] => [query, query]),
])('a search for “%s” is told “%s”', (query, told) => expect(withoutOneTimeCodes(query)).toBe(told))

test('of two codes in one sentence both are found, whatever is said between them', () => {
  expect(confidedIn('The door code is 2580 and the code for the other one is 1122')).toEqual(['2580', '1122'])
})

test('of a password that begins with another one nothing stays', () => {
  expect(strikeOut('moon#river99 and moon', ['moon', 'moon#river99']).out).toEqual(['moon#river99', 'moon'])
})

test('however many there are, and however often each was told, they are struck out', () => {
  // This gives 3,000 different words, ten times each, and moon7 also begins moon70 and moon700.
  // The short text must still report it once, the long one all 30,000 places.
  const list = Array.from({ length: 30_000 }, (_, place) => `moon${place % 3000}`)
  expectLittleWork(() => expect(strikeOut('At night moon7 rose', list).out).toEqual(['moon7']))
  expectLittleWork(() => expect(strikeOut(list.join(' '), list).out).toEqual(list))
})
