/*
 * Checks the note that `verifyCalc65` gives for an answer: a match, a fault, or nothing where it
 * can't be sure. Equations are calculated anew, totals are compared with the columns of the texts,
 * and once `told` is given, exact numbers are looked up there instead.
 */
import { expect, test } from 'vitest'
import { verifyCalc65 } from '#files/tables/check-figures'
import { noteFor } from '#files/tables/note-of-figures'
import { expectLittleWork } from '../../../tests/support/hostile'

const match = 'Checked against the file: the figures match.'

// 1999-2004 is passed over as a span of years, but 1850-1800 is calculated because 1800 lies
// before 1900.
test.each([
  ['4 + 5 + 6 = 15', match],
  ['010 + 5 = 15', match],
  ['1,000 + 250 = 1,250 and 2 + 3 × 4 = 14', match],
  ['1850-1800 = 50', match],
  ['3,5 + 1,5 = 5 und 1.000 + 250,5 = 1.250,5', match],
  ['3 × 4 = 13', "Check against the file: 3 × 4 = 13 (the file's figures give 12) — please recheck."],
  ['1999-2004 = 5', ''],
  ['5--3 = 8, 1 / 0 = 7', ''],
  // A share in per cent is right as it stands.
  ['2 / 3 = 66.7%', ''],
  ['No figures', ''],
])('"%s"', (answer, note) => {
  expect(verifyCalc65(answer, []).note).toBe(note)
})

const table = '| Item | Price |\n| a | 10 |\n| b | 20 |\n| c | 30 |\n| Total | 60 |'
/**
 * The blank line ends the sheet, so the 7 below it is no part of any column.
 */
const sheet = '## Sheet: Costs\nItem | Price\na | 1,000.5\nb | 2\nTotals differ | x\n\nAfterwards 7'

// A column with a single number has no total to compare, hence the empty note for 9.
test.each([
  [table, 'The total is 60.', match],
  [table, 'The total = 60', match],
  [table, 'In total 70', /total 70 does not match any column total computed from the file \(60\)/],
  [sheet, 'The sum is 1,002.5', match],
  ['| Preis |\n| 1.000,50 |\n| 2,25 |', 'In total: 1.002,75', match],
  ['| a |\n| 5 |', 'The total is 9', ''],
  ['| Fuel | Euro |\n| Aral | 100 |\n| Total Shell | 90 |\n| Jet | 50 |', 'In total 240', match],
])('a total is compared with the columns of %j', (text, answer, note) => {
  expect(verifyCalc65(answer, [text]).note).toEqual(typeof note === 'string' ? note : expect.stringMatching(note))
})

const told =
  'Where Region is "East": 812 rows; Amount: sum 1,433,794.05\nAll rows: 3,000 rows; Amount: sum 4,030,435.05\n2024-03-12 | Acme | 512.30 | 100%'

// 2,596,641.00 is all rows less East. 1,433,694.05 is wrong but equals East's sum less the 100 of
// “100%”, so it is neither blamed nor confirmed. 512,300.10 read with a decimal comma would pass
// for 512.30, which the strict forms prevent.
test.each([
  ['East sold 1,433,794.05.', match],
  ['Im Osten waren es 1.433.794,05 €, also rund 1,4 Millionen.', match],
  ['All others sold 2,596,641.00 together.', match],
  ['East sold 1,433,694.05.', ''],
  ['That is about 4,000,000 in 2024.', ''],
  ['East sold 512,300.10.', /: 512,300\.10 stands neither in the file nor among its sums — please recheck/],
])('with the sums of a table before it, a model says "%s"', (answer, note) => {
  expect(verifyCalc65(answer, [], told).note).toEqual(typeof note === 'string' ? note : expect.stringMatching(note))
})

const columns = 'All rows: 3 rows; Price: sum 601.50; Note: sum 1,901.50\n'
// Sums of two different columns, or a number that stands in `told` but is no computed sum,
// withhold the match without raising a fault.
test.each([
  ['in another column', columns, 'Together they cost 1,901.50 euros.'],
  [
    'below the table',
    'All rows: 3 rows; Price: sum 601.50\nPlease pay 1,901.50 euros',
    'Together they cost 1,901.50 euros.',
  ],
])('a wrong total that its writer has put %s is not called right', (_, told, answer) => {
  expect(verifyCalc65(answer, [], told).note).toBe('')
})

test('whoever doesn’t read English is told of the figures in another language', () => {
  expect(noteFor('Das ist der Bericht', verifyCalc65('3 + 4 = 7', []))).toBe(
    'Mit der Datei verglichen: Die Zahlen stimmen.',
  )
  // `verifyCalc65` words its own note in English, so the Spanish one has to come from `noteFor`.
  expect(noteFor('¿Qué dice el informe?', verifyCalc65('3 × 4 = 13', []))).toBe(
    'Al comparar con el archivo: 3 × 4 = 13 (con las cifras del archivo son 12). Compruébalo, por favor.',
  )
})

test('a long row of numbers takes no time', () => {
  // The row is one chain with no result behind it, so it must be read once and dropped.
  expectLittleWork(() => verifyCalc65('1+'.repeat(100_000), []))
})
