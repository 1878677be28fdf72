/*
 * Checks how the wording of a message, in several languages, picks files out of a list and puts
 * them in order. The tables run filesNamed for the choice and filesInOrder for the order over
 * short lists of names, and a last test bounds the work on a very long message.
 */
import { expect, test } from 'vitest'
import { filesInOrder, filesNamed } from '#files/files-named'
import { expectLittleWork } from '../../tests/support/hostile'

const files = (names: string) => names.split(', ').map((name) => ({ name }))
/**
 * Drops the ending, so expected values stay short: "scan 1.pdf" is told as "scan 1".
 */
const told = ({ name }: { name: string }) => name.replace(/\.\w+$/, '')

const letters = 'Mietvertrag.docx, Rechnung-Krause.docx'
/**
 * The order matters: where a message sets none, results keep it, so "alles außer dem Scan" expects
 * "form essay".
 */
const papers = 'form.pdf, essay.pdf, scan.pdf'
const bills = 'Rechnung-Krause.pdf, Rechnung-Meier.pdf, Mietvertrag.pdf'

// In the expected column, a blank separates files that were chosen, in their order, and " | "
// separates those among which only the user can decide. Empty means that no file was singled out,
// as with "both" or "them".
test.each([
  [letters, 'I need the contract as a PDF, Mietvertrag.docx', 'Mietvertrag'],
  [letters, 'Convert Rechnung-Krause.docx to PDF', 'Rechnung-Krause'],
  [letters, 'Mach mir aus der Rechnung ein PDF', 'Rechnung-Krause'],
  [letters, 'Kannst du den Vertrag in PDF umwandeln?', 'Mietvertrag'],
  [letters, 'the Krause one as pdf', 'Rechnung-Krause'],
  [letters, 'Pásame la factura a PDF', 'Rechnung-Krause'],
  [letters, '把第二个文件转成PDF', 'Rechnung-Krause'],
  [letters, 'Ich brauche beide als PDF', ''],
  [letters, 'I need both as PDF', ''],
  [letters, 'Transform these into a PDF for the meeting', ''],
  [letters, 'Make a PDF of the second one', 'Rechnung-Krause'],
  [letters, 'Make a PDF of the second page', ''],
  [papers, 'Make scan.pdf smaller, under 300 kb', 'scan'],
  [papers, 'Shrink the scan to 300 kb', 'scan'],
  [papers, 'Join essay.pdf and form.pdf, in that order', 'essay form'],
  [papers, 'Join the essay with the form', 'essay form'],
  [papers, 'Häng das Formular hinten an den Scan dran', 'scan form'],
  [papers, 'Append the form to the essay', 'essay form'],
  [papers, 'Put the form behind the scan', 'scan form'],
  [papers, 'put these three together in one pdf, scan first', ''],
  [papers, 'Merge all of them, the form last', ''],
  [papers, 'Join everything except the form', 'essay scan'],
  [papers, 'Füge alles außer dem Scan zusammen', 'form essay'],
  [papers, 'Make them smaller', ''],
  [papers, 'Transform them into one file', ''],
  [bills, 'Convert the Meier invoice', 'Rechnung-Meier'],
  [bills, 'Die Rechnungen als PDF, bitte', 'Rechnung-Krause Rechnung-Meier'],
  [bills, 'Verkleinere die Rechnung', 'Rechnung-Krause | Rechnung-Meier'],
  [bills, 'Join the contract and the Krause invoice', 'Mietvertrag Rechnung-Krause'],
  ['a.txt, data.txt', 'Pack data.txt', 'data'],
  ['Anna-Meier.pdf, Anna-Krause.pdf', 'Make the Anna Krause file smaller', 'Anna-Krause'],
  ['租房合同.docx, 发票.docx', '把合同转成PDF', '租房合同'],
  ['scan 1.pdf, scan 2.pdf', 'shrink scan 2', 'scan 2'],
  ['notes.docx, costs.xlsx', 'The Word file as a PDF', 'notes'],
  ['notes.docx, plan.pdf', 'Make a PDF of it', ''],
  ['notes.docx, plan.pdf', 'I need it as PDF', ''],
  ['letter.docx, invoice.docx', 'Convert these to PDF and write a letter about it', ''],
  ['a.jpg, b.jpg, form.pdf', 'put the two photos behind the form', 'form a b'],
  ['a.jpg, b.jpg, form.pdf', 'make the photo smaller', 'a | b'],
])('of %s, “%s” names %s', (names, text, expected) => {
  const { files: named, unclear = [] } = filesNamed(files(names), text)
  // The two lists can be joined without a separator because filesNamed returns no files whenever
  // it returns unclear ones.
  expect([named.map(told).join(' '), unclear.map(told).join(' | ')].join('')).toBe(expected)
})

// Here every file is kept and only moved. "The form last" takes form out of its first place and
// puts it at the end, which gives "essay scan form"; "Join them" leaves the list as it stands.
test.each([
  ['put these three together in one pdf, scan first', 'scan form essay'],
  ['Merge all of them, the form last', 'essay scan form'],
  ['Join them all, beginning with the essay', 'essay form scan'],
  ['Füg die drei zusammen, der Scan kommt zuerst', 'scan form essay'],
  ['Junta los tres, el scan primero', 'scan form essay'],
  ['Join them', 'form essay scan'],
])('“%s” puts them as %s', (text, expected) => {
  expect(filesInOrder(files(papers), text).map(told).join(' ')).toBe(expected)
})

// The sentence has 56 characters, so the letter runs to over 61,000. Looking back over all
// preceding text for each of its words would grow with the square of that length, which is why the
// lead before a word is cut to its last 80 characters.
test('a letter of many pages that is to become a PDF names files at once, or none', () => {
  const letter = `Make a PDF of this:\n${'On 1 May Ann pays 40 euros for the plumber at the lake. '.repeat(1100)}`
  // The empty list is tried as well: it yields no mentions at once, yet the letter is still
  // searched for words such as "all of them".
  expectLittleWork(() => [filesNamed(files(papers), letter), filesNamed([], letter)])
})
