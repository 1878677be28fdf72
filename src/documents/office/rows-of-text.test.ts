/*
 * Applies line edits to one invoice and reads the last cell of its rows, to see that formulas
 * still point to the same cells after rows are changed, cut, added or moved.
 */
import { expect, test } from 'vitest'
import { editedWithFormulas } from '#documents/office/rows-of-text'
import type { LineEdit } from '#files/changes/line-edits'

const invoice = `# Invoice

| What | Hours | Rate | Amount |
|---|---|---|---|
| Plans | 3 | 80 | =B2*C2 |
| Visit | 2 | 70 | =B3*C3 |
| Way | 1 | 20 | =B4*C4 |
| Net | | | =SUM(D2:D4) |
| Discount | | | =-D5*10% |
| **Total** | | | **=D5+D6** |`.split('\n')

const cut = (line: number): LineEdit => ({ line, kind: 'cut', text: [] })

test.each<[string, LineEdit[], string[]]>([
  [
    'one that changes in its place',
    [{ line: 5, kind: 'set', text: ['| Plans | 4 | 80 | =B2*C2 |'] }],
    invoice.slice(4).map((row) => row.split('|').at(-2)!.trim()),
  ],
  ['one that goes', [cut(6)], ['=B2*C2', '=B3*C3', '=SUM(D2:D3)', '=-D4*10%', '**=D4+D5**']],
  [
    'one at the end of the list',
    [{ line: 7, kind: 'add', text: ['| Paper | 5 | 1 | =B5*C5 |'] }],
    ['=B2*C2', '=B3*C3', '=B4*C4', '=B5*C5', '=SUM(D2:D5)', '=-D6*10%', '**=D6+D7**'],
  ],
  [
    'one whose sum its writer has moved as well',
    [
      { line: 7, kind: 'add', text: ['| Paper | 5 | 1 | =B5*C5 |'] },
      { line: 8, kind: 'set', text: ['| Net | | | =SUM(D2:D5) |'] },
    ],
    ['=B2*C2', '=B3*C3', '=B4*C4', '=B5*C5', '=SUM(D2:D5)', '=-D6*10%', '**=D6+D7**'],
  ],
  [
    'one that goes to another place',
    [cut(5), { line: 7, kind: 'add', text: [invoice[4]!] }],
    ['=B2*C2', '=B3*C3', '=B4*C4', '=SUM(D2:D4)', '=-D5*10%', '**=D5+D6**'],
  ],
  ['one that is still needed', [cut(9)], ['=B2*C2', '=B3*C3', '=B4*C4', '=SUM(D2:D4)', '**=#REF!**']],
])('around a row, %s, formulas go on reading the same', (_, edits, formulas) => {
  const rows = editedWithFormulas(invoice, edits).slice(4)
  expect(rows.map((row) => row.split('|').at(-2)!.trim()).filter(Boolean)).toEqual(formulas)
})
