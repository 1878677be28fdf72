/*
 * Cuts and adds rows in real and hand-written workbooks and checks that formulas, results, charts,
 * comments and choice lists still point at the cells they meant. Nearly all tests take the same
 * path: a workbook as a Blob goes through changeTable, and the answer is read back with listCells
 * for formulas, readSheets for results, or unzipSync for the raw XML of a part. One table of cases
 * calls shiftedFormula directly, without a workbook. Places and cell names in an edit count the
 * rows as they were before it, while the expected texts count them as they are afterwards.
 */
import { readFileSync } from 'node:fs'
import { strToU8, unzipSync, zipSync } from 'fflate'
import { expect, test } from 'vitest'
import { officeOf } from '#documents/office/of-answer'
import { listCells } from '#files/office/change-workbook'
import { readSheets } from '#files/office/sheets'
import { Shift, shiftedFormula } from '#files/office/shift'
import { changeTable } from '#files/office/table-change'
import type { Strip } from '#files/office/table-edits'

/** Made by LibreOffice. */
const costs = () => new File([readFileSync('tests/support/files/costs.xlsx')], 'costs.xlsx')
/**
 * Without values a row is cut at its place. With values it is added behind that place, so row(3,
 * 'Tape') comes below row 3 and row 3 itself stays.
 */
const row = (place: number, ...values: string[]): Strip => ({
  sheet: '',
  along: 'rows',
  place,
  kind: values.length > 0 ? 'add' : 'cut',
  values,
})

// Both new rows name place 3, so they keep the order in which they are given: Ladder becomes row
// 4, Tape row 5, and the total moves from row 4 to row 6. The sum ended right above the new rows
// and still has to grow, from C2:C3 to C2:C5.
test('a new row is part of the sum below it, and is worked out as its neighbours are', async () => {
  const cells = [{ sheet: '', cell: 'C2', value: '500' }]
  const after = await changeTable(costs(), { cells, strips: [row(3, 'Ladder', '', '80'), row(3, 'Tape')] })
  expect(await listCells(after!)).toContain(`1 | Item | Paid on | Euro | Share
2 | Paint | 2026-03-14 | 500 | =C2/C6
3 | Brushes |  | 37.5 | =C3/C6
4 | Ladder |  | 80 | =C4/C6
5 | Tape |  |  | =C5/C6
6 | Total |  | =SUM(C2:C5)

[Sheet Räume]`)
  // listCells shows formulas, whereas readSheets shows a formula only where it has no result.
  // Finding 617.5 here, which is 500 + 37.5 + 80, proves that the sum was worked out again and
  // stored.
  expect((await readSheets(new File([after!], 'costs.xlsx'))).text).toContain('Total |  | 617.5')
})

test('Excel is told to work out pivot tables anew', async () => {
  const path = 'xl/pivotCache/pivotCacheDefinition1.xml'
  const parts = unzipSync(new Uint8Array(await costs().arrayBuffer()))
  // The part is put in by its path alone and the edit changes just one cell, so the flag has to be
  // set even when no row moves. The other attribute must come through untouched.
  const cache = strToU8('<pivotCacheDefinition refreshOnLoad="0" recordCount="3"></pivotCacheDefinition>')
  const file = new Blob([zipSync({ ...parts, [path]: cache }) as BlobPart])
  const after = await changeTable(file, { cells: [{ sheet: '', cell: 'C2', value: '500' }] })
  const now = unzipSync(new Uint8Array(await after!.arrayBuffer()))[path]
  expect(new TextDecoder().decode(now)).toBe(
    '<pivotCacheDefinition refreshOnLoad="1" recordCount="3"></pivotCacheDefinition>',
  )
})

// Paint goes and Brushes moves up to row 2. The sum shrinks to the range C2:C2 and does not lose
// its reference, and the share now divides by C3, where the total stands.
test('a row goes without a gap', async () => {
  const after = await changeTable(costs(), { strips: [row(2)] })
  expect(await listCells(after!)).toContain(`1 | Item | Paid on | Euro | Share
2 | Brushes |  | 37.5 | =C2/C3
3 | Total |  | =SUM(C2:C2)
`)
  expect((await readSheets(new File([after!], 'costs.xlsx'))).text).toContain('Total |  | 37.5')
})

// Brushes in row 3 is the last row of the sum, and it goes while Glue comes in behind row 2. The
// end of the range must then fall on Glue, the new row 3. The date is read with the day first:
// 3.4.2026 is 2026-04-03.
test('what takes the place of a row is in the sum, as that was', async () => {
  const after = await changeTable(costs(), { strips: [row(2, 'Glue', '3.4.2026', '5'), row(3)] })
  expect(await listCells(after!)).toContain('3 | Glue | 2026-04-03 | 5 | =C3/C4\n4 | Total |  | =SUM(C2:C3)')
})

// The shares divide by the total in row 4, so that row can't be cut and its cells are emptied.
// This happens before Glue is added, while the row still has its old number. Afterwards the shares
// read C5, where the emptied cell now stands.
test('one that others read is emptied, and new rows come all the same', async () => {
  const after = await changeTable(costs(), { strips: [row(4), row(1, 'Glue', '', '5')] })
  expect(await listCells(after!)).toContain(`1 | Item | Paid on | Euro | Share
2 | Glue |  | 5 | =C2/C5
3 | Paint | 2026-03-14 | 412.5 | =C3/C5
4 | Brushes |  | 37.5 | =C4/C5

[Sheet Räume]`)
})

// Rent reads the balance of the row above it, C4. Moved by the usual rule it would still read C4
// and leave Milk out. As its formula repeats the one above, one row on, it is taken for a running
// balance and reads C5, the new row.
test('a balance goes on through a new row', async () => {
  const text =
    '| What | € | Left |\n|-|-|-|\n| Start | 10 | =B2 |\n| Tea | -1 | =C2+B3 |\n| Cake | -2 | =C3+B4 |\n| Rent | -5 | =C4+B5 |'
  const made = await officeOf('sheet', text, { title: 'x' })
  if ('error' in made) throw new Error(made.error)
  const after = await changeTable(new Blob([made.bytes]), { strips: [row(4, 'Milk', '-1')] })
  expect(await listCells(after!)).toContain('4 | Cake | -2 | =C3+B4\n5 | Milk | -1 | =C4+B5\n6 | Rent | -5 | =C5+B6')
})

// Cake becomes row 4 and the total row 5. The chart's range has to reach the new row but stop
// before the total, and the formula in the other sheet has to follow the total from B4 to B5.
test('charts and other sheets follow the rows', async () => {
  const text = `# Costs\n\n| What | € |\n|-|-|\n| Rent | 900 |\n| Tea | 5 |\n| Total | =SUM(B2:B3) |\n\nChart: bar\n\n# Year\n\n| What | € |\n|-|-|\n| All | =Costs!B4*12 |`
  const made = await officeOf('sheet', text, { title: 'Costs' })
  if ('error' in made) throw new Error(made.error)
  const after = await changeTable(new Blob([made.bytes]), { strips: [row(3, 'Cake', '7')] })
  expect(await listCells(after!)).toMatch(/4 \| Cake \| 7\n5 \| Total \| =SUM\(B2:B4\)[\s\S]*All \| =Costs!B5\*12/)
  const chart = new TextDecoder().decode(unzipSync(new Uint8Array(await after!.arrayBuffer()))['xl/charts/chart1.xml'])
  expect(chart).toContain("'Costs'!$B$2:$B$4")
})

test('they follow as well in files whose writer calls their parts otherwise', async () => {
  const made = await officeOf('sheet', '# A\n\n| What | € |\n|-|-|\n| Rent | 900 |\n| Tea | 5 |\n\nChart: bar', {
    title: 'A',
  })
  if ('error' in made) throw new Error(made.error)
  // Rewrites the XML so that it means the same under other prefixes: a sheet's elements get one,
  // and a chart's or drawing's lose theirs. Code that looks for fixed tag names would find nothing
  // in such a file.
  const parts = Object.entries(unzipSync(made.bytes as Uint8Array)).map(([path, bytes]) => {
    const xml = new TextDecoder().decode(bytes)
    // Only the prefix itself is matched, without the bracket and the colon. It is empty for parts
    // that use neither of the two.
    const [prefix = ''] = /(?<=<)(?:c|xdr)(?=:)/.exec(xml) ?? []
    // As the tools of Microsoft write a sheet, and those of Python a chart.
    const now = xml.includes('<worksheet')
      ? xml.replace(/<(\/?)(?=\w)/g, '<$1x:').replace('xmlns=', 'xmlns:x=')
      : xml.replaceAll(`<${prefix}:`, '<').replaceAll(`</${prefix}:`, '</').replace(`xmlns:${prefix}=`, 'xmlns=')
    // Parts outside xl/, and those that are neither a sheet nor under one of these prefixes, keep
    // their bytes as they were.
    return [path, path.startsWith('xl/') && (prefix || xml.includes('<worksheet')) ? strToU8(now) : bytes]
  })
  const file = new Blob([zipSync(Object.fromEntries(parts)) as BlobPart])
  // B2 means Rent as it stands before Cake comes in. Its new value must therefore turn up in row
  // 3, not in the row that is B2 afterwards.
  const after = await changeTable(file, {
    cells: [{ sheet: '', cell: 'B2', value: '950' }],
    strips: [row(1, 'Cake', '7')],
  })
  expect(await listCells(after!)).toContain('2 | Cake | 7\n3 | Rent | 950\n4 | Tea | 5')
  const now = unzipSync(new Uint8Array(await after!.arrayBuffer()))
  const text = (path: string) => new TextDecoder().decode(now[path])
  expect(text('xl/charts/chart1.xml')).toContain("<f>'A'!$B$2:$B$4</f>")
})

// What merely looks like a cell must stay: text in quotes, LOG10, the sheets Q6 and Q7, columns of
// a table in brackets, and plain numbers such as 0.6. Cells of other sheets stay too, as do those
// of another workbook, marked [1], even where its sheet has the same name.
test.each([
  ['SUM(B2:B5)&"B9"+LOG10(B9)', 'SUM(B2:B6)&"B9"+LOG10(B9)'],
  ["'My list'!B6+Other!B6+$A$7", "'My list'!B7+Other!B6+$A$8"],
  ['SUM(A:A)+SUM(B6:B8)', 'SUM(A:A)+SUM(B7:B8)'],
  ["SUM('My list'!$5:$6)+SUM(6:6)+Other!$6:$6", "SUM('My list'!$5:$7)+SUM(7:7)+Other!$6:$6"],
  ["SUM(Q6:Q7!B6)+SUM('Q6:Q7'!B6)+B6*0.6+6", "SUM(Q6:Q7!B6)+SUM('Q6:Q7'!B6)+B7*0.6+6"],
  ["SUM(Sales[Q7])+Sales[[#This Row],[Q7]]+Sales['[Q7]+B7", "SUM(Sales[Q7])+Sales[[#This Row],[Q7]]+Sales['[Q7]+B8"],
  ["[1]Data!B7+[1]Data!$B$6:$B$7+'[1]My list'!B7", "[1]Data!B7+[1]Data!$B$6:$B$7+'[1]My list'!B7"],
])('%s reads the same cells as before', (formula, now) => {
  // Rows up to 5 keep their numbers, 6 and 7 become 7 and 8, and 8 goes. From 9 on the two edits
  // cancel out, which is why B9 stays B9. A range ending at 5 takes in the new row 6, and one
  // ending at 8 ends at old row 7, now also 8.
  const shift = new Shift([
    { place: 5, kind: 'add' },
    { place: 8, kind: 'cut' },
  ])
  expect(shiftedFormula(formula, shift, { name: 'My list', row: 20 })).toBe(now)
})

/** As Excel writes them, with the rows of the first sheet and all that the second one holds. */
function workbookOf(rows: readonly string[], other = '<sheetData/>'): Blob {
  // Rows are numbered from 1 by their order, so the cell names that callers write into them have
  // to agree with that.
  const data = rows.map((cells, place) => `<row r="${place + 1}">${cells}</row>`).join('')
  const parts = {
    'xl/workbook.xml':
      '<workbook><sheets><sheet name="Lists" r:id="r1"/><sheet name="Other" r:id="r2"/></sheets></workbook>',
    'xl/_rels/workbook.xml.rels':
      '<Relationships><Relationship Id="r1" Target="worksheets/sheet1.xml" Type="s"/><Relationship Id="r2" Target="worksheets/sheet2.xml" Type="s"/></Relationships>',
    'xl/worksheets/sheet1.xml': `<worksheet><sheetData>${data}</sheetData></worksheet>`,
    'xl/worksheets/sheet2.xml': `<worksheet>${other}</worksheet>`,
  }
  return new Blob([
    zipSync(Object.fromEntries(Object.entries(parts).map(([path, xml]) => [path, strToU8(xml)]))) as BlobPart,
  ])
}

const number = (cell: string, value: number) => `<c r="${cell}"><v>${value}</v></c>`
/**
 * Every formula carries 1 as its result, whatever it would come to. Tests that use it compare
 * formulas, not results.
 */
const formula = (cell: string, text: string) => `<c r="${cell}"><f>${text}</f><v>1</v></c>`
/**
 * Keeps the rows of the first sheet alone, without the two lines ahead of them and without row
 * numbers. A line that begins with " | " has an empty column A.
 */
const firstSheet = async (file: Blob | null) =>
  (await listCells(file!))
    .split('\n\n')[0]!
    .split('\n')
    .slice(2)
    .map((line) => line.replace(/^\d+ \| /, ''))

test('a new row is worked out as those that share a formula, and across itself', async () => {
  // The text passed in also closes the tag. Only C1 holds the formula and the range it serves. C2
  // and C3 just name its number, and theirs must be derived from C1 by their distance to it.
  const shared = (at: string, more: string) => `<c r="${at}"><f t="shared" ${more}<v>6</v></c>`
  const file = workbookOf([
    number('A1', 2) + number('B1', 3) + shared('C1', 'ref="C1:C3" si="0">A1*B1</f>') + formula('D1', 'SUM(A1:B1)'),
    number('A2', 2) + number('B2', 3) + shared('C2', 'si="0"/>') + formula('D2', 'SUM(A2:B2)'),
    number('A3', 2) + number('B3', 3) + shared('C3', 'si="0"/>') + formula('D3', 'SUM(A3:B3)'),
  ])
  expect((await firstSheet(file))[2]).toBe('2 | 3 | =A3*B3 | =SUM(A3:B3)')
  // The edits are out of order on purpose, and row 2 is both cut and the pattern for the row that
  // replaces it. Its formulas must still be known when it goes. SUM(A2:B2) runs across its own
  // row, so a copy moves along with its row: behind row 3 it becomes SUM(A4:B4).
  const rows = [row(3, '5', '7'), row(2), row(2, '8', '9')]
  expect(await firstSheet(await changeTable(file, { strips: rows }))).toEqual([
    '2 | 3 | =A1*B1 | =SUM(A1:B1)',
    '8 | 9 | =A2*B2 | =SUM(A2:B2)',
    '2 | 3 | =A3*B3 | =SUM(A3:B3)',
    '5 | 7 | =A4*B4 | =SUM(A4:B4)',
  ])
})

/**
 * From the second row on, the number in B equals the row it began in, which shows in the results
 * where each row went.
 */
const balance = () => [
  number('B1', 100) + formula('C1', 'B1'),
  ...[2, 3, 4, 5].map((at) => number(`B${at}`, at) + formula(`C${at}`, `C${at - 1}+B${at}`)),
]

test('a balance goes on where a row is cut, also one that others read', async () => {
  // Row 5 reads C4, which goes. It is compared with row 3, the first of those cut: C2+B3 moved
  // down by two is C4+B5, so the balance goes on and reads C2, the row now above it.
  expect(await firstSheet(await changeTable(workbookOf(balance()), { strips: [row(3), row(4)] }))).toEqual([
    ' | 100 | =B1',
    ' | 2 | =C1+B2',
    ' | 5 | =C2+B3',
  ])
  // As the other sheet reads C3, row 3 has to stay and is emptied. Its amount goes but its balance
  // formula remains, since C4 goes on from it.
  const read = workbookOf(balance(), `<sheetData><row r="1">${formula('A1', 'Lists!C3')}</row></sheetData>`)
  expect(await firstSheet(await changeTable(read, { strips: [row(3)] }))).toEqual([
    ' | 100 | =B1',
    ' | 2 | =C1+B2',
    ' |  | =C2+B3',
    ' | 4 | =C3+B4',
    ' | 5 | =C4+B5',
  ])
})

// A sum normally grows when a row comes right behind its end. A new total is the exception: were
// it counted by the other sheet, the list would be added up twice. Tea, an ordinary entry, is
// counted by both.
test('a new total adds up the list as it is by then, and nobody who reads the list counts it too', async () => {
  const read = `<sheetData><row r="1">${formula('A1', 'SUM(Lists!B1:B3)')}</row></sheetData>`
  const file = workbookOf(
    [1, 2, 3].map((at) => number(`B${at}`, at)),
    read,
  )
  const after = async (...strips: Strip[]) => {
    const listed = await listCells((await changeTable(file, { strips }))!)
    return [/Total \| (.*)/.exec(listed)![1], /1 \| (=SUM\(Lists.*)/.exec(listed)![1]]
  }
  const total = row(3, 'Total', '=SUM(B1:B3)')
  expect(await after(total)).toEqual(['=SUM(B1:B3)', '=SUM(Lists!B1:B3)'])
  expect(await after(row(3, 'Tea', '4'), total)).toEqual(['=SUM(B1:B4)', '=SUM(Lists!B1:B4)'])
  // The given sum reaches B4, the very cell it is to stand in. It is first cut back to B1:B3, and
  // with row 2 gone that becomes B1:B2.
  expect(await after(row(2), row(3, 'Total', '=SUM(B1:B4)'))).toEqual(['=SUM(B1:B2)', '=SUM(Lists!B1:B2)'])
})

test('choices that stand in another sheet get the new one', async () => {
  // The two ranges belong to different sheets: the list of choices lies in Lists, and the cells
  // that offer them lie in the sheet holding this rule. An edit of one sheet may move only the
  // range that lies there.
  const choices = (cells: string, list: string) =>
    `<extLst><x14:dataValidation><x14:formula1><xm:f>${list}</xm:f></x14:formula1><xm:sqref>${cells}</xm:sqref></x14:dataValidation></extLst>`
  const file = workbookOf(
    [number('A1', 1), number('A2', 2)],
    `<sheetData><row r="1">${number('A1', 1)}</row></sheetData>${choices('B2:B9', 'Lists!$A$1:$A$2')}`,
  )
  const sheetAfter = async (edit: Strip) => {
    const after = await changeTable(file, { strips: [edit] })
    return new TextDecoder().decode(unzipSync(new Uint8Array(await after!.arrayBuffer()))['xl/worksheets/sheet2.xml'])
  }
  expect(await sheetAfter(row(2, '3'))).toContain(choices('B2:B9', 'Lists!$A$1:$A$3'))
  // A row behind row 1 of Other pushes the cells down from B2:B9 to B3:B10, and the list in Lists
  // stays as it was.
  expect(await sheetAfter({ ...row(1, '3'), sheet: 'Other' })).toContain(choices('B3:B10', 'Lists!$A$1:$A$2'))
})

// The sum is written to C4 and includes C4. It is ended at C3, then grows by Ladder to C4 while
// the total itself moves to C5. The text is the same as the one given, but it no longer reads its
// own cell.
test('a total that was to add up itself ends above it', async () => {
  const cells = [{ sheet: '', cell: 'C4', value: '=SUM(C2:C4)' }]
  const after = await changeTable(costs(), { cells, strips: [row(3, 'Ladder', '', '80')] })
  expect(await listCells(after!)).toContain('5 | Total |  | =SUM(C2:C4)')
})

test('a row right below the headings is in the total and looks like its neighbours, also under a title', async () => {
  const text = (cell: string, words: string) => `<c r="${cell}" s="1" t="inlineStr"><is><t>${words}</t></is></c>`
  // The running sum starts at the fixed row B$4 and ends in its own row. A new first entry must
  // therefore get SUM(B$4:B4), and the entry it pushes down SUM(B$4:B5).
  const entry = (at: number, value: number) =>
    `${text(`A${at}`, 'Train')}<c r="B${at}" s="2"><v>${value}</v></c>${formula(`C${at}`, `B${at}*0.2`)}${formula(`D${at}`, `SUM(B$4:B${at})`)}`
  const file = workbookOf([
    text('A1', 'Frais') + formula('B1', 'SUM(B4:B6)'),
    text('A2', 'Mars'),
    text('A3', 'Poste') + text('B3', 'Prix') + text('C3', 'TVA') + text('D3', 'Cumul'),
    ...[entry(4, 10), entry(5, 20)],
    text('A6', 'Cadeau'),
    text('A7', 'Total') + formula('B7', 'SUM(B4:B6)') + formula('C7', 'SUM(C4:C6)'),
  ])
  // Parking comes below the column names and takes its style and formulas from the entry under it.
  // Cadeau has no figures either, but the total's range ends on it, so it counts as an entry and
  // not as a heading. Taxi is modelled on it and gets no formulas, where the row below would have
  // made it a second total.
  const after = await changeTable(file, { strips: [row(3, 'Parking', '100'), row(6, 'Taxi', '7')] })
  expect(await firstSheet(after)).toEqual([
    'Frais | =SUM(B4:B8)',
    'Mars',
    'Poste | Prix | TVA | Cumul',
    'Parking | 100 | =B4*0.2 | =SUM(B$4:B4)',
    'Train | 10 | =B5*0.2 | =SUM(B$4:B5)',
    'Train | 20 | =B6*0.2 | =SUM(B$4:B6)',
    'Cadeau',
    'Taxi | 7',
    'Total | =SUM(B4:B8) | =SUM(C4:C8)',
  ])
  const sheet = new TextDecoder().decode(
    unzipSync(new Uint8Array(await after!.arrayBuffer()))['xl/worksheets/sheet1.xml'],
  )
  // Style 2 is that of the amounts. The column names have style 1, which the new row must not take
  // over.
  expect(sheet).toContain('<c r="B4" s="2"><v>100</v>')
})

test('a row goes with what was remarked on it, and other remarks follow their rows', async () => {
  const about = (row: number) => `<comment ref="A${row}" authorId="0"><text><t>Row ${row}</t></text></comment>`
  // The drawing counts rows from 0, so the box for row 3 says 2, whereas the comment itself names
  // the cell A3. Both have to move together.
  const box = (row: number) => `<v:shape id="b${row}"><x:ClientData><x:Row>${row - 1}</x:Row></x:ClientData></v:shape>`
  const files = unzipSync(new Uint8Array(await costs().arrayBuffer()))
  const comments = 'http://x/relationships/comments'
  Object.assign(files, {
    'xl/comments1.xml': strToU8(`<comments><commentList>${about(2)}${about(3)}</commentList></comments>`),
    'xl/drawings/vmlDrawing1.vml': strToU8(`<xml>${box(2)}${box(3)}</xml>`),
    'xl/worksheets/_rels/sheet1.xml.rels': strToU8(
      `<Relationships><Relationship Id="r1" Target="../comments1.xml" Type="${comments}"/><Relationship Id="r2" Target="../drawings/vmlDrawing1.vml" Type="http://x/vmlDrawing"/></Relationships>`,
    ),
  })
  const after = await changeTable(new Blob([zipSync(files) as BlobPart]), { strips: [row(2)] })
  expect(await listCells(after!)).toContain('2 | Brushes')
  const now = unzipSync(new Uint8Array(await after!.arrayBuffer()))
  const texts = ['xl/comments1.xml', 'xl/drawings/vmlDrawing1.vml'].map((path) => new TextDecoder().decode(now[path]))
  // The remark on row 2 is gone and the other one now belongs to A2. Its words still say "Row 3",
  // since only the reference may change, and likewise the box keeps its id.
  expect(texts[0]).toBe(`<comments><commentList>${about(3).replace('A3', 'A2')}</commentList></comments>`)
  expect(texts[1]).toBe(`<xml>${box(3).replace('<x:Row>2', '<x:Row>1')}</xml>`)
})
