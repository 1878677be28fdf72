import { expect, test } from 'vitest'
import { aheadIn, dayNamedIn, periodIn, withoutDates } from '#rules/time/periods'
import { expectLittleWork } from '../../../tests/support/hostile'

const thursday = { y: 2026, mo: 6, d: 11 }

test.each([
  ['What is on at the weekend?', '2026-06-13', '2026-06-14'],
  ['¿Qué tengo este finde?', '2026-06-13', '2026-06-14'],
  ['Wo finde ich meine Termine für diese Woche?', '2026-06-11', '2026-06-14'],
  ['Was ist am übernächsten Wochenende?', undefined, undefined],
])('“%s” speaks of %s to %s', (text, from, to) => {
  const found = aheadIn(text, thursday)
  expect([found?.from, found?.to]).toEqual([from, to])
})

test.each([
  ['Was hab ich im Jänner ausgegeben?', '2026-01-01', '2026-01-31'],
  ['ausgaben im feber', '2026-02-01', '2026-02-28'],
])('“%s” asks for %s to %s', (text, from, to) => {
  expect(periodIn(text, thursday)).toMatchObject({ from, to })
})

test('a long text is read for its days at once', () => {
  const text = 'We went there and had a look at the old mill, which is for sale. '.repeat(3000)
  expectLittleWork(() => [withoutDates(text), dayNamedIn(text, thursday)])
})
