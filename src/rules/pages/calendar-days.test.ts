/*
 * Holds the readers of calendar text to tables of labels in many languages: which day a label
 * names, how many dates a line has, and whether a text names a day or an hour. The tables lean on
 * each other, since “18” has to be a day to dayIn and no hour to isHour.
 */
import { expect, test } from 'vitest'
import { datesIn, dayIn, isHour, namesDay } from '#rules/pages/calendar-days'
import { plain } from '#rules/pages/site-words'

test.each<[string, number | null]>([
  ['18', 18],
  ['Do 18.', 18],
  ['18. 2.', 18],
  ['To 18.', 18],
  ['18 木', 18],
  ['2月18日(木)', 18],
  ['2월 18일', 18],
  ['Thu, Feb 18th', 18],
  ['18 lutego', 18],
  ['18 de febrero', 18],
  ['ven. 19', 19],
  ['الخميس ١٨', 18],
  ['terça, 29', 29],
  ['Terça-feira, 29', 29],
  ['Torsdag', 0],
  ['周四', 0],
  ['18:30', null],
  ['10.40', null],
  ['18 h', null],
  ['13–16', null],
  ['12A', null],
  ['Seat 18', null],
  ['Uge 8', null],
  ['4번', null],
  ['32', null],
  ['May', null],
  ['Do', null],
  ['Next', null],
])('in a calendar “%s” is the day %s', (label, day) => {
  // Unlike the other three, dayIn leaves plain to its caller. In “2월 18일” the letters go, “2 18”
  // is left, and the last number is the day.
  expect(dayIn(plain(label))).toBe(day)
})

// Figures count only right behind a weekday: “Thursday 24/7, 2/3 full” gives 1, as nothing of the
// kind stands before 2/3.
test.each([
  ['For Wednesday, 30 December, to the office', 1],
  ['Wednesday, 30 December, 18:30', 1],
  ['December 30, 6:30 pm', 1],
  ['Mittwoch, 30. Dezember, 18:30 Uhr', 1],
  ['Miércoles, 30 de diciembre', 1],
  ['Quarta-feira, 30 de dezembro, 18:30', 1],
  ['Fri 8 Jan 18–21', 1],
  ['Fri, Jan 8, 6 pm', 1],
  ['fre. 8. jan. – søn. 10. jan.', 2],
  ['12 May – 14 May', 2],
  ['30 December to January 5', 2],
  ['Quando quinta, 31/12, às 10h00', 1],
  ['Quinta-feira, 31/12', 1],
  ['Thursday, 12/31 at 10:00 AM', 1],
  ['Thursday 24/7, 2/3 full', 1],
  ['Mi 30.12., 9.00–12.00 Uhr', 1],
  ['Mi, 30.12.2026, 9.00 Uhr', 1],
  ['Kapitel 3.2. und 4.1.', 0],
  ['18:30, table for 4', 0],
  ['You may take 2 of them', 0],
  ['12 out of 20, 8 set', 0],
  ['Fri 8 janitors', 0],
])('“%s” names %i days', (line, count) => expect(datesIn(line)).toBe(count))

test.each([
  ...[
    'Avboka fre 8 jan',
    'fre 8 jan 18–21',
    'Give back Fri 8',
    'For Wednesday, 30 December',
    'Sa 9.1.',
    'Sexta-feira 8',
    'Fr 8. Jänner',
  ].map((line) => [line, true]),
  ...['The Sun', 'Room 8', '2 of them', 'Seat 18, 12 €', 'à 15 h, entrée 1 €', 'di 3 posti'].map((line) => [
    line,
    false,
  ]),
] as [string, boolean][])('“%s” names a day: %s', (line, names) => expect(namesDay(line)).toBe(names))

test.each([
  ...['15:40', 'Thu 9.30 Uhr', 'kl. 14.30', '7:30 p.m.', '5 PM', '17 h', '9h30', '18–19', '10:00–11:00', '9時〜12時'],
  ...['klo 6', 'Sexta-feira 18:00', '下午3点', '14시 30분', 'الثلاثاء ٥ مساءً', 'الأربعاء ١ ظهرًا'],
])('“%s” is an hour', (label) => expect(isHour(label)).toBe(true))

// “11–20” is no hour because a span may last three hours at most, here until 14, while “18–19”
// above fits.
test.each([
  ...['18', 'Thu 18', '18. 2.', '1月18日', 'Thursday', 'Seat 18', '12A', 'A4', '2 hours', '5 min', '3.5', '11–20'],
  ...['12:04:33', '12 €', 'Chapter 4', '2027', '10.40 Büyükada', 'Evening', ''],
])('“%s” is no hour', (label) => expect(isHour(label)).toBe(false))
