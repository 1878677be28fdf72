/*
 * Holds the wording of a finished build against what was really checked: first the counts in the
 * syntax line, then whether the interface line may appear at all.
 */
import { expect, test } from 'vitest'
import { bulletsOf } from '#builder/delivery/bullets'
import type { BuildJob } from '#builder/job-record'

/**
 * Three files make the total that `verifyChecked` is measured against: 3 covers them all, 2 leaves
 * a rest that the line has to admit.
 */
const files = { 'index.html': '<p>', 'app.js': '', 'notes.txt': '' }
/**
 * `pages` becomes `interfaces.checked` and the issues stay empty, so the interface line hangs on
 * that number alone.
 */
const found = (failed: string[], pages: number): BuildJob => ({
  verification20: {
    syntax: { checked: 3, skipped: 0, repaired: 0, failed },
    ...{ interfaces: { issues: [], checked: pages }, tested: 'not-tested', artifact: null },
  },
})

test.each<[BuildJob, string]>([
  [{ verifyChecked: 3 }, 'Syntax-checked: every file passes'],
  [{ verifyChecked: 3, repairedFiles: ['app.js'] }, 'Syntax-checked every file — repaired: app.js'],
  [
    { verifyChecked: 2, repairedFiles: ['app.js'] },
    'Syntax-check: 2 files pass · the other files were not syntax-checked · repaired: app.js',
  ],
  [{ verifyChecked: 3, ...found(['app.js'], 1) }, 'Syntax-check: 2 files pass, 1 failed'],
  [
    { verifyChecked: 3, verifySkipped: 1 },
    'Syntax-check: 2 files pass, 1 skipped — skipped file(s) were too large to chunk-check',
  ],
])('of %j no more is said than was checked', (job, line) => {
  expect(bulletsOf({ files, ...job }, '', null)[0]).toBe(line)
})

test('where no page was looked at, nothing is said of what the pages load', () => {
  const told = (pages: number) => bulletsOf({ files, ...found([], pages) }, '', null).join('\n')
  expect([told(1).includes('Interface check'), told(0).includes('Interface check')]).toEqual([true, false])
})
