/*
 * Holds text coverage to exact numbers, and checks that a missing, misnamed or wrongly begun file
 * is refused with its reason.
 */
import { expect, test } from 'vitest'
import { charCoverage100, verifyPdf100 } from '#documents/pdf/check'

// Five of ten letters give 0.5 and a gap of 5; an empty source counts as wholly found.
test.each([
  ['a b c', 'Title A, B c 1', 1, 0],
  ['abcdefghij', 'abcde', 0.5, 5],
  ['', 'x', 1, 0],
  ['é', 'e\u0301', 1, 0],
])('of %j in %j', (source, written, cov, maxGap) => {
  expect(charCoverage100(source, written)).toEqual({ cov, maxGap })
})

test.each([
  [null, 'the PDF file could not be produced'],
  [{ blob: new Blob(['%PDF-1.4']), filename: 'b.pdf' }, 'the PDF came out with the wrong name (b.pdf)'],
  [{ blob: new Blob(['<html>']), filename: 'a.pdf' }, 'the produced file is not a real PDF'],
])('%j is no PDF of the text', async (made, why) => {
  expect(await verifyPdf100(made, 'text', 'a.pdf')).toEqual({ ok: false, why })
})
