import { expect, test } from 'vitest'
import { nowDoes } from '#models/abilities'
import { read } from '#wishes/read'
import { wishes } from '#wishes/table'
import table from './messages.tsv?raw'

const messages = table
  .trim()
  .split('\n')
  .slice(1)
  .map((line) => line.split('\t') as [language: string, text: string, wants: string])

nowDoes('reminders')
nowDoes('pictures')

test('each wish has a name of its own', () => {
  const names = wishes.map(({ name }) => name)
  expect(new Set(names).size).toBe(names.length)
  expect(wishes.filter(({ isCommon }) => isCommon).length).toBeLessThanOrEqual(10)
})

test.each(messages)('%s: %s', (_, text, wants) => {
  const names = read(text).sure.map(({ wish }) => wish.name)
  if (names.length > 0) expect(names.join(' + ')).toBe(wants)
})

test('many orders need no model', () => {
  expect(messages.filter(([, text]) => read(text).sure.length > 0).length).toBeGreaterThan(50)
})
