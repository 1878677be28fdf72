/*
 * Tries out how requests for a document are read, on sentences in several languages. officeOrdered
 * has to name the kind that is ordered or give null, paperIn the form a text asks for, and
 * isOfThis whether something already there is meant. The tables belong together: some sentences
 * that must be turned down are a word or two away from ones that must be taken, so a change has to
 * hold for both.
 */
import { expect, test } from 'vitest'
import { isOfThis, officeOrdered, paperIn } from '#documents/ordered-document'
import { expectQuick } from '../../tests/support/hostile'

test.each([
  ['Make a presentation about solar panels for our school with these two photos', 'slides'],
  ['please create an excel sheet with my budget', 'sheet'],
  ['Write a Word document', 'word'],
  ['Build a sales deck for Monday', 'slides'],
  ['Erstelle eine Präsentation über Katzen', 'slides'],
  ['Haz una hoja de cálculo con mis gastos', 'sheet'],
  ['Crée une présentation sur les abeilles', 'slides'],
  ['Create a PDF about cats', 'pdf'],
  ['/pdf ten facts about tea', 'pdf'],
])('“%s” wants %s', (text, kind) => {
  expect(officeOrdered(text)).toBe(kind)
})

// A kind is named, but what is wanted is a formula, an app, notes or advice, or nothing is ordered
// at all.
test.each([
  'Write an Excel formula that adds up column B',
  'Write a mail about my presentation',
  'Create a spreadsheet app for my shop',
  'Make presentation notes for Ann',
  'How do I make a presentation?',
  'Build a website with a slideshow',
  'My presentation is on Monday',
  'Open the presentation',
  'create a PDF editor app',
])('“%s” leaves it to a model', (text) => {
  expect(officeOrdered(text)).toBeNull()
})

// The article can decide: "eine Rechnung" is yet to be written, while "die Rechnung" in the next
// table is there already. null stands where no form is asked for, as in a question or after "not".
test.each([
  ['Write a letter about my work as a Word file, please', 'word'],
  ['Rechnung für Northwind Studio als Excel bitte', 'sheet'],
  ['Carta de presentación para un trabajo de jardinero, en Word', 'word'],
  ['Lettre au voisin en fichier Word', 'word'],
  ['Carta a mi vecina, como PDF por favor', 'pdf'],
  ['Brief an den Nachbarn, bitte als PDF', 'pdf'],
  ['Erstelle eine Rechnung als PDF', 'pdf'],
  ['Ich brauche eine Rechnung als PDF', 'pdf'],
  ['Fais une facture en PDF', 'pdf'],
  ['Make an invoice as a Word file', 'word'],
  ['How do I save this as a Word file?', null],
  ['Explain how to number pages in Word', null],
  ['Write it here, not as a Word file', null],
  ['Write an Excel formula for VAT', null],
])('“%s” names the form %s', (text, kind) => {
  expect([paperIn(text), isOfThis(text)]).toEqual([kind, false])
})

// The pair is the other way round here, with isOfThis first. In "Convert this pdf to Word" the
// target counts, not the source. "/pdf" alone means what is there, while a subject after it orders
// something new.
test.each([
  ['I need this as a PDF', 'pdf'],
  ['Can I have that as a Word document?', 'word'],
  ['export this as notes.pdf', 'pdf'],
  ['Make a PDF of this called Summer in Rome', 'pdf'],
  ['Convert this pdf to Word', 'word'],
  ['Turn the list into an Excel file', 'sheet'],
  ['I need one PDF out of these two', 'pdf'],
  ['Gib mir die Liste bitte als PDF', 'pdf'],
  ['das brauche ich als Excel', 'sheet'],
  ['Mach mir eine Word-Datei aus dieser Tabelle', 'word'],
  ['Ich brauche die Rechnung als PDF', 'pdf'],
  ['Guárdalo como PDF', 'pdf'],
  ['Me lo pasas a PDF', 'pdf'],
  ["Mets-moi ça en PDF s'il te plaît", 'pdf'],
  ['Fammi un PDF di questo', 'pdf'],
  ['把这个做成PDF', 'pdf'],
  ['Guarda esto en PDF', 'pdf'],
  ['Fais-en un PDF', 'pdf'],
  ['Speichere das hier bitte als PDF', 'pdf'],
  ['Save it as a pdf please', 'pdf'],
  ['Salva questo come PDF', 'pdf'],
  ['Faz um PDF disso', 'pdf'],
  ['/pdf', 'pdf'],
  ['pdf?', 'pdf'],
])('“%s” wants what is there as %s', (text, kind) => {
  expect([isOfThis(text), paperIn(text)]).toEqual([true, kind])
})

// What paperIn says to these stays open. "Make a PDF about this" wants a new text, where "of this"
// would want the same one.
test.each([
  'Create a PDF called Summer in Rome',
  'Make a PDF about this',
  'Write a summary of this and save it as a PDF',
  'Translate this into a Word file',
  'Give me my shopping list as a PDF',
  'Turn this PDF into bullet points',
  'Was steht in diesem PDF?',
  'How do I save this as a PDF?',
  'Wie speichere ich das als PDF?',
  'Is this a PDF?',
  'Das ist ein PDF',
  'I have it as a PDF',
  'He sent it as a PDF',
  'Give me the PDF',
  'Mach kein PDF daraus',
  "Don't make a pdf of it",
  'The PDF of the report is on my desk',
  'Add a row to costs.xlsx',
])('“%s” wants something else, or nothing', (text) => {
  expect(isOfThis(text)).toBe(false)
})

test('whatever is pasted keeps nobody waiting', () => {
  // The function is handed over uncalled, so the helper does the calling. The other two aren't
  // timed here.
  expectQuick(paperIn)
})
