/*
 * Checks formulas in two ways: one at a time against a handful of cells, and as whole sheets whose
 * cells read each other. `worked` feeds a formula from a plain grid and gives its value or its
 * error, which the long table compares. `recalc` runs a sheet through all passes, so the tests
 * below it can look at order, circles, and how failures reach other cells.
 */
import { expect, test } from 'vitest'
import type { Value } from '#documents/office/formula-values'
import { evalFormula116, recalcWorkbook116 } from '#documents/office/formulas'

/** What a formula in D1 gives, beside these cells. */
function worked(formula: string, cells: Value[][] = []): Value {
  // This reader has neither `extent` nor `has`: ranges are not cut to the cells given here, and a
  // sheet with a blank in its name gives #NAME?. Unknown sheets without a blank read as empty.
  const { value, error } = evalFormula116(formula, (sheet, column, row) => ({
    value: sheet && sheet !== 'Data' ? null : (cells[row]?.[column] ?? null),
  }))
  // Error and value share one expected column, and a null value counts as a result of its own.
  return error ?? value
}

const costs: Value[][] = [
  ['Rent', 2],
  ['Food', 3],
  ['Rent', 4],
]

// Some rows fix rules that are easy to break: powers go from left to right, (2^3)^2 = 64, and a
// sign binds before them, so -2^2 is 4. `%` is a remainder, hence 7%3 = 1, and 50% lacks its
// second number. `=` minds capitals while SUMIF doesn't: "rent" finds 2 + 4 = 6, though its sum
// range names a single cell.
test.each<[string, Value, Value[][]?]>([
  ['=1+2*3', 7],
  ['=(1+2)*3', 9],
  ['=2^3^2', 64],
  ['=-2^2', 4],
  ['=2^-1', 0.5],
  ['=10-2-3', 5],
  ['=1&2+3', 15],
  ['="a"&TRUE', 'atrue'],
  ['="say ""hi"""', 'say "hi"'],
  ['="x"&A1', 'x'],
  ['=7%3', 1],
  ['=7%0', '#DIV/0!'],
  ['=50%', '#VALUE!'],
  ['="a"/0', '#DIV/0!'],
  ['="a"*(1/0)', '#DIV/0!'],
  ['=A1+1', 13, [['12']]],
  ['=A1+1', '#VALUE!', [['abc']]],
  ['=A1+1', 2, [[true]]],
  ['=A1+1', 1],
  ['=A1=0', false],
  ['=0=""', true],
  ['="a"="A"', false],
  ['=1="1.0"', true],
  ['="a"<"b"', '#VALUE!'],
  ['=1<2<3', true],
  ['=SUM(A1:A3)', 1, [[1], ['2'], [true]]],
  ['=COUNTA(A1:A4)', 3, [[1], ['2'], [true], ['']]],
  ['=AVERAGE(A1:A2)', '#DIV/0!', [['a'], ['b']]],
  ['=MIN()', 0],
  ['=max(1,B1:A1)', 7, [[7, 3]]],
  ['=IF(A1>0,1/0,2)', 2, [[0]]],
  ['=IF(1)', '#VALUE!'],
  ['=IF(FALSE,1)', false],
  ['=IF(TRUE,1,)', 1],
  ['=IF(",",1,2)', 1],
  ['=SUM(1,,2)', '#VALUE!'],
  ['=SUM(1 2)', '#VALUE!'],
  ['=SUM(1', '#VALUE!'],
  [
    '=SUMIF(A1:A3,"rent",B1:B1)',
    6,
    [
      ['Rent', 2],
      ['Food', 3],
      ['Rent', 4],
    ],
  ],
  [
    '=SUMIF(B1:B3,">"&B1)',
    7,
    [
      ['Rent', 2],
      ['Food', 3],
      ['Rent', 4],
    ],
  ],
  ['=COUNTIF(A1:A3,"<>Rent")', 1, [['Rent'], ['Food'], ['Rent']]],
  ['=COUNTIF(A1:A3,7)', 2, [[7], ['7'], ['a']]],
  ['=AVERAGEIF(A1:A2,"Tax",B1:B2)', '#DIV/0!', [['Rent', 2]]],
  ['=SUMIF(A1:A2,"R*",B1:B2)', '#NAME?', [['Rent', 2]]],
  ['=SUMIF(A1:A2,">2026-01-01",B1:B2)', '#NAME?', [[46_000, 2]]],
  ['=SUMIFS(B1:B3,A1:A3,"rent",B1:B3,">2")', 4, costs],
  ['=COUNTIFS(A1:A3,"Rent")', 2, costs],
  ['=SUMIFS(B1:B3,A1:A2,"Rent")', '#VALUE!', costs],
  ['=VLOOKUP("food",A1:B3,2,FALSE)', 3, costs],
  ['=VLOOKUP("Tax",A1:B3,2,FALSE)', '#N/A', costs],
  ['=VLOOKUP(3.5,B1:B3,1)', 3, costs],
  ['=VLOOKUP(3.5,A1:B2,1)', '#NAME?', [[4], [3]]],
  ['=IFERROR(VLOOKUP("Tax",A1:B3,2,0),0)', 0, costs],
  ['=IFERROR(FOO(1),0)', '#NAME?'],
  ['=INDEX(B1:B3,MATCH("Food",A1:A3,0))', 3, costs],
  ['=_xlfn.XLOOKUP("Tax",A1:A3,B1:B3,"none")', 'none', costs],
  ['=IF(AND(1<2,NOT(2<1)),"yes","no")', 'yes'],
  ['=FOO(1)', '#NAME?'],
  ['=FOO(1/0)', '#DIV/0!'],
  ['=1/0+', '#DIV/0!'],
  ['=A1:A2+1', '#VALUE!', [[1], [2]]],
  ['=A1:A1*2', 6, [[3]]],
  ['=$A$1*Data!A1', 9, [[3]]],
  ['=Nope!A1', null],
  ["='My Sheet'!A1", '#NAME?'],
  ['=SUM(A:A)', '#NAME?'],
  ['=1.2.3', '#VALUE!'],
  ['=.', '#NAME?'],
  ['=', '#VALUE!'],
  ['=10^400', '#VALUE!'],
  ['="a"&A1:A99999999', '#VALUE!'],
  [`=${'('.repeat(50_000)}1`, '#VALUE!'],
  [`=${'1+'.repeat(50_000)}1`, 50_001],
])('%s gives %s', (formula, expected, cells) => {
  expect(worked(formula, cells)).toBe(expected)
})

const recalc = (rows: unknown[][]) => recalcWorkbook116({ sheets: [{ name: 'A', rows }] })

// Each formula reads the cell below it, and a pass goes from top to bottom, so it settles just the
// lowest open one. Ten formulas need all ten passes; with eleven, A1 is still waiting at the end.
test('formulas may read others below them, ten deep; circles and longer chains end as errors', () => {
  const chain = (count: number) => [...Array.from({ length: count }, (_, row) => [{ f: `=A${row + 2}` }]), [5]]
  expect(recalc(chain(10)).errors).toEqual([])
  expect(recalc(chain(10)).values.A![0]).toEqual([5])
  expect(recalc(chain(11)).errors).toEqual([{ sheet: 'A', ref: 'A1', error: '#REF!' }])
  // A circle of two and a cell that reads itself, here written without its equals sign, end alike.
  expect(recalc([[{ f: '=B1' }, { f: '=A1' }, { f: 'C1+1' }]]).errors.map(({ ref }) => ref)).toEqual(['A1', 'B1', 'C1'])
})

test('a failed cell is told once, and is empty for those that read it', () => {
  // A1 is emptied after its error is noted, so B1 works out 0 + 1 and adds no error.
  expect(recalc([[{ f: '=1/0' }, { f: '=A1+1' }]])).toEqual({
    values: { A: [[null, 1]] },
    errors: [{ sheet: 'A', ref: 'A1', error: '#DIV/0!' }],
  })
})

test('what only a spreadsheet works out has no value, nor has what reads it, and is no error', () => {
  // IFERROR must not catch `later`, or C1 would show 0 for something a spreadsheet can work out.
  // Without arguments STDEV is a plain error, as is an unknown name.
  const rows = [[{ f: '=STDEV(1,2)' }, { f: '=A1+1' }, { f: '=IFERROR(B1,0)' }, { f: '=STDEV()' }, { f: '=FOO(1)' }, 7]]
  expect(recalc(rows)).toEqual({
    values: { A: [[null, null, null, null, null, 7]] },
    errors: [
      { sheet: 'A', ref: 'D1', error: '#NAME?' },
      { sheet: 'A', ref: 'E1', error: '#NAME?' },
    ],
  })
})

test('a range of a thousand million cells costs no more than the sheet holds', () => {
  // The sheet is two columns wide, so a range that begins at C has no cells left, and its sum is
  // 0.
  expect(recalc([[1], [2], [{ f: '=SUM(A1:A2)' }, { f: '=SUM(C1:ZZ9999999999)' }]]).values.A![2]).toEqual([3, 0])
})
