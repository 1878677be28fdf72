import { expect, test } from 'vitest'
import { csvRows, csvToTableText65 } from '#files/tables/csv'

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
])('%j has the cells that its program has written', (text, last) => {
  expect(csvToTableText65({}, text).text.split('\n').at(-1)).toBe(last)
})

test.each([
  [',\n'.repeat(300), 'Fee · 20'],
  ['\n'.repeat(300), 'Fee · 20'],
  [',\n\n,\n', undefined],
])('a row far below the end of a table is told apart, since it counts in a sum', (between, unseen) => {
  expect(csvToTableText65({}, `What,Price\nRoof,80\n${between}Fee,20\n`).unseenRows).toBe(unseen)
})

test('a table tells how many of its cells are empty or wrong', () => {
  expect(csvToTableText65({ name: 'a.csv' }, 'a|b,b\n1, #n/a \n,#DIV/0\n')).toEqual({
    text: '## CSV: a.csv\n| a/b | b |\n| 1 | #n/a |\n|  | #DIV/0 |',
    stats: { rows: 3, cols: 2, blankCells: 1, errorCells: 1 },
  })
})
