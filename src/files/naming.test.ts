/*
 * Checks the wording of names and sizes: members of an archive, counts of bytes, and documents
 * called by their heading or by their text.
 */
import { expect, test } from 'vitest'
import { nameByText, nameFor } from '#documents/make-document'
import { zipMemberName76 } from '#files/archives/member-name'
import { fmtBytes } from '#files/byte-size'

// A name made of a dot and an ending alone gets "file" before it, while .eslintrc.json has a
// second dot and stays.
test.each([
  ['report.pdf', 'report.pdf'],
  ['.pdf', 'file.pdf'],
  ['a/b/.env', 'a/b/file.env'],
  ['a/b/', 'a/b/'],
  ['a.', 'a.'],
  ['.eslintrc.json', '.eslintrc.json'],
])('in an archive, "%s" is called "%s"', (path, name) => {
  expect(zipMemberName76(path)).toBe(name)
})

// 10,239 bytes are just under 10 KB and keep a decimal, which rounds up to 10.0. 10,240 are
// exactly 10 and show none.
test.each([
  [undefined, ''],
  [512, '512 B'],
  [10_239, '10.0 KB'],
  [10_240, '10 KB'],
  [1_048_576, '1.00 MB'],
])('%s bytes are "%s"', (size, text) => {
  expect(fmtBytes(size)).toBe(text)
})

test.each([
  ['# Invoice: May/June', 'Invoice - May - June'],
  [
    '# Agreement about the use of the garden behind the house between the two families who live in it',
    'Agreement about the use of the garden behind the house between the two families',
  ],
  ['No heading', ''],
])('a document is called by its title: %s', (text, name) => {
  expect(nameFor(text)).toBe(name)
})

// A table gives no name, nor does a remark below it, but a line above it does.
test.each([
  ['[Your Name]\n\nBerlin, 12 May 2026\n\nDear Ms de Vries,\n\nI look for work.', 'Dear Ms de Vries'],
  ['Erika Muster\n\n**Betreff: Kündigung der Wohnung**\n\nSehr geehrter Herr Roth,', 'Kündigung der Wohnung'],
  ['Objet : Résiliation du bail\n\nMadame, Monsieur,', 'Résiliation du bail'],
  ['The rent is due on the first.', 'The rent is due on the first'],
  ['| a | b |\n| --- | --- |\n| 1 | 2 |', ''],
  ['| a | b |\n| --- | --- |\n| 1 | 2 |\n\nYou can copy this into Excel.', ''],
  ['Rent in May\n\n| a | b |\n| --- | --- |\n| 1 | 2 |', 'Rent in May'],
])('without one it is called by its text: %s', (text, name) => {
  expect(nameByText(text)).toBe(name)
})
