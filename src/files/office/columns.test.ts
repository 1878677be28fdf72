/*
 * Checks how changeTable edits an xlsx file: cells get new values, columns and rows are added or
 * cut, and ranges get colours. A test takes a workbook from a stored file, from Markdown through
 * officeOf, or from bare XML zipped by bookOf, and hands it over with the wanted changes. The
 * result is read back as listCells text where values and formulas matter, and as unzipped XML
 * through partsOf where styles, charts, tables or names do. One group skips workbooks and calls
 * columnFormula with a Shift directly. The fixtures are built or read anew for their tests, so no
 * test needs another to run first.
 */
import { readFileSync } from 'node:fs'
import { strToU8, unzipSync, zipSync } from 'fflate'
import { expect, test } from 'vitest'
import { officeOf } from '#documents/office/of-answer'
import { listCells } from '#files/office/change-workbook'
import { columnFormula, Shift } from '#files/office/shift'
import { changeTable } from '#files/office/table-change'
import type { Strip } from '#files/office/table-edits'

/** Made by LibreOffice. */
const costs = () => new File([readFileSync('tests/support/files/costs.xlsx')], 'costs.xlsx')
/**
 * The number of values decides the kind: column(3) cuts the third column, while column(3, 'VAT')
 * adds one behind it. Places count from 1, so an added strip with place 0 comes before everything.
 * A new column without content still needs one value, even an empty one, or it would be a cut.
 */
const column = (place: number, ...values: string[]): Strip => ({
  sheet: '',
  along: 'columns',
  place,
  kind: values.length > 0 ? 'add' : 'cut',
  values,
})
/**
 * The spread has to come first, since the later along replaces the 'columns' that column sets.
 */
const row = (place: number, ...values: string[]): Strip => ({ ...column(place, ...values), along: 'rows' })
/**
 * Unzips once and returns a reader by path. A null file makes it throw, but a path that is not in
 * the zip reads as an empty text, because decoding undefined gives ''.
 */
const partsOf = async (file: Blob | null) => {
  const files = unzipSync(new Uint8Array(await file!.arrayBuffer()))
  return (path: string) => new TextDecoder().decode(files[path])
}

/**
 * The smallest package with one sheet. The workbook passed in has to refer to that sheet as r1,
 * the Id in the relationships. Parts in more are spread last, so they can also replace the ones
 * given here, as the test with several sheets does with the relationships.
 */
function bookOf(workbook: string, sheet: string, more: Record<string, string> = {}): Blob {
  const parts = {
    '[Content_Types].xml': '<Types></Types>',
    'xl/workbook.xml': workbook,
    'xl/_rels/workbook.xml.rels':
      '<Relationships><Relationship Id="r1" Target="worksheets/sheet1.xml" Type="s"/></Relationships>',
    'xl/worksheets/sheet1.xml': sheet,
    ...more,
  }
  const packed = zipSync(Object.fromEntries(Object.entries(parts).map(([path, text]) => [path, strToU8(text)])))
  return new Blob([packed as BlobPart])
}

// Only row 2 gets a formula. Row 3 has a number in C, so the formula goes on there as =C3*0.19.
// Row 4 takes the total of the column on its left, moved by one: SUM(C2:C3) becomes SUM(D2:D3).
// Share moves from D to E but still reads C, which stays where it was.
test('a new column is worked out to the end, has its total, and those behind it go on reading the same', async () => {
  const after = await changeTable(costs(), {
    cells: [{ sheet: '', cell: 'C3', value: '40' }],
    strips: [column(3, 'VAT', '=C2*0.19')],
  })
  expect(await listCells(after!)).toContain(`1 | Item | Paid on | Euro | VAT | Share
2 | Paint | 2026-03-14 | 412.5 | =C2*0.19 | =C2/C4
3 | Brushes |  | 40 | =C3*0.19 | =C3/C4
4 | Total |  | =SUM(C2:C3) | =SUM(D2:D3)
`)
})

test('columns and rows come in one go, by the names that were shown', async () => {
  const row: Strip = { sheet: '', along: 'rows', place: 3, kind: 'add', values: ['Ladder', '', '80'] }
  // The row's values are meant for the columns as shown. The blank second one goes with the cut
  // column, and 80 stays in C, because one column comes and one goes before it. The total moves to
  // row 5 and its sum grows to C4, so that it takes in the new row.
  const after = await changeTable(costs(), { strips: [row, column(1, 'Note', 'blue'), column(2)] })
  expect(await listCells(after!)).toContain(`1 | Item | Note | Euro | Share
2 | Paint | blue | 412.5 | =C2/C5
3 | Brushes |  | 37.5 | =C3/C5
4 | Ladder |  | 80 | =C4/C5
5 | Total |  | =SUM(C2:C4)
`)
})

// In a new row's formula the columns are those shown before the change, while the row number is
// the one the new row will have: behind row 3 it is row 4. With one column added and one cut, C
// stays C.
test('a formula in a new row goes by the columns that were shown, and the first sheet also by its name', async () => {
  const row: Strip = { sheet: 'Costs', along: 'rows', place: 3, kind: 'add', values: ['Glue', '', '9', '=C4*2'] }
  const after = await changeTable(costs(), { strips: [column(1, 'Who'), { ...column(2), sheet: 'costs' }, row] })
  expect(await listCells(after!)).toContain(`1 | Item | Who | Euro | Share
2 | Paint |  | 412.5 | =C2/C5
3 | Brushes |  | 37.5 | =C3/C5
4 | Glue |  | 9 | =C4*2
`)
  // Without the cut, the third column becomes the fourth, so =C4*2 has to turn into =D4*2. The row
  // number stays.
  const alone = await changeTable(costs(), { strips: [column(1, 'Who'), row] })
  expect(await listCells(alone!)).toContain('4 | Glue |  |  | 9 | =D4*2')
})

test('a column that others read is emptied, and none is worked out of one that goes', async () => {
  const after = await changeTable(costs(), { strips: [column(3)] })
  // Share divides by way of C, so cutting C would leave it nothing to read. The column keeps its
  // place and loses its content, and the letters in the other formulas stay as they are.
  expect(await listCells(after!)).toContain('2 | Paint | 2026-03-14 |  | =C2/C4')
  // Here the new column itself reads the one that goes. Its values can't be worked out, so the
  // whole change gives null instead of a column that reads emptied cells.
  expect(await changeTable(costs(), { strips: [column(3), column(1, 'VAT', '=C2*0.19')] })).toBeNull()
})

test('charts, other sheets and the width of columns follow', async () => {
  const text = `# Costs\n\n| What | € |\n|-|-|\n| Rent | 900 |\n| Tea | 5 |\n| Total | =SUM(B2:B3) |\n\nChart: bar\n\n# Year\n\n| What | € |\n|-|-|\n| All | =Costs!B4*12 |`
  const made = await officeOf('sheet', text, { title: 'Costs' })
  if ('error' in made) throw new Error(made.error)
  const before = await partsOf(new Blob([made.bytes]))
  // The amounts move from B to C, and with them the sum below, the formula on the other sheet and
  // the range of the chart. Names are neither formulas nor figures, so the new column gets nothing
  // in the Total row.
  const after = await changeTable(new Blob([made.bytes]), { strips: [column(1, 'Who', 'Ann', 'Ben')] })
  expect(await listCells(after!)).toMatch(/2 \| Rent \| Ann \| 900[\s\S]*=SUM\(C2:C3\)[\s\S]*All \| =Costs!C4\*12/)
  const now = await partsOf(after)
  expect(now('xl/charts/chart1.xml')).toContain("'Costs'!$C$2:$C$3")
  // Lists the width of each col element, not of each column. The lists can be equal with one
  // column more, because the element on the left is stretched over the new column by its max and
  // no element is added.
  const widths = (xml: string) => Array.from(xml.matchAll(/<col [^<>]*width="([\d.]+)"/g), ([, width]) => width)
  expect(widths(now('xl/worksheets/sheet1.xml'))).toEqual(widths(before('xl/worksheets/sheet1.xml')))
})

test('the name of a new column stands beside the others, also below a title', async () => {
  const text = (cell: string, said: string) => `<c r="${cell}" t="inlineStr"><is><t>${said}</t></is></c>`
  const file = bookOf(
    '<workbook><sheets><sheet name="A" r:id="r1"/></sheets></workbook>',
    `<worksheet><sheetData><row r="1">${text('A1', 'Our costs')}</row><row r="3">${text('A3', 'What')}${text('B3', 'Euro')}</row><row r="4">${text('A4', 'Rent')}<c r="B4"><v>900</v></c></row></sheetData></worksheet>`,
  )
  // The names stand in row 3, the first row with more than one filled cell, so two rows lie above
  // them. Each way to put the name ends as two blanks, VAT and the formula: the first two lists
  // are pushed down, the third fits already, and in the fourth only the name moves, from row 1 to
  // row 3.
  for (const values of [
    ['VAT', '=B4*0.19'],
    ['', 'VAT', '=B4*0.19'],
    ['', '', 'VAT', '=B4*0.19'],
    ['VAT', '', '', '=B4*0.19'],
  ]) {
    const after = await changeTable(file, { strips: [column(2, ...values)] })
    expect(await listCells(after!)).toContain('3 | What | Euro | VAT\n4 | Rent | 900 | =B4*0.19')
  }
})

test('what is counted from one day to another is no day, and days have no total', async () => {
  // Two columns share place 2 and stand in the order given, as C and D. This moves the amounts
  // from C to E, so =C2+5 has to be written as =E2+5. HEUTE is stored under its English name,
  // TODAY.
  const columns = [column(2, 'Days', '=B2-HEUTE()'), column(2, 'Reminder', '=B2-7'), column(3, 'More', '=C2+5')]
  const after = await changeTable(costs(), { strips: columns })
  const listed = await listCells(after!)
  expect(listed).toContain('2 | Paint | 2026-03-14 | =B2-TODAY() | =B2-7 | 412.5 | =E2+5 |')
  // Days is a count and gets a sum. Reminder is a day worked out of B, which has no total, so its
  // cell stays blank. More has the same form, a cell plus a number, but its source is summed, so
  // it is too.
  expect(listed).toContain('4 | Total |  | =SUM(C2:C3) |  | =SUM(E2:E3) | =SUM(F2:F3)')
  const now = await partsOf(after)
  const styleOf = (cell: string) => new RegExp(`<c r="${cell}" s="(\\d+)"`).exec(now('xl/worksheets/sheet1.xml'))?.[1]
  // The reminder takes the style of the date beside it. The count must not, or it would be shown
  // as a date.
  expect([styleOf('D2') === styleOf('B2'), styleOf('C2') === styleOf('B2')]).toEqual([true, false])
})

// A new cell usually looks like its left neighbour. Where that doesn't fit, the style comes from
// another filled cell of the same row: for the 1 from one that is no date, for the due day from
// the date in B.
test('a number beside days is no day, and a day beside amounts is one', async () => {
  const after = await changeTable(costs(), { strips: [column(2, 'No', '1', '2'), column(3, 'Due', '2026-04-01')] })
  expect(await listCells(after!)).toContain(`2 | Paint | 2026-03-14 | 1 | 412.5 | 2026-04-01 |`)
})

test('rows move past a formula that works with lists, and none below its totals joins a table', async () => {
  // With totalsRowCount="1" the last row of ref holds the totals: A1 is the head, A2:A3 the data
  // and A4 the total. The filter therefore ends one row earlier.
  const table = (ref: string) =>
    `<table id="1" displayName="Costs" ref="${ref}" totalsRowCount="1"><autoFilter ref="A1:A3"/><tableColumns count="1"><tableColumn id="1" name="Euro"/></tableColumns></table>`
  // An array formula names its own cell a second time in ref, so cell, ref and the range inside
  // have to move together.
  const list = '<c r="C2"><f t="array" ref="C2">SUM(A2:A3*2)</f><v>6</v></c>'
  const head = '<row r="1"><c r="A1" t="inlineStr"><is><t>Euro</t></is></c></row>'
  const file = bookOf(
    '<workbook><sheets><sheet name="A" r:id="r1"/></sheets></workbook>',
    `<worksheet><sheetData>${head}<row r="2"><c r="A2"><v>1</v></c>${list}</row><row r="3"><c r="A3"><v>2</v></c></row><row r="4"><c r="A4"><f>SUM(A2:A3)</f><v>3</v></c></row></sheetData></worksheet>`,
    {
      'xl/worksheets/_rels/sheet1.xml.rels':
        '<Relationships><Relationship Id="r1" Target="../tables/table1.xml" Type="x/table"/></Relationships>',
      'xl/tables/table1.xml': table('A1:A4'),
    },
  )
  // The first row lands inside the table and makes it end at A5. The second comes behind the
  // totals in row 4 and must not make it end at A6.
  const after = await changeTable(file, { strips: [row(1, '5'), row(4, 'Note')] })
  const now = await partsOf(after)
  expect(now('xl/tables/table1.xml')).toContain('ref="A1:A5"')
  expect(now('xl/worksheets/sheet1.xml')).toContain('<c r="C3"><f t="array" ref="C3">SUM(A3:A4*2)</f><v>6</v></c>')
})

test('beside days, and below amounts, numbers and shares are what they are', async () => {
  const styles = '<styleSheet><cellXfs><xf numFmtId="0"/><xf numFmtId="14"/><xf numFmtId="9"/></cellXfs></styleSheet>'
  // The s numbers count the cellXfs from 0: A is shown as a date, B plainly and C as a percentage.
  // The serial number 46025 is listed as 2026-01-03.
  const rowXml = (at: number) =>
    `<row r="${at}"><c r="A${at}" s="1"><v>46025</v></c><c r="B${at}"><v>8</v></c><c r="C${at}" s="2"><v>0.19</v></c></row>`
  const file = bookOf(
    '<workbook><sheets><sheet name="A" r:id="r1"/></sheets></workbook>',
    `<worksheet><sheetData>${rowXml(1)}${rowXml(2)}</sheetData></worksheet>`,
    { 'xl/styles.xml': styles },
  )
  // The row has three values for the three old columns, so its cell in the new column stays blank.
  // The 1 stands beside a date without becoming one, and 80,5 is read with a decimal comma.
  const after = await changeTable(file, {
    strips: [column(1, '', '1'), row(2, '2026-01-04', '80,5', '7%')],
  })
  expect(await listCells(after!)).toContain('2 | 2026-01-03 | 1 | 8 | 19%\n3 | 2026-01-04 |  | 80.5 | 7%')
})

test('a column goes although a chart draws it, and what was drawn of it goes too', async () => {
  const table = '| What | Jan | Feb |\n|-|-|-|\n| Rent | 900 | 900 |\n| Tea | 5 | 7 |\n| Bread | 9 | 8 |'
  const made = await officeOf('sheet', `# Costs\n\n${table}\n\nChart: bar`, { title: 'Costs' })
  if ('error' in made) throw new Error(made.error)
  const series = (xml: string) => xml.match(/<c:ser>/g)?.length
  const before = await partsOf(new Blob([made.bytes]))
  // Unlike a formula, a chart doesn't keep a column from going. The series for Jan disappears, and
  // the one for Feb moves from C to B with its cells.
  const after = await changeTable(new Blob([made.bytes]), { strips: [column(2)] })
  expect(await listCells(after!)).toContain('2 | Rent | 900\n')
  const [old, now] = [before('xl/charts/chart1.xml'), (await partsOf(after))('xl/charts/chart1.xml')]
  expect([series(old), series(now)]).toEqual([2, 1])
  expect(now).toContain("'Costs'!$B$2:$B$4")
})

// A column comes in behind C, so D and what follows move by one while C stays. Texts in quotes,
// other sheets, function names such as LOG10 and names in square brackets must not be taken for
// cells. VLOOKUP counts its column from the start of its range: the third from B was D, which is
// now E and the fourth, so 3 becomes 4.
test.each([
  ['SUM(B2:D2)', 5, 'SUM(B2:E2)'],
  ['SUM(B2:D2)+C$1&"D4"', 1, 'SUM(B2:E2)+C$1&"D4"'],
  ["SUM(C:D)+'My list'!$D$3+Other!D3+VAT*LOG10(D9)", 1, "SUM(C:E)+'My list'!$E$3+Other!D3+VAT*LOG10(E9)"],
  ['VLOOKUP(A2,$B$2:$E$9,3,0)+Sales[[#This Row],[D7]]', 1, 'VLOOKUP(A2,$B$2:$F$9,4,0)+Sales[[#This Row],[D7]]'],
])('%s reads the same cells as before', (formula, place, now) => {
  const shift = new Shift([{ place: 3, kind: 'add' }])
  expect(columnFormula(formula, shift, { name: 'My list', place })).toBe(now)
})

test('what holds for a whole column does so to the end of the sheet, and what held for one that goes is gone', async () => {
  const names = '<definedNames><definedName name="All">A!$A$1:$C$1048576</definedName></definedNames>'
  const choices =
    '<dataValidations count="2"><dataValidation sqref="B1:B9"/><dataValidation sqref="A1:XFD1 B3"/></dataValidations>'
  const colours =
    '<conditionalFormatting sqref="C1:C1048576"><cfRule><formula>C1&gt;5</formula></cfRule></conditionalFormatting>'
  const row = '<row r="1"><c r="A1"><v>1</v></c><c r="B1"><v>2</v></c><c r="C1"><v>3</v></c></row>'
  const file = bookOf(
    `<workbook><sheets><sheet name="A" r:id="r1"/></sheets>${names}</workbook>`,
    `<worksheet><sheetData>${row}</sheetData>${colours}${choices}</worksheet>`,
  )
  // A row is added together with the cut, to show that ranges down to row 1048576, the last of a
  // sheet, don't grow past it. In the same way A1:XFD1 still reaches the last column, although one
  // goes. The rule for B1:B9 and the lone B3 disappear with column B.
  const under: Strip = { sheet: '', along: 'rows', place: 1, kind: 'add', values: ['7'] }
  const now = await partsOf(await changeTable(file, { strips: [column(2), under] }))
  expect(now('xl/workbook.xml')).toContain('A!$A$1:$B$1048576')
  expect(now('xl/worksheets/sheet1.xml')).toContain(
    '</sheetData><conditionalFormatting sqref="B1:B1048576"><cfRule><formula>B1&gt;5</formula></cfRule></conditionalFormatting><dataValidations><dataValidation sqref="A1:XFD1"/></dataValidations></worksheet>',
  )
})

test('a sum across sheets goes on reading the same cells when a column or a row comes into one of them', async () => {
  const sheets = ['Q1', 'Q2', 'Q3', 'All']
  const links = sheets.map((_, at) => `<Relationship Id="r${at + 1}" Target="worksheets/sheet${at + 1}.xml" Type="s"/>`)
  const data = (cells: string) => `<worksheet><sheetData>${cells}</sheetData></worksheet>`
  const amounts = data(
    '<row r="1"><c r="A1"><v>1</v></c><c r="B1"><v>2</v></c></row><row r="2"><c r="B2"><v>3</v></c></row>',
  )
  const file = bookOf(
    `<workbook><sheets>${sheets.map((name, at) => `<sheet name="${name}" r:id="r${at + 1}"/>`).join('')}</sheets><definedNames><definedName name="_xlnm.Print_Titles">'Q2'!$1:$1</definedName></definedNames></workbook>`,
    amounts,
    {
      'xl/_rels/workbook.xml.rels': `<Relationships>${links.join('')}</Relationships>`,
      'xl/worksheets/sheet2.xml': amounts,
      'xl/worksheets/sheet3.xml': amounts,
      'xl/worksheets/sheet4.xml': data(`<row r="1"><c r="A1"><f>SUM('Q1:Q3'!B1)+SUM(Q1:Q3!A1)</f><v>9</v></c></row>`),
    },
  )
  // Makes the change in Q2 alone and returns the formula on the last sheet, its stored result, and
  // the rows that Q2 repeats in print.
  const sumAfter = async (strip: Strip) => {
    const now = await partsOf(await changeTable(file, { strips: [{ ...strip, sheet: 'Q2' }] }))
    const [, formula, result] = /<f>(.*)<\/f><v>(.*)<\/v>/.exec(now('xl/worksheets/sheet4.xml'))!
    return [formula, result, /Q2'!([^<]*)/.exec(now('xl/workbook.xml'))![1]]
  }
  // One reference across sheets can't name B1 in two of them and C1 in the third, so it is written
  // out sheet by sheet. Reading B1 in Q2 would take in the new 7 and give 14 instead of 9. A1
  // hasn't moved, so its short form stays.
  expect(await sumAfter(column(1, '7'))).toEqual(["SUM('Q1'!B1,'Q2'!C1,'Q3'!B1)+SUM(Q1:Q3!A1)", '9', '$1:$1'])
  const under: Strip = { sheet: '', along: 'rows', place: 0, kind: 'add', values: ['Title'] }
  // A row on top moves both cells and the print title, so both sums are written out.
  expect(await sumAfter(under)).toEqual(["SUM('Q1'!B1,'Q2'!B2,'Q3'!B1)+SUM('Q1'!A1,'Q2'!A2,'Q3'!A1)", '9', '$2:$2'])
})

// There are no rows to move here, so the change has to create them itself, and place 0 is the only
// place there is.
test('an empty sheet gets its first row or column', async () => {
  const empty = bookOf(
    '<workbook><sheets><sheet name="A" r:id="r1"/></sheets></workbook>',
    '<worksheet><sheetData/></worksheet>',
  )
  const row: Strip = { sheet: '', along: 'rows', place: 0, kind: 'add', values: ['Tea', '5'] }
  const after = (strip: Strip) => changeTable(empty, { strips: [strip] }).then((file) => listCells(file!))
  expect(await after(row)).toContain('1 | Tea | 5')
  expect(await after(column(0, 'Tea', '5'))).toContain('1 | Tea\n2 | 5')
})

test('a list that Excel knows as such gets the column too, with a name of its own, and so do its filters', async () => {
  const cell = (name: string, text: string) => `<c r="${name}" t="inlineStr"><is><t>${text}</t></is></c>`
  const file = bookOf(
    '<workbook><sheets><sheet name="A" r:id="r1"/></sheets></workbook>',
    `<worksheet><sheetViews><sheetView><pane xSplit="1" topLeftCell="B1" state="frozen"/></sheetView></sheetViews><sheetData><row r="1">${cell('A1', 'What')}${cell('B1', '2026')}</row><row r="2">${cell('A2', 'x')}<c r="B2"><v>1</v></c></row></sheetData><mergeCells count="1"><mergeCell ref="A4:B4"/></mergeCells></worksheet>`,
    {
      'xl/worksheets/_rels/sheet1.xml.rels':
        '<Relationships><Relationship Id="r1" Target="../tables/table1.xml" Type="http://x/table"/></Relationships>',
      'xl/tables/table1.xml':
        '<table id="1" ref="A1:B2"><autoFilter ref="A1:B2"><filterColumn colId="1"><filters/></filterColumn></autoFilter><tableColumns count="2"><tableColumn id="1" name="What"/><tableColumn id="2" name="2026"/></tableColumns></table>',
    },
  )
  const now = await partsOf(await changeTable(file, { strips: [column(1, '2026', '7')] }))
  // The new column takes the next free id, 3, though it stands second: order comes from the
  // position, not the id. Names in a table have to differ, hence "2026 2". The filter counts its
  // column from 0 at the table's start, so colId goes from 1 to 2.
  expect(now('xl/tables/table1.xml')).toBe(
    '<table id="1" ref="A1:C2"><autoFilter ref="A1:C2"><filterColumn colId="2"><filters/></filterColumn></autoFilter><tableColumns count="3"><tableColumn id="1" name="What"/><tableColumn id="3" name="2026 2"/><tableColumn id="2" name="2026"/></tableColumns></table>',
  )
  const sheet = now('xl/worksheets/sheet1.xml')
  // The head cell has to say the same as the table's column name, so the changed name is written
  // there as well.
  expect(sheet).toContain('<c r="B1" t="inlineStr"><is><t xml:space="preserve">2026 2</t></is></c>')
  expect(sheet).toContain('<c r="B2"><v>7</v></c><c r="C2"><v>1</v></c>')
  expect(sheet).toContain('<mergeCell ref="A4:C4"/>')
  // The frozen part ends behind A, so the view goes on starting at B and shows the new column
  // first.
  expect(sheet).toContain('topLeftCell="B1"')
})

test('formulas that read a column of a list by its name follow a new name, and keep the column from going', async () => {
  const text = (cell: string, said: string) => `<c r="${cell}" t="inlineStr"><is><t>${said}</t></is></c>`
  const formula = 'Sales[[#This Row],[Price]]*Sales[[#This Row],[Pieces]]'
  const file = bookOf(
    '<workbook><sheets><sheet name="A" r:id="r1"/></sheets></workbook>',
    `<worksheet><sheetData><row r="1">${text('A1', 'Pieces')}${text('B1', 'Price')}${text('C1', 'All')}</row><row r="2"><c r="A2"><v>2</v></c><c r="B2"><v>5</v></c><c r="C2"><f>${formula}</f><v>10</v></c></row></sheetData></worksheet>`,
    {
      'xl/worksheets/_rels/sheet1.xml.rels':
        '<Relationships><Relationship Id="r1" Target="../tables/table1.xml" Type="http://x/table"/></Relationships>',
      'xl/tables/table1.xml': `<table id="1" displayName="Sales" ref="A1:C2"><tableColumns count="3"><tableColumn id="1" name="Pieces"/><tableColumn id="2" name="Price"/><tableColumn id="3" name="All"><calculatedColumnFormula>${formula}</calculatedColumnFormula></tableColumn></tableColumns></table>`,
    },
  )
  // A formula in a table's column is stored twice, in the cell and in calculatedColumnFormula, and
  // both have to follow the new head.
  const renamed = await partsOf(await changeTable(file, { cells: [{ sheet: '', cell: 'B1', value: 'Euro' }] }))
  const now = '>Sales[[#This Row],[Euro]]*Sales[[#This Row],[Pieces]]<'
  expect(renamed('xl/worksheets/sheet1.xml')).toContain(`${now}/f><v>10</v>`)
  expect(renamed('xl/tables/table1.xml')).toContain(now)
  // The formula in C reads Price by its name, without any cell address, and that is enough to
  // empty the column instead of cutting it. As its head is emptied too, the column is called
  // Column 2 from then on.
  const emptied = await changeTable(file, { strips: [column(2)] })
  expect(await listCells(emptied!)).toContain('2 | 2 |  | =Sales[[#This Row],[Column 2]]*')
  // Nothing else reads the last column, and its own formula goes with it, so this one is really
  // cut.
  expect(await listCells((await changeTable(file, { strips: [column(3)] }))!)).toContain('2 | 2 | 5')
})

test('cells get colours, and keep the form of their numbers', async () => {
  const before = await partsOf(costs())
  const after = await changeTable(costs(), {
    looks: [
      { sheet: '', cell: 'A1:C1', fill: 'FFEE00', isBold: true },
      { sheet: '', cell: 'B2', ink: 'C00000' },
    ],
  })
  expect(await listCells(after!)).toBe(await listCells(costs()))
  const now = await partsOf(after)
  // Follows the s number of a cell to its xf. Only those inside cellXfs may be counted, as
  // cellStyleXfs holds xf elements too and would put the count off.
  const styleOf = (part: typeof now, cell: string) => {
    const number = Number(new RegExp(`<c r="${cell}"[^<>]*\\ss="(\\d+)"`).exec(part('xl/worksheets/sheet1.xml'))![1])
    const styles = /<cellXfs[\s\S]*<\/cellXfs>/.exec(part('xl/styles.xml'))![0]
    return styles.match(/<xf\b(?:[^<>]*\/>|[\s\S]*?<\/xf>)/g)![number]!
  }
  const numberOf = (xml: string, name: string) => Number(new RegExp(`\\s${name}="(\\d+)"`).exec(xml)![1])
  expect(numberOf(styleOf(now, 'B2'), 'numFmtId')).toBe(numberOf(styleOf(before, 'B2'), 'numFmtId'))
  const fills = /<fills[\s\S]*<\/fills>/.exec(now('xl/styles.xml'))![0].match(/<fill>[\s\S]*?<\/fill>/g)!
  // Colours are stored with their opacity in front, so FFEE00 becomes FFFFEE00.
  expect(fills[numberOf(styleOf(now, 'C1'), 'fillId')]).toContain('FFFFEE00')
  const fonts = /<fonts[\s\S]*<\/fonts>/.exec(now('xl/styles.xml'))![0].match(/<font>[\s\S]*?<\/font>/g)!
  expect(fonts[numberOf(styleOf(now, 'A1'), 'fontId')]).toMatch(/^<font><b\/>/)
  expect(fonts[numberOf(styleOf(now, 'B2'), 'fontId')]).toContain('<color rgb="FFC00000"/>')
})

test('cells get colours in a workbook that has no styles yet', async () => {
  const sheet = '<worksheet><sheetData><row r="1"><c r="A1"><v>2</v></c></row></sheetData></worksheet>'
  const file = bookOf('<workbook><sheets><sheet name="A" r:id="r1"/></sheets></workbook>', sheet)
  const now = await partsOf(await changeTable(file, { looks: [{ sheet: '', cell: 'A1', fill: 'FFEE00' }] }))
  // The new style is number 1, because cells without an s use number 0, which has to stay the
  // plain one.
  expect(now('xl/worksheets/sheet1.xml')).toContain('<c r="A1" s="1"><v>2</v>')
  expect(now('xl/styles.xml')).toMatch(/FFFFEE00.*<cellXfs count="2">/)
  // A new styles part is found only if the workbook's relationships point to it and the content
  // types list it.
  expect(now('xl/_rels/workbook.xml.rels')).toContain('Target="styles.xml"')
  expect(now('[Content_Types].xml')).toContain('PartName="/xl/styles.xml"')
})
