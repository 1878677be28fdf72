/*
 * Runs `isAtOdds` on answers in several languages and the line that each is taken from: pairs that
 * must conflict, pairs that must not, values that the question has named already, and long
 * repetitive texts against the clock. The helper `against` hands the same small page to each pair
 * as its other lines, and an empty question unless one is given.
 */
import { expect, test } from 'vitest'
import { isAtOdds } from '#rules/answers/at-odds'
import { expectQuick } from '../../../tests/support/hostile'

/**
 * The days in this page matter to the tests below. Its Saturday excuses the answer that adds
 * Saturday to "Tuesday to Friday", and as it has no Friday, "Monday to Friday" stays at odds with
 * "Monday to Thursday". Another weekday here could turn such a result round.
 */
const page = 'Monday: yoga\nSaturday: 9:00 to 12:00\nDienstag: Pilates\n14 February: ball\nRoom for six people'
const against = (answer: string, proof: string, asked = '') => isAtOdds(answer, proof, asked, () => page)

test.each([
  ['Die Frist ist drei Monate auf Jahresende.', 'Kündigungsfrist: zwei Monate auf Monatsende'],
  ['The notice period is three months.', 'Kündigungsfrist: zwei Monate'],
  ['It takes two weeks.', 'Delivery within 5 days'],
  ['They meet on Tuesdays.', 'We meet on Thursdays at the lake'],
  ['It is open from Monday to Friday.', 'Open Monday to Thursday'],
  ['Das Altpapier wird am Dienstag, 12. Januar geholt.', 'Altpapier: Dienstag, 5. Januar'],
  ['The inspection is in March.', 'Next inspection: 14 February'],
  ['It closes at nine.', 'Open until 22:00'],
  ['The course has ten evenings.', '12 evenings, from 14 January'],
  ['晚上九点开始。', '20:00 开始'],
  ['Du brauchst drei Stempel.', 'Ab fünf Stempeln gibt es einen Kaffee'],
  ['El plazo es de tres meses.', 'Plazo: dos meses'],
  ['Se reúnen los martes.', 'Nos reunimos los jueves'],
  ['La excursión es el 9 de enero.', 'Sábado 16 de enero: Pico Azul'],
  ['Le préavis est de trois mois.', 'Préavis : deux mois'],
  ['Le cours a lieu le mardi.', 'Cours tous les jeudis, jeudi 7 janvier compris'],
  ['Il corso è di giovedì.', 'Corso: ogni martedì'],
  ['Il preavviso è di tre mesi.', 'Preavviso: due mesi'],
  ['O prazo é de três meses.', 'Prazo: dois meses'],
  ['A aula é na quinta-feira.', 'Aula: terça-feira'],
  ['通知期是三个月。', '通知期：两个月'],
  ['课程在星期二。', '课程：星期四'],
  ['检查在2月14日。', '下次检查：1月14日'],
])('“%s” is at odds with “%s”', (answer, proof) => expect(against(answer, proof)).toBe(true))

// These agree for different reasons. Units are converted: two weeks and 14 days are the same
// number of days. Hours are taken modulo twelve: 22:00 is 1320 % 720 = 600, as is ten. What is
// counted must have the same name: three flats say nothing about 2 rooms. And 58 euros may be a
// sum, 39 + 19.
test.each([
  ['The notice period is two months.', 'Kündigungsfrist: zwei Monate auf Monatsende'],
  ['Die Frist ist 2 Monate.', 'Notice: two months'],
  ['It takes two weeks.', 'Delivery within 14 days'],
  ['It lasts a year.', 'Contract for 12 months'],
  ['It takes three weeks at most.', 'Delivery in two to four weeks'],
  ['It takes two weeks or more.', 'Delivery in two to four weeks'],
  ['The tour takes two and a half hours.', 'Duration: 2 hours and 30 minutes'],
  ['Yes, on Wednesdays too.', 'Open Tuesday to Saturday'],
  ['Yes: open Tuesday to Friday, and on Saturday until noon.', 'Tuesday to Friday 9–17'],
  ['It closes at ten.', 'Open until 22:00'],
  ['Son dos horas y media.', 'Duración: 150 minutos'],
  ['Der Kurs geht über acht Wochen.', 'Donnerstag, 8 × 60 Minuten'],
  ['Both lamps cost 58 euros.', 'Red lamp: 39 euros\nBlue lamp: 19 euros'],
  ['Um halb zehn.', 'Beginn: 9:30 Uhr'],
  ['Le spectacle commence à neuf heures.', 'Début : 21:00'],
  ['Three flats have a balcony.', '2 rooms with a balcony'],
  ['The sun rises over the lake, and you may sit there.', 'Sundays in May: breakfast at the lake'],
  ['Mon frère y est aussi.', 'Tous les mardis'],
  ['El jueves 14 de enero.', 'Jueves, 14.1.2027'],
  ['È aperta da martedì a sabato.', 'Da martedì a sabato, dalle 9:30 alle 19:00. Lunedì chiuso.'],
  ['A aula é na terça.', 'Aula: terça-feira'],
  ['在1月14日。', '14 January'],
  ['Le rendez-vous est mardi à 10:30.', 'الثلاثاء ١٠:٣٠'],
])('“%s” is not, with “%s”', (answer, proof) => expect(against(answer, proof)).toBe(false))

test('what was asked about is no answer', () => {
  // Monday lies outside Tuesday to Saturday, but the question names it, so nothing is left that
  // the answer tells of its own, and nothing can be at odds.
  expect(against('No, not on Mondays.', 'Open Tuesday to Saturday', 'Are they open on Mondays?')).toBe(false)
  expect(against('For two weeks it costs 90 euros.', 'Each further week 30 euros', 'What are two weeks?')).toBe(false)
})

test('long texts are compared in no time', () => {
  // The repeated pieces keep different readers busy: an amount that goes on and on, hours, and
  // months beside numbers.
  expectQuick(
    (text) => isAtOdds(text.slice(0, 2000), text.slice(0, 2000), '', () => text.slice(0, 20_000)),
    ['two weeks and ', 'at 9 ', '月1'],
  )
})
