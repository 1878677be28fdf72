/*
 * Checks how pieces of text with places on a page become lines, tables, columns and marked pages.
 * The first cases build pieces by hand for pdfPageText20, where y grows upwards and a point more
 * or less of x, width or height can change the result. The later ones run readPages over a
 * document made of plain strings, so no real PDF is opened.
 */
import { expect, test } from 'vitest'
import { type PdfDocument, type PdfItem, pdfPageText20, readPages, typedIn } from '#files/pdf/pages-to-text'

/**
 * Without a width in `more`, the gap to a neighbour counts as endless and the page is not split
 * into columns.
 */
const at = (x: number, y: number, str: string, more: Partial<PdfItem> = {}): PdfItem => ({
  str,
  transform: [1, 0, 0, 1, x, y],
  ...more,
})

const text = (...items: PdfItem[]) => pdfPageText20({ items }).text

test('a page is read from the top to the bottom, and each line from its beginning', () => {
  // 700 and 702 differ by less than the line height of 3, so they are one line, sorted by x.
  expect(text(at(60, 700, 'two'), at(10, 600, 'three'), at(10, 702, 'one'), at(10, 500, ''))).toBe('one two\nthree')
  // One piece without a place ends all sorting: the strings are joined in the order given.
  expect(text({ str: 'no' }, at(1, 1, 'place'))).toBe('no place')
  // A copy counts as printed twice within a fifth of its height, here 2.4: the one at 0.4 goes,
  // the one at 30 stays.
  const bold = [0, 0.4, 30].map((x) => at(10 + x, 1, '⽉ ﻳﺮ', { width: 25, height: 12 }))
  expect(text(...bold)).toBe('月 ير 月 ير')
  // H ends at 17 where the 2 begins, and that ends at 21 where the O begins, so no spaces come
  // between.
  expect(text(at(10, 1, 'H', { width: 7 }), at(17, 1, '2', { width: 4 }), at(21, 0, 'O is'), at(50, 1, ' wet'))).toBe(
    'H2O is wet',
  )
  const [first, second] = [at(60, 1, 'שלום'), at(10, 1, 'עולם')]
  expect(text(first, second)).toBe('שלום עולם')
})

test.each([
  // Each with its place and its width, from the left.
  [
    '. 57 4|2026 60 31|במאי 95 26|1 124 8|ש"ח לחודש, החל מ- 132 105|4,250 241 34|דמי השכירות הם 279 84',
    'דמי השכירות הם 4,250 ש"ח לחודש, החל מ-1 במאי 2026.',
  ],
  [
    'في العمل 20 38|Microsoft 65 50|Windows 119 50|نستخدم دائما برنامج 172 90',
    'نستخدم دائما برنامج Microsoft Windows في العمل',
  ],
  ['The word 10 50|שלום 64 20|means 88 30|2 122 6', 'The word שלום means 2'],
])('a line with numbers is read from where its letters begin: %s', (line, expected) => {
  const items = line.split('|').map((piece) => {
    // The greedy first group leaves just the last two numbers for place and width, so "2026 60 31"
    // is the text 2026 at 60.
    const [, str = '', x, width] = /^(.*) (\d+) (\d+)$/.exec(piece)!
    return at(Number(x), 1, str, { width: Number(width), height: 12 })
  })
  expect(text(...items)).toBe(expected)
})

test('lines count as rows of a table when they have columns', () => {
  const rows = (...items: PdfItem[]) => pdfPageText20({ items }).tableLines
  // Columns must begin more than 50 apart: 61 − 10 is enough, 60 − 10 is not.
  expect(rows(at(10, 9, 'a'), at(61, 9, 'b'), at(10, 1, 'a'), at(60, 1, 'b'))).toBe(1)
  // The starts are 90 apart, but the first piece ends at 100, right where the next begins.
  expect(rows(at(10, 9, 'The work takes ', { width: 90 }), at(100, 9, 'nine', { width: 20 }))).toBe(0)
})

test('an empty cell keeps its place, and the parts of a formula are no table', () => {
  const row = (y: number, ...cells: string[]) => cells.map((cell, place) => at(place * 80, y, cell, { width: 20 }))
  expect(text(...row(30, 'Name', 'Mon', 'Tue'), ...row(20, 'Ann', '3', '5'), ...row(10, 'Bo', '', '4'))).toBe(
    '[Table]\nName | Mon | Tue\nAnn | 3 | 5\nBo |  | 4',
  )
  // Over 60% of the cells need a letter or digit; here it is one of six, the x.
  expect(text(...row(30, '(', ')', 'x'), ...row(20, '(', ')', '′'))).toBe('( ) x\n( ) ′')
})

/** Lines of a text that fill the width, but for the last one. */
const column = (x: number, name: string, width = 200) =>
  Array.from({ length: 9 }, (_, place) =>
    at(x, 600 - 12 * place, `${name}${place}`, { width: place === 8 ? 40 : width - (place % 3) * 9, height: 10 }),
  )

// Both columns have the same heights, so without the split left0 and right0 would share a line,
// and their gap of 20 would make it a table row.
test('columns are read one after another, below the title that stands over both', () => {
  const [left, right] = [column(50, 'left'), column(270, 'right')]
  const title = at(100, 650, 'Title', { width: 320 })
  const names = (items: PdfItem[]) => items.map(({ str }) => str).join('\n')
  expect(text(title, ...left.flatMap((item, place) => [item, right[place]!]))).toBe(
    `Title\n${names(left)}\n${names(right)}`,
  )
  const three = [column(50, 'a', 130), column(200, 'b', 130), column(350, 'c', 130)]
  expect(text(...three.flat())).toBe(three.map(names).join('\n'))
})

test('a narrow table is no text in two columns', () => {
  const rows = ['Rent', 'Power', 'Food', 'Train', 'Phone', 'Sport'].flatMap((name, place) => [
    at(50, 600 - 12 * place, name, { width: 30, height: 10 }),
    at(100, 600 - 12 * place, `${place + 1}20.50`, { width: 36, height: 10 }),
  ])
  // Names and amounts begin exactly 50 apart, so no [Table] appears, yet each amount must stay
  // beside its name.
  expect(text(...rows)).toMatch(/^Rent 120\.50\nPower 220\.50\n/)
})

test('what was typed into a form stands behind its label', () => {
  const labels = [at(50, 740, 'Surname:', { width: 50 }), at(50, 700, 'I own the car', { width: 70 })]
  // Okafor is drawn where the field holds Zorg, and what is drawn wins. The middle of that field
  // gives 739, which moves to the label's 740 so that both share a line.
  const notes = [
    { fieldType: 'Tx', fieldValue: 'Zorg', textContent: ['Okafor'], rect: [130, 733, 330, 753] },
    { fieldType: 'Btn', checkBox: true, fieldValue: 'Yes', rect: [130, 695, 150, 715] },
    { fieldType: 'Tx', fieldValue: '', rect: [130, 650, 330, 670] },
    { subtype: 'FreeText', textContent: ['Signed', 'in Ulm'], rect: [50, 600, 200, 620] },
    { subtype: 'FreeText', textContent: ['Pay Eve instead'], rect: [50, 500, 200, 520], annotationFlags: 2 },
  ]
  expect(text(...labels, ...typedIn(notes, labels)).replaceAll(' | ', ' ')).toBe(
    'Surname: Okafor\nI own the car [x]\nSigned in Ulm',
  )
})

/** A page of null can't be read. */
const documentOf = (...pages: (string[] | null)[]): PdfDocument => ({
  numPages: pages.length,
  // Pages count from 1. Lines lie 9 apart, more than a line height, and cells 60, enough for
  // columns.
  getPage: async (number) => ({
    async getTextContent() {
      const lines = pages[number - 1]
      if (!lines) throw new Error('damaged')
      return {
        items: lines.flatMap((line, place) => line.split('|').map((str, column) => at(column * 60, -9 * place, str))),
      }
    },
  }),
})

test('a page that can’t be read is named', async () => {
  // The failed page still counts among the three pages, and reading goes on after it.
  const { text, facts } = await readPages(documentOf(['Hello'], null, ['World']), 'report.pdf')
  expect(text).toBe('[PDF report.pdf — pages 1-3 of 3; pages 2 could not be read]\n[Page 1]\nHello\n[Page 3]\nWorld')
  expect(facts).toMatchObject({ pages: 3, totalPages: 3, failedPages: [2], complete: false, stoppedEarly: false })
})

test('tables and headings are marked', async () => {
  const pages = documentOf(
    ['a|b', 'c|d'],
    [],
    ['Chapter 3 Methods', 'Part IV', 'Particular cases', 'Part 2a', `Part 2 ${'x'.repeat(80)}`],
  )
  const { text } = await readPages(pages, 'a\nb.pdf')
  expect(text?.split('\n').slice(0, 12)).toEqual([
    '[PDF a b.pdf — pages 1-3 of 3]',
    '[Page 1]',
    '[Table]',
    'a | b',
    'c | d',
    '[Page 2]',
    '',
    '[Page 3]',
    '[Section: Chapter 3 Methods]',
    'Chapter 3 Methods',
    '[Section: Part IV]',
    'Part IV',
  ])
  // "Particular" lacks the space after "Part", "2a" has no word end after the digit, and the last
  // line has 87 characters where fewer than 80 are allowed.
  expect(text?.match(/\[Section/g)).toHaveLength(2)
})

test('a scan has no text, and limits are told', async () => {
  const scan = await readPages(documentOf([], [' ']), 'scan.pdf')
  expect(scan).toMatchObject({ text: null, facts: { pages: 2, complete: true } })
  const five = documentOf(...Array.from({ length: 5 }, () => ['x'.repeat(20)]))
  expect((await readPages(five, 'a', { maxPages: 2 })).text).toMatch(/^\[PDF a — pages 1-2 of 5\]\n/)
  // Each page adds 30: 8 for its mark, 20 for the text and 2 line breaks. The sum passes 50 only
  // after page 2.
  const { text, facts } = await readPages(five, 'a', { maxChars: 50 })
  expect(text).toMatch(/^\[PDF a — pages 1-2 of 5; stopped early at the character limit\]\n/)
  expect(facts).toMatchObject({ complete: false, stoppedEarly: true })
})
