/*
 * Pins down how file names and paths are cleaned, numbered, shortened and sorted into kinds,
 * mostly by tables of edge cases, with one property test over random names.
 */
import fc from 'fast-check'
import { expect, test } from 'vitest'
import {
  cleanPath,
  collisionName,
  detectFileType,
  looksLikeFile,
  nameInPrompt,
  safeFilename,
  skipWalkPath,
} from '#rules/safety/paths'

// "100%" is no valid encoding, so that path stays undecoded. The slash in front goes only before a
// drive letter.
test.each([
  [' "~/notes/a.txt" ', 'notes/a.txt'],
  ['file:///C:/My%20Notes/a.txt', 'C:/My Notes/a.txt'],
  ['file:///home/me/100%.txt', '/home/me/100%.txt'],
  ["'src/it's.js'", "src/it's.js"],
])('%s means %s', (path, cleaned) => {
  expect(cleanPath(path)).toBe(cleaned)
})

// All of ".env" counts as its ending, which leaves an empty stem and gives "_1.env".
test.each([
  ['photo.jpg', ['photo.jpg', 'photo_1.jpg'], 'photo_2.jpg'],
  ['photo.jpg', ['photo_1.jpg'], 'photo.jpg'],
  ['archive.tar.gz', ['archive.tar.gz'], 'archive.tar_1.gz'],
  ['README', ['README'], 'README_1'],
  ['.env', ['.env'], '_1.env'],
  ['odd.', ['odd.'], 'odd._1'],
  ['v1.2/README', ['v1.2/README'], 'v1.2/README_1'],
])('%s beside %j becomes %s', (wanted, taken, name) => {
  expect(collisionName(wanted, taken)).toBe(name)
})

// The ending is kept within the 120: ".docx" leaves 115. An emoji takes two units, so 117 hold 58
// whole ones. An ending of 201 is cut like any other text.
test.each([
  [' a/b:c?.txt ', 'a_b_c_.txt'],
  ['..', 'file'],
  ['  ', 'file'],
  ['invoice\u202Efdp.exe', 'invoice_fdp.exe'],
  [`${'é'.repeat(200)}.docx`, `${'é'.repeat(115)}.docx`],
  [`${'😀'.repeat(100)}.md`, `${'😀'.repeat(58)}.md`],
  [`a.${'b'.repeat(200)}`, `a.${'b'.repeat(118)}`],
  [`${'a'.repeat(119)} b`, 'a'.repeat(119)],
])('"%s" is stored as "%s"', (name, safe) => {
  expect(safeFilename(name)).toBe(safe)
})

test('a safe name is never empty, too long or a path, and stays as it is', () => {
  fc.assert(
    fc.property(fc.string({ unit: 'grapheme', maxLength: 300 }), (name) => {
      const safe = safeFilename(name)
      expect(safe).toMatch(/^[^\\/]{1,120}$/)
      // Cleaning twice must change nothing, even where a cut leaves a blank at the end.
      expect(safeFilename(safe)).toBe(safe)
    }),
  )
})

// Only a folder called "__MACOSX" counts, and the last step of a path is its name.
test.each([
  ['__MACOSX/a/._b.txt', true],
  ['src/Thumbs.db', true],
  ['.DS_Store', true],
  ['src/my__MACOSX/a.txt', false],
  ['__MACOSX', false],
])('an archive reader skips %s: %s', (path, skipped) => {
  expect(skipWalkPath(path)).toBe(skipped)
})

// "constructor" would be found on a plain object, but not in the Map.
test.each([
  ['config.YAML', 'code'],
  ['data.json', 'data'],
  ['old.doc', 'docx'],
  ['a.tar.gz', 'archive'],
  ['README', 'unknown'],
  ['pdf', 'pdf'],
  ['x.constructor', 'unknown'],
])('%s is of the kind %s', (name, kind) => {
  expect(detectFileType(name)).toBe(kind)
})

test.each([
  ['reports/q3', true],
  ['song.MP3 ', true],
  ['C:\\notes', true],
  ['best songs of 2024', false],
  ['what is a .pdf file', false],
])('"%s" looks like a file: %s', (text, file) => {
  expect(looksLikeFile(text)).toBe(file)
})

test('a model reads the real ending of a name that is turned around', () => {
  expect(nameInPrompt('Invoice\u202Efdp.exe')).toBe('Invoicefdp.exe')
})
