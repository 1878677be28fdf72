/*
 * Checks how the entries of a goal add up to one total and what remains of the number in its
 * title. Each row gives a title, the entries in the order told, the expected total and the
 * expected rest, both as finished text with their unit.
 */
import { expect, test } from 'vitest'
import { doneInAll } from '#memory/goals/goal-sums'

// Units are brought together first: 4 km and 500 m make 4.5 km, which leaves 95.5 of 100. Numbers
// that aren't amounts of the goal stay out, such as "day 3" in an entry or 2027 in a title, where
// 3 and 2 pianos leave 145 of 150.
test.each([
  ['Walk 100 km by Christmas', ['walked 4.2 km', '6 km, the long way round the reservoir'], '10.2 km', '89.8 km'],
  ['Walk 100 km', ['walked 4 km', '500 m to the shop', 'new shoes'], '4.5 km', '95.5 km'],
  ['Save 9000 euros', ['put 250 euros aside', '100 € from gran'], '350 EUR', '8,650 EUR'],
  ['Estudar 40 horas', ['ontem já fiz 3 e meia', '2 horas'], '5.5 hours', '34.5 hours'],
  ['Walk 100 km', ['already done 4 yesterday', '6 km'], '10 km', '90 km'],
  ['Walk 100 km', ['we were 4 yesterday, 4 km', 'we were 3', '6 km'], '10 km', '90 km'],
  ['Walk 100 km', ['4 km', '6 km, that was day 3', 'day 4'], '10 km', '90 km'],
  // What is told is where it stands by now, or nothing that adds up.
  ['Walk 100 km', ['4 km', 'now at 10 km'], '', '90 km'],
  ['Get down to 70 kg', ['74 kg', '73 kg'], '', ''],
  ['Walk 100 km', ['4 km'], '', '96 km'],
  ['Save 600 for a bike', ['150 put aside'], '', '450'],
  ['600 Euro fürs Fahrrad sparen', ['150 Euro gespart', 'noch 50 € von Oma'], '200 EUR', '400 EUR'],
  ['Walk 10 km', ['6 km', '5 km'], '11 km', ''],
  ['Read 12 books', ['book number 3', 'book number 4'], '', ''],
  ['Read the 66 books of the Bible', ['1 book', '1 book'], '2', '64'],
  ['Aprender 500 kanjis', ['8 kanjis', '11 kanjis'], '19', '481'],
  ['Przeczytać 30 książek', ['1 książka', '1 książka'], '2', '28'],
  ['12 Bücher lesen', ['1 Buch'], '', '11'],
  ['Accorder 150 pianos en 2027', ['3 pianos', '2 pianos ce matin'], '5', '145'],
  // What else was told adds nothing.
  ['Read 12 books', ['1 book', 'Emma was great'], '', '11'],
  ['Aprender 500 kanjis', ['8 kanjis', 'hoy solo repaso', '11 kanjis'], '19', '481'],
  ['Do 20 push-ups a day', ['20 push-ups', '20 push-ups'], '', ''],
  ['Save for 2 weeks in Rome', ['2 weeks'], '', ''],
])('for “%s”, %j is “%s” in all, and “%s” are left', (title, texts, sum, left) => {
  // The index serves as both id and time, so later entries in a row are also later in time.
  const entries = texts.map((text, at) => ({ id: `${at}`, at, text }))
  expect(doneInAll({ title, entries }, '')).toEqual({ sum, left })
})
