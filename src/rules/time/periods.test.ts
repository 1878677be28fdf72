/*
 * Questions in several languages are read against one fixed today, and the days that come out are
 * compared as texts. `aheadIn` and `comingIn` look forward from that day, `periodIn` looks back
 * from it, and `withoutDates` blanks dates and times so that a number left over can be counted.
 * Rows with undefined are near misses, where a word or number only looks like a day.
 */
import { expect, test } from 'vitest'
import { aheadIn, comingIn, dayNamedIn, periodIn, withoutDates } from '#rules/time/periods'
import { expectLittleWork } from '../../../tests/support/hostile'

/**
 * Months count from 1, so this is 11 June. Its week runs from Monday the 8th to Sunday the 14th,
 * and being before Friday, it doesn't make `comingIn` stretch "this week" to seven days.
 */
const thursday = { y: 2026, mo: 6, d: 11 }

// A running week starts today and not on Monday. "Finde" means a weekend only behind "el" or
// "este", so the German verb leaves "diese Woche" to be found.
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
  ["Qu'est-ce qui s'en vient d'ici mardi ?", '2026-06-16'],
  ["What's on until Tuesday?", '2026-06-16'],
  ['what do I have to do by the 20th', '2026-06-20'],
  ['Was steht bis morgen an?', '2026-06-12'],
  ['cosa devo fare entro sabato', '2026-06-13'],
  ['What do I have to do by 5 pm?', undefined],
  ['Was liegt an, bis ich komme?', undefined],
  ['What is on that Tom goes to by bus?', undefined],
])('what “%s” wants to see goes from today to %s', (text, to) => {
  expect(comingIn(text, thursday)?.to).toBe(to)
})

// A month later than June is last year's: October gives 2025. Two weeks are 14 days with today
// among them, so they begin on 29 May. The last week of May begins at 31 - 6 = 25.
test.each([
  ['Was hab ich im Jänner ausgegeben?', '2026-01-01', '2026-01-31'],
  ['ausgaben im feber', '2026-02-01', '2026-02-28'],
  ['since 2026-06-01', '2026-06-01', '2026-06-11'],
  ['since 1 Jun', '2026-06-01', '2026-06-11'],
  ['what have i spent since new year', '2026-01-01', '2026-06-11'],
  ['since the 3rd', '2026-06-03', '2026-06-11'],
  ['what came from Anna yesterday', '2026-06-10', '2026-06-10'],
  ['quanto pesava a mãe da Ana ontem', '2026-06-10', '2026-06-10'],
  ['since April', '2026-04-01', '2026-06-11'],
  ['2026-05-30 to 2026-06-02', '2026-05-30', '2026-06-02'],
  ['between 27 December and 1 January', '2025-12-27', '2026-01-01'],
  ['June 1 to 5', '2026-06-01', '2026-06-05'],
  ['spent 1-5 June', '2026-06-01', '2026-06-05'],
  ['vom 1. bis 5. Juni', '2026-06-01', '2026-06-05'],
  ['de lunes a miércoles', '2026-06-08', '2026-06-10'],
  ['from October to December', '2025-10-01', '2025-12-31'],
  ['in the last two weeks', '2026-05-29', '2026-06-11'],
  ['Spent 5/1/2026 to 5/9/2026', '2026-05-01', '2026-05-09'],
  ['ausgegeben 1/5/2026 – 9/5/2026', '2026-05-01', '2026-05-09'],
  ['spent 2026-05-01..2026-05-09', '2026-05-01', '2026-05-09'],
  ['what did i spend in the first week of January', '2026-01-01', '2026-01-07'],
  ['in der zweiten Maiwoche', undefined, undefined],
  ['in der letzten Woche im Mai', '2026-05-25', '2026-05-31'],
  ['la segunda semana de mayo', '2026-05-08', '2026-05-14'],
  ['spent last week', '2026-06-01', '2026-06-07'],
  ['what did i spend last weekend', '2026-06-06', '2026-06-07'],
  ['le week-end dernier', '2026-06-06', '2026-06-07'],
  ['jedes Wochenende', undefined, undefined],
  ['since the beginning of the year', '2026-01-01', '2026-12-31'],
  ['a coffee from 2 to 3 pm', undefined, undefined],
  ['the mail from Anna to Tom', undefined, undefined],
])('“%s” goes from %s to %s', (text, from, to) => {
  const found = periodIn(text, thursday)
  expect([found?.from, found?.to]).toEqual([from, to])
})

test('a long text is read for its days at once', () => {
  // About 195,000 characters without a day, but with "and", "at" and "for", at which several
  // patterns start to look.
  const text = 'We went there and had a look at the old mill, which is for sale. '.repeat(3000)
  expectLittleWork(() => [withoutDates(text), dayNamedIn(text, thursday), periodIn(text, thursday)])
})

// "Am 12." is a date, but not behind "I" or a digit: "7 am" goes as a clock time and 20 stays.
test.each([
  ['lieber am 12.', ''],
  ['on the 5th of last month', ''],
  ['es waren 12.', '12'],
  ['I am 42.', '42'],
  ['push-ups at 7 am 20.', '20'],
])('“%s” is the number “%s”, once its dates are gone', (text, left) => {
  expect(/\d+/.exec(withoutDates(text))?.[0] ?? '').toBe(left)
})
