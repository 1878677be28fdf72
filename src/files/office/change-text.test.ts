/*
 * Checks edits that name numbered lines, on whole files and on bare strings of XML. Tests of whole
 * files take a sample from the support folder or zip a small package in memory, run changeText on
 * it and read the result back with listParagraphs or partsOf. The others hand a snippet to
 * changeParagraphs with the names for documents or slides and compare the XML that comes out, so
 * that the tags around the words count as much as the words. Line numbers start at 1 and refer to
 * the text as it was before the first edit of the same call.
 */
import { readFileSync } from 'node:fs'
import { strToU8, zipSync } from 'fflate'
import { expect, test } from 'vitest'
import { openArchive, textOfMember } from '#files/archives/open-archive'
import type { LineEdit } from '#files/changes/line-edits'
import { changeText, listParagraphs } from '#files/office/change-text'
import { changeParagraphs, slides, word } from '#files/office/paragraphs'

/** Made by LibreOffice. */
const given = (name: string) => new File([readFileSync(`tests/support/files/${name}`)], name)

/** Every part of a package, by its path. */
async function partsOf(file: Blob): Promise<Record<string, string>> {
  const archive = await openArchive(file)
  // With one character for each byte, two texts are equal only if their bytes are. Words outside
  // ASCII come out garbled, so these strings serve for comparing and for searching plain letters.
  const decode = (bytes: Uint8Array) => new TextDecoder('latin1').decode(bytes)
  return Object.fromEntries(archive.members.map((one) => [one.name, textOfMember(archive, one, 9_000_000, decode)!]))
}

test('of a document only the paragraphs change that were named, and all else in it stays byte for byte', async () => {
  const before = given('offer.docx')
  const { lines, shown } = await listParagraphs(before)
  expect(lines.slice(0, 2)).toEqual([
    'Offer for the new roof',
    'The work at Müllerstraße 12 begins on 3 March and takes nine days.',
  ])
  expect(shown).toContain('[Row of a table]\n6| Tiles\n7| 8,640 €\n')
  const after = await changeText(before, [
    { line: 2, kind: 'set', text: ['The work at Müllerstraße 14 begins on 3 March and takes nine days.'] },
    { line: 4, kind: 'cut', text: [] },
    { line: 9, kind: 'set', text: ['5,000 €'] },
    { line: 9, kind: 'add', text: ['paid <later> & in full'] },
  ])
  const changed = (await listParagraphs(after!)).lines
  expect(changed[1]).toContain('Müllerstraße 14')
  expect(changed.slice(3)).toEqual([
    'Lay 4,200 new ones',
    'Tiles',
    '8,640 €',
    'Work',
    '5,000 €',
    'paid <later> & in full',
    ...lines.slice(9),
  ])
  const [old, now] = [await partsOf(before), await partsOf(after!)]
  // Comparing the keys as lists also checks that the parts keep their order in the package.
  expect(Object.keys(now)).toEqual(Object.keys(old))
  expect(Object.keys(now).filter((path) => now[path] !== old[path])).toEqual(['word/document.xml'])
})

test('text can go between a table and the heading that follows it', async () => {
  const cell = (text: string) => `<w:tc><w:p><w:r><w:t>${text}</w:t></w:r></w:p></w:tc>`
  const xml = `<w:body><w:tbl><w:tr>${cell('Ulm')}${cell('Ann')}</w:tr></w:tbl><w:p><w:r><w:t>End</w:t></w:r></w:p></w:body>`
  const edits = [{ line: 3, kind: 'lead', text: ['Pets', 'One cat'] }] satisfies LineEdit[]
  const changed = changeParagraphs(xml, edits, word)
  // Each tag becomes a space, and several tags lie between two paragraphs. Splitting at two or
  // more spaces therefore keeps "One cat" in one piece.
  expect(
    changed
      .slice(changed.indexOf('</w:tbl>'))
      .replace(/<[^>]+>/g, ' ')
      .trim()
      .split(/ {2,}/),
  ).toEqual(['Pets', 'One cat', 'End'])
})

test('a new section of a contract gets a heading, and what comes below one is none', () => {
  // Without a style the paragraph has no properties at all, so a comparison also shows where a
  // copy has got some that it should not have.
  const line = (text: string, style = '', look = '') =>
    `<w:p>${style && `<w:pPr><w:pStyle w:val="${style}"/></w:pPr>`}<w:r>${look}<w:t>${text}</w:t></w:r></w:p>`
  // Replaces the closing tag of a paragraph, which gives it a second run in red and closes it
  // again.
  const red = '<w:r><w:rPr><w:color w:val="C00000"/></w:rPr><w:t>three</w:t></w:r></w:p>'
  const contract = [
    line('§ 1 Flat', 'berschrift1'),
    line('It has three rooms.', 'Text'),
    line('§ 2 Duties', 'berschrift1'),
    line('Clean the stairs.', 'ListNumber'),
    line('Notice: ').replace('</w:p>', red),
  ]
  const added: LineEdit[] = [
    { line: 3, kind: 'add', text: ['Be quiet at night.'] },
    { line: 4, kind: 'add', text: ['§ 3 Pets', 'Cats are welcome.', 'So are dogs.'] },
    { line: 5, kind: 'add', text: ['Ulm, 3 March'] },
  ]
  // The set holds the ids of the styles that count as headings. The name of the style here says
  // nothing in English, so it has to be passed in.
  expect(changeParagraphs(contract.join(''), added, word, new Set(['berschrift1']))).toBe(
    [
      ...contract.slice(0, 3),
      line('Be quiet at night.', 'Text'),
      contract[3],
      line('§ 3 Pets', 'berschrift1'),
      line('Cats are welcome.', 'Text'),
      line('So are dogs.', 'Text'),
      contract[4],
      line('Ulm, 3 March'),
    ].join(''),
  )
})

test('the slides of a presentation change one by one', async () => {
  const before = given('talk.pptx')
  const after = await changeText(before, [{ line: 3, kind: 'set', text: ['Each gives 20 kg of honey'] }])
  expect((await listParagraphs(after!)).lines).toEqual([
    'Bees in the city',
    'Forty hives stand on⏎roofs in Leipzig',
    'Each gives 20 kg of honey',
  ])
})

test('slides are put into a presentation and taken out of it', async () => {
  const before = given('talk.pptx')
  // For this kind the line is the number of a slide, not of a paragraph. Without text that slide
  // is taken out. With text a new one goes behind it, with the first text as its title and the
  // others as its list.
  const slide = (line: number, ...text: string[]): LineEdit => ({ line, kind: 'slide', text })
  // Numbers are those before the change: slide 2 is still the second one although slide 1 goes.
  // Both new slides are put behind it in the order in which they were given.
  const after = await changeText(before, [
    slide(1),
    slide(2, 'Costs & gains', 'Hives cost 200 €', 'Honey sells'),
    slide(2, 'End'),
  ])
  // The numbers of the lines are stripped, so only the titles of the slides and the texts are
  // compared.
  expect((await listParagraphs(after!)).shown.replace(/^\d+\| /gm, '')).toBe(
    '[Slide 1]\nForty hives stand on⏎roofs in Leipzig\nEach gives 18 kg of honey\n[Slide 2]\nCosts & gains\nHives cost 200 €\nHoney sells\n[Slide 3]\nEnd',
  )
  const parts = await partsOf(after!)
  // It is not enough that the slide is gone from the list: its words may not stay in another part
  // of the package either.
  expect(Object.values(parts).join('')).not.toContain('Bees in the city')
  // The sample has two slides, and taking out both would leave none, so nothing is changed at all.
  expect(await changeText(before, [slide(1), slide(2)])).toBeNull()
})

test('a new slide looks like the nearest usual list, and not like the one between two lists', async () => {
  const box = (kind: string, ...lines: string[]) =>
    `<p:sp><p:nvSpPr><p:nvPr><p:ph ${kind}/></p:nvPr></p:nvSpPr><p:txBody>${lines.map((line) => `<a:p><a:r><a:t>${line}</a:t></a:r></a:p>`).join('')}</p:txBody></p:sp>`
  const slide = (...boxes: string[]) => `<p:sld><p:cSld><p:spTree>${boxes.join('')}</p:spTree></p:cSld></p:sld>`
  // Only the first page has one title and one plain list. The second has a body in place of the
  // list, and the third has two lists with headings of their own. A slide put behind the third
  // must pass over both and take its form from the first.
  const pages = [
    slide(box('type="title"', 'Plants'), box('idx="1"', 'Roses', 'Herbs')),
    slide(box('type="title"', 'Part two'), box('type="body" idx="1"', 'What they need')),
    slide(
      ...[box('type="title"', 'Sun and shade'), box('type="body" idx="1"', 'SUN')],
      ...[box('idx="2"', 'Thyme'), box('type="body" idx="3"', 'SHADE'), box('idx="4"', 'Mint')],
    ),
  ]
  // The least that a presentation needs here: the list of slides, the links from its ids to the
  // parts, and each slide with links of its own, even if there are none.
  const deck = new File(
    [
      zipSync({
        '[Content_Types].xml': strToU8('<Types></Types>'),
        'ppt/presentation.xml': strToU8(
          `<p:presentation><p:sldIdLst>${pages.map((_, at) => `<p:sldId id="${at + 256}" r:id="r${at}"/>`).join('')}</p:sldIdLst></p:presentation>`,
        ),
        'ppt/_rels/presentation.xml.rels': strToU8(
          `<Relationships>${pages.map((_, at) => `<Relationship Id="r${at}" Type="x/slide" Target="slides/slide${at + 1}.xml"/>`).join('')}</Relationships>`,
        ),
        ...Object.fromEntries(pages.map((xml, at) => [`ppt/slides/slide${at + 1}.xml`, strToU8(xml)])),
        ...Object.fromEntries(
          pages.map((_, at) => [
            `ppt/slides/_rels/slide${at + 1}.xml.rels`,
            strToU8('<Relationships></Relationships>'),
          ]),
        ),
      }) as BlobPart,
    ],
    'a.pptx',
  )
  const after = await changeText(deck, [{ line: 3, kind: 'slide', text: ['Water', 'Once a day', 'Never at noon'] }])
  // Three slides are there, so the new one is expected in a part with the number 4.
  const made = (await partsOf(after!))['ppt/slides/slide4.xml']
  expect(made).toBe(slide(box('type="title"', 'Water'), box('idx="1"', 'Once a day', 'Never at noon')))
})

const bold = '<w:rPr><w:b/></w:rPr>'
const paragraph = (inner: string) => `<w:body><w:p><w:pPr><w:jc/></w:pPr>${inner}</w:p></w:body>`
/**
 * One paragraph in three runs, of which only "nine" is bold. The last run holds two texts with a
 * tab between them, so that edits have to cross the borders of runs and of texts.
 */
const runs = `<w:r><w:t xml:space="preserve">Pay </w:t></w:r><w:r>${bold}<w:t>nine</w:t></w:r><w:r><w:t xml:space="preserve"> euros</w:t><w:tab/><w:t>now</w:t></w:r>`

// Only what differs may change: "ten" stays bold in the place of "nine", and "dollar" leaves the
// "s" where it was. A tab in the text stands for the tab element, so a space in its place takes
// the element out and joins the text before it. The last case changes nothing and must give back
// the same XML.
test.each([
  ['Pay ten euros\tnow', runs.replace('nine', 'ten')],
  ['Pay nine dollars\tnow', runs.replace('euro', 'dollar')],
  ['Pay nine euros now', runs.replace(' euros</w:t><w:tab/>', ' euros </w:t>')],
  ['Pay nine euros\tnow & then', runs.replace('<w:t>now', '<w:t>now &amp; then')],
  ['Pay nine euros\tnow', runs],
])('"%s" keeps the form of what it says', (text, expected) => {
  expect(changeParagraphs(paragraph(runs), [{ line: 1, kind: 'set', text: [text] }], word)).toBe(paragraph(expected))
})

test('a paragraph that a cell or a picture needs is emptied, not taken out', () => {
  const cell = '<w:tc><w:tcPr/><w:p><w:r><w:t>One</w:t></w:r></w:p></w:tc>'
  // A cell in Word has to hold a paragraph, so the only one stays with an empty text.
  expect(changeParagraphs(cell, [{ line: 1, kind: 'cut', text: [] }], word)).toBe(cell.replace('One', ''))
  const drawn = '<w:p><w:r><w:t>One</w:t></w:r></w:p><w:p><w:r><w:drawing/><w:t>Two</w:t></w:r></w:p>'
  const cut: LineEdit[] = [1, 2].map((line) => ({ line, kind: 'cut', text: [] }))
  // The first paragraph holds nothing but text and goes. The second keeps its run with the drawing
  // and loses only the words.
  expect(changeParagraphs(drawn, cut, word)).toBe('<w:p><w:r><w:drawing/><w:t></w:t></w:r></w:p>')
  expect(changeParagraphs('<a:p><a:r><a:t>A</a:t></a:r></a:p>', [{ line: 1, kind: 'add', text: ['B'] }], slides)).toBe(
    '<a:p><a:r><a:t>A</a:t></a:r></a:p><a:p><a:r><a:t>B</a:t></a:r></a:p>',
  )
})

/**
 * The first row is marked as the head of the table, and an empty text gives a cell whose paragraph
 * has no run. The table tests need both: a mark that may not be copied and a cell that gets no
 * line number.
 */
const tableOf = (...rows: string[][]) =>
  `<w:tbl>${rows.map((cells, place) => `<w:tr w14:paraId="${place}"><w:trPr>${place === 0 ? '<w:tblHeader/>' : ''}</w:trPr>${cells.map((text) => `<w:tc><w:p><w:pPr><w:jc/></w:pPr>${text && `<w:r><w:t>${text}</w:t></w:r>`}</w:p></w:tc>`).join('')}</w:tr>`).join('')}</w:tbl>`
/**
 * The rows as lists of their cells' texts. The patterns end at the first closing tag, so this
 * reads only tables that have no other table inside.
 */
const read = (xml: string) =>
  Array.from(xml.matchAll(/<w:tr\b.*?<\/w:tr>/g), ([row]) =>
    Array.from(row.matchAll(/<w:tc>.*?<\/w:tc>/g), ([cell]) => cell.replace(/<[^>]*>/g, '')),
  )

test.each<[string, LineEdit[], string[][]]>([
  [
    'a line for each cell behind a row is a new row',
    [{ line: 2, kind: 'add', text: ['Cables', '300', 'Lamps', '90'] }],
    [
      ['What', 'Euro'],
      ['Cables', '300'],
      ['Lamps', '90'],
      ['Tiles', '8'],
      ['Work', ''],
    ],
  ],
  [
    'and so are its cells in one line, behind a row that has changed',
    [
      { line: 4, kind: 'set', text: ['9'] },
      { line: 4, kind: 'add', text: ['Cables | 300'] },
    ],
    [
      ['What', 'Euro'],
      ['Tiles', '9'],
      ['Cables', '300'],
      ['Work', ''],
    ],
  ],
  [
    'a row of which nothing stays is gone',
    [3, 4].map((line) => ({ line, kind: 'cut', text: [] })),
    [
      ['What', 'Euro'],
      ['Work', ''],
    ],
  ],
  ['and with all of them the table', [1, 2, 3, 4, 5].map((line) => ({ line, kind: 'cut', text: [] })), []],
])('%s', (_, edits, rows) => {
  const table = tableOf(['What', 'Euro'], ['Tiles', '8'], ['Work', ''])
  const body = `<w:body>${table}<w:p><w:r><w:t>End</w:t></w:r></w:p></w:body>`
  const changed = changeParagraphs(body, edits, word)
  expect(read(changed)).toEqual(rows)
  // A row that is copied from the head may not take its mark along. There is exactly one as long
  // as any row is left, and none without a table.
  expect(changed.match(/<w:tblHeader\/>/g)?.length ?? 0).toBe(Math.min(rows.length, 1))
  // Where the whole table goes, an empty paragraph remains in its place.
  expect(changed).toMatch(rows.length > 0 ? /<w:t>End/ : /^<w:body><w:p\/><w:p><w:r><w:t>End/)
})

test.each<[string, string[], string[], string[][]]>([
  ['as many as the row has', ['Work', ''], ['Cables', '300'], [['Cables', '300']]],
  [
    'also of several rows',
    ['Work', '', '8'],
    ['a', 'b', 'c', 'd', 'e', 'f'],
    [
      ['a', 'b', 'c'],
      ['d', 'e', 'f'],
    ],
  ],
  ['or as many as are filled', ['Work', '', '8'], ['a', 'b'], [['a', '', 'b']]],
  [
    'or one line for each row',
    ['Work', '', '8'],
    ['a | b | c', 'd |  | f'],
    [
      ['a', 'b', 'c'],
      ['d', '', 'f'],
    ],
  ],
])('new cells are %s', (_, row, text, rows) => {
  const edit: LineEdit = { line: row.filter(Boolean).length, kind: 'add', text }
  expect(read(changeParagraphs(tableOf(row), [edit], word))).toEqual([row, ...rows])
  const inSlides = (...all: string[][]) =>
    `<a:tbl>${all.map((cells) => `<a:tr>${cells.map((cell) => `<a:tc><a:txBody><a:bodyPr/><a:p>${cell ? `<a:r><a:rPr sz="9"/><a:t>${cell}</a:t></a:r>` : ''}</a:p></a:txBody><a:tcPr/></a:tc>`).join('')}</a:tr>`).join('')}</a:tbl>`
  // The properties of runs are taken out on both sides, so it is left open whether a cell that was
  // empty before gets them.
  const bare = (xml: string) => xml.replaceAll('<a:rPr sz="9"/>', '')
  expect(bare(changeParagraphs(inSlides(row), [edit], slides))).toBe(bare(inSlides(row, ...rows)))
})

test('new lines go on with the list of a cell, and stay out of a table in a table', () => {
  const line = (text: string) => `<w:p><w:r><w:t>${text}</w:t></w:r></w:p>`
  const cells = (...inner: string[]) =>
    `<w:tbl><w:tr>${inner.map((one) => `<w:tc>${one}</w:tc>`).join('')}</w:tr></w:tbl>`
  const add = (place: number): LineEdit[] => [{ line: place, kind: 'add', text: ['D', 'E'] }]
  const list = ['A', 'B', 'C'].map(line)
  // Two texts would also fit the two cells of the row. As "C" ends a list of several paragraphs in
  // its cell, they go on with that list and make no new row.
  expect(changeParagraphs(cells(list[0]!, list[1]! + list[2]!), add(3), word)).toBe(
    cells(list[0]!, ['B', 'C', 'D', 'E'].map(line).join('')),
  )
  // The second cell holds a paragraph, then a table, then an empty paragraph. The new lines belong
  // right behind "B", before the inner table, which must stay as it is.
  const inner = `${cells(line('F'), line('G'))}<w:p/>`
  expect(changeParagraphs(cells(list[0]!, list[1]! + inner), add(2), word)).toBe(
    cells(list[0]!, ['B', 'D', 'E'].map(line).join('') + inner),
  )
})

test('a copy takes nothing along of how a paragraph looked before', () => {
  // The inner properties record how the paragraph looked before a tracked change. A copy has no
  // such past, so it keeps only the present alignment, and the paragraph that it was made from
  // keeps both.
  const look = '<w:pPr><w:jc/><w:pPrChange w:id="1"><w:pPr><w:ind/></w:pPr></w:pPrChange></w:pPr>'
  const before = `<w:p>${look}<w:r><w:t>A</w:t></w:r></w:p>`
  expect(changeParagraphs(before, [{ line: 1, kind: 'add', text: ['B'] }], word)).toBe(
    `${before}<w:p><w:pPr><w:jc/></w:pPr><w:r><w:t>B</w:t></w:r></w:p>`,
  )
})

test('a field of a Word form that was filled in counts as filled in', () => {
  const grey = '<w:rPr><w:rStyle w:val="Platzhaltertext"/><w:b/></w:rPr>'
  // A field that still shows its hint says so twice: with a mark in its properties and with the
  // style of its run. Filling it in must remove both, but keep the bold, which belongs to the
  // field.
  const field = (text: string, head = '<w:showingPlcHdr/>', look = grey) =>
    `<w:sdt><w:sdtPr><w:id w:val="1"/>${head}<w:text/></w:sdtPr><w:sdtContent><w:r>${look}<w:t>${text}</w:t></w:r></w:sdtContent></w:sdt>`
  // A box keeps its state as a number and also as a visible sign, and the two must agree. The
  // states name their signs by hexadecimal code points: 2612 is "☒" and 2610 is "☐".
  const box = (isOn: number, sign: string) =>
    `<w:sdt><w:sdtPr><w14:checkbox><w14:checked w14:val="${isOn}"/><w14:checkedState w14:val="2612"/><w14:uncheckedState w14:val="2610"/></w14:checkbox></w:sdtPr><w:sdtContent><w:r><w:t>${sign}</w:t></w:r></w:sdtContent></w:sdt>`
  const form = (...fields: string[]) => fields.map((inner) => `<w:p>${inner}</w:p>`).join('')
  const before = form(field('Name'), field('Town'), box(0, '☐'), box(0, '☐'), box(1, '☒'))
  const edits = [
    [1, 'Ann'],
    [3, '☑'],
    [5, '☐'],
  ].map(([line, text]): LineEdit => ({ line: Number(line), kind: 'set', text: [String(text)] }))
  expect(changeParagraphs(before, edits, word)).toBe(
    form(field('Ann', '', bold), field('Town'), box(1, '☒'), box(0, '☐'), box(0, '☐')),
  )
})

test('a change within what somebody has proposed bears the name of the user', () => {
  const klein = '<w:ins w:id="1" w:author="RA Klein" w:date="2026-05-01T10:00:00Z">'
  // A proposed deletion, then a proposed insertion in bold, with plain text on both sides. The
  // deleted word is no part of the line that the edit replaces, so it must come through untouched.
  const words = `<w:r><w:t xml:space="preserve">Frist: </w:t></w:r><w:del w:author="RA Klein"><w:r><w:delText>einen</w:delText></w:r></w:del>${klein}<w:r>${bold}<w:t>nur drei Monate</w:t></w:r></w:ins><w:r><w:t>.</w:t></w:r>`
  const change = (author: string) =>
    changeParagraphs(
      paragraph(words),
      [{ line: 1, kind: 'set', text: ['Frist: nur zwei Monate.'] }],
      word,
      undefined,
      author,
    )
  // Someone who changes words of their own insertion rewrites them in place, with no further
  // marks.
  expect(change('RA Klein')).toContain('>nur zwei Monate<')
  const changed = change('Ann & Co')
  // Writes down in order who inserts or deletes and which words follow. A match is either an
  // opening mark with its author or a text, so the name stands in only where there is no text.
  const told = Array.from(
    changed.matchAll(/<(w:ins|w:del)\b[^<>]*author="([^"]*)"|<w:(?:t|delText)\b[^<>]*>([^<]*)/g),
    ([, kind, who, text]) => text ?? `${kind} ${who}:`,
  )
  // The insertion is split around the changed word: "nur" and "Monate" still belong to its first
  // author, while "drei" is deleted and "zwei" inserted under the new name. The "&" in that name
  // has to be escaped in the attribute.
  expect(told.join(' ')).toBe(
    'Frist:  w:del RA Klein: einen w:ins RA Klein: nur  w:del Ann &amp; Co: drei w:ins Ann &amp; Co: zwei w:ins RA Klein:  Monate .',
  )
})

test('a new paragraph looks like most of the one before, not like its first word', async () => {
  const run = (look: string, words: string) => `<w:r><w:rPr>${look}</w:rPr><w:t>${words}</w:t></w:r>`
  // The bold start has 6 characters and the rest in italics has 18, so the new paragraph is
  // expected in italics.
  const xml = `<w:body><w:p>${run('<w:b/>', 'Price:')}${run('<w:i/>', ' 250 euros a month')}</w:p></w:body>`
  const after = changeParagraphs(xml, [{ line: 1, kind: 'add', text: ['Due on the first'] }], word)
  expect(after).toContain(`<w:p>${run('<w:i/>', 'Due on the first')}</w:p>`)
})

test('a name changes at the edge of the pages too, where no comment can stand', async () => {
  const part = (name: string, text: string) =>
    strToU8(`<w:${name}><w:p><w:r><w:t>${text}</w:t></w:r></w:p></w:${name}>`)
  // The package has a footer but no comments, so a part for comments could only come from the
  // edits below.
  const packed = zipSync({
    '[Content_Types].xml': strToU8('<Types></Types>'),
    'word/_rels/document.xml.rels': strToU8('<Relationships></Relationships>'),
    'word/document.xml': part('body', 'Acme sells tea'),
    'word/footer1.xml': part('ftr', 'Acme Ltd'),
  })
  const file = new Blob([packed as BlobPart])
  expect((await listParagraphs(file)).shown).toBe('1| Acme sells tea\n[Footer]\n2| Acme Ltd')
  const after = await changeText(file, [
    { line: 1, kind: 'set', text: ['Bolt sells tea'] },
    { line: 2, kind: 'set', text: ['Bolt Ltd'] },
    { line: 2, kind: 'note', text: ['Really?'] },
  ])
  expect((await listParagraphs(after!)).lines).toEqual(['Bolt sells tea', 'Bolt Ltd'])
  expect(Object.keys(await partsOf(after!))).not.toContain('word/comments.xml')
})
