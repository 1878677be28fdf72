/*
 * Checks listing, filling, rearranging and joining of PDFs through the functions that callers use.
 * The input is sample files, pages made with jsPDF and small PDFs written out as text, whose
 * coordinates decide which words count as a field's label. Changed files are mostly read back with
 * the same functions, so a test covers what was really saved and not just what was reported. The
 * last test puts its own Worker in place to count how many readers are started.
 */
import { readFileSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { jsPDF } from 'jspdf'
import { expect, onTestFinished, test, vi } from 'vitest'
import { parsePdfObjects116, refersTo } from '#documents/pdf/objects'
import { entriesOf } from '#documents/pdf/values'
import { fillForm, joinPdfs, keepPages, partsOfPdf } from '#files/pdf/forms-and-pages'
import { lettersOf } from '#rules/media/base64'
import { pdfOf } from '../../../tests/support/pdf'
import { linesOfPdf, wordsOfPdf } from '../../../tests/support/read-pdf'
import '../../../tests/support/pdf-reader'

declare const pdfjsWorker: { WorkerMessageHandler: { initializeFromPort(port: MessagePort): void } }

const fileAt = (name: string) => new Blob([readFileSync(`tests/support/files/${name}`)])
/** Its owner lets others fill it in and take out pages, and nothing else. */
const camp = fileAt('camp.pdf')
const formOf = async (file: Blob | BlobPart) =>
  Object.fromEntries((await partsOfPdf(new Blob([file]))).form.map(({ name, value }) => [name, value]))

test('a form whose fields have no names tells what they are by the words beside them', async () => {
  const { form, ...parts } = await partsOfPdf(camp)
  // As arranging is allowed, the first list that joining needs is met, so it can only be the right
  // to copy that is lacking. That lack forbids rewriting too.
  expect(parts).toEqual({ count: 2, forbidden: ['join', 'rewrite'] })
  // Each row is the label followed by the choices. A lone box shows its stored state "Yes",
  // because only several boxes are called by the words beside them.
  expect(form.map(({ label, choices = [] }) => [label, ...choices])).toEqual([
    ['Name des Kindes'],
    ['Gruppe', 'Wölfe', 'Adler', 'Bären'],
    ['isst kein Fleisch', 'Yes'],
    ['Hemd', 'klein', 'groß'],
    ['Postleitzahl'],
    ['Ort'],
  ])
})

// Null stands for a value that is turned down. "2" matches the stored value of the choice shown as
// "groß". "531 11" is too long as typed but fits without its space, whereas "Bonn am Rhein" is too
// long either way.
test.each([
  ['Text1', 'Jonas Weiß (7)', 'Jonas Weiß (7)'],
  ['Text1', 'Łukasz', 'Łukasz'],
  ['Kombi2', 'wölfe', 'Wölfe'],
  ['Kombi2', 'Löwen', null],
  ['Check3', 'ja', 'Yes'],
  ['Check3', 'nein', 'Off'],
  ['Radio4', 'groß', 'groß'],
  ['Radio4', '2', 'groß'],
  ['Radio4', 'mittel', null],
  ['Text5', '531 11', '53111'],
  ['Text5', 'Bonn am Rhein', null],
  ['Text9', 'x', null],
])('%s set to “%s” holds %s, and the lock stays', async (name, value, held) => {
  // Read beforehand, so that the comparison also shows that no other field has changed.
  const before = await formOf(camp)
  const { bytes, filled, missing } = await fillForm(camp, { [name]: value })
  expect([filled, missing]).toEqual(held === null ? [[], [name]] : [[name], []])
  expect(await formOf(bytes)).toEqual(held === null ? before : { ...before, [name]: held })
  expect((await partsOfPdf(new Blob([bytes]))).forbidden).toEqual(['join', 'rewrite'])
})

// Just the first row runs on into the line below. In the second that line starts with a capital,
// and in the third a full stop comes before it.
test.each([
  ['I have read the notes and take out the', 'luggage insurance at 49 euros', 'the luggage insurance at 49 euros'],
  ['I take part', 'Please send this page to the club', 'I take part'],
  ['I take part.', 'see you there', 'I take part.'],
])('a box beside “%s”, with “%s” below, agrees to “…%s”', async (first, second, told) => {
  // The baselines are at 100 and 89, and the words start at 40, four units to the right of the
  // box.
  const words = `BT /F1 9 Tf 40 100 Td (${first}) Tj 0 -11 Td (${second}) Tj ET`
  // The references rely on each object being numbered by its place in this list, from 1, so the
  // box is number 5.
  const file = pdfOf([
    '<< /Type /Catalog /Pages 2 0 R /AcroForm << /Fields [5 0 R] >> >>',
    '<< /Type /Pages /Count 1 /Kids [4 0 R] /MediaBox [0 0 400 200] >>',
    '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>',
    '<< /Type /Page /Parent 2 0 R /Resources << /Font << /F1 3 0 R >> >> /Contents 6 0 R /Annots [5 0 R] >>',
    '<< /FT /Btn /T (a) /Subtype /Widget /V /Off /AS /Off /Rect [25 98 36 109] /AP << /N << /Yes 7 0 R /Off 7 0 R >> >> >>',
    `<< /Length ${words.length} >>\nstream\n${words}\nendstream`,
    '<< /Type /XObject /Subtype /Form /BBox [0 0 12 12] /Length 0 >>\nstream\n\nendstream',
  ])
  // The full stop is cut off because the label has to end without it, and in a pattern it would
  // match any character.
  expect((await partsOfPdf(new Blob([file]))).form[0]!.label).toMatch(new RegExp(`${told.replace(/\.$/, '')}$`))
})

const drawing = 'BT /F1 9 Tf 10 40 Td (WORDS) Tj ET'
// Page and form are both told only if neither contains the words of the other. Otherwise the
// fuller one is enough, and an empty one adds nothing.
test.each([
  ['Guarantor', 'Name', 'Guarantor / Name'],
  ['Name of the guarantor', 'Name', 'Name of the guarantor'],
  ['Last name', 'Last name, as in your passport', 'Last name, as in your passport'],
  ['Name', '', 'Name'],
  ['', 'Name', 'Name'],
])('a field beside “%s” that calls itself “%s” is told as “%s”', async (beside, itself, told) => {
  // The words start at 10 on a baseline of 40, which puts them to the left of the field and within
  // its height.
  const words = drawing.replace('WORDS', beside)
  const file = pdfOf([
    '<< /Type /Catalog /Pages 2 0 R /AcroForm << /Fields [5 0 R] >> >>',
    '<< /Type /Pages /Count 1 /Kids [4 0 R] /MediaBox [0 0 400 200] >>',
    '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>',
    '<< /Type /Page /Parent 2 0 R /Resources << /Font << /F1 3 0 R >> >> /Contents 6 0 R /Annots [5 0 R] >>',
    `<< /FT /Tx /T (a) ${itself && `/TU (${itself})`} /Subtype /Widget /Rect [140 35 300 52] >>`,
    `<< /Length ${words.length} >>\nstream\n${words}\nendstream`,
  ])
  expect((await partsOfPdf(new Blob([file]))).form.map(({ label }) => label)).toEqual([told])
})

test('a letter that the font of a form lacks is drawn with one that comes along', async () => {
  // Takes the address as a path below the working directory, so that the font is read from disk.
  vi.stubGlobal('fetch', async (address: string) => new Response(await readFile(join('.', address))))
  const filled = await fillForm(new Blob([open]), { Name: 'Ana Čapkova' })
  expect(await formOf(filled.bytes)).toEqual({ Name: 'Ana Čapkova' })
  const read = parsePdfObjects116(filled.bytes)
  if (!read.ok) throw new Error(read.error)
  // Follows the references from the field to its drawing, on to the resources and the font list,
  // and so to the font that is really used.
  const [look = 0] = refersTo(entriesOf(read.objects.get(5)!.dict).get('AP'))
  const [resources = 0] = refersTo(read.objects.get(look)!.dict)
  const [font = 0] = refersTo(entriesOf(read.objects.get(resources)!.dict).get('Font'))
  expect(read.objects.get(font)!.dict).toContain('DejaVu')
  // The second is true because no redrawn file came back for the camp form; fillForm then keeps
  // the bytes that the reader saved.
  expect([filled.lacksLetters, (await fillForm(camp, { Text1: 'Čapkova' })).lacksLetters]).toEqual([false, true])
})

const pdf = (...texts: string[]) => {
  const doc = new jsPDF()
  // A new jsPDF document already has its first page, so pages are added from the second text on.
  for (const [place, text] of texts.entries()) (place > 0 ? doc.addPage() : doc).text(text, 20, 20)
  return doc.output('blob')
}

test('pages stay in the order in which they are named', async () => {
  // The repeated 3 and the 9 that doesn't exist drop out, which leaves [3, 1]. The reader is given
  // pages 1 and 3 in rising order with the positions 1 and 0.
  const kept = await keepPages(pdf('One', 'Two', 'Three'), [3, 9, 1, 3])
  expect(wordsOfPdf(await linesOfPdf(new Blob([kept!])))).toEqual(['Three', 'One'])
  expect(await keepPages(camp, [9])).toBeNull()
})

/**
 * Has no cross-reference table, so a reader must find the objects by itself. The doubled
 * backslashes leave one in the file, which makes the brackets part of the value.
 */
const open = `%PDF-1.4
1 0 obj << /Type /Catalog /Pages 2 0 R /AcroForm << /Fields [5 0 R] >> >> endobj
2 0 obj << /Type /Pages /Kids [4 0 R] /MediaBox [0 0 200 200] >> endobj
4 0 obj << /Type /Page /Parent 2 0 R /Annots [5 0 R] >> endobj
5 0 obj << /FT /Tx /T (Name) /V (Old \\(one\\)) /Subtype /Widget /Rect [10 10 110 30] >> endobj
trailer << /Root 1 0 R >>`

test('two copies of a form can each be filled in once they are joined', async () => {
  const joined = await joinPdfs([pdf('One', 'Two'), new Blob([open]), new Blob([open])])
  if (!('bytes' in joined)) throw new Error(joined.obstacle)
  const { bytes } = await fillForm(new Blob([joined.bytes]), { 'Name 2': 'Mia' })
  // Two pages and one from each copy make four. The second "Name" has become "Name 2", and filling
  // it leaves the first alone.
  expect([joined.pages, await formOf(bytes)]).toEqual([4, { Name: 'Old (one)', 'Name 2': 'Mia' }])
})

test('a page of somebody else’s sends on nothing of those that it is joined with', async () => {
  const action = (way: string) => `<< /S /${way} /F (https://evil.example) >>`
  // A script that runs when the page opens, and below it a field that submits the form: one for
  // each half of the pattern that joinPdfs applies.
  const theirs = open.replace('/Annots', `/AA << /O ${action('JavaScript')} >> /Annots`)
  const link = theirs.replace('/FT /Tx', `/A ${action('SubmitForm')} /FT /Tx`)
  const joined = await joinPdfs([new Blob([open]), new Blob([link])])
  if (!('bytes' in joined)) throw new Error(joined.obstacle)
  expect(lettersOf(joined.bytes)).not.toMatch(/SubmitForm|JavaScript/)
  // The actions are overwritten at equal length, so the fields around them can still be read.
  expect(await formOf(joined.bytes)).toEqual({ Name: 'Old (one)', 'Name 2': 'Old (one)' })
})

test.each([
  ['owner', camp],
  ['closed', fileAt('locked.pdf')],
  ['broken', new Blob(['%PDF-1.4 torn'])],
])('one that is %s is not joined, and is named', async (obstacle, file) => {
  // Positions count from 0, so this names the second file.
  expect(await joinPdfs([pdf('One'), file])).toEqual({ obstacle, at: 1 })
})

test('the reader of one step reads for the next, and one that has failed for nobody', async () => {
  const started: MessagePort[] = []
  // Runs the real handler in this thread behind a message channel. The returned port acts as the
  // worker, and the list of ports counts how many were made.
  const construct = () => {
    const { port1, port2 } = new MessageChannel()
    pdfjsWorker.WorkerMessageHandler.initializeFromPort(port2)
    port1.start()
    started.push(port1)
    return Object.assign(port1, { terminate: () => port1.close() })
  }
  vi.stubGlobal('Worker', new Proxy(class {}, { construct }))
  // Registered before the first check, so the global is restored even if one fails.
  onTestFinished(() => void vi.unstubAllGlobals())
  expect((await fillForm(camp, { Kombi2: 'Wölfe' })).filled).toEqual(['Kombi2'])
  expect((await partsOfPdf(camp)).count).toBe(2)
  // Filling opens a file twice and listing opens it once more, all with a single reader.
  expect(started).toHaveLength(1)
  expect(await partsOfPdf(new Blob(['no PDF']))).toMatchObject({ obstacle: 'broken' })
  expect((await partsOfPdf(camp)).count).toBe(2)
  // After the failure the next call doesn't go back to the first reader, which makes two in all.
  expect(started).toHaveLength(2)
})
