/*
 * Checks what is left of a name after folding, and how closely a name meets a query.
 */
import { expect, test } from 'vitest'
import { foldName, nameScore } from '#rules/language/names'

test.each([
  ['Café Menu.txt', 'cafemenutxt'],
  ['ﬁle №2', 'fileno2'],
  ['Straße', 'strae'],
  ['Отчёт', ''],
])('%s folds to "%s"', (name, folded) => {
  expect(foldName(name)).toBe(folded)
})

// Both Cyrillic names fold to nothing, and the empty query is turned away before equality could
// give 100.
test.each([
  ['report-final.docx', 'report', 60],
  ['my-report.docx', 'report', 30],
  ['app.py', 'app', 0],
  ['APP', 'app', 100],
  ['notes', 'report', 0],
  [foldName('Отчёт'), foldName('Смета'), 0],
])('"%s" scores for "%s": %i', (name, query, score) => {
  expect(nameScore(name, query)).toBe(score)
})
