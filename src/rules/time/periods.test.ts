import { expect, test } from 'vitest'
import { aheadIn } from '#rules/time/periods'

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
