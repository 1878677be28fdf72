/*
 * Checks which office form is read from a request in several languages, and when none is. Orders,
 * forms named beside another wish and the subject of a letter are tried apart, through
 * `officeOrdered`, `officeForm` and `officeNamed`.
 */
import { expect, test } from 'vitest'
import { officeForm, officeNamed, officeOrdered } from '#documents/wishes'

test.each([
  ['Make a presentation about solar panels for our school with these two photos', 'slides'],
  ['please create an excel sheet with my budget', 'sheet'],
  ['Write a Word document', 'word'],
  ['Build a sales deck for Monday', 'slides'],
  ['Erstelle eine Präsentation über Katzen', 'slides'],
  ['Haz una hoja de cálculo con mis gastos', 'sheet'],
  ['Crée une présentation sur les abeilles', 'slides'],
])('“%s” wants %s', (text, kind) => {
  expect(officeOrdered(text)).toBe(kind)
})

// These name an office form too, but ask for something else, such as a formula, a mail or an app,
// or give no order at all.
test.each([
  'Write an Excel formula that adds up column B',
  'Write a mail about my presentation',
  'Create a spreadsheet app for my shop',
  'Make presentation notes for Ann',
  'How do I make a presentation?',
  'Build a website with a slideshow',
  'My presentation is on Monday',
  'Open the presentation',
])('“%s” leaves it to a model', (text) => {
  expect(officeOrdered(text)).toBeNull()
})

// No verb is needed here, as the letter to a neighbour in French shows. A form that is refused, or
// only asked about, gives null.
test.each([
  ['Write a letter about my work as a Word file, please', 'word'],
  ['Rechnung für Northwind Studio als Excel bitte', 'sheet'],
  ['Carta de presentación para un trabajo de jardinero, en Word', 'word'],
  ['Lettre au voisin en fichier Word', 'word'],
  ['Carta a mi vecina, como PDF por favor', 'pdf'],
  ['Brief an den Nachbarn, bitte als PDF', 'pdf'],
  ['How do I save this as a Word file?', null],
  ['Explain how to number pages in Word', null],
  ['Write it here, not as a Word file', null],
  ['Write an Excel formula for VAT', null],
])('“%s” names the form %s', (text, kind) => {
  // `toBe` compares strictly, so undefined would not pass for null.
  expect(officeForm(text)).toBe(kind)
})

test('what a letter is about doesn’t make a workbook of it', () => {
  expect(officeNamed('Write a Word document about our network')).toBe('word')
})
