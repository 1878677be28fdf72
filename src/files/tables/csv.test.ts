/*
 * Checks the reading of CSV text on two levels: the bare rows, split at commas by default, and the
 * finished text table, which picks its separator from the text and also reports counts and cells
 * that lie far off.
 */
import { expect, test } from 'vitest'
import { csvRows, csvToTableText65 } from '#files/tables/csv'

// CR, LF and CRLF each end one row, so "a\r\n\n" gives "a" and then an empty row. Quotes that are
// never closed run to the end of the text, and a last row without content isn't yielded.
test.each([
  ['x,"a,b",y', [['x', 'a,b', 'y']]],
  ['say "so ""we"" say",b', [['say so "we" say', 'b']]],
  ['a\r\n\n  \nb,\r"c\nd"', [['a'], [''], ['  '], ['b', ''], ['c\nd']]],
  ['"never closed, ""\nb', [['never closed, "\nb']]],
  ['', []],
])('the rows of %j', (text, rows) => {
  expect([...csvRows(text)]).toEqual(rows)
})

test.each([
  ['Datum;Betrag, netto;Zweck\n1.3.2026;1.234,56;"Miete; warm"', '| 1.3.2026 | 1.234,56 | Miete; warm |'],
  ['Day\tSum\n1.3.\t4,5', '| 1.3. | 4,5 |'],
  ['"a;b;c",d\n1;2,3', '| 1;2 | 3 |'],
  ['Umsätze, Konto 1\nTag;Betrag\n1.3.;4,50', '| 1.3. | 4,50 |'],
  ['Umsätze, Konto 1\n\nTag;Betrag\n1.3.;4,50\n2.3.;-5,50 €\nSumme;-1,00', '| Summe | -1,00 |'],
  ['Umsätze, Konto 1\r\nWas;Betrag\r\nRewe, Berlin;4,50\r\nAldi, Bonn;3,20\r\n', '| Aldi, Bonn | 3,20 |'],
  ['Umsätze, Konto 1\n1.3.;4,50\n2.3.;1.234,56', '| 2.3. | 1.234,56 |'],
  [
    'Inhaber, Max\nKonto, 1\nStand, März\nTag;Was;Betrag\n1.3.;Miete;4,50\n2.3.;Gas;5,50\n3.3.;Öl;1,00',
    '| 3.3. | Öl | 1,00 |',
  ],
  ['"Umsätze, Konto 1"\n"Tag";"Betrag"\n"1.3.";"4,50"', '| 1.3. | 4,50 |'],
  ['Sales, all shops\nShop\tSum\nBonn\t1,234,567\nRome\t2,345.10', '| Rome | 2,345.10 |'],
  ['1.3.;4,50\n2.3.;5,50', '| 2.3. | 5,50 |'],
  ['Tag;Betrag, netto\n1.3.;4,50\n\nSumme, alles;4,50', '| Summe, alles | 4,50 |'],
  ['Sales; March\nShop,Sum\nBonn,12.50\n"Rome; new",3', '| Rome; new | 3 |'],
  ['Sales; March\nShop,Sum\nBonn,"1,234.50"\nTotal,"1,234.50"', '| Total | 1,234.50 |'],
  ['Name,Tags\nTom,red;blue\nAnn,green;grey', '| Ann | green;grey |'],
  ['id,line\n1,0;0;1;1\n2,0;5;1;2', '| 2 | 0;5;1;2 |'],
  ['Name, Age, Likes\nTom, 5, tea; milk\nAnn, 6, figs; nuts', '| Ann | 6 | figs; nuts |'],
  ['1,2,3\n4,5,6', '| 4 | 5 | 6 |'],
  ['Only one column\n4\n5', '| 5 |'],
])('%j has the cells that its program has written', (text, last) => {
  // A wrong separator shows in the last row: cut at commas, "1.3.;4,50" would become "1.3.;4" and
  // "50".
  expect(csvToTableText65({}, text).text.split('\n').at(-1)).toBe(last)
})

// Rows of bare commas and blank lines both count as empty. 300 of them exceed the limit of 200,
// three don't.
test.each([
  [',\n'.repeat(300), 'Fee · 20'],
  ['\n'.repeat(300), 'Fee · 20'],
  [',\n\n,\n', undefined],
])('a row far below the end of a table is told apart, since it counts in a sum', (between, unseen) => {
  expect(csvToTableText65({}, `What,Price\nRoof,80\n${between}Fee,20\n`).unseenRows).toBe(unseen)
})

test('so is a cell far beside it', () => {
  // With 80 commas the fee stands in column 81, counted from 0, which is more than 50 beyond
  // column 1; with 8 it stands in column 9.
  const fee = (columns: number) => csvToTableText65({}, `What,Price\nRoof,80${','.repeat(columns)}Fee 20\nDoor,90\n`)
  expect([fee(80).unseenRows, fee(8).unseenRows]).toEqual(['Fee 20', undefined])
  const padded = (count: number) => csvToTableText65({}, `What,Price\nRoof${' '.repeat(count)}Fee 20,80\n`)
  expect([padded(900).unseenRows, padded(40).unseenRows]).toEqual(['Fee 20', undefined])
})

test('a table tells how many of its cells are empty or wrong', () => {
  // The heading is one of the 3 rows, and a pipe inside a cell becomes a slash, since pipes part
  // the cells.
  expect(csvToTableText65({ name: 'a.csv' }, 'a|b,b\n1, #n/a \n,#DIV/0\n')).toEqual({
    text: '## CSV: a.csv\n| a/b | b |\n| 1 | #n/a |\n|  | #DIV/0 |',
    stats: { rows: 3, cols: 2, blankCells: 1, errorCells: 1 },
  })
})
