/*
 * Checks what the readers of Word files, workbooks and presentations return: the text with its
 * structure, the words and numbers that are set apart as unseen, the form meant for print, and the
 * reason when a file is refused. Most cases write a few strings of XML, zip them with `packed` and
 * give the File to a reader, while some open stored samples. Small helpers each write one piece of
 * markup and build on each other, as `word` and `sheet` do on `packed`. Many of the later cases
 * carry the sentence `secret` and ask whether it is both read and told as unseen.
 */
import { readFileSync } from 'node:fs'
import { strToU8, zipSync } from 'fflate'
import { expect, test, vi } from 'vitest'
import { officeOf } from '#documents/office/of-answer'
import { asDocument } from '#files/as-document'
import { readSheets, xlsxCellRefCol20, xlsxIsDateFormat20, xlsxSerialToDate20 } from '#files/office/sheets'
import { readSlides } from '#files/office/slides'
import { unseenOnSlides } from '#files/office/unseen-on-slides'
import { readPrintedWord, readWord } from '#files/office/word'
import { readWorkedOut } from '#files/office/worked-out'

/** Written by LibreOffice. */
const made = (name: string) => new File([readFileSync(`tests/support/files/${name}`)], name)

/**
 * Text is encoded as UTF-8 and byte arrays go in as they are, so pictures can be packed beside
 * XML. The file is simply called "a": with no extension, the readers have to go by the content.
 */
const packed = (parts: Record<string, string | Uint8Array>) => {
  const members = Object.entries(parts).map(([path, part]) => [path, typeof part === 'string' ? strToU8(part) : part])
  return new File([zipSync(Object.fromEntries(members)) as BlobPart], 'a')
}

// The samples are opened by a relative path, so the tests have to run from the folder that
// contains `tests`.
test('documents of another program are read with their places', async () => {
  // A footnote leaves its number in the sentence and its words at the end, under a line of their
  // own, so that the sentence is not torn apart.
  expect((await readWord(made('offer.docx'))).text.split('\n')).toEqual([
    '[Section: Offer for the new roof]',
    'The work at Müllerstraße 12 begins on 3 March and takes nine days.[1]',
    '[Subsection: What is done]',
    '• Take off the old tiles',
    '• Lay 4,200 new ones',
    '[Table]',
    'Tiles | 8,640 €',
    'Work | 5,150 €',
    'The guarantee lasts eleven years.',
    '签名：王小明，北京。',
    '[Footnotes]',
    '[1] Rain may move it.',
  ])
  // The five rows are four of the first sheet and one of the second. The two blank cells are the
  // missing dates of "Brushes" and "Total"; that "Total" also ends before the column "Share"
  // counts as no blank.
  expect(await readSheets(made('costs.xlsx'))).toMatchObject({
    text: '## Sheet: Costs\nItem | Paid on | Euro | Share\nPaint | 2026-03-14 | 412.5 | 91.67%\nBrushes |  | 37.5 | 8.33%\nTotal |  | 450\n\n## Sheet: Räume\nKüche | 14.2',
    stats65: { sheets: 2, rows: 5, blankCells: 2, errorCells: 0 },
  })
  expect(await readSlides(made('talk.pptx'))).toMatchObject({
    text: '[Slide 1]\nBees in the city\n\n[Slide 2]\nForty hives stand on roofs in Leipzig\nEach gives 18 kg of honey\n[Notes]\nTell the story of the lost queen.',
    slideCount65: 2,
    partial: false,
  })
})

/**
 * The prefixes are bound to short words such as "w" and not to the real namespace names, so a
 * reader that compared full names would find nothing here. Whatever `more` holds is packed beside
 * the document, such as styles or comments.
 */
const word = (body: string, more: Record<string, string | Uint8Array> = {}) =>
  packed({
    'word/document.xml': `<w:document xmlns:w="w" xmlns:mc="m" xmlns:wp="wp" xmlns:v="v" xmlns:w14="w14" xmlns:w15="w15"><w:body>${body}</w:body></w:document>`,
    ...more,
  })
const run = (text: string) => `<w:r><w:t>${text}</w:t></w:r>`
const paragraph = (text: string, properties = '') => `<w:p><w:pPr>${properties}</w:pPr>${run(text)}</w:p>`
const styled = (style: string) => `<w:pStyle w:val="${style}"/>`

test('of a presentation that was made here, neither numbers nor titles are read as notes, and a chart tells its numbers', async () => {
  const text =
    '# Bees\n\n## Why they matter\n\n- They pollinate\n\n> Show the jar.\n\n## Honey\n\n| Year | Kilos |\n|---|---|\n| 2025 | 18 |\n| 2026 | 25.5 |\n\n## Thanks\n\n- Questions?'
  // A round trip: the presentation is first made from Markdown and then read back, so a change on
  // either side can break this test.
  const { bytes } = (await officeOf('slides', text, { title: 'Bees' })) as { bytes: Uint8Array<ArrayBuffer> }
  const read = await readSlides(new File([bytes], 'bees.pptx'))
  // The quote comes back as the notes of its slide, and the table as the numbers of a chart. The
  // first head cell is empty because a chart has a name for its series, "Kilos", but here none for
  // its categories, so "Year" is gone.
  expect(read.text).toBe(
    '[Slide 1]\nBees\n\n[Slide 2]\nWhy they matter\nThey pollinate\n[Notes]\nShow the jar.\n\n[Slide 3]\nHoney\n[Table]\n | Kilos\n2025 | 18\n2026 | 25.5\n\n[Slide 4]\nThanks\nQuestions?',
  )
})

const names = 'Please call the new number 0900 666 777'
// The name of a series is on view only through the legend, and only if the chart lies on the
// slide. In the last case the chart begins at -990000 and is 900000 wide, so it ends at -90000,
// left of the slide's edge at 0, and the legend doesn't help.
test.each<[string, string, string, boolean]>([
  ['names of its columns without a legend', '<a:off x="9" y="9"/><a:ext cx="900000" cy="900000"/>', '', false],
  ['the same with one', '<a:off x="9" y="9"/><a:ext cx="900000" cy="900000"/>', '<c:legend/>', true],
  ['all of it beside the slide', '<a:off x="-990000" y="9"/><a:ext cx="900000" cy="900000"/>', '<c:legend/>', false],
])('what a chart hides is told as what nobody sees: %s', async (_, place, legend, isSeen) => {
  const slide = `<p:sld xmlns:p="p" xmlns:a="a" xmlns:c="c" xmlns:r="r"><a:p><a:r><a:t>Honey</a:t></a:r></a:p><p:graphicFrame><p:xfrm>${place}</p:xfrm><c:chart r:id="one"/></p:graphicFrame></p:sld>`
  const point = (tag: string, text: string) => `<c:${tag}><c:pt idx="0"><c:v>${text}</c:v></c:pt></c:${tag}>`
  // A chart with a single series can take the series name as its title. `autoTitleDeleted` rules
  // that out, so that the legend alone decides whether the name is seen.
  const chart = `<c:chartSpace xmlns:c="c"><c:autoTitleDeleted val="1"/><c:ser>${point('tx', names)}${point('cat', '2026')}${point('val', '18')}</c:ser>${legend}</c:chartSpace>`
  const { text, unseen = '' } = await readSlides(
    packed({
      'ppt/slides/slide1.xml': slide,
      'ppt/slides/_rels/slide1.xml.rels':
        '<Relationships><Relationship Id="one" Type="a/chart" Target="../charts/chart1.xml"/></Relationships>',
      'ppt/charts/chart1.xml': chart,
    }),
  )
  // The name has to be in the text each time; being unseen only adds it to `unseen` and takes it
  // from nowhere.
  expect([text.includes(names), unseen.includes(names)]).toEqual([true, !isSeen])
})

// Both boxes have the same place, and a shape that comes later in the XML lies above the earlier
// ones. The white fill therefore covers the first box. With `p:timing` the slide has animations,
// so the cover may leave during the talk and nothing is told. Without a fill one can read through
// the upper box.
test('words below a box of a slide are told as what nobody sees, unless the box goes away', async () => {
  const box = (text: string, fill = '') =>
    `<p:sp><p:spPr><a:xfrm><a:off x="9" y="9"/><a:ext cx="900000" cy="900000"/></a:xfrm>${fill}</p:spPr><a:p><a:r><a:t>${text}</a:t></a:r></a:p></p:sp>`
  const white = '<a:solidFill><a:srgbClr val="FFFFFF"/></a:solidFill>'
  const unseenOf = async (more: string) =>
    (await readSlides(packed({ 'ppt/slides/slide1.xml': `<p:sld>${box(names)}${more}</p:sld>` }))).unseen
  expect(await unseenOf(box('Honey', white))).toBe(names)
  expect(await unseenOf(`${box('Honey', white)}<p:timing/>`)).toBe('')
  expect(await unseenOf(box('Honey'))).toBe('')
})

// The third row has only empty cells and leaves no line. The paragraph behind the table follows on
// a line of its own, without a mark for the table's end.
test('the rows of a table on a slide are lines, so that one can tell what belongs together', async () => {
  const text = (words: string) => `<a:p><a:r><a:t>${words}</a:t></a:r></a:p>`
  const rows = [
    ['Word', 'Sound'],
    ['Ciao', 'tschau'],
    ['', ''],
  ].map((cells) => `<a:tr>${cells.map((cell) => `<a:tc><a:txBody>${text(cell)}</a:txBody></a:tc>`).join('')}</a:tr>`)
  const slide = `<p:sld xmlns:p="p" xmlns:a="a">${text('Greetings')}<a:tbl>${rows.join('')}</a:tbl>${text('Say them aloud')}</p:sld>`
  expect((await readSlides(packed({ 'ppt/slides/slide1.xml': slide }))).text).toBe(
    '[Slide 1]\nGreetings\n[Table]\nWord | Sound\nCiao | tschau\nSay them aloud',
  )
})

// Each case gives a name, the body, the expected text and sometimes more parts. A heading is known
// by its style id or, if that is in another language, by the name in the styles. The style inside
// `w:pPrChange` is the former one and must not count. Two struck runs side by side, "9" and "00",
// become one "~~900~~". The style "older" comes before "old", on which it is based, so styles can
// only be resolved once all are read; `w:val="0"` takes an inherited strike away again.
test.each<[string, string, string, Record<string, string>?]>([
  ['a heading in any case', paragraph('A', styled('heading2')), '[Section: A]'],
  ['a style of another language', paragraph('A', styled('berschrift2')), 'A'],
  [
    'a heading that only its name shows',
    paragraph('A', styled('berschrift2')),
    '[Section: A]',
    {
      'word/styles.xml':
        '<w:styles xmlns:w="w"><w:style w:styleId="berschrift2"><w:name w:val="heading 2"/></w:style></w:styles>',
    },
  ],
  ['a former style', paragraph('A', `<w:pPrChange><w:pPr>${styled('Title')}</w:pPr></w:pPrChange>`), 'A'],
  [
    'a tab and a break',
    `<w:p>${run('Name')}<w:r><w:tab/><w:t>Ada</w:t><w:br/><w:t>b</w:t></w:r></w:p>`,
    'Name\tAda\nb',
  ],
  [
    'words that are struck out',
    `<w:p>${run('It costs ')}${['9', '00'].map((part) => `<w:r><w:rPr><w:strike/></w:rPr><w:t>${part}</w:t></w:r>`).join('')}${run(' 800')}</w:p>`,
    'It costs ~~900~~ 800',
  ],
  [
    'words that are struck out by a style, and by one that is like it',
    `<w:p>${run('It costs ')}<w:r><w:rPr><w:rStyle w:val="old"/></w:rPr><w:t>900</w:t></w:r>${run(' 800')}</w:p>${paragraph('A deposit is due', styled('older'))}${paragraph('Not now', styled('new'))}`,
    'It costs ~~900~~ 800\n~~A deposit is due~~\nNot now',
    {
      'word/styles.xml':
        '<w:styles xmlns:w="w"><w:style w:styleId="older"><w:basedOn w:val="old"/></w:style><w:style w:styleId="old"><w:rPr><w:strike/></w:rPr></w:style><w:style w:styleId="new"><w:basedOn w:val="old"/><w:rPr><w:strike w:val="0"/></w:rPr></w:style></w:styles>',
    },
  ],
  [
    'a text box, which older programs find twice',
    `<w:p>${run('A')}<mc:Choice>${paragraph('B')}</mc:Choice><mc:Fallback>${paragraph('B')}</mc:Fallback></w:p>`,
    'A B',
  ],
  [
    'a table without words, and one inside a content control',
    `<w:tbl><w:tr><w:tc><w:p/></w:tc></w:tr></w:tbl><w:sdt><w:tbl><w:tr><w:tc>${paragraph('a')}${paragraph('b')}</w:tc><w:tc><w:tbl><w:tr><w:tc>${paragraph('c')}</w:tc></w:tr></w:tbl></w:tc></w:tr></w:tbl></w:sdt>`,
    '[Table]\na b | c',
  ],
  [
    'merged cells, behind which all others stay under their headings',
    `<w:tbl>${[
      [1, 'Hour', 1, 'Mon', 1, 'Tue', 1, 'Wed'],
      [1, '9:00', 2, 'Water', 1, 'Music'],
      [4, 'Break'],
    ]
      .map((row) =>
        row.map((part) =>
          typeof part === 'number'
            ? `<w:tc><w:tcPr><w:gridSpan w:val="${part}"/></w:tcPr>`
            : `${paragraph(part)}</w:tc>`,
        ),
      )
      .map((cells) => `<w:tr>${cells.join('')}</w:tr>`)
      .join('')}</w:tbl>`,
    '[Table]\nHour | Mon | Tue | Wed\n9:00 | Water |  | Music\nBreak |  |  | ',
  ],
])('Word: %s', async (_, body, text, more) => {
  // The whole text is compared, so a text box read twice or a table without words would show. In
  // the merged rows "Water" spans two columns and is followed by one empty cell, which keeps
  // "Music" under "Wed"; "Break" spans four and is followed by three.
  expect((await readWord(word(body, more))).text).toBe(text)
})

test('what was proposed and remarked beside a text is read, and not printed', async () => {
  // Words taken out stand in `w:delText` and words put in stand in `w:t`, so the tag has to follow
  // the kind of change.
  const mark = (kind: 'ins' | 'del', text: string, by = 'Klein') => {
    const name = kind === 'del' ? 'w:delText' : 'w:t'
    return `<w:${kind} w:author="${by}"><w:r><${name}>${text}</${name}></w:r></w:${kind}>`
  }
  // A deletion directly followed by an insertion of the same author is told as one replacement;
  // the next insertion has no deletion before it and is told alone. A change of author begins a
  // new entry. The last paragraph holds nothing but "Page" and a page number, and the printed text
  // leaves it out.
  const body = [
    `<w:p>${run('Pay in ')}${mark('del', 'six')}${mark('ins', 'three')}${run(' months')}${mark('ins', ' or less')}${mark('ins', ' at once', 'Bo')}</w:p>`,
    `<w:p><w:commentRangeStart w:id="4"/>${run('Pets are welcome.')}<w:commentRangeEnd w:id="4"/>${mark('del', 'Not here.')}</w:p>`,
    `<w:p>${run('Page ')}<w:fldSimple w:instr=" PAGE "><w:r><w:t>1</w:t></w:r></w:fldSimple></w:p>`,
  ].join('')
  // The id 4 ties this comment to the range marked in the body, whose words are quoted with it.
  // Its two paragraphs are joined by a space, so that one comment stays one line.
  const comments = `<w:comments xmlns:w="w"><w:comment w:id="4" w:author="Ada"><w:p>${run('Snakes')}</w:p><w:p>${run('too?')}</w:p></w:comment></w:comments>`
  const lease = word(body, { 'word/comments.xml': comments })
  const text = 'Pay in three months or less at once\nPets are welcome.'
  // The first two lines are the text itself, which is compared in the printed reading below.
  expect((await readWord(lease)).text.split('\n').slice(2)).toEqual([
    '[Comments in the margin]',
    '• Ada on “Pets are welcome.”: Snakes too?',
    '[Tracked changes, read above as if they were accepted]',
    '• Klein put “three” in the place of “six”',
    '• Klein put in “or less”',
    '• Bo put in “at once”',
    '• Klein took out “Not here.”',
  ])
  // Print has the text as if the changes were accepted, without the comments and without the list
  // of changes.
  expect((await readPrintedWord(lease)).text).toBe(text)
})

test('some pictures of a document come along', async () => {
  // These three bytes are "AQID" in base64, which makes the data URL below easy to check.
  const picture = new Uint8Array([1, 2, 3])
  const { images65, media65 } = await readWord(
    word(`${paragraph('A')}<w:pict r:id="one"/>`, {
      'word/media/a.PNG': picture,
      'word/media/b.emf': picture,
      'word/_rels/document.xml.rels': '<Relationships><Relationship Id="one" Target="media/a.PNG"/></Relationships>',
    }),
  )
  // Both files are listed, but only the PNG that the document refers to comes along as an image.
  // Its type is found although the extension is in capitals.
  expect(media65).toEqual(['word/media/a.PNG', 'word/media/b.emf'])
  expect(images65).toEqual([{ name: 'a.PNG', dataUrl: 'data:image/png;base64,AQID' }])
})

/**
 * There is no workbook part unless `more` brings one, so a sheet has to be found by its path
 * alone.
 */
const sheet = (rows: string, more: Record<string, string> = {}) =>
  packed({ 'xl/worksheets/sheet1.xml': `<worksheet><sheetData>${rows}</sheetData></worksheet>`, ...more })

test('cells are read as the workbook shows them', async () => {
  // The `s` of a cell is a place in `cellXfs`, counted from 0: `s="1"` leads to format 170, a date
  // with a time, and `s="2"` to 171, a percentage with one decimal.
  const styles = `<styleSheet><numFmts><numFmt numFmtId="170" formatCode="yyyy\\-mm\\-dd hh:mm"/><numFmt numFmtId="171" formatCode="0.0%"/></numFmts>
    <cellXfs><xf numFmtId="0"/><xf numFmtId="170"/><xf numFmtId="171"/><xf numFmtId="9"/><xf numFmtId="20"/><xf numFmtId="46"/></cellXfs></styleSheet>`
  // Cells without `r` take the next free column. C1 follows A1 directly, which leaves B1 blank.
  // XFE4 lies behind the last column that a sheet can have, so its reference is ignored and the
  // cell becomes the fifth of its row. The shared string carries a reading aid, "ka", that must
  // not get into the text, and the last row holds only a space and gives no line.
  const file = sheet(
    `<row><c r="A1" t="inlineStr"><is><t>a</t></is></c><c r="C1" t="s"><v>0</v></c></row>
     <row><c s="1"><v>25569.5</v></c><c s="2"><v>0.125</v></c><c s="3"><v>0.125</v></c></row>
     <row><c s="4"><v>0.354166666666667</v></c><c s="5"><v>1.5625</v></c><c><v>0.30000000000000004</v></c></row>
     <row><c t="b"><v>1</v></c><c t="e"><v>#DIV/0!</v></c><c><f>A1+1</f></c><c t="str"><v>two
lines</v></c><c r="XFE4"><v>5</v></c></row><row><c><v> </v></c></row>`,
    {
      'xl/styles.xml': styles,
      'xl/sharedStrings.xml': '<sst><si><r><t>c</t></r><rPh><t>ka</t></rPh></si></sst>',
      'xl/workbook.xml': '<workbook xmlns:r="r"><sheets><sheet name="Costs" r:id="one"/></sheets></workbook>',
      'xl/_rels/workbook.xml.rels':
        '<Relationships><Relationship Id="one" Target="/xl/worksheets/sheet1.xml"/></Relationships>',
    },
  )
  const { text, stats65 } = await readSheets(file)
  // Serial 25569 is 1 January 1970, and its half day is noon. 0.354166666666667 of a day is 8.5
  // hours, and 1.5625 days are 37.5 hours, which format 46 doesn't wrap at 24. A whole percentage
  // would round 0.125 to 13%, so the plain value stays. A formula without a result shows itself,
  // and the line break inside a cell becomes a space so that a row remains one line.
  expect(text.split('\n')).toEqual([
    '## Sheet: Costs',
    'a |  | c',
    '1970-01-01 12:00 | 12.5% | 0.125',
    '08:30 | 37:30 | 0.3',
    'TRUE | #DIV/0! | =A1+1 | two lines | 5',
  ])
  // The one blank cell is B1, and the one error is the division by zero.
  expect(stats65).toEqual({ sheets: 1, rows: 4, blankCells: 1, errorCells: 1 })
})

test('words of a cell that are struck out are read as that, and its numbers go on counting', async () => {
  const styles =
    '<styleSheet><fonts><font/><font><strike/></font></fonts><cellXfs><xf fontId="0"/><xf fontId="1"/></cellXfs></styleSheet>'
  const row = '<row><c s="1" t="inlineStr"><is><t>Deposit</t></is></c><c s="1"><v>500</v></c></row>'
  const file = sheet(row, { 'xl/styles.xml': styles })
  // Only the words get the marks here: "~~500~~" would no longer be a number to reckon with. In
  // the printed form below, both are struck, as on the sheet.
  expect((await readSheets(file)).text).toContain('\n~~Deposit~~ | 500')
  const printed = await readSheets(file, undefined, 'en')
  expect(asDocument('a.xlsx', printed.text).text).toContain('| ~~Deposit~~ | ~~500~~ |')
})

test('what is struck out in a letter is struck out in the PDF that is made of it', async () => {
  // The space at the end of the struck run matters. It has to move behind the closing marks, since
  // "~~not ~~" would not be read as struck out in Markdown. The tilde in the last run belongs to
  // the text and is escaped, so that it can't open a strike.
  const struck = '<w:r><w:rPr><w:strike/></w:rPr><w:t xml:space="preserve">not </w:t></w:r>'
  const { text } = await readPrintedWord(word(`<w:p>${run('You must')}${struck}${run('cancel ~5.')}</w:p>`))
  expect(asDocument('a.docx', text).text).toBe('You must~~not~~ cancel \\~5.')
})

test('what somebody has proposed in a contract is told when a PDF is made of it', async () => {
  const proposed = `<w:ins w:author="Hill">${run('nine')}</w:ins>`
  // Both calls differ only in whether "nine" stands inside `w:ins`, so the flag can come from
  // nothing else. Without a proposal it is left undefined, not false.
  const read = (inner: string) => readPrintedWord(word(`<w:p>${run('Notice: ')}${inner}${run(' months')}</w:p>`))
  expect(await read(proposed)).toMatchObject({ text: 'Notice: nine months', hasProposals: true })
  expect((await read(run('nine'))).hasProposals).toBeUndefined()
})

test('what stands beside the text goes into no file that is made to send on', () => {
  // Here are three kinds of remarks, each ending in its own way: the marks of a page at the next
  // page, the notes beside the cells at an empty line, and the margin comments at the end of the
  // text. The lines "Yours" and "End" show that nothing behind a remark is lost.
  const text =
    '[Page 1]\nDear Ann\n[Comments and marks on this page]\n• Ben: She pays too much\n[Page 2]\nYours\n[Beside the cells of A]\nNote at B2: secret\n\nEnd\n[Comments in the margin]\n• Ben: too much'
  expect(asDocument('a.pdf', text).text).toBe('Dear Ann\n\nYours\n\nEnd')
})

test('a workbook that a script has written without results has its totals all the same', async () => {
  // The cells have no references, so their places follow from their order. B1 is 7 * 2 = 14, and
  // A2 adds B1 and C2, 14 + 1 = 15, although C2 comes later in the file. A formula therefore can't
  // be worked out in a single pass from left to right.
  const rows =
    '<row><c><v>7</v></c><c><f>A1*2</f><v></v></c></row><row><c><f>SUM(B1,C2)</f><v/></c><c/><c><v>1</v></c></row>'
  const { text } = await readWorkedOut(
    sheet(`${rows}<row><c><f>PI()</f><v></v></c><c t="str"><f>""</f><v></v></c></row>`),
  )
  // `slice(1)` drops the title of the sheet. `PI()` is not worked out and stays as a formula,
  // while the formula that gives an empty string adds no cell to the line.
  expect(text.split('\n').slice(1)).toEqual(['7 | 14', '15 |  | 1', '=PI()'])
  const book = { 'xl/workbook.xml': '<workbook><calcPr fullCalcOnLoad="1"/></workbook>' }
  // Some programs write 0 as the result of each formula and ask for a calculation on opening. If
  // all results are 0, they don't count, and `PI()` is shown as a formula.
  const zeros = '<row><c><v>7</v></c><c><f>A1*2</f><v>0</v></c><c><f>PI()</f><v>0</v></c></row>'
  // `replace` changes only the first match, the result of `A1*2`. One result that isn't 0 is
  // enough for the stored ones to count, so `PI()` keeps its 0. `A1*2` is worked out all the same
  // and gives 14, not 9.
  const [unworked, worked] = [zeros, zeros.replace('<v>0', '<v>9')].map((row) => readWorkedOut(sheet(row, book)))
  expect((await unworked!).text).toContain('7 | 14 | =PI()')
  expect((await worked!).text).toContain('7 | 14 | 0')
})

test('places, dates and formats of cells', () => {
  // Columns count from 0: AA is 26 + 1 - 1 = 26, and XFD, the last one, is 16383. A column behind
  // it, a reference without letters and no reference at all give -1.
  expect(['A1', 'Z9', 'AA3', 'XFD1', 'XFE1', '7', undefined].map(xlsxCellRefCol20)).toEqual([
    0, 25, 26, 16383, -1, -1, -1,
  ])
  // A serial that is no number or lies far beyond the calendar gives null, not a broken date.
  expect([25569, 25569.5, Number.NaN, 1e12].map(xlsxSerialToDate20)).toEqual([
    '1970-01-01',
    '1970-01-01 12:00',
    null,
    null,
  ])
  // Letters make a date format only where they stand for parts of a date. The "d" in a quoted unit
  // and the one in the colour "[Red]" don't count.
  expect(['d. mmm', '#,##0.00 "kg used"', '[Red]0', 'General', null].map(xlsxIsDateFormat20)).toEqual([
    true,
    false,
    false,
    false,
    false,
  ])
})

const slide = (text: string) => `<p:sld xmlns:p="p" xmlns:a="a"><a:p><a:r><a:t>${text}</a:t></a:r></a:p></p:sld>`

// The numbers in the paths decide the order, not the alphabet, which would put slide10 before
// slide2. The numbers in the text are places in the talk: slide3.xml is the second slide and
// fails, so slide10.xml is "[Slide 3]". The failed one still counts towards the three.
test('slides come in order with their own notes, and one that can’t be read is named', async () => {
  const { text, failedSlides, slideCount65, partial } = await readSlides(
    packed({
      'ppt/slides/slide10.xml': slide('Ten'),
      'ppt/slides/slide2.xml': slide('Two'),
      'ppt/slides/slide3.xml': 'no XML',
      'ppt/slides/_rels/slide10.xml.rels':
        '<Relationships><Relationship Id="n" Type="http://x/notesSlide" Target="../notesSlides/notesSlide1.xml"/></Relationships>',
      'ppt/notesSlides/notesSlide1.xml': slide('Smile'),
    }),
  )
  expect(text).toBe(
    '[Slide 1]\nTwo\n\n[Slide 3]\nTen\n[Notes]\nSmile\n\n[Note: slide(s) 2 could not be read — the text above is incomplete.]',
  )
  expect({ failedSlides, slideCount65, partial }).toEqual({ failedSlides: [2], slideCount65: 3, partial: true })
})

/**
 * The only cell stands in the last column, so a row of a few bytes has 16,384 places. 1,100 such
 * rows make about 18 million, which has to be refused although the file is tiny.
 */
const hugeRow = `<row><c r="XFD1"><v>1</v></c></row>`

// A refusal comes back as a value with `errorKind` and a sentence; the readers don't throw. The
// locked document consists of its first four bytes alone, so the kind has to be known before the
// archive is opened. A slide or document without words is told as empty, not as broken.
test.each<[string, () => Promise<{ errorKind: string; error: string }>, string, RegExp]>([
  [
    'a locked document',
    () => readWord(new File([new Uint8Array([0xd0, 0xcf, 0x11, 0xe0])], 'a')),
    'encrypted',
    /password/,
  ],
  ['no archive', () => readWord(new File(['Dear all'], 'a')), 'bad-zip', /does not look like/],
  ['an archive of something else', () => readWord(packed({ a: 'b' })), 'no-document', /no document text/],
  ['only a picture', () => readWord(word('<w:p/>')), 'empty', /is empty/],
  [
    'notes without slides',
    () => readSlides(packed({ 'ppt/slides/slide1.xml': slide(' ') })),
    'empty',
    /that presentation just now/,
  ],
  [
    'a sheet that grows without end',
    () => readSheets(sheet(hugeRow.repeat(1100))),
    'oversized',
    /That spreadsheet is too large/,
  ],
])('%s is refused with its reason', async (_, read, kind, sentence) => {
  const { errorKind, error } = await read()
  expect(errorKind).toBe(kind)
  expect(error).toMatch(sentence)
})

test('what a file hides is read, but never printed', async () => {
  // The ids are `r0`, `r1` and so on, by the order of the targets, and the sheets of a workbook
  // refer to them. A target whose name begins with "notes" gets the type by which a slide finds
  // its notes.
  const relations = (targets: string[]) =>
    `<Relationships>${targets.map((target, at) => `<Relationship Id="r${at}" Type="${target.startsWith('notes') ? 'x/notesSlide' : ''}" Target="${target}"/>`).join('')}</Relationships>`
  const cells = (...values: string[]) => values.map((value) => `<c t="str"><v>${value}</v></c>`).join('')
  // Three things are hidden here at once: the second column, the second row and the second sheet.
  // Each has words of its own, so that a miss can be told from the text.
  const bookings = packed({
    'xl/workbook.xml':
      '<workbook><sheets><sheet name="May" id="r0"/><sheet name="Secret" state="hidden" id="r1"/></sheets></workbook>',
    'xl/_rels/workbook.xml.rels': relations(['sheet1.xml', 'sheet2.xml']),
    'xl/sheet1.xml': `<worksheet><cols><col min="2" max="2" hidden="1"/></cols><sheetData><row>${cells('Guest', 'Rate', 'Nights')}</row><row hidden="1">${cells('Bo', '90', '1')}</row><row>${cells('Ann', '80', '3')}</row></sheetData></worksheet>`,
    'xl/sheet2.xml': `<worksheet><sheetData><row>${cells('PIN 4711')}</row></sheetData></worksheet>`,
  })
  expect((await readSheets(bookings)).text).toMatch(/Guest \| Rate \| Nights[\s\S]*Bo[\s\S]*PIN 4711/)
  // With the hidden column gone, "Nights" moves up beside "Guest", and with it the 3 beside "Ann".
  // `isPartHidden` says that something was left out; the next check shows that it is undefined
  // when nothing was.
  const printed = { text: '## Sheet: May\nGuest | Nights\nAnn | 3', isPartHidden: true }
  expect(await readSheets(bookings, undefined, 'en')).toMatchObject(printed)
  expect((await readSheets(made('costs.xlsx'), undefined, 'en')).isPartHidden).toBeUndefined()

  const slide = (text: string, more = '') => `<p:sld${more}><a:p><a:r><a:t>${text}</a:t></a:r></a:p></p:sld>`
  const talk = packed({
    'ppt/slides/slide1.xml': slide('Bees'),
    'ppt/slides/_rels/slide1.xml.rels': relations(['notes1.xml']),
    'ppt/slides/notes1.xml': slide('Speak slowly'),
    'ppt/slides/slide2.xml': slide('Backup', ' show="0"'),
  })
  expect((await readSlides(talk)).text).toMatch(/Speak slowly[\s\S]*Backup/)
  // The third argument asks for the printed form, which leaves out both the notes and the slide
  // with `show="0"`.
  expect(await readSlides(talk, undefined, true)).toMatchObject({ text: '[Slide 1]\nBees', isPartHidden: true })

  const letter = word(`<w:p>${run('Dear Ann')}<w:r><w:rPr><w:vanish/></w:rPr><w:t>, you fool</w:t></w:r></w:p>`)
  expect((await readWord(letter)).text).toBe('Dear Ann, you fool')
  expect(await readPrintedWord(letter)).toMatchObject({ text: 'Dear Ann', isPartHidden: true })
})

/**
 * Long enough to be a sentence, and free of numbers. Workbooks tell hidden sentences in `unseen`
 * and hidden rows with numbers in `unseenRows`, so the tests below can check the two apart.
 */
const secret = 'Eve is the best of them'

// A row in a closed group is hidden too, but its outline level gives the reader a button to open
// it, so its sentence isn't told as unseen.
test.each([
  ['a hidden row', '', ' hidden="1"', '', secret],
  ['a hidden column', '<cols><col min="1" max="1" hidden="1"/></cols>', '', '', secret],
  ['a hidden sheet', '', '', ' state="hidden"', secret],
  ['a closed group', '', ' hidden="1" outlineLevel="1"', '', undefined],
  ['plain view', '', '', '', undefined],
])(
  'a sentence of a workbook that stands in %s is read, and told as what it is',
  async (_, columns, row, sheet, unseen) => {
    // The second row is hidden in each of the cases, and its word and number go to `unseenRows`
    // joined by " · ". The sentence in the first row is what the cases vary.
    const cells = `<row${row}><c t="str"><v>${secret}</v></c></row><row hidden="1"><c t="str"><v>open</v></c><c><v>3</v></c></row>`
    const read = await readSheets(
      packed({
        'xl/workbook.xml': `<workbook><sheets><sheet name="May" id="r0"${sheet}/></sheets></workbook>`,
        'xl/_rels/workbook.xml.rels': '<Relationships><Relationship Id="r0" Target="sheet1.xml"/></Relationships>',
        'xl/sheet1.xml': `<worksheet>${columns}<sheetData>${cells}</sheetData></worksheet>`,
      }),
    )
    expect([read.text, read.unseen]).toEqual([`## Sheet: May\n${secret}\nopen | 3`, unseen])
    expect(read.unseenRows).toBe('open · 3')
  },
)

/**
 * Fonts and fills are referred to by their place: font 1 is white, font 2 takes colour 0 of the
 * theme, and fill 1 is dark. Font 0 and fill 0 are plain.
 */
const plainFont = '<fonts><font/><font><color rgb="FFFFFFFF"/></font><font><color theme="0"/></font></fonts>'
const fills =
  '<fills><fill><patternFill patternType="none"/></fill><fill><patternFill patternType="solid"><fgColor rgb="FF1F3864"/></patternFill></fill></fills>'

// White letters are unseen only where nothing dark lies behind them, so font 1 gives opposite
// answers with fill 0 and fill 1.
test.each([
  ['white', '<xf fontId="1" fillId="0"/>', secret],
  ['as white as the paper of their theme', '<xf fontId="2"/>', secret],
  ['in a form that shows none', '<xf numFmtId="170"/>', secret],
  ['white on a dark cell', '<xf fontId="1" fillId="1"/>', undefined],
  ['black', '<xf fontId="0" fillId="0"/>', undefined],
  ['in a form for numbers', '<xf numFmtId="171"/>', undefined],
])('words of a cell that are %s are read, and told as unseen only if nobody sees them', async (_, style, unseen) => {
  // A number format has up to four parts, for positive, negative, zero and text. Format 170 leaves
  // all of them empty and shows nothing. Format 171 leaves only the part for zero empty, and its
  // "@" shows words as they are.
  const formats =
    '<numFmts><numFmt numFmtId="170" formatCode=";;;"/><numFmt numFmtId="171" formatCode="0;-0;;@"/></numFmts>'
  const read = await readSheets(
    packed({
      'xl/styles.xml': `<styleSheet>${formats}${plainFont}${fills}<cellXfs><xf/>${style}</cellXfs></styleSheet>`,
      'xl/worksheets/sheet1.xml': `<worksheet><sheetData><row><c t="str" s="1"><v>${secret}</v></c></row></sheetData></worksheet>`,
    }),
  )
  expect([read.text.includes(secret), read.unseen]).toEqual([true, unseen])
})

// Quoted characters are shown as they stand. The first format shows 90 whatever the cell holds,
// and the second puts a 0 behind the number, so 9000 looks like 90000. A quoted currency sign adds
// no digit and changes nothing about the amount.
test.each([
  ['&quot;90&quot;', 'shelf · 9000'],
  ['0&quot;0&quot;', 'shelf · 9000'],
  [';;;', 'shelf · 9000'],
  ['#,##0.00 &quot;€&quot;', undefined],
  ['General', undefined],
])('a number in the form %s is told as unseen only if it shows none, or another one', async (format, unseen) => {
  const cells = '<c t="str"><v>shelf</v></c><c s="1"><v>9000</v></c>'
  const formats = `<numFmts><numFmt numFmtId="170" formatCode="${format}"/></numFmts>`
  const read = await readSheets(
    packed({
      'xl/styles.xml': `<styleSheet>${formats}<cellXfs><xf/><xf numFmtId="170"/></cellXfs></styleSheet>`,
      'xl/worksheets/sheet1.xml': `<worksheet><sheetData><row>${cells}</row></sheetData></worksheet>`,
    }),
  )
  expect([read.text.includes('9000'), read.unseenRows]).toEqual([true, unseen])
})

// In a merged range only the first cell shows, so B2 lies behind A1. An icon set with
// `showValue="0"` puts a sign in place of the number. With frozen panes that begin at A3, nobody
// can scroll up to rows 1 and 2.
test.each([
  ['covered by a merged cell', '', '<mergeCells><mergeCell ref="A1:B2"/></mergeCells>'],
  [
    'that a sign stands for',
    '',
    '<conditionalFormatting sqref="B2"><cfRule><iconSet showValue="0"/></cfRule></conditionalFormatting>',
  ],
  [
    'above what a fixed sheet shows',
    '<sheetViews><sheetView topLeftCell="A3"><pane state="frozen"/></sheetView></sheetViews>',
    '',
  ],
])('a number %s is told as unseen', async (_, above, below) => {
  const row = (what: string, euros: number) => `<row><c t="str"><v>${what}</v></c><c><v>${euros}</v></c></row>`
  const sheet = `<worksheet>${above}<sheetData>${row('shelf', 90)}${row('lamp', 45)}</sheetData>${below}</worksheet>`
  // `toContain`, because the row above can be unseen for the same reason and is then told as well.
  expect((await readSheets(packed({ 'xl/worksheets/sheet1.xml': sheet }))).unseenRows).toContain('lamp · 45')
})

// The brackets mark the words that nobody sees. Alone, "not" would tell little; with its
// neighbours it shows that the sentence means the opposite of what is on view.
test('words that are white only in a part of their cell are told with those around them', async () => {
  const runs =
    '<is><r><t>The tenant may </t></r><r><rPr><color rgb="FFFFFFFF"/></rPr><t>not </t></r><r><t>end the lease</t></r></is>'
  const sheet = `<worksheet><sheetData><row><c t="inlineStr">${runs}</c></row></sheetData></worksheet>`
  expect((await readSheets(packed({ 'xl/worksheets/sheet1.xml': sheet }))).unseen).toBe(
    'The tenant may [not] end the lease',
  )
})

test('a number far below all others is told like one that is hidden', async () => {
  const row = (at: number, what: string, euros: number) =>
    `<row r="${at}"><c t="str"><v>${what}</v></c><c><v>${euros}</v></c></row>`
  const unseenIn = async (last: number) => {
    // Only the place of the last row differs. At row 900 it lies 898 rows below its neighbour and
    // is out of sight; at row 9 the gap is small and nothing is told.
    const data = row(1, 'shelf', 90) + row(2, 'lamp', 45) + row(last, 'fee', 300)
    const sheet = `<worksheet><sheetData>${data}</sheetData></worksheet>`
    return (await readSheets(packed({ 'xl/worksheets/sheet1.xml': sheet }))).unseenRows
  }
  expect([await unseenIn(900), await unseenIn(9)]).toEqual(['fee · 300', undefined])
})

// Each row is told with its label, since a bare 90 would say nothing. That holds even where the
// label is in plain view and only the column of the numbers is hidden.
test.each([
  ['a hidden sheet', ' state="hidden"', '', '', 'shelf · 90; lamp · 45'],
  ['a hidden column', '', '<cols><col min="2" max="2" hidden="1"/></cols>', '', 'shelf · 90; lamp · 45'],
  ['a column without any room', '', '<cols><col min="2" max="2" width="0"/></cols>', '', 'shelf · 90; lamp · 45'],
  ['white letters', '', '', ' s="1"', 'shelf · 90; lamp · 45'],
  ['plain view', '', '', '', undefined],
])('numbers in %s are told as what nobody sees', async (_, sheet, columns, style, unseen) => {
  const row = (what: string, euros: number) => `<row><c t="str"><v>${what}</v></c><c${style}><v>${euros}</v></c></row>`
  const read = await readSheets(
    packed({
      'xl/workbook.xml': `<workbook><sheets><sheet name="May" id="r0"${sheet}/></sheets></workbook>`,
      'xl/_rels/workbook.xml.rels': '<Relationships><Relationship Id="r0" Target="sheet1.xml"/></Relationships>',
      'xl/styles.xml': `<styleSheet>${plainFont}${fills}<cellXfs><xf/><xf fontId="1" fillId="0"/></cellXfs></styleSheet>`,
      'xl/sheet1.xml': `<worksheet>${columns}<sheetData>${row('shelf', 90)}${row('lamp', 45)}</sheetData></worksheet>`,
    }),
  )
  expect(read.unseenRows).toBe(unseen)
})

/**
 * `looking` takes run properties and, unless told otherwise, carries `secret`. `white` and `dark`
 * are made to be combined: the first alone is unseen, and on the second it can be read.
 */
const looking = (look: string, text = secret) => `<w:r><w:rPr>${look}</w:rPr><w:t>${text}</w:t></w:r>`
const white = looking('<w:color w:val="FFFFFF"/>')
const dark = '<w:shd w:val="clear" w:fill="1F3864"/>'
const cell = (properties: string, content: string) => `<w:tc><w:tcPr>${properties}</w:tcPr><w:p>${content}</w:p></w:tc>`
/**
 * All cells go into a single row, which is thus also the first one. The case with a dark table
 * head depends on that.
 */
const table = (properties: string, ...cells: string[]) =>
  `<w:tbl><w:tblPr>${properties}</w:tblPr><w:tr>${cells.join('')}</w:tr></w:tbl>`
const header = (content: string) => ({ 'word/header1.xml': `<w:hdr xmlns:w="w" xmlns:wp="wp">${content}</w:hdr>` })
const styles = (id: string, look: string) => ({
  'word/styles.xml': `<w:styles xmlns:w="w"><w:style w:styleId="${id}">${look}</w:style></w:styles>`,
})

// The cases reach past plain hiding. Nearly white counts as white, and a size of 2 half-points is
// one point. A theme colour outweighs the colour written beside it, so "C00000" is white if the
// theme's accent is. Inside `w:rPrChange` stands the former look, which must not count. A page
// 11906 wide with a left margin of 11500 leaves only 406. A look that isn't known is told as
// unseen too, so a new way of hiding doesn't pass in silence.
test.each<[string, string, Record<string, string>?]>([
  ['hidden', `<w:p>${looking('<w:vanish/>')}</w:p>`],
  ['white', `<w:p>${white}</w:p>`],
  ['all but white, in a cell without a colour', table('', cell('', looking('<w:color w:val="FEFEFE"/>')))],
  ['of the lightest grey', `<w:p>${looking('<w:color w:val="F2F2F2"/>')}</w:p>`],
  [
    'black on black',
    `<w:p>${looking('<w:color w:val="000000"/><w:shd w:val="clear" w:color="auto" w:fill="000000"/>')}</w:p>`,
  ],
  ['marked in their own white', `<w:p>${looking('<w:color w:val="FFFFFF"/><w:highlight w:val="white"/>')}</w:p>`],
  ['smaller than anybody reads', `<w:p>${looking('<w:sz w:val="2"/>')}</w:p>`],
  [
    'as white as the paper of their theme',
    `<w:p>${looking('<w:color w:val="000000" w:themeColor="background1"/>')}</w:p>`,
  ],
  ['of no width', `<w:p>${looking('<w:w w:val="1"/>')}</w:p>`],
  [
    'in a box that has no room for them',
    `<w:p><w:r><wp:extent cx="1" cy="900000"/><w:txbxContent><w:p>${run(secret)}</w:p></w:txbxContent></w:r></w:p>`,
  ],
  [
    'in a row that is too low for them',
    `<w:tbl><w:tr><w:trPr><w:trHeight w:val="1" w:hRule="exact"/></w:trPr>${cell('', run(secret))}</w:tr></w:tbl>`,
  ],
  ['of a look that isn’t known here', `<w:p>${looking('<w:farAway w:val="9"/>')}</w:p>`],
  [
    'filled with the colour of the paper',
    `<w:p>${looking('<w14:textFill><w14:srgbClr w14:val="FFFFFF"/></w14:textFill>')}</w:p>`,
  ],
  ['in the second of two merged cells', `<w:tbl><w:tr>${cell('<w:vMerge/>', run(secret))}</w:tr></w:tbl>`],
  [
    'below a heading that is folded up',
    `<w:p><w:pPr><w15:collapsed/></w:pPr>${run('More')}</w:p><w:p>${run(secret)}</w:p>`,
  ],
  [
    'in a footnote that nothing refers to',
    '',
    {
      'word/footnotes.xml': `<w:footnotes xmlns:w="w"><w:footnote w:id="5"><w:p>${run(secret)}</w:p></w:footnote></w:footnotes>`,
    },
  ],
  ['in the head of pages that no page has', '', header(`<w:p>${run(secret)}</w:p>`)],
  [
    'pale by a style that another one stands for',
    `<w:p>${looking('<w:rStyle w:val="B"/>')}</w:p>`,
    {
      'word/styles.xml':
        '<w:styles xmlns:w="w"><w:style w:styleId="B"><w:basedOn w:val="A"/></w:style><w:style w:styleId="A"><w:color w:val="FDFDFD"/></w:style></w:styles>',
    },
  ],
  ['behind ten empty pages', `${'<w:p><w:r><w:br w:type="page"/></w:r></w:p>'.repeat(10)}<w:p>${run(secret)}</w:p>`],
  [
    'on a page without room',
    `<w:p><w:pPr><w:sectPr><w:pgMar/></w:sectPr></w:pPr></w:p><w:p>${run(secret)}</w:p><w:sectPr><w:pgSz w:w="11906"/><w:pgMar w:left="11500"/></w:sectPr>`,
  ],
  [
    'white, by an accent of the theme',
    `<w:p>${looking('<w:color w:val="C00000" w:themeColor="accent1"/>')}</w:p>`,
    { 'word/theme/theme1.xml': '<a:clrScheme><a:accent1><a:srgbClr val="FFFFFF"/></a:accent1></a:clrScheme>' },
  ],
  [
    'white since a change that is marked',
    `<w:p>${looking('<w:color w:val="FFFFFF"/><w:rPrChange><w:rPr><w:color w:val="000000"/></w:rPr></w:rPrChange>')}</w:p>`,
  ],
  [
    'hidden by their style',
    `<w:p><w:pPr>${styled('Note')}</w:pPr>${run(secret)}</w:p>`,
    styles('Note', '<w:rPr><w:vanish/></w:rPr>'),
  ],
])('words of a letter that are %s are read, and told as such that nobody sees', async (_, body, more) => {
  // A visible greeting comes first. As `unseen` must equal the sentence exactly, the greeting
  // shows that seen words are not told along with the unseen ones.
  const read = await readWord(word(`<w:p>${run('Dear Ann')}</w:p>${body}`, more))
  expect(read.text).toContain(secret)
  expect(read.unseen).toBe(secret)
})

// The brackets leave the spaces where they were: "90[0]" shows that a digit is missing from the
// price, and "[not] end" that a whole word is.
test.each([
  ['The shelf costs 90', '0', ' euros', 'The shelf costs 90[0] euros'],
  ['The tenant may ', 'not ', 'end the lease', 'The tenant may [not] end the lease'],
])('a word in a line that nobody sees is told with those around it: “%s%s%s”', async (before, hidden, behind, told) => {
  const gone = `<w:r><w:rPr><w:vanish/></w:rPr><w:t>${hidden}</w:t></w:r>`
  expect((await readWord(word(`<w:p>${run(before)}${gone}${run(behind)}</w:p>`))).unseen).toBe(told)
})

// These are the opposite cases: white letters count as seen as soon as something dark is, or may
// be, behind them. With the pattern "solid" the colour on view is `w:color`, not `w:fill`. A box
// or an old drawing names no colour here, and in doubt the words pass as seen. A hidden paragraph
// mark hides only the sign at the end, not the words before it.
test.each<[string, string, Record<string, string>?]>([
  ['on a dark cell', table('', cell(dark, white))],
  [
    'in the dark head of a table',
    table('<w:tblStyle w:val="Dark"/>', cell('', white)),
    styles('Dark', `<w:tblStylePr w:type="firstRow"><w:tcPr>${dark}</w:tcPr></w:tblStylePr>`),
  ],
  ['in a dark line', `<w:p><w:pPr>${dark}</w:pPr>${white}</w:p>`],
  [
    'in a line whose pattern is dark',
    `<w:p><w:pPr><w:shd w:val="solid" w:color="000000" w:fill="auto"/></w:pPr>${white}</w:p>`,
  ],
  [
    'on a drawing of older programs',
    `<w:p><w:r><w:pict><v:rect style="width:400pt;height:90pt"/></w:pict></w:r>${white}</w:p>`,
  ],
  ['with a marker behind them', `<w:p>${looking('<w:color w:val="FFFFFF"/><w:highlight w:val="darkBlue"/>')}</w:p>`],
  ['in a box', `<w:p><w:r><w:txbxContent><w:p>${white}</w:p></w:txbxContent></w:r></w:p>`],
  [
    'on dark paper',
    `<w:p>${white}</w:p>`,
    header(
      '<w:p><w:r><w:drawing><wp:anchor behindDoc="1"><wp:extent cx="7500000" cy="9000000"/></wp:anchor></w:drawing></w:r></w:p>',
    ),
  ],
  [
    'black, though the sign at the end of their line is hidden',
    `<w:p><w:pPr><w:rPr><w:vanish/></w:rPr></w:pPr>${run(secret)}</w:p>`,
  ],
  [
    'proposed, commented or taken out',
    `<w:p><w:ins w:author="Ann">${run(secret)}</w:ins><w:del w:author="Bo"><w:r><w:delText>that</w:delText></w:r></w:del></w:p>`,
  ],
])('words of a letter that stand %s are seen', async (_, body, more) => {
  // For a letter, nothing unseen is an empty string; the workbook tests above expect undefined.
  expect((await readWord(word(body, more))).unseen).toBe('')
})

const fill = (colour: string) => `<a:solidFill><a:srgbClr val="${colour}"/></a:solidFill>`
/**
 * A place 500 wide and 100 high. Two shapes with the same `y` cover each other fully; with 100 and
 * 150 they overlap by half their height.
 */
const placed = (y = 100) => `<a:xfrm><a:off x="100" y="${y}"/><a:ext cx="500" cy="100"/></a:xfrm>`
/**
 * `more` goes into the attributes of `p:cNvPr`, where `hidden` belongs. The texts of the tags
 * matter, as some cases below change the result with `replace`.
 */
const shape = (shapeLook: string, look = '', text = secret, more = '') =>
  `<p:sp><p:nvSpPr><p:cNvPr id="2"${more}/></p:nvSpPr><p:spPr>${shapeLook}</p:spPr><p:txBody><a:p><a:r><a:rPr>${look}</a:rPr><a:t>${text}</a:t></a:r></a:p></p:txBody></p:sp>`
/**
 * The letters are white, and `look` sets only the properties of the cell around them.
 */
const inCell = (look: string) =>
  `<p:graphicFrame><a:tbl><a:tr><a:tc><a:txBody><a:p><a:r><a:rPr>${fill('FFFFFF')}</a:rPr><a:t>${secret}</a:t></a:r></a:p></a:txBody><a:tcPr>${look}</a:tcPr></a:tc></a:tr></a:tbl></p:graphicFrame>`
/**
 * A chain of three parts: the slide refers to its layout, and the layout to its master. The master
 * makes its background `bg1`, which its colour map leads to `lt1`, and holds a title shape with a
 * dark fill. A slide can thus take its paper, its colour names and the fill behind its title from
 * parts that it never names itself. `background` lets the layout put its own paper before that of
 * the master.
 */
const themed = (background: string) => ({
  'ppt/slides/_rels/slide1.xml.rels':
    '<Relationships><Relationship Id="r" Type="x/slideLayout" Target="../l.xml"/></Relationships>',
  'ppt/l.xml': `<p:sldLayout>${background}</p:sldLayout>`,
  'ppt/_rels/l.xml.rels': '<Relationships><Relationship Id="r" Type="x/slideMaster" Target="m.xml"/></Relationships>',
  'ppt/m.xml': `<p:sldMaster><p:bg><p:bgRef idx="1001"><a:schemeClr val="bg1"/></p:bgRef></p:bg>${shape('', '', 'Title')
    .replace('</p:nvSpPr>', '<p:ph type="title"/></p:nvSpPr>')
    .replace('<p:spPr>', `<p:spPr>${fill('1F3864')}`)}<p:clrMap bg1="lt1" tx1="dk1"/></p:sldMaster>`,
})

// Each slide begins inside the opening tag of `p:sld`, so a case can add attributes before its
// first ">". At `y` 5000 a shape lies below a slide that is 1000 high, and `sz="100"` is one
// point, as sizes count in hundredths. A white cell tells for certain that white words are unseen;
// a table cell without a fill may have a dark one from its style, so there they pass as seen.
test.each<[string, string, string | undefined, Record<string, string>?]>([
  ['on a hidden slide', `show="0">${shape('')}`, `Lake ${secret}`],
  ['in a hidden shape', `>${shape('', '', secret, ' hidden="1"')}`, secret],
  ['beside the slide', `>${shape(placed(5000))}`, secret],
  ['white', `>${shape(placed(), fill('FFFFFF'))}`, secret],
  [
    'white, by the name that the theme has for its paper',
    `>${shape('', '<a:solidFill><a:schemeClr val="bg1"/></a:solidFill>')}`,
    secret,
    themed(''),
  ],
  [
    'white in a line, as the last digit of a price',
    `>${shape('', '', `${secret} for 90`).replace('</a:r>', `</a:r><a:r><a:rPr>${fill('FFFFFF')}</a:rPr><a:t>0</a:t></a:r>`)}`,
    'of them for 90[0]',
  ],
  ['smaller than anybody reads', `>${shape('', '').replace('<a:rPr>', '<a:rPr sz="100">')}`, secret],
  ['white, in a white cell', `>${inCell(fill('FFFFFF'))}`, secret],
  ['black', `>${shape(placed())}`, ''],
  ['white in a dark shape', `>${shape(fill('1F3864'), fill('FFFFFF'))}`, ''],
  ['white above a dark shape', `>${shape(placed() + fill('1F3864'), '', '')}${shape(placed(), fill('FFFFFF'))}`, ''],
  ['white above a picture', `><p:pic><p:spPr>${placed()}</p:spPr></p:pic>${shape(placed(150), fill('FFFFFF'))}`, ''],
  ['white on dark paper', `><p:bg><p:bgPr>${fill('000000')}</p:bgPr></p:bg>${shape('', fill('FFFFFF'))}`, ''],
  [
    'white on the dark paper of their layout',
    `>${shape('', fill('FFFFFF'))}`,
    '',
    themed(`<p:bg><p:bgPr>${fill('000000')}</p:bgPr></p:bg>`),
  ],
  [
    'white where the layout has a dark place for a title',
    `>${shape('', fill('FFFFFF')).replace('</p:nvSpPr>', '<p:ph type="title"/></p:nvSpPr>')}`,
    '',
    themed(''),
  ],
  ['white in a table, which may have a dark head', `>${inCell('')}`, ''],
])(
  'words of a slide that are %s are read, and told as unseen only if nobody sees them',
  async (_, slide, unseen, more) => {
    // `replace` finds only the first ">", the end of the opening tag, and puts a visible "Lake"
    // behind it. That word must stay out of `unseen`, except on the hidden slide, where all words
    // are unseen.
    const xml = `<p:sld ${slide.replace('>', `>${shape('', '', 'Lake')}`)}</p:sld>`
    // The size of the slide decides what lies beside it, and the small round numbers keep the
    // places above easy to compare.
    const size = { 'ppt/presentation.xml': '<p:presentation><p:sldSz cx="1000" cy="1000"/></p:presentation>' }
    const read = await readSlides(packed({ ...size, 'ppt/slides/slide1.xml': xml, ...more }))
    expect([read.text.includes(secret), read.unseen]).toEqual([true, unseen])
  },
)

test('what slides have from their layout is told with the first of them, and if nobody sees it, that', async () => {
  // `more` comes before the text body, which is where the mark of a placeholder goes. In the
  // layout below, "Click here" is such a placeholder: a prompt for the author that no finished
  // slide shows, so it isn't read.
  const shape = (text: string, more = '') =>
    `<p:sp>${more}<p:txBody><a:p><a:r><a:rPr/><a:t>${text}</a:t></a:r></a:p></p:txBody></p:sp>`
  const slide = (text: string) => `<p:sld xmlns:p="p" xmlns:a="a">${shape(text)}</p:sld>`
  const toLayout = '<Relationships><Relationship Id="l" Type="x/slideLayout" Target="../l.xml"/></Relationships>'
  const read = (words: string, look = '') =>
    readSlides(
      packed({
        'ppt/slides/slide1.xml': slide('Boat 90 euros'),
        'ppt/slides/slide2.xml': slide('Tent 20 euros'),
        'ppt/slides/_rels/slide1.xml.rels': toLayout,
        'ppt/slides/_rels/slide2.xml.rels': toLayout,
        'ppt/l.xml': `<p:sldLayout xmlns:p="p" xmlns:a="a">${shape('Click here', '<p:nvPr><p:ph/></p:nvPr>')}${shape(words).replace('<a:rPr/>', `<a:rPr>${look}</a:rPr>`)}</p:sldLayout>`,
      }),
    )
  // Both slides have the same layout, but its words appear only once, below the first slide and
  // under a line that says they belong to all slides of that kind.
  const { text, unseen } = await read('All prices are per week')
  expect([text, unseen]).toEqual([
    '[Slide 1]\nBoat 90 euros\n[On each slide like this one]\nAll prices are per week\n\n[Slide 2]\nTent 20 euros',
    '',
  ])
  // The same words in white are judged like those of a slide, and though they come from the layout
  // they are told as unseen.
  const white = '<a:solidFill><a:srgbClr val="FFFFFF"/></a:solidFill>'
  expect((await read('All prices are per week', white)).unseen).toBe('All prices are per week')
})

// In these strings "&" begins a code: L, C and R choose a side, P and N are the page and the
// number of pages, "&12" is a size and "&K" a colour. "&&" is a real "&". A side that only numbers
// the pages is left out, and so are words of size 1 or in white.
test.each([
  ['&amp;LPrices without 19 % tax&amp;RPage &amp;P of &amp;N', 'Prices without 19 % tax'],
  ['&amp;C&amp;"Arial,Bold"&amp;12Smith &amp;&amp; Sons&amp;K1F3864 2027', 'Smith & Sons 2027'],
  ['&amp;CPage &amp;P', ''],
  ['&amp;C&amp;1Eve is the best of them', ''],
  ['&amp;C&amp;KFFFFFFEve is the best of them', ''],
])('of “%s” at the foot of a printed sheet, “%s” is read', async (foot, said) => {
  const cells = '<sheetData><row><c t="str"><v>Door</v></c><c><v>90</v></c></row></sheetData>'
  const sheet = `<worksheet>${cells}<headerFooter><oddFooter>${foot}</oddFooter></headerFooter></worksheet>`
  const { text } = await readSheets(packed({ 'xl/worksheets/sheet1.xml': sheet }))
  // The split leaves an empty list if the line is missing, so the cases without words check that
  // no empty line is written either.
  expect(text.split('On each printed page: ').slice(1)).toEqual(said ? [said] : [])
})

test('the layout that slides share is unpacked once', () => {
  const parts: Record<string, string> = themed('')
  parts['ppt/slides/_rels/slide2.xml.rels'] = parts['ppt/slides/_rels/slide1.xml.rels']!
  // Wrapped in `vi.fn` to count the calls by path. `part` below goes through the same function, so
  // unpacking is counted whichever way it is asked for.
  const bytes = vi.fn((path: string) => strToU8(parts[path]!))
  const office = {
    paths: Object.keys(parts),
    has: (path: string) => path in parts,
    part: (path: string) => [bytes(path)],
  }
  // One call for both slides, since the function it returns has to keep what it has learned of the
  // layout. A new one for each slide would unpack the layout twice.
  const unseenOn = unseenOnSlides({ ...office, bytes }, '')
  for (const slide of ['slide1', 'slide2'])
    expect(unseenOn(`ppt/slides/${slide}.xml`, `<p:sld>${shape('', fill('FFFFFF'))}</p:sld>`)).toBe(secret)
  // The answers above must be right for both slides as well; a layout read once but forgotten for
  // the second slide would not do.
  expect(bytes.mock.calls.filter(([path]) => path === 'ppt/l.xml')).toHaveLength(1)
})
