/*
 * Pins down which answers of a model readCells takes as changes of a workbook, and which it turns
 * down with null. Most cases use one small workbook both as the whole and as what the model saw; a
 * third argument stands for a model that saw only a part. The last test passes the result on to
 * onMeantSheet, which settles the sheet that the request means.
 */
import { expect, test } from 'vitest'
import { readCells } from '#files/changes/cell-answer'
import { onMeantSheet } from '#files/changes/sheet-meant'
import { expectLittleWork } from '../../../tests/support/hostile'

const shown = `[Sheet Costs]
  | A | B
1 | Item | Euro
2 | Paint | 412.5
3 | Brushes | 37.5

[Sheet Rooms]
  | A
1 | Kitchen`

/**
 * An empty sheet name stands for the first sheet.
 */
const changed = [{ sheet: '', cell: 'B2', value: '500' }]

// The whole table holds no line such as "B2 = 500", so its rows are compared with those shown, and
// only B2 differs. In "412.5 => 500" the left side is dropped because it equals the old value.
test.each([
  ['alone', 'B2 = 500'],
  ['in a block', '```\nB2 = 500\n```'],
  ['behind talk', 'Here are the cells that change:\n\n- **B2** = 500'],
  ['before talk', 'B2 = 500\n\nI changed the price of the paint.'],
  ['beside the old value', 'B2 = 412.5 => 500'],
  ['in quotation marks', 'B2 = "500"'],
  ['with a word before it', 'Zelle B2 = 500'],
  ['behind a colon', '- **B2**: 500'],
  ['in a table', '| Cell | New |\n|---|---|\n| B2 | 500 |'],
  ['as a row', '| 2 | Paint | 500 |'],
  ['as the whole table', shown.replace('412.5', '500')],
])('a cell is read %s', (_, reply) => {
  expect(readCells(reply, shown)?.cells).toEqual(changed)
})

// Each fails for its own reason. The last one, for example, has no row number, so it can't be
// placed.
test.each([
  ['only talk', 'I changed the price of the paint to 500.'],
  ['a remark in the cell', 'B2 = 500 (was 412.5)'],
  ['a sheet that isn’t there', 'Prices!B2 = 500'],
  ['talk about a cell', 'B2: changed from 412.5 to 500'],
  ['another table', '| Paint | 500 |'],
])('%s changes nothing', (_, reply) => {
  expect(readCells(reply, shown)).toBeNull()
})

test.each([
  ['4/5/2026', false],
  ['5 May 2026', false],
  ['13/5/2026', true],
  ['04.05.2026', true],
  ['2026-05-04', true],
  ['unknown', true],
])('in place of a day, %s is taken: %s', (value, isTaken) => {
  const days = '[Sheet A]\n  | A | B\n1 | Paid | 2026-01-03'
  // B1 held a day, so a value that looks like one must be clear: 4/5/2026 could be in April or
  // May, while 13/5/2026 has one reading.
  expect(readCells(`B1 = ${value}`, days) !== null).toBe(isTaken)
  // A1 held a text, so the same values are taken there without that check.
  expect(readCells(`A1 = ${value}`, days)).not.toBeNull()
})

test('a long text is no day, which is seen at once', () => {
  // The value starts as a day might, with a number and a sign, but then come 3000 letters and no
  // year, so the pattern has to give up without long backtracking.
  const read = () => readCells(`A1 = 1、${'很'.repeat(3000)}。`, '[Sheet A]\n  | A\n1 | Paid')
  expectLittleWork(() => expect(read()).not.toBeNull(), 'a long text', 500)
})

test('a row belongs to the sheet whose name stands above it', () => {
  // Without the title, the row would be compared with "Item | Euro" and dropped, having one cell
  // instead of two.
  expect(readCells('[Sheet Rooms]\n1 | Bath', shown)?.cells).toEqual([{ sheet: 'Rooms', cell: 'A1', value: 'Bath' }])
})

test('a row that was not shown is only changed along with others', () => {
  const part = shown.replace('3 | Brushes | 37.5\n', '…\n')
  // Row 3 is in the workbook but wasn't shown, so its change is refused. Row 4 is in neither, so
  // nothing can be lost there.
  expect(readCells('B3 = 40', shown, part)).toBeNull()
  expect(readCells('B4 = 40', shown, part)?.cells).toHaveLength(1)
  // A range passes even though it reaches into the unseen row 3.
  expect(readCells('Rooms!A1 = Bath\nB2:B3 = =B2*1.05', shown, part)?.cells).toEqual([
    { sheet: 'Rooms', cell: 'A1', value: 'Bath' },
    { sheet: '', cell: 'B2:B3', value: '=B2*1.05' },
  ])
})

test('whole rows come and go, if they were seen', () => {
  expect(readCells('row 2+ = Internet | 40 |\n- `row 3-`', shown)).toEqual({
    cells: [],
    exchanges: [],
    looks: [],
    strips: [
      { sheet: '', along: 'rows', place: 2, kind: 'add', values: ['Internet', '40'] },
      { sheet: '', along: 'rows', place: 3, kind: 'cut', values: [] },
    ],
  })
  // Row 99 lies behind the last row, 3, so it isn't taken for an empty one in between.
  expect(readCells('row 99-', shown)).toBeNull()
})

test('columns come and go, and cells get colours', () => {
  // The empty value between the bars must stay, or "new" would move up a row.
  const reply =
    'Costs!column A+ = Note | | new\ncolumn B-\nlook A1:B1, $A$3 = fill #ffee00, text red, bold\nlook Rooms!A1 = fill none'
  expect(readCells(reply, shown)).toEqual({
    cells: [],
    exchanges: [],
    strips: [
      { sheet: 'Costs', along: 'columns', place: 1, kind: 'add', values: ['Note', '', 'new'] },
      { sheet: '', along: 'columns', place: 2, kind: 'cut', values: [] },
    ],
    looks: [
      { sheet: '', cell: 'A1:B1', fill: 'FFEE00', ink: 'FF0000', isBold: true },
      { sheet: '', cell: 'A3', fill: 'FFEE00', ink: 'FF0000', isBold: true },
      { sheet: 'Rooms', cell: 'A1', fill: '' },
    ],
  })
  expect(readCells('look A1 = fill light blue', shown)?.looks).toMatchObject([{ fill: 'DDEBF7' }])
  // Objects inherit a property of this name, so a plain lookup would find something that is no
  // colour.
  expect(readCells('look A1 = fill constructor', shown)).toBeNull()
  // The head shows columns A and B, and F would be the sixth.
  expect(readCells('column F-', shown)).toBeNull()
})

// A sheet in the answer goes before the one in the request. Two sheets in the request, or one that
// the formula itself refers to, leave the name empty.
test.each([
  ['In February the rent is 950', 'B2 = 950', 'February'],
  ['In February the rent is 950', 'January!B2 = 950', 'January'],
  ['The rent is 950', 'B2 = 950', ''],
  ['Put the total of February into B2', 'B2 = =February!B3', ''],
  ['Put the total of February into B9', 'B9 = 950', ''],
  ['Add the train in February', 'row 2+ = Train | 49', 'February'],
  ['Compare January and February', 'B2 = 950', ''],
])('“%s” and %s: the sheet is "%s"', (request, reply, sheet) => {
  const month = (name: string) => `[Sheet ${name}]\n  | A | B\n1 | Item | Euro\n2 | Rent | 900\n3 | Total | =SUM(B2:B2)`
  const whole = ['January', 'February', 'March'].map(month).join('\n\n')
  const { cells, strips } = onMeantSheet(readCells(reply, whole)!, request, whole)
  // A new row comes back among the strips and not the cells, so both are looked at.
  expect([...cells, ...strips].map((edit) => edit.sheet)).toEqual([sheet])
})
