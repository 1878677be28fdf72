/*
 * Checks joining, parting, reading and form filling on small PDFs, some made with jsPDF and some
 * written out by hand. Results are mostly read back with the project's own reader, so a fault
 * there shows up in these tests too.
 */
import { jsPDF } from 'jspdf'
import { expect, test } from 'vitest'
import { fillForm116 } from '#documents/pdf/form'
import { extractPdf116, mergePdfs116, splitPdf116 } from '#documents/pdf/merge-and-split'
import { parsePdfObjects116 } from '#documents/pdf/objects'

/** A file with a page for each of these texts. */
function pdf(...texts: string[]): Uint8Array {
  // A new document already has its first page, so only later texts add one. Files of one page stay
  // uncompressed, which lets the joining test mix both sorts.
  const doc = new jsPDF({ compress: texts.length > 1 })
  for (const [place, text] of texts.entries()) (place > 0 ? doc.addPage() : doc).text(text, 20, 20)
  return new Uint8Array(doc.output('arraybuffer'))
}

/**
 * An error comes back as the only text, so that a failed comparison shows it.
 */
async function textsOf(file: Uint8Array): Promise<string[]> {
  const read = await extractPdf116(file)
  return read.ok ? read.pages.map(({ text }) => text) : [read.error]
}

/**
 * Narrows the type alone and checks nothing: after a failure the members are missing, and the
 * expectations fail on them.
 */
const made = <Result extends { ok: boolean }>(result: Result) => result as Extract<Result, { ok: true }>

test('PDFs are joined in their order, and parted again', async () => {
  const joined = made(mergePdfs116([pdf('One'), pdf('Two (2)', 'Three'), pdf('Four')]))
  expect(joined.pages).toBe(4)
  expect(await textsOf(joined.bytes)).toEqual(['One', 'Two (2)', 'Three', 'Four'])
  const part = made(splitPdf116(joined.bytes, 2, 3))
  expect([part.pages, part.from, part.to]).toEqual([2, 2, 3])
  expect(await textsOf(part.bytes)).toEqual(['Two (2)', 'Three'])
  expect(part.bytes.length).toBeLessThan(joined.bytes.length)
  expect(splitPdf116(joined.bytes, 4, 2)).toEqual({ ok: false, error: 'The page range is empty.' })
  // A range that reaches too far is cut to the pages there are, here 1 to 4, while one that runs
  // backwards is refused.
  expect(made(splitPdf116(joined.bytes, 0, 99)).pages).toBe(4)
})

/**
 * One byte for each letter, so codes must stay below 256.
 */
const bytes = (text: string) => Uint8Array.from(text, (letter) => letter.charCodeAt(0))

test.each([
  [bytes(' %PDF-1.4'), 'Not a PDF file (no %PDF- header).'],
  [bytes('%PDF-1.4'), 'No PDF objects found.'],
  [bytes('%PDF-1.4 1 0 obj<<>>endobj trailer << /Encrypt 2 0 R >>'), expect.stringMatching(/protected by a password/)],
  [
    bytes('%PDF-1.5 1 0 obj<</Type /ObjStm/N 1/First 4/Filter/LZW>>stream\nx\nendstream endobj'),
    expect.stringMatching(/compressed/),
  ],
])('a file that can’t be read is refused: %#', (file, error) => {
  expect(parsePdfObjects116(file)).toEqual({ ok: false, error })
})

/**
 * It has no table of offsets, so the objects must be found by reading through the text. The page
 * size stands only in the page tree, and Name has nested brackets and an old appearance.
 */
const form = `%PDF-1.4
1 0 obj << /Type /Catalog /Pages 2 0 R /AcroForm 3 0 R >> endobj
2 0 obj << /Type /Pages /Kids [4 0 R] /MediaBox [0 0 200 200] >> endobj
3 0 obj << /Fields [5 0 R 6 0 R 7 0 R] >> endobj
4 0 obj << /Type /Page /Parent 2 0 R /Annots [5 0 R 6 0 R 7 0 R] >> endobj
5 0 obj << /FT /Tx /T (Name) /V (Old (one)) /Rect [10 10 110 30] /AP << /N << /A 1 0 R >> >> >> endobj
6 0 obj << /FT /Btn /T (Agree) /V /Off /Rect [0 0 9 9] /AP << /N << /Yes 9 0 R /Off 9 0 R >> >> >> endobj
7 0 obj << /FT /Tx /T (Town) /Rect [10 50 110 70] >> endobj
9 0 obj << /Length 1 >>stream
q
endstream endobj`

test('texts of a form are set in whatever letters, and it says what it did not have', () => {
  const values = { Name: 'Ann (Lee)', Town: 'Łódź', Agree: 'yes', Age: 5 }
  const { bytes: file, filled, missing } = made(fillForm116(bytes(form), values))
  expect([filled, missing]).toEqual([
    ['Name', 'Town'],
    ['Agree', 'Age'],
  ])
  const { text } = made(parsePdfObjects116(file))
  expect(text).toContain('/NeedAppearances true')
  // The old /AP must be gone, since it would still show the former value.
  expect(text).toMatch(/\/T \(Name\) \/V \(Ann \\\(Lee\\\)\) \/Rect \[10 10 110 30\] >>/)
  // Letters beyond Latin-1 are written as UTF-16 behind the mark FE FF: Ł is U+0141, so 01 41
  // comes first.
  expect(text).toContain('/V (\xFE\xFF\x01\x41')
  expect(fillForm116(pdf('x'))).toEqual({ ok: false, error: 'This PDF has no form (no AcroForm dictionary).' })
})

test('a book of 200,000 objects gives its pages', () => {
  // Numbers start at 10, clear of those in the form.
  const many = Array.from({ length: 200_000 }, (_, place) => `${place + 10} 0 obj 1 endobj`).join('\n')
  expect(made(splitPdf116(bytes(`${form}\n${many}`))).pages).toBe(1)
})

test('pages of a joined file keep what their tree gave them', () => {
  const { text } = made(parsePdfObjects116(made(mergePdfs116([bytes(form), pdf('x')])).bytes))
  // The page has no size of its own and must take it from its parent, exactly once.
  expect(text.match(/\/MediaBox \[0 0 200 200\]/g)).toHaveLength(1)
})
