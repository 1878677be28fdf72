import { expect, test } from 'vitest'
import { vxReadErrorText20 } from '#files/read-errors'
import { vxReadTextAttachment20 } from '#files/read-text'
import { csvRows, csvToTableText65 } from '#files/tables/csv'

const file = (name: string, ...parts: BlobPart[]) => new File(parts, name)

test.each<[string, File, string | { reason: string }]>([
  ['an ending with a number', file('app.py2', 'print(1)'), 'print(1)'],
  ['no known ending, yet text', file('LICENSE', 'Free'), 'Free'],
  ['a letter split by the first look', file('long.txt', `${'a'.repeat(8191)}ü`), `${'a'.repeat(8191)}ü`],
  ['a mark before the text', file('a.txt', '\uFEFFHello'), 'Hello'],
  ['a table of an older Windows program', file('a.csv', new Uint8Array([0x4b, 0xe4, 0x73, 0x65])), 'Käse'],
  ['two bytes a letter', file('a.txt', new Uint8Array([0xff, 0xfe, 0x48, 0, 0x69, 0])), 'Hi'],
  ['text that calls itself a PDF', file('notes.pdf', 'Hello'), { reason: 'binary-file' }],
  ['a zero byte', file('a.txt', 'a\0b'), { reason: 'binary-content' }],
  ['a zero byte far behind', file('a.txt', `${'a'.repeat(9000)}\0`), { reason: 'binary-content' }],
  ['a form feed', file('a.txt', 'a\fb'), { reason: 'binary-content' }],
  [
    'broken letters under no known name',
    file('data', new Uint8Array([0x4b, 0xe4, 0x73])),
    { reason: 'binary-content' },
  ],
  ['nothing, without a known name', file('data'), { reason: 'empty-unknown-file' }],
  ['nothing', file('a.txt'), { reason: 'empty-file' }],
  ['blanks alone', file('a.txt', ' \n '), { reason: 'empty-file' }],
])('reads %s', async (_, given, expected) => {
  const found = typeof expected === 'string' ? { ok: true, text: expected } : { ok: false, text: '', ...expected }
  expect(await vxReadTextAttachment20(given)).toMatchObject(found)
})

test('a reason is told in words', () => {
  expect(vxReadErrorText20('empty-file')).toBe('the file is empty')
  expect(vxReadErrorText20('constructor')).toBe('contents could not be read')
})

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
