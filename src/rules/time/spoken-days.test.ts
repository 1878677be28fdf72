/*
 * Checks `pastDayIn` against one fixed Tuesday, so the expected dates don't depend on when the
 * tests run. Each row pairs a text with the day it names, or with null where it names none.
 */
import { expect, test } from 'vitest'
import { dayText } from '#rules/time/calendar'
import { pastDayIn } from '#rules/time/spoken-days'

// A Tuesday.
const today = { y: 2026, mo: 3, d: 10 }

// A bare "Tuesday" said on a Tuesday stays on that day, and only "last" or "pasado" beside the
// weekday moves it back seven days; "last night" must not.
test.each([
  ['What did we decide on Friday?', '2026-03-06'],
  ['Was haben wir am Freitag beschlossen?', '2026-03-06'],
  ['¿Qué decidimos el viernes?', '2026-03-06'],
  ['我们周五决定了什么?', '2026-03-06'],
  ['金曜日に何を決めた?', '2026-03-06'],
  ['Und gestern?', '2026-03-09'],
  ['eergisteren 8 km gelopen', '2026-03-08'],
  ['was hab ich heut ausgegeben', '2026-03-10'],
  ['What was agreed on Tuesday', '2026-03-10'],
  ['weighed 82 last tuesday', '2026-03-03'],
  ['martes pasado', '2026-03-03'],
  ['gaste 92 en heb el sabado', '2026-03-07'],
  ['On Tuesday, and not last night', '2026-03-10'],
  ['What did we agree today?', '2026-03-10'],
  ['What did we decide in the project sync?', null],
  ['Can you show me the recap?', null],
])('"%s" means %s', (text, day) => {
  const found = pastDayIn(text, today)
  expect(found && dayText(found)).toBe(day)
})
