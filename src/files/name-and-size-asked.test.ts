/*
 * Pins down which file name and which size limit are read out of a user's sentence, where an empty
 * string and 0 mean that none was asked for.
 */
import { expect, test } from 'vitest'
import { nameAsked, parseNamedFile, parseSizeCap } from '#files/name-and-size-asked'

test.each([
  ['call it report.pdf', 'pdf', 'report.pdf'],
  ['save as notes.txt', 'pdf', 'notes.pdf'],
  ["name it 'Q3 summary'", 'pdf', 'Q3 summary.pdf'],
  ['a file named a b.md', '', 'a b.md'],
  ['make a pdf', 'pdf', ''],
])('%s', (text, ending, name) => {
  expect(parseNamedFile(text, ending)).toBe(name)
})

test.each([
  ['Turn these into a PDF called Summer', 'pdf', 'Summer.pdf'],
  ['Mach daraus ein PDF mit dem Namen Grüße, bitte', 'pdf', 'Grüße.pdf'],
  ['Zip them up as trip.zip please', 'zip', 'trip.zip'],
  ['Save this text as a pdf called keys.pdf', 'pdf', 'keys.pdf'],
  ['Pack die beiden in urlaub.zip', 'zip', 'urlaub.zip'],
  ['Make a PDF of the table in contract.pdf', 'pdf', ''],
  ['call it report.pdf', 'pdf', 'report.pdf'],
  ['make a pdf', 'pdf', ''],
])('%s', (text, ending, name) => {
  expect(nameAsked(text, ending)).toBe(name)
})

// A unit is a power of 1024, so 1.5 MB gives 1.5 * 1024 * 1024 = 1,572,864, and the blank before
// it may be missing.
test.each([
  ['under 500 kb', 512_000],
  ['less than 1.5 MB', 1_572_864],
  ['compress to 800kb', 819_200],
  ['make it smaller', 0],
])('%s', (text, bytes) => {
  expect(parseSizeCap(text)).toBe(bytes)
})
