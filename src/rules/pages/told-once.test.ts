/*
 * Holds toldOnce to both sides of its job: the first table has lines that a fuller line makes
 * needless, the second has lines that look alike and must all stay. The last test passes the
 * second argument, which keeps a line that would go otherwise. Since toEqual compares order too,
 * what is left has to stand as it came in.
 */
import { expect, test } from 'vitest'
import { toldOnce } from '#rules/pages/told-once'

const trip = 'Πειραιάς – Αίγινα, 17/01/2027, 09:15'
const seats = 'Ενήλικες: 2 · Όχημα: Αυτοκίνητο'

// “Πειραιάς” is a single part without a name, so it goes only because the trip line names one hour
// of one day.
test.each<[what: string, lines: string[], left: string[]]>([
  [
    'of a ferry',
    [
      'Ημερομηνία: 2027-01-17',
      'Ενήλικες: 2',
      'Σύνολο: 52 €',
      'Αυτοκίνητο (+28 €)',
      'Πειραιάς',
      'Αίγινα',
      '09:15',
      trip,
      seats,
      'Πειραιάς – Αίγινα, 17/01/2027',
    ],
    ['Σύνολο: 52 €', 'Αυτοκίνητο (+28 €)', trip, seats],
  ],
  ['of what is set', ['Each month', '◉ Each month', 'Once'], ['◉ Each month', 'Once']],
  ['of one of two', ['○ To collect ◉ By courier, 9 €', 'By courier, 9 €'], ['○ To collect ◉ By courier, 9 €']],
  [
    'of a tasting',
    ['Día: viernes 15 de enero', 'Hora: 16:00', 'Degustación, viernes 15 de enero, 16:00'],
    ['Degustación, viernes 15 de enero, 16:00'],
  ],
  [
    'of a change of tyres',
    [
      '☐ Balansering, 400 kr',
      '☐ balansering',
      'tors 14 jan',
      '10:15',
      'Volvo V60, 2019',
      'Volvo V60, 2019, ABC 123',
      'tors 14 jan kl. 10:15',
    ],
    ['☐ Balansering, 400 kr', 'Volvo V60, 2019, ABC 123', 'tors 14 jan kl. 10:15'],
  ],
  ['of an hour', ['Saturday 16 January', '09:15', 'Time: 9:15'], ['Saturday 16 January', 'Time: 9:15']],
  ['of an hour of that day', ['Time: 09:15', 'Saturday 16 January, 9:15 am'], ['Saturday 16 January, 9:15 am']],
  ['said twice', ['Soup 9 €', 'Table 4', 'Soup 9 €, Monday 18:00'], ['Table 4', 'Soup 9 €, Monday 18:00']],
])('each thing stands once in the question: %s', (_, lines, left) => {
  expect(toldOnce(lines)).toEqual(left)
})

// Each pair misses by one detail: 2028 is not 2027, 9:15 pm is not 09:15, and “10:00–18:00” has
// two hours, so it can't stand for 10:00.
test.each([
  [['Monthly', 'Once, monthly or yearly']],
  [['☑ Insurance', 'Insurance, 4 January']],
  [['Departure: 2027-01-17', 'Return: 2027-01-17', 'Piraeus, 17/01/2027']],
  [['Return: 2027-01-19', 'Piraeus, 17/01/2027, 19:00']],
  [['500 €', 'Total 1.500 €, 4 January']],
  [['Nights: 1', 'Nights: 1–7 · Sea view']],
  [['10', 'Today 10:30']],
  [['10:00', 'Open on Monday, 10:00–18:00']],
  [['Day: 15 January', 'Closed on 15 January']],
  [['☑ Case', 'Case, Monday 18:00']],
  [['Guests: 2', 'Rooms: 2']],
  [['Time: 09:15', 'Saturday 16 January, 9:15 pm']],
  [['Birthday: 2001-01-17', 'Delivery: 17 January']],
  [['Ends: 2028-01-17', 'Membership, 17/01/2027, 09:15']],
  [['Return: 17/01/2027', 'Departure: 2027-01-17', 'Aegina, 17/01/2027, 09:15']],
])('nothing of %j is left out', (lines) => {
  expect(toldOnce(lines)).toEqual(lines)
})

// Without the second argument the card's line would go: its value, 17 January, is the day of the
// skating, and no other line has it.
test('what a reader has found beside the order stays, though it falls on the same day', () => {
  const [card, skating] = ['The card (60 € a year) is paid again: 17 January', 'Skating, 17 January, 10:00']
  expect(toldOnce([card, skating], [card])).toEqual([card, skating])
})
