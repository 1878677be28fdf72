/*
 * Pins the verdict on test counts, the limit on files in a plan and the fingerprint of a project
 * by tables of exact results.
 */
import { expect, test } from 'vitest'
import { budgetCheck, projectBriefFingerprint, verdictFor } from '#operations/rules/build'

test.each([
  [{ passed: 3, failed: 1 }, 'failed'],
  [{ passed: 3, unavailable: true }, 'not-tested'],
  [{ passed: 3 }, 'passed'],
  [{}, 'not-tested'],
  [null, 'not-tested'],
])('tests with %j count as %s', (counts, verdict) => {
  expect(verdictFor(counts)).toBe(verdict)
})

test('a plan with too many files is refused', () => {
  expect(budgetCheck(24)).toEqual({ files: 24, over: false, maxFiles: 24, note: '' })
  expect(budgetCheck(25)).toMatchObject({
    over: true,
    note: expect.stringMatching(/^This plan has 25 files — over the 24/),
  })
  // NaN is falsy, so it becomes 0 files and does not count as over.
  expect(budgetCheck(Number.NaN).files).toBe(0)
})

const page = 'x'.repeat(120)

const style = 'x'.repeat(40)

// Paths are sorted before hashing, so order does not matter. No files leave the starting value
// 5381, which is 1505 in hexadecimal; null throws inside and gives the empty print.
test.each([
  [{ 'index.html': page, 'style.css': style }, '9444a4cf'],
  [{ 'style.css': style, 'index.html': page }, '9444a4cf'],
  [
    [
      ['style.css', 40],
      ['index.html', 120],
    ] as const,
    '9444a4cf',
  ],
  [[], '1505'],
  [{}, '1505'],
  [null as never, ''],
])('the print of a project: %#', (files, print) => {
  expect(projectBriefFingerprint(files)).toBe(print)
})
