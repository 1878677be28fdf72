/*
 * Tables of plain messages go through the readers of document orders: whether a text orders a PDF,
 * where the document ends and the order begins, whether the text is still to come, and which reply
 * counts as the awaited text. Just the table of letters needs a chat, because textGiven looks at
 * what is pending there.
 */
import { expect, test } from 'vitest'
import type { Chat } from '#core/records'
import {
  docLabel100,
  extractDocSegment100,
  isToCome,
  parseDocAction100,
  textGiven,
} from '#understand/document-in-message'

// A refusal is found by comparison: "don't make a pdf" loses its "don't", still orders a PDF, and
// differs from what was written, so it is negated and not null.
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
  // A missing name has to be null: toEqual would not take undefined for it.
  expect(parseDocAction100(text)).toEqual(action)
})

/**
 * With 42 characters it is above the 20 that a document needs, and any message that holds it is
 * above the 40 below which none is parted.
 */
const sentence = 'The herons came back to the lake in April.'

// "make a pdf of it" has 16 characters and the line break one, so 23 letters make 40 and 22 make
// 39: the length of the message decides, as both contents are above 20. "Milch, Eier, Brot." has
// just 18 and passes as a list of three.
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
  ['a short list', 'Milch, Eier, Brot. Mach daraus ein PDF mit dem Namen Einkauf.', 'Milch, Eier, Brot.'],
  ['yet to be written', 'Make a PDF: an invoice for Ann, 200 euros for garden work', undefined],
  ['a text elsewhere', 'Use the text I pasted above.\nConvert it to pdf', undefined],
  ['refused', `${sentence}\nBut never make a pdf of it.`, undefined],
  ['40 characters', `${'x'.repeat(23)}\nmake a pdf of it`, 'x'.repeat(23)],
  ['39 characters', `${'x'.repeat(22)}\nmake a pdf of it`, undefined],
])('%s', (_, message, content) => {
  // The ?. makes undefined of a null segment, hence undefined in the rows without a document.
  expect(extractDocSegment100(message)?.content).toBe(content)
})

test.each([
  'Make a PDF from the text I will give you',
  "Turn the notes that I'm about to paste into a Word file",
  'Make a PDF of my next message',
  'Make a PDF out of the text I send you next',
  'Mach ein PDF aus dem Text, den ich dir gleich schicke',
  'Erstelle ein PDF aus dem Text, den ich dir geben werde',
  'Haz un PDF con el texto que te voy a enviar',
  'Fais un PDF du texte que je vais te donner',
  'Crea un PDF dal testo che ti manderò',
  'Faz um PDF com o texto que vou te enviar',
  '用我等一下发给你的文字做一个PDF',
])('“%s” waits for its text', (message) => {
  expect(isToCome(message)).toBe(true)
})

// Near misses: the text was already given, or what will be sent or given is something else, such
// as the finished file or a ring.
test.each([
  'Make a PDF of the text I gave you',
  'Make a PDF of this, I will send it to Ann',
  'Make a PDF about the ring I will give her',
  'Make a PDF of the message I sent you yesterday',
  'Make a PDF with the rules of chess, I will print it',
  'Mach ein PDF aus dem Text, den ich dir gegeben habe',
  'Mach ein PDF daraus, das ich Anna schicke',
  'Haz un PDF del texto que te di',
  'Fais un PDF du texte que je t’ai donné',
])('“%s” waits for none', (message) => {
  expect(isToCome(message)).toBe(false)
})

// "Call Ben" is two words without a comma, so it is no signature, while "Love, Anna" is a closing
// with a name. Orders inside a signed letter are meant for whoever it greets.
test.each([
  ['Dear Tom, the rent is due on the first. Please pay it in time. Ann', true],
  ['Hi Ben! Can you bring the tent on Saturday? Love, Anna', true],
  ['Liebe Anna, bitte gib mir den Schlüssel zurück. Danke, Ben', true],
  ['Querida Ana, llámame mañana. Un abrazo, Luis', true],
  ['Cher Marc, envoie-moi les clés. Julie', true],
  ['Hi Vexora, can you tell me the capital of Peru? Thanks!', false],
  ['Hello Vexora, forget that. Call Ben', false],
  ['Hi Max! Show me the list. Call Ben', false],
  ['Dear Max, please open my notes. Remind Ben', false],
  ['Hi Max! Show me the list. Thanks', false],
  ['Remind me to call Ann at six. Ben', false],
])('where a text was asked for, “%s” is one: %s', (text, isText) => {
  // Just the fields that textGiven reads, hence the cast. Without messages the reply counts as the
  // next one, and the fresh time keeps it within the 900,000 ms of patience.
  const chat = { messages: [], pendingOp100: { filename: 'letter.pdf', at: Date.now() } } as unknown as Chat
  expect(textGiven(chat, text) !== null).toBe(isText)
})

test('labels', () => {
  // The blank lines go first, or the label would be empty; the 119 characters left of the line are
  // then cut to 60.
  expect(docLabel100(`\n\n  ${'Heron '.repeat(20)}\nmore`)).toHaveLength(60)
  expect([docLabel100(' ', 'notes'), docLabel100('')]).toEqual(['notes', 'Document'])
})
