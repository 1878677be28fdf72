import { readFileSync } from 'node:fs'
import { unzipSync } from 'fflate'
import { expect, test } from 'vitest'
import { listCells } from '#files/office/change'
import { RowShift, shiftedFormula } from '#files/office/row-shift'
import { changeTable, type RowEdit } from '#files/office/rows'
import { officeOf } from '#files/office-writer/of-answer'

/** Made by LibreOffice. */
const costs = () => new File([readFileSync('tests/support/files/costs.xlsx')], 'costs.xlsx')
const row = (row: number, ...values: string[]): RowEdit => ({
  sheet: '',
  row,
  kind: values.length > 0 ? 'add' : 'cut',
  values,
})

test('a new row is part of the sum below it, and is worked out as its neighbours are', async () => {
  const cells = [{ sheet: '', cell: 'C2', value: '500' }]
  const after = await changeTable(costs(), cells, [], [row(3, 'Ladder', '', '80'), row(3, 'Tape')])
  expect(await listCells(after!)).toContain(`1 | Item | Paid on | Euro | Share
2 | Paint | 2026-03-14 | 500 | =C2/C6
3 | Brushes |  | 37.5 | =C3/C6
4 | Ladder |  | 80 | =C4/C6
5 | Tape |  |  | =C5/C6
6 | Total |  | =SUM(C2:C5)

[Sheet Räume]`)
})

test('a row goes without a gap', async () => {
  const after = await changeTable(costs(), [], [], [row(2)])
  expect(await listCells(after!)).toContain(`1 | Item | Paid on | Euro | Share
2 | Brushes |  | 37.5 | =C2/C3
3 | Total |  | =SUM(C2:C2)
`)
})

test('what takes the place of a row is in the sum, as that was', async () => {
  const after = await changeTable(costs(), [], [], [row(2, 'Glue', '3.4.2026', '5'), row(3)])
  expect(await listCells(after!)).toContain('3 | Glue | 2026-04-03 | 5 | =C3/C4\n4 | Total |  | =SUM(C2:C3)')
})

test('one that others read is emptied, and new rows come all the same', async () => {
  const after = await changeTable(costs(), [], [], [row(4), row(1, 'Glue', '', '5')])
  expect(await listCells(after!)).toContain(`1 | Item | Paid on | Euro | Share
2 | Glue |  | 5 | =C2/C5
3 | Paint | 2026-03-14 | 412.5 | =C3/C5
4 | Brushes |  | 37.5 | =C4/C5

[Sheet Räume]`)
})

test('a balance goes on through a new row', async () => {
  const text =
    '| What | € | Left |\n|-|-|-|\n| Start | 10 | =B2 |\n| Tea | -1 | =C2+B3 |\n| Cake | -2 | =C3+B4 |\n| Rent | -5 | =C4+B5 |'
  const made = await officeOf('sheet', text, { title: 'x' })
  if ('error' in made) throw new Error(made.error)
  const after = await changeTable(new Blob([made.bytes]), [], [], [row(4, 'Milk', '-1')])
  expect(await listCells(after!)).toContain('4 | Cake | -2 | =C3+B4\n5 | Milk | -1 | =C4+B5\n6 | Rent | -5 | =C5+B6')
})

test('charts and other sheets follow the rows', async () => {
  const text = `# Costs\n\n| What | € |\n|-|-|\n| Rent | 900 |\n| Tea | 5 |\n| Total | =SUM(B2:B3) |\n\nChart: bar\n\n# Year\n\n| What | € |\n|-|-|\n| All | =Costs!B4*12 |`
  const made = await officeOf('sheet', text, { title: 'Costs' })
  if ('error' in made) throw new Error(made.error)
  const after = await changeTable(new Blob([made.bytes]), [], [], [row(3, 'Cake', '7')])
  expect(await listCells(after!)).toMatch(/4 \| Cake \| 7\n5 \| Total \| =SUM\(B2:B4\)[\s\S]*All \| =Costs!B5\*12/)
  const chart = new TextDecoder().decode(unzipSync(new Uint8Array(await after!.arrayBuffer()))['xl/charts/chart1.xml'])
  expect(chart).toContain("'Costs'!$B$2:$B$4")
})

test.each([
  ['SUM(B2:B5)&"B9"+LOG10(B9)', 'SUM(B2:B6)&"B9"+LOG10(B9)'],
  ["'My list'!B6+Other!B6+$A$7", "'My list'!B7+Other!B6+$A$8"],
  ['SUM(A:A)+SUM(B6:B8)', 'SUM(A:A)+SUM(B7:B8)'],
])('%s reads the same cells as before', (formula, now) => {
  const shift = new RowShift([
    { row: 5, kind: 'add' },
    { row: 8, kind: 'cut' },
  ])
  expect(shiftedFormula(formula, shift, { name: 'My list', row: 20 })).toBe(now)
})
