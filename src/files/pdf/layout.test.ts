/*
 * Checks how placed words become Markdown, and how a whole PDF is told from a scan. Most tests
 * build pages by hand from words with a place, a size and a font, and compare the text that comes
 * out of them. So the coordinates are the real input: they decide what is a heading, a row, a foot
 * or a new page. The last test opens real files through the PDF reader instead, which the support
 * import is there for.
 */
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { type LaidPage, markdownOfPages } from '#files/pdf/layout'
import { layoutOf } from '#files/pdf/open-pdf'
import type { PdfItem } from '#files/pdf/pages-to-text'
import '../../../tests/support/pdf-reader'

/**
 * Each letter counts as half the size wide, so 97 letters at size 10 from x 50 end at 535, near
 * enough to the margin for the next line to join.
 */
const word = (x: number, y: number, str: string, size = 11, fontName = 'f1'): PdfItem => ({
  str,
  transform: [size, 0, 0, size, x, y],
  width: str.length * size * 0.5,
  height: size,
  fontName,
})
/**
 * At this height, lines above about 775 or below about 67 count as edges, where repeated lines and
 * page numbers are looked for.
 */
const page = (...items: PdfItem[]): LaidPage => ({ items, width: 595, height: 842 })

test('a PDF keeps its headings, lists, tables and short pages', () => {
  const long = 'The work begins on 3 March, takes nine days, and is paid for as soon as the last tile lies on the'
  const text = markdownOfPages([
    page(
      word(250, 820, 'Roofs & Co'),
      word(50, 780, 'Offer for the roof', 20),
      word(50, 740, long, 10),
      word(50, 728, 'roof. It costs 5 * 3.', 10),
      word(50, 700, 'What is done', 10, 'f2'),
      word(50, 680, '• Take off the old tiles', 10),
      word(50, 668, '• Lay new ones', 10),
      ...[word(50, 640, 'Work', 10), word(200, 640, 'Euro', 10)],
      ...[word(50, 628, 'Tiles', 10), word(200, 628, '8,640', 10)],
      word(290, 30, 'Page 1'),
    ),
    page(
      word(250, 820, 'Roofs & Co'),
      word(50, 780, 'Ann Lee', 10),
      word(50, 768, 'Main Street 4', 10),
      word(290, 30, 'Page 2'),
    ),
  ])
  // The first page gets a page mark because its lowest line between the edges, at 628, is above
  // 35% of the height, about 295. The address keeps its two lines, as "Main" would have fitted
  // behind "Ann Lee".
  expect(text).toBe(`Roofs & Co

# Offer for the roof

${long} roof. It costs 5 \\* 3.

#### What is done

- Take off the old tiles
- Lay new ones

| Work | Euro |
| --- | --- |
| Tiles | 8,640 |

<!-- new page -->

Ann Lee
Main Street 4`)
  expect(markdownOfPages([page(word(50, 780, 'Hello')), page()])).toBeNull()
})

// "Tiles 12" and "2026" have the form of a page number too, but stay because their number isn't 1,
// that of this page.
test('only the number of a page is left out at its foot', () => {
  const foot = (text: string) => markdownOfPages([page(word(50, 780, 'Bill'), word(50, 40, text))])
  expect(['1', 'Page 1 of 2', '- 1 -', 'Tiles 12', '2026'].map(foot)).toEqual([
    ...['Bill', 'Bill', 'Bill'],
    ...['Bill\n\nTiles 12', 'Bill\n\n2026'],
  ])
})

// The rows at 100 make the first two pages full, so no page mark comes between the parts of the
// table. On page 3, "Harbour Road 3" ends in the page's own number, and is still known as the
// repeated line because it is also compared with its number left on.
test('a table that goes on at the next pages is one, and what stands on each page parts nothing', () => {
  const row = (y: number, ...cells: string[]) => cells.map((cell, column) => word(50 + column * 150, y, cell, 10))
  const edges = (number: number) => [word(50, 30, 'Harbour Road 3'), word(500, 30, `Page ${number}`)]
  const [first, second, third] = [
    page(
      ...row(740, 'Name', 'Paid', 'Euro'),
      ...row(728, 'Ann', 'May', '20'),
      ...row(100, 'Bo', '', '30'),
      ...edges(1),
    ),
    page(
      ...row(780, 'Name', 'Paid', 'Euro'),
      ...row(768, 'Eve', 'June', '5'),
      ...row(100, 'Ivo', 'June', '7'),
      ...edges(2),
    ),
    page(...row(780, 'Zoe', 'July', '9'), ...row(768, 'Sum', '', '71'), word(50, 700, 'Thank you.', 10), ...edges(3)),
  ]
  const rows = [
    'Name | Paid | Euro',
    '--- | --- | ---',
    'Ann | May | 20',
    'Bo |  | 30',
    'Eve | June | 5',
    'Ivo | June | 7',
  ]
  const table = (lines: string[]) => lines.map((line) => `| ${line} |`).join('\n')
  expect(markdownOfPages([first!, second!, third!])).toBe(
    `${table([...rows, 'Zoe | July | 9', 'Sum |  | 71'])}\n\nThank you.\n\nHarbour Road 3`,
  )
  // Another table with the same columns has a head of its own.
  const other = page(
    ...row(780, 'Boat', 'Length', 'Age'),
    ...row(768, 'Kiwi', '8 m', '5'),
    ...row(100, 'Emu', '7 m', '2'),
    ...edges(2),
  )
  // A first row without figures, above rows that have some, begins a new table unless it equals
  // the head before.
  expect(markdownOfPages([first!, other])).toContain('| Bo |  | 30 |\n\n| Boat | Length | Age |')
})

test('a scan is known as one that has no words, since only such a PDF may become pictures to get smaller', async () => {
  const laid = (name: string) => layoutOf(new Blob([readFileSync(`tests/support/files/${name}`)]))
  expect(await laid('scan.pdf')).toEqual({ text: '', hasLinks: false })
  expect((await laid('offer.pdf'))!.text).toContain('Offer for the new roof')
})
