/*
 * Pins down three readers of document orders with plain strings: one finds the order for a PDF
 * with its name or refusal, one parts the document from the order, and one makes a short label
 * from a text.
 */
import { expect, test } from 'vitest'
import { docLabel100, extractDocSegment100, parseDocAction100 } from '#understand/document-orders'

// A name gets its ending just once: "Quarterly Report" gains ".pdf" and "Week_3.pdf" stays as it
// is. A misspelt verb is understood within an order, but "pdf crete" is none.
test.each([
  ['create a PDF editor app', null],
  ['create a pdf named Quarterly Report', { filename: 'Quarterly Report.pdf', negated: false }],
  ['save it as Week_3.pdf', { filename: 'Week_3.pdf', negated: false }],
  ['please crete a pdf of this', { filename: null, negated: false }],
  ['pdf crete', null],
  ["don't make a pdf", { filename: null, negated: true }],
  ["don't write a pdf", { filename: null, negated: true }],
  ['save this, no pdf', { filename: null, negated: true }],
  ['no pdf please', { filename: null, negated: true }],
  ['write it down', null],
])('"%s"', (text, action) => {
  expect(parseDocAction100(text)).toEqual(action)
})

const sentence = 'The herons came back to the lake in April.'

// The last two rows hold the limit: 23 letters, a line break and the 16 characters of the order
// make 40, and one letter less gives no document.
test.each([
  ['order last', `${sentence}\nconvert this to pdf`, sentence],
  ['order first', `Make a pdf named herons from this. ${sentence}`, sentence],
  [
    'only an order',
    'Convert the text to pdf: First sentence of the document. Second sentence of the document. Name it fox.pdf',
    undefined,
  ],
  ['behind a colon', 'Save this as a PDF: Rent is due on Monday.', 'Rent is due on Monday.'],
  ['in German', 'Speicher das als PDF: Die Miete ist fällig.', 'Die Miete ist fällig.'],
  ['with thanks', `${sentence} Please save this as a PDF and call it rent.pdf. Thanks!`, sentence],
  ['yet to be written', 'Make a PDF: an invoice for Ann, 200 euros for garden work', undefined],
  ['a text elsewhere', 'Use the text I pasted above.\nConvert it to pdf', undefined],
  ['refused', `${sentence}\nBut never make a pdf of it.`, undefined],
  ['40 characters', `${'x'.repeat(23)}\nmake a pdf of it`, 'x'.repeat(23)],
  ['39 characters', `${'x'.repeat(22)}\nmake a pdf of it`, undefined],
])('%s', (_, message, content) => {
  // Where nothing was parted off, ?. gives the undefined of the table.
  expect(extractDocSegment100(message)?.content).toBe(content)
})

test('labels', () => {
  // The label comes from the first line that is not blank, cut to 60 characters.
  expect(docLabel100(`\n\n  ${'Heron '.repeat(20)}\nmore`)).toHaveLength(60)
  expect([docLabel100(' ', 'notes'), docLabel100('')]).toEqual(['notes', 'Document'])
})
