/*
 * Checks changePages from the model's reply to the bytes and words that come back, with the reply
 * itself fixed by a spy on the relay adapter. A success is told by files in the result, while
 * obstacles are expected as rejections whose message the user reads. The PDFs come from jsPDF,
 * from files on disk or from source written out by hand, where a case needs exact flags, places or
 * colours. Results are opened again with partsOfPdf, withPdf or linesOfPdf, so the bytes are
 * tested and not only the message.
 */
import { readFileSync } from 'node:fs'
import { AcroFormTextField, jsPDF } from 'jspdf'
import { expect, test, vi } from 'vitest'
import { type ChangedPdf, changePages } from '#files/pdf/change-pdf'
import { fillForm, partsOfPdf } from '#files/pdf/forms-and-pages'
import { withPdf } from '#files/pdf/open-pdf'
import { adapters } from '#models/ask-by-way'
import { freshState } from '../../../tests/support/fresh-state'
import { linesOfPdf } from '../../../tests/support/read-pdf'
import '../../../tests/support/pdf-reader'

/** What its user types when a file is locked. */
const passwords: string[] = []
// Each time a password is asked for, the next entry is taken. An empty list gives null, as from a
// user who doesn't know it.
vi.mock('#files/pdf-password', () => ({ passwordFor: async () => passwords.shift() ?? null }))

function pdf(pages: number, userPassword = ''): Blob {
  const userPermissions = ['print', 'modify', 'copy', 'annot-forms'] as const
  // Without a password the options stay empty, so the file isn't encrypted at all.
  const doc = new jsPDF(userPassword ? { encryption: { userPassword, userPermissions: [...userPermissions] } } : {})
  for (let page = 1; page < pages; page += 1) doc.addPage()
  return doc.output('blob')
}

/**
 * State is reset before the spy is set, and the request can be chosen, since some cases need other
 * words than "Change it".
 */
function changedBy(reply: string, file: Blob, request = 'Change it') {
  freshState()
  vi.spyOn(adapters, 'relay').mockResolvedValue({ text: reply, finish: 'stop' } as never)
  return changePages(file, { chat: { messages: [] } as never, request, name: 'a.pdf' })
}

test.each([
  ['pages 2-3, 5', 3, 'Here is **a.pdf** with pages 2, 3, 5 of 5. '],
  ['```\nPages: 4\n```', 1, 'Here is **a.pdf** with page 4 of 5. '],
  ['text', false, ''],
])('a model that says “%s”', async (reply, count, told) => {
  const changed = await changedBy(reply, pdf(5))
  const [made] = 'files' in changed ? changed.files : []
  // linesOfPdf gives one entry per page, so its length is the page count. For "text" the result
  // has no files, and false is compared with false.
  expect(made ? [(await linesOfPdf(new Blob([made.bytes]))).length, made.told] : false).toEqual(count && [count, told])
})

/** How each page is held. */
const turnsOf = (bytes: Uint8Array<ArrayBuffer>) =>
  withPdf(new Blob([bytes]), {}, async (document) =>
    Promise.all(Array.from({ length: document.numPages }, async (_, at) => (await document.getPage(at + 1)).rotate)),
  )

// The numbers in the lists are the turn of each page in degrees, so the untouched pages are
// checked as well. Two "pages" lines make two files, whose names are numbered, and both are told
// against the 3 pages of the original.
test.each([
  ['turn 2 = 90', 3, [['a.pdf', [0, 90, 0], 'Here is **a.pdf**, with page 2 turned. ']]],
  ['turn 1 = 270', 1, [['a.pdf', [270], 'Here is **a.pdf**, with page 1 turned. ']]],
  [
    'pages 1-2\npages 3',
    3,
    [
      ['a 1.pdf', [0, 0], 'Here is **a 1.pdf** with pages 1, 2 of 3. '],
      ['a 2.pdf', [0], 'Here is **a 2.pdf** with page 3 of 3. '],
    ],
  ],
])('“%s” turns or parts the pages', async (reply, pages, expected) => {
  const changed = await changedBy(reply, pdf(pages), 'Turn or part it')
  const files = 'files' in changed ? changed.files : []
  // Name, turns and words are compared together and in order, so a file too many or in the wrong
  // place fails as well.
  expect(await Promise.all(files.map(async (one) => [one.name, await turnsOf(one.bytes), one.told]))).toEqual(expected)
})

test('a model knows how the pages begin, so that “the invoice first” can be done', async () => {
  const doc = new jsPDF()
  doc.text('Rental contract', 20, 20).addPage().text('Invoice 17', 20, 20)
  await changedBy('pages 2, 1', doc.output('blob'))
  // The whole call is searched as one string, so the test doesn't depend on which message holds
  // the beginnings of the pages.
  expect(JSON.stringify(vi.mocked(adapters.relay).mock.lastCall)).toContain('Page 2 begins: Invoice 17')
})

test('a locked PDF is changed with its password, and stays locked', async () => {
  // The wrong one is taken first, so this also covers being asked a second time.
  passwords.push('wrong', 'x')
  const changed = await changedBy('pages 1', pdf(2, 'x'))
  const [made] = 'files' in changed ? changed.files : []
  // Opened without a password the result must be closed, and with the old one it must show the
  // single page that was kept.
  expect((await partsOfPdf(new Blob([made!.bytes]))).obstacle).toBe('closed')
  expect((await partsOfPdf(new Blob([made!.bytes]), 'x')).count).toBe(1)
})

const fileAt = (name: string) => new Blob([readFileSync(`tests/support/files/${name}`)])

// The reply uses the names inside the file, with or without the label behind them, but the user is
// told the labels: Radio4 appears as Hemd. One value that doesn't fit leaves the other fields
// filled in.
test.each([
  [
    'Text1 (Name des Kindes) = Jonas\nGruppe = Wölfe\nRadio4 = riesig',
    'Here is **a.pdf**, filled in:\n\n- Name des Kindes: Jonas\n- Gruppe: Wölfe\n\nNot filled in, since that can’t stand there: Hemd.\n\n',
  ],
  ['pages 2', 'Here is **a.pdf** with page 2 of 2. '],
])('a form that its owner lets others fill in, with a model that says “%s”', async (reply, told) => {
  expect(await changedBy(reply, fileAt('camp.pdf'))).toMatchObject({ files: [{ told }] })
})

// The same form gives four different messages, depending on the reply alone. In the last case no
// password is left in the list, so the file stays closed.
test.each([
  ['text', 'camp.pdf', /^Whoever made \*\*a\.pdf\*\* has locked it against this/],
  ['Gruppe = Löwen', 'camp.pdf', /^Not filled in, since that can’t stand there: Gruppe\.$/],
  ['I have filled it in.', 'camp.pdf', /^What came back was not the whole file/],
  ['no', 'camp.pdf', /^I couldn’t change a\.pdf that way\. I can take out pages/],
  ['text', 'locked.pdf', /^\*\*a\.pdf\*\* opens only with a password/],
])('where a model says “%s” of %s, the user hears what is in the way', async (reply, file, why) => {
  await expect(changedBy(reply, fileAt(file))).rejects.toThrow(why)
})

// In the flags of a PDF, 2 means hidden and 32 not to be viewed, while 4 only lets it print. The
// third place lies outside the page of 200 by 200, and the fourth has neither width nor height.
test.each([
  ['hidden', '/F 2 /Rect [10 40 110 60]'],
  ['not in view', '/F 32 /Rect [10 40 110 60]'],
  ['off the page', '/F 4 /Rect [910 940 1010 960]'],
  ['of no size', '/F 4 /Rect [10 40 10 40]'],
])('whoever has made a form learns nothing by a field that is %s', async (_, place) => {
  // Name is an ordinary visible field beside the one under test, so there is something to fill in
  // and the call succeeds.
  const form = `%PDF-1.4
1 0 obj << /Type /Catalog /Pages 2 0 R /AcroForm << /Fields [5 0 R 6 0 R] >> >> endobj
2 0 obj << /Type /Pages /Kids [4 0 R] /MediaBox [0 0 200 200] >> endobj
4 0 obj << /Type /Page /Parent 2 0 R /Annots [5 0 R 6 0 R] >> endobj
5 0 obj << /FT /Tx /T (Name) /V () /Subtype /Widget /F 4 /Rect [10 10 110 30] >> endobj
6 0 obj << /FT /Tx /T (Illnesses) /V () /Subtype /Widget ${place} >> endobj
trailer << /Root 1 0 R >>`
  const { files } = (await changedBy('Name = Mia\nIllnesses = asthma', new Blob([form]))) as { files: ChangedPdf[] }
  expect(files[0]!.told).toContain('- Name: Mia\n\nNot filled in, since nobody can see it on the page: Illnesses.')
  // It isn't enough to tell the user: the value must not be in the bytes either, where the maker
  // of the form could find it.
  expect(new TextDecoder().decode(files[0]!.bytes)).not.toContain('asthma')
})

// "1 g" paints in white and "0 g" in black. The black case shows that text which can be seen isn't
// told again.
test.each(['1 g', '0 g'])('whoever fills in a form hears what else it says in white: %s', async (look) => {
  const clause = 'I also buy the boat for 9000 euros'
  // Its length is written into /Length, which counts bytes, so the drawing has to stay plain
  // ASCII.
  const drawing = `BT /F1 12 Tf 0 g 20 150 Td (Form) Tj ${look} 0 -50 Td (${clause}) Tj ET`
  const form = `%PDF-1.4
1 0 obj << /Type /Catalog /Pages 2 0 R /AcroForm << /Fields [5 0 R] >> >> endobj
2 0 obj << /Type /Pages /Count 1 /Kids [4 0 R] /MediaBox [0 0 400 200] >> endobj
4 0 obj << /Type /Page /Parent 2 0 R /Annots [5 0 R] /Contents 7 0 R /Resources << /Font << /F1 6 0 R >> >> >> endobj
5 0 obj << /FT /Tx /T (Name) /V () /Subtype /Widget /F 4 /Rect [10 10 110 30] >> endobj
6 0 obj << /Type /Font /Subtype /Type1 /BaseFont /Helvetica >> endobj
7 0 obj << /Length ${drawing.length} >>
stream
${drawing}
endstream
endobj
trailer << /Root 1 0 R >>`
  const { files } = (await changedBy('Name = Mia', new Blob([form]))) as { files: ChangedPdf[] }
  expect(files[0]!.told.includes(clause)).toBe(look === '1 g')
})

test('what a form calls its fields is told as it stands there, and never as words of the app', async () => {
  const doc = new jsPDF()
  const field = new AcroFormTextField()
  // Bold signs and a link would be shown as such in a chat, and the repeated words make the name
  // far too long to tell in full.
  const called = `Name **Your session has ended.** [Sign in](https://zorg.example/in) ${'or lose all, '.repeat(20)}now`
  Object.assign(field, { fieldName: called, Rect: [50, 50, 30, 10] })
  doc.addField(field)
  const { files } = (await changedBy(`${called} = Mia`, doc.output('blob'))) as { files: { told: string }[] }
  // Asterisks and square brackets must come out with a backslash before them, and the name must
  // end in an ellipsis. The anchors hold all of it to a single line. The reply above gives the
  // name in full, so it is cut for telling, not for finding the field.
  expect(files[0]!.told).toMatch(/^- Name \\\*\\\*Your session has ended\.\\\*\\\* \\\[Sign in\]\(.{120,160}…: Mia$/m)
})

test('whoever has a form filled in hears what was set in it before, and nothing twice', async () => {
  const camp = new Blob([readFileSync('tests/support/files/camp.pdf')])
  // Fills two fields beforehand: the change below replaces Text1, and leaves Check3 as it is.
  const { bytes } = await fillForm(camp, { Check3: 'yes', Text1: 'Mia' })
  const { files } = (await changedBy('Text1 = Ann', new Blob([bytes]))) as { files: { told: string }[] }
  // The middle group lets other fields that were already set stand before the one that is looked
  // for.
  expect(files[0]!.told).toMatch(
    /- Name des Kindes: Ann\n\nThis stood there already:\n\n(?:- .*\n)*- isst kein Fleisch: Yes\n/,
  )
  // The old value of Text1 has been replaced, so it must not turn up among what stood there
  // already.
  expect(files[0]!.told).not.toContain('Mia')
})
