/*
 * Holds the reading of times in letters and pages to sample sentences in many languages.
 * `withWholeTimes` comes first, because `eachTimeOf` splits what it returns into choices;
 * `spansIn` measures durations in minutes. The last table goes one step further and hands each
 * choice to `timesTold`, which makes days and clocks of it.
 */
import { expect, test, vi } from 'vitest'
import { timesTold } from '#turn/others/anew/values/time-read'
import { eachTimeOf, spansIn, withWholeTimes } from '#turn/others/anew/values/told-times'

// “7 to 21” gets its minutes since punctuation follows, while “people” behind “7 to 9” rules hours
// out. In “dimanche 15 à 10 h” the first number is the greater, so it stays a date.
test.each([
  ['Weekdays 7 to 21, Sundays 9 to 18.', 'Weekdays 7:00 to 21:00, Sundays 9:00 to 18:00.'],
  ['Dalle 9 alle 13 e dalle 15 alle 19.', 'Dalle 9:00 alle 13:00 e dalle 15:00 alle 19:00.'],
  ['Zaterdag om half elf', 'Saturday om 10:30'],
  ['Maandag half een', 'Monday 12:30'],
  ['Anna il 12 novembre, Marco il 19', 'Anna il 12 novembre, Marco il 19 novembre'],
  ['Ann am 7. November, Eva am 8.', 'Ann am 7. November, Eva am 8 November'],
  ['1. Mia: less. 2. Ben: by 20 November', 'Mia: less. Ben: by 20 November'],
  ['I lavori vanno dal 9 al 20 novembre', 'I lavori vanno dal 9 novembre al 20 novembre'],
  ['Dal lunedì al venerdì dalle 9 alle 18', 'Dal dalle 9:00 alle 18:00'],
  ['Am Freitag zwischen 9 und 12 Uhr', 'Am Freitag zwischen 9:00–12:00 Uhr'],
  ['Weekdays 9 to 19, Saturdays until 14.', 'Weekdays 9:00 to 19:00, Saturdays until 14:00.'],
  ['Départ dimanche 15 à 10 h', 'Départ dimanche 15 à 10 h'],
  // These are no hours and no days.
  ['7 to 9 people come', '7 to 9 people come'],
  ['Read pages 3 to 12 today', 'Read pages 3 to 12 today'],
  ['Half eleven', 'Half eleven'],
  ['On 12 November, for 19 euros', 'On 12 November, for 19 euros'],
])('“%s” is told as “%s”', (text, whole) => {
  expect(withWholeTimes(text)).toBe(whole)
})

// A second hour repeats the words before the first: “Weekdays 7:00” without its last word, then
// “to 21:00”. A clause whose one day is refused is dropped.
test.each([
  ['Weekdays 7 to 21, Sundays 9 to 18', ['Weekdays 7:00', 'Weekdays to 21:00', 'Sundays 9:00', 'Sundays to 18:00']],
  [
    '140 euros for water, by 15 November, and 60 for gas by the 25th',
    ['140 euros for water, by 15 November', 'and 60 for gas by the 25th'],
  ],
  ['Soft 5 minutes, hard 9 minutes', ['Soft 5 minutes', 'hard 9 minutes']],
  ['At 19:00, at 12 Mill Lane', ['At 19:00, at 12 Mill Lane']],
  ['On Tuesday, 10 November, at 9:15', ['On Tuesday, 10 November, at 9:15']],
  ['On Thursday, not on Friday', ['On Thursday']],
])('“%s” can be chosen from: %j', (sentence, times) => {
  // Parts split at a comma may keep the blank behind it.
  expect(eachTimeOf(sentence).map(({ time }) => time.trim())).toEqual(times)
})

test.each(['Plavání je ve středu v 16:00, klavír ve čtvrtek v 17:00.', '会議は金曜日19時、飲み会は土曜日10時'])(
  'what is kept of a time stands there as it was written: %s',
  (told) => expect(eachTimeOf(told).map(({ text }) => text)).toEqual(told.split(/, |、/)),
)

test('a number of eggs is no time that they take', () => {
  expect(spansIn('12 eggs for 9 minutes, or 2 hours in the oven')).toEqual([9, 120])
  // In the order of the text, not by length.
  expect(spansIn('Three hours, turn it after two hours')).toEqual([180, 120])
})

// Units of other languages are tried where the first reading finds no span. “9 órakor” fails
// because the word may be at most two letters longer than “óra”.
test.each([
  ['Ψήνεται 40 λεπτά.', [40]],
  ['Fırında 40 dakika pişer.', [40]],
  ['40 percig sül.', [40]],
  ['Випікається 40 хвилин.', [40]],
  ['Paista 40 minuuttia uunissa.', [40]],
  ['Se coace 40 de minute.', [40]],
  ['Nướng trong 40 phút.', [40]],
  ['40分焼きます。', [40]],
  ['2시간 동안 구워요.', [120]],
  ['Встреча в 2 часа.', []],
  ['会議は3時30分です。', []],
  ['A vizsga 9 órakor van, 12 tojással.', []],
])('how long something takes is read in any language: “%s”', (told, spans) => expect(spansIn(told)).toEqual(spans))

// The month behind “21.” keeps the first date's month from being added to it.
test('“Am 12. November die Sitzung, am 21. November der Ausflug” are two', () => {
  const told = 'Am 12. November um 18 Uhr ist die Sitzung, am 21. November um 10 Uhr der Ausflug'
  expect(eachTimeOf(told).map(({ text }) => text)).toEqual(told.split(', '))
})

test.each([
  'The visit is on 6 November, a Friday, at 9:30',
  'Randevunuz 6 Kasım Cuma günü saat 9:30’da',
  'Wizyta jest 6 listopada w piątek o 9:30',
  'A vizsga november 6-án, pénteken 9:30-kor van',
  'Приём 6 ноября в пятницу в 9:30',
  'Programarea este pe 6 noiembrie, vineri, la 9:30',
  '예약은 11월 6일 금요일 9시 30분이에요',
  'Sauna on perjantaina 6.11. klo 9.30',
  '晚餐在11月6日星期五9:30。',
])('a date and its day of the week are one time: “%s”', (told) => {
  // No sentence names a year, and the weekday is dropped only if it fits the date: 6 November 2026
  // is a Friday.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 10, 2, 10) })
  const all = eachTimeOf(told).map(({ time, text }) => ({ ...timesTold(time), text }))
  // Restored before the assertion, so that a failing one leaves no false date to later tests.
  vi.useRealTimers()
  expect(all).toMatchObject([{ text: told, days: ['2026-11-06'], clocks: [{ h: 9, mi: 30 }] }])
})
