/*
 * Pins down how `pdfOrder` sorts messages in many languages. Each table shares one expectation: a
 * PDF of what is there, a new text as a PDF, or null for no order. Two single tests cover a
 * refusal and the time a very long message takes.
 */
import { expect, test } from 'vitest'
import { pdfOrder } from '#turn/pdf-orders'
import { expectLittleWork } from '../../tests/support/hostile'

test.each([
  'Make a PDF of this',
  'convert to pdf',
  "Don't save it. Make a pdf of it.",
  'make a pdf of your summary',
  'Can you turn that into a PDF?',
  'export this as notes.pdf',
  'Save it as a pdf please',
  'Mach daraus ein PDF',
  'Speichere das hier bitte als PDF',
  'Guarda esto en PDF',
  'Guárdalo como PDF',
  'Fais-en un PDF',
  'Fammi un PDF di questo',
  'Сделай из этого PDF',
  '把这个做成PDF',
  'これをPDFにしてください',
  '이걸 PDF로 만들어 줘',
])('"%s" wants what is there as a PDF', (text) => {
  expect(pdfOrder(text)).toMatchObject({ negated: false, isNew: false })
})

// "Write a summary of this" is new in spite of "this", because `remakes` outranks `refers`. In the
// letter example `ofItself` removes "it", which means the letter.
test.each([
  'Create a PDF about cats',
  'Create a PDF guide to Rome',
  'Make a PDF with all that I told you',
  'Write a summary of this and save it as a PDF',
  'Write a letter to my neighbour and give it to me as pdf',
  'Make a packing list for Norway, then save it as a pdf',
  'Erstelle ein PDF über Katzen',
  'Fasse das als PDF zusammen und mach ein PDF',
  '生成一份关于猫的PDF',
  '/pdf ten facts about tea',
])('"%s" wants a new text as a PDF', (text) => {
  expect(pdfOrder(text)).toMatchObject({ negated: false, isNew: true })
})

test.each([
  'Make a summary of this PDF',
  'Write flashcards from the attached pdf',
  'Turn this PDF into bullet points',
  'Convert this pdf to Word',
  'Convert a pdf to Word',
  'What is a PDF?',
  'How do I save this as a PDF?',
  'Wie speichere ich das als PDF?',
  'Was steht in diesem PDF?',
  'create a PDF editor app',
  'Mach mir eine Liste aus dem PDF',
  'The PDF of the report is on my desk',
  '总结这个PDF',
  'Mach kein PDF daraus',
])('"%s" orders none', (text) => {
  expect(pdfOrder(text)).toBeNull()
})

// A refusal found by the document parser comes back as an order with `negated` set, not as null.
test('a refusal is heard', () => {
  expect(pdfOrder("Don't make a pdf of it")).toMatchObject({ negated: true })
})

// About 100,000 characters: 5,000 openings that `ofItself` could start on, none of which reaches
// an "it".
test('a long list of wishes takes no time', () => {
  expectLittleWork(() => pdfOrder(`pdf ${'write a x, and then '.repeat(5000)}`))
})
