/*
 * Checks both directions of `timesInEnglish`: day names, months and hour words become English, and
 * `asWritten` turns the result back into the original. Sentences whose words only look like days
 * must come through unchanged.
 */
import { expect, test } from 'vitest'
import { timesInEnglish } from '#rules/time/days-elsewhere'

// An hour word becomes "at" only right before a digit, and a month is swapped only behind one: "19
// listopada o 10:30" gives "19 November at 10:30".
test.each([
  ['Майстер прийде у вівторок о 14:00.', 'Майстер прийде у Tuesday at 14:00.'],
  ['Приём в среду в 9:40, анализ в пятницу.', 'Приём в Wednesday at 9:40, анализ в Friday.'],
  ['Juna lähtee perjantaina klo 8.20.', 'Juna lähtee Friday at 8.20.'],
  ['A vonat pénteken 8:20-kor indul.', 'A vonat Friday 8:20-kor indul.'],
  ['Wizyta w czwartek 19 listopada o 10:30.', 'Wizyta w Thursday 19 November at 10:30.'],
  ['A kulcs szerdán 9:00-kor kész.', 'A kulcs Wednesday 9:00-kor kész.'],
  ['V pátek zubař, po pátku kroužek.', 'V Friday zubař, po Friday kroužek.'],
  ['Τα λέμε την Παρασκευή στις 8.', 'Τα λέμε την Friday at 8.'],
  ['De les is zondag om 10 uur.', 'De les is Sunday at 10 uur.'],
  // These are no days.
  ['Среди гостей будет Анна, средство есть.', 'Среди гостей будет Анна, средство есть.'],
  ['Środki czystości są w szafce.', 'Środki czystości są w szafce.'],
  ['Piątka dzieci jest w domu.', 'Piątka dzieci jest w domu.'],
  ['We meet on Friday.', 'We meet on Friday.'],
])('“%s” has its days in English', (written, told) => {
  const { text, asWritten } = timesInEnglish(written)
  expect(text).toBe(told)
  // Swaps are undone in order, each at the first match of its English.
  expect(asWritten(text)).toBe(written)
})
