/*
 * Builds small PDFs out of raw objects and checks what the reader makes of marks, notes and form
 * fields on their pages. pagesWith lays out the objects by number, and the notes point at pages
 * and at each other by those numbers, so adding an object or a page moves the references. The
 * cases go through readPdf, layoutOf, and fillForm followed by partsOfPdf.
 */
import { expect, test } from 'vitest'
import { fillForm, partsOfPdf } from '#files/pdf/forms-and-pages'
import { layoutOf, readPdf } from '#files/pdf/open-pdf'
import { pdfOf } from '../../../tests/support/pdf'
import '../../../tests/support/pdf-reader'

/**
 * /Length counts bytes but is taken from the characters, so the text has to stay ASCII.
 */
const stream = (text: string, more = '') => `<< ${more} /Length ${text.length} >>\nstream\n${text}\nendstream`
const line = (text: string) => `BT /F1 14 Tf 60 300 Td (${text}) Tj ET`

/** A page for each text. What lies on them follows as objects from the number 4 + 2 × pages on. */
function pagesWith(texts: string[], notes: string[], form = ''): Blob {
  // Objects 1 to 3 are the catalog, the page tree and the font. Each page then takes two, itself
  // and its content: the second page is 6, its content 7.
  const pageOf = (place: number) => 4 + place * 2
  // A note is listed on the page that its own /P names; one without /P, such as a field, is only
  // an object.
  const own = (place: number) =>
    notes.flatMap((note, at) => (note.includes(`/P ${pageOf(place)} 0 R`) ? `${pageOf(texts.length) + at} 0 R` : []))
  return new Blob([
    pdfOf([
      `<< /Type /Catalog /Pages 2 0 R ${form} >>`,
      `<< /Type /Pages /Count ${texts.length} /Kids [${texts.map((_, place) => `${pageOf(place)} 0 R`).join(' ')}] >>`,
      '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>',
      ...texts.flatMap((text, place) => [
        `<< /Type /Page /Parent 2 0 R /MediaBox [0 0 400 400] /Resources << /Font << /F1 3 0 R >> >> /Contents ${pageOf(place) + 1} 0 R /Annots [${own(place).join(' ')}] >>`,
        stream(line(text)),
      ]),
      ...notes,
    ]),
  ])
}

const over = '/Rect [60 295 240 315] /QuadPoints [60 315 240 315 60 295 240 295]'
test.each([
  [`/StrikeOut ${over}`, '• “The notice is three months.” is struck out'],
  [`/Highlight ${over} /T (Ann) /Contents (Only if paid)`, '• Ann on “The notice is three months.”: Only if paid'],
  ['/Text /Rect [300 300 320 320] /Contents (I do not agree)', '• Somebody: I do not agree'],
  ['/Stamp /Rect [100 100 300 130]', '• A stamp, whose words are not read here'],
  [`/Highlight ${over}`, ''],
  ['/Text /Rect [900 900 920 920] /Contents (Send the key)', ''],
  ['/Text /F 2 /Rect [300 300 320 320] /Contents (Send the key)', ''],
])('what somebody has put onto a page is read with it: %s', async (note, told) => {
  const file = pagesWith(['The notice is three months.'], [`<< /Type /Annot /P 4 0 R /Subtype ${note} >>`])
  const read = await readPdf(new File([file], 'a.pdf'), {}, () => {})
  // Without the heading for remarks the split gives a single part, so `remarks` falls back to the
  // empty string.
  const [, remarks = ''] = read!.text!.split('three months.\n[Comments and marks on this page]\n')
  expect(remarks).toBe(told)
  // Whoever can see looks at the stamp.
  expect(read!.facts.imagePageList).toEqual(note.startsWith('/Stamp') ? [1] : [])
})

// The text stands at height 300. The second mark spans only 152 to 185 across it, and the third,
// from 100 to 120, lies below it and changes nothing.
test.each([
  ['60 295 240 315', '~~The notice is three months.~~'],
  ['152 295 185 315', 'The notice is ~~three~~ months.'],
  ['60 100 240 120', 'The notice is three months.'],
])('what was struck out there does not hold in a file that is made of it: %s', async (rect, text) => {
  const [left, bottom, right, top] = rect.split(' ')
  // Corners go in pairs, the upper two before the lower two, as in `over`.
  const quad = [left, top, right, top, left, bottom, right, bottom].join(' ')
  const note = `<< /Type /Annot /P 4 0 R /Subtype /StrikeOut /Rect [${rect}] /QuadPoints [${quad}] >>`
  expect((await layoutOf(pagesWith(['The notice is three months.'], [note])))?.text).toBe(text)
})

/**
 * With two pages the notes begin at object 8: the field is 8, its two boxes 9 and 10, the drawing
 * 11.
 */
const place = (page: number, more: string) =>
  `<< /Type /Annot /Subtype /Widget /F 4 /Parent 8 0 R /P ${page} 0 R ${more} >>`
const form = '/AcroForm << /Fields [8 0 R] /DA (/F1 0 Tf 0 g) /DR << /Font << /F1 3 0 R >> >> >>'

// Both boxes belong to one field and share its value. Beside different sentences the label names
// both and the yes is not entered; beside the same sentence it is.
test.each([
  ['I order the magazine', 'I know the rules / I order the magazine', 'Off'],
  ['I know the rules', 'I know the rules', 'Yes'],
])('a tick that stands a second time beside “%s”', async (second, label, value) => {
  const box = '/Rect [40 298 52 310] /AS /Off /AP << /N << /Yes 11 0 R /Off 11 0 R >> >>'
  const field = '<< /FT /Btn /T (a) /V /Off /Kids [9 0 R 10 0 R] >>'
  const drawing = stream('', '/Type /XObject /Subtype /Form /BBox [0 0 12 12]')
  const file = pagesWith(['I know the rules', second], [field, place(4, box), place(6, box), drawing], form)
  const { bytes } = await fillForm(file, { a: 'yes' })
  expect((await partsOfPdf(new Blob([bytes]))).form).toMatchObject([{ label, value }])
})
