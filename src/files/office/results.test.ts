/*
 * Sheets are put together here as short XML texts, run through `withNewResults` with the places of
 * the cells that changed, and read back as rows of result texts. Many stored results differ from
 * what the formulas come to, which shows whether one was kept, worked out anew or taken away. An
 * empty text in the expected rows stands for a cell left without a result.
 */
import { expect, test } from 'vitest'
import { cellsIn, rowPattern } from '#files/office/cells'
import { type Changed, withNewResults } from '#files/office/results'
import { processorTime } from '../../../tests/support/pace'

const sheetOf = (name: string, rows: readonly string[]) => ({
  name,
  xml: `<sheetData>${rows.map((cells, place) => `<row r="${place + 1}">${cells}</row>`).join('')}</sheetData>`,
})
/**
 * `type` lands straight after the quote of `r`, so it has to bring its own space. The formula goes
 * in unescaped, so callers write `&gt;` themselves.
 */
const cell = (name: string, formula: string, result: string, type = '') =>
  `<c r="${name}"${type}>${formula && `<f>${formula}</f>`}<v>${result}</v></c>`
/**
 * A cell without `<v>` gives an empty text instead of being skipped, so the others keep their
 * places in the row.
 */
const resultsIn = (xml: string | undefined) =>
  Array.from((xml ?? '').matchAll(rowPattern), ([, , inner = '']) =>
    Array.from(cellsIn(inner).values(), (one) => /<v>(.*)<\/v>/.exec(one.inner)?.[1] ?? ''),
  )

test('a changed amount changes what hangs on it, on each sheet, and nothing else', () => {
  // With A1 at 5, A2 comes to 10 and A6 to 15; B5 reads the lower A6 and gets its 14 a round
  // later. B3 reads no cell, so its 46000 stays whatever the day.
  const prices = sheetOf('My prices', [
    cell('A1', '', '5') + cell('B1', '', '7'),
    cell('A2', 'A1*2', '4') + cell('B2', 'SUMIFS(B1:B1,B1:B1,7)', '7'),
    cell('A3', 'IF(A1&gt;4,"much","little")', 'little', ' t="str"') + cell('B3', 'TODAY()', '46000'),
    cell('A4', 'SUMIFS(A1:A2,A1:A2,5)', '2') + cell('B4', 'A1=2', '1', ' t="b"') + cell('C4', 'B4+1', '2'),
    cell('A5', 'Discount*2', '8') + cell('B5', 'A6-1', '9') + cell('C5', 'A1/0', '#DIV/0!', ' t="e"'),
    cell('A6', "SUM('My prices'!A1:A2)", '6'),
  ])
  // A:A takes in A5, which has no result because of `Discount`, so this sum gets none either.
  const other = sheetOf('Other', [cell('A1', "SUM('My prices'!A:A)-1", '3') + cell('B1', "'My prices'!B2", '7')])
  const changed = new Map<number, Changed>([[0, new Map([[1, new Set([0])]])]])
  const [first, second] = withNewResults([prices, other], changed, [])
  expect(resultsIn(first)).toEqual([
    ['5', '7'],
    ['10', '7'],
    ['much', '46000'],
    ['5', '0', '1'],
    // What can't be worked out here is left to the program that opens it.
    ['', '14', ''],
    ['15'],
  ])
  expect(resultsIn(second)).toEqual([['', '7']])
})

test('the empty results that scripts write are none, and what reads them isn’t worked out with 0', () => {
  const empty = (name: string, formula: string) => `<c r="${name}"><f>${formula}</f><v></v></c>`
  const income = `${empty('B1', 'STDEV(A1:A1)')}${empty('C1', 'A1*2')}<c r="D1"><f>A1+1</f><v/></c>`
  // Nothing is passed as changed, so the missing results alone set off the work. B2 is 14 + 8;
  // with B1 taken for 0, A2 would wrongly show -1.
  const sheet = sheetOf('A', [cell('A1', '', '7') + income, empty('A2', 'B1-1') + empty('B2', 'C1+D1')])
  expect(resultsIn(withNewResults([sheet], new Map(), [])[0])).toEqual([
    ['7', '', '14', '8'],
    ['', '22'],
  ])
})

// Coffee is 9, Tea 5 and B1 of Sales 3, so the first formula makes 5 * 3 and `Prices:Sales!B1`
// adds 9 and 3.
test.each([
  ['VLOOKUP("tea",Prices!A:B,2,FALSE)*B1', '15'],
  ['INDEX(Prices!$B$1:$B$2,MATCH("Tea",Prices!$A$1:$A$2,0))', '5'],
  ['SUMIFS(Prices!B:B,Prices!A:A,"Tea",Prices!B:B,"&lt;9")', '5'],
  ['IF(Prices!A2="TEA",B1*50%,"")', '1.5'],
  ['IFERROR(VLOOKUP("Milk",Prices!A:B,2,0),"none")', 'none'],
  ['SUM(Prices:Sales!B1)', '12'],
  ["SUM('Prices:Sales'!B1:B2)", '17'],
  ['SUM(Prices!$1:$2)', '14'],
  ['"No. "&amp;B1', 'No. 3'],
  ['YEAR(46025)*100+MONTH(46025.5)', '202601'],
  ['DAY(46025)', '3'],
  ['EDATE(46053,1)', '46081'],
  ['EOMONTH(46025,0)-DATE(2026,1,3)', '28'],
  ['WEEKDAY(46025,2)', '6'],
  ['LEFT("Tea",1)&amp;UPPER(RIGHT("milk",2))&amp;LEN(MID("sugar",2,9))', 'TLK4'],
  ['MEDIAN(4,1,9,2)*ROUNDUP(1.01,0)+MOD(-7,3)', '8'],
  ['SUMPRODUCT(Prices!B1:B2,Prices!B1:B2)', '106'],
  ['SUMPRODUCT((Prices!A1:A2="tea")*Prices!B1:B2)', '5'],
  ['SUMPRODUCT(--(Prices!B1:B2&gt;5))', '1'],
  // Nobody knows what they come to in Excel.
  ['B1&amp;0.5', ''],
  ['MONTH("3 May")', ''],
  ['SUMPRODUCT((Prices!B1:B2=5)*Prices!B1:B2)', '5'],
  ['VLOOKUP("T*",Prices!A:B,2,FALSE)', ''],
  ['COUNTIF(Prices!A:A,"&lt;&gt;Tea")', ''],
])('%s has its result in the file', (formula, result) => {
  const text = (name: string, words: string) => `<c r="${name}" t="inlineStr"><is><t>${words}</t></is></c>`
  const prices = sheetOf('Prices', [
    text('A1', 'Coffee') + cell('B1', '', '9'),
    text('A2', 'Tea') + cell('B2', '', '5'),
  ])
  const sales = sheetOf('Sales', [cell('A1', formula, '0') + cell('B1', '', '3')])
  // `'all'` touches A1 itself, so its stored 0 goes even where the formula reads no cell, as in
  // `DAY(46025)`.
  const changed = new Map<number, Changed>([0, 1].map((sheet) => [sheet, new Map([1, 2].map((row) => [row, 'all']))]))
  expect(resultsIn(withNewResults([prices, sales], changed, [])[1])).toEqual([[result, '3']])
})

test('a formula that fills several cells keeps them as long as it isn’t touched', () => {
  const array = '<c r="B1"><f t="array" ref="B1:B2">A1:A2*2</f><v>2</v></c>'
  const sheet = sheetOf('A', [`${cell('A1', '', '1')}${array}${cell('C1', '', '3')}`, cell('D2', 'C1+1', '9')])
  const results = (column: number) =>
    resultsIn(withNewResults([sheet], new Map([[0, new Map([[1, new Set([column])]])]]), [])[0])
  expect(results(2)).toEqual([['1', '2', '3'], ['4']])
  // Once the array is touched, every formula loses its result, even D2, which doesn't read A1.
  expect(results(0)).toEqual([['1', '', '3'], ['']])
})

test('a balance of 20,000 rows is there at once, and sums that take too long are left to others', () => {
  const rows = Array.from({ length: 20_000 }, (_, place) => {
    const row = place + 2
    // Each B reads the one above, worked out just before in the same round, so the chain doesn't
    // need a round per row. Each C reads one cell more than the last; sums over more than 100
    // cells share 3,000,000 looks, used up after some 2,450 rows.
    return `${cell(`A${row}`, '', '1')}${cell(`B${row}`, `B${row - 1}+A${row}`, '0')}${cell(`C${row}`, `SUM(A$1:A${row})`, '0')}`
  })
  const sheet = sheetOf('A', [cell('A1', '', '0') + cell('B1', 'A1*2', '0'), ...rows])
  const work = () => {
    const [now] = withNewResults([sheet], new Map([[0, new Map([[1, new Set([0])]])]]), [])
    expect(resultsIn(now).at(-1)).toEqual(['1', '20000', ''])
  }
  expect(processorTime(work)).toBeLessThan(30_000)
})
