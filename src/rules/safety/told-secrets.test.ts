import { expect, test } from 'vitest'
import { expectLittleWork } from '../../../tests/support/hostile'
import harmless from './no-secrets.txt?raw'
import { strikeOut } from './struck'
import { confidedIn } from './told-secrets'
import told from './told-secrets.txt?raw'

const rows = (table: string) =>
  table
    .trim()
    .split('\n')
    .map((row) => row.replace(/\s*⏎ ?/g, '\n'))

test.each(rows(told))('%s', (row) => {
  const [, secret = ''] = /\[([^\]]+)\]/.exec(row) ?? []
  expect(confidedIn(row.replace(/[[\]]/g, ''))).toEqual([secret])
})

test.each(rows(harmless))('%s holds none', (row) => {
  expect(confidedIn(row)).toEqual([])
})

test('of two codes in one sentence both are found, whatever is said between them', () => {
  expect(confidedIn('The door code is 2580 and the code for the other one is 1122')).toEqual(['2580', '1122'])
})

test('of a password that begins with another one nothing stays', () => {
  expect(strikeOut('moon#river99 and moon', ['moon', 'moon#river99']).out).toEqual(['moon#river99', 'moon'])
})

test('however many there are, and however often each was told, they are struck out', () => {
  const list = Array.from({ length: 30_000 }, (_, place) => `moon${place % 3000}`)
  expectLittleWork(() => expect(strikeOut('At night moon7 rose', list).out).toEqual(['moon7']))
  expectLittleWork(() => expect(strikeOut(list.join(' '), list).out).toEqual(list))
})
