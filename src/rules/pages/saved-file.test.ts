/*
 * Checks under which name a response is saved, and that the name is empty for what the browser
 * shows itself.
 */
import { expect, test } from 'vitest'
import { fileNameOf } from '#rules/pages/saved-file'

test.each([
  ['attachment; filename="prices 2026.csv"', 'text/csv', 'prices 2026.csv'],
  ["attachment; filename=x.pdf; filename*=UTF-8''Rechnung%20M%C3%A4rz.pdf", 'application/pdf', 'Rechnung März.pdf'],
  ['ATTACHMENT; filename=../../a.pdf', 'application/pdf', 'a.pdf'],
  ['attachment', 'text/html', 'list'],
  ['', 'application/vnd.ms-excel', 'list'],
  ['attachment; filename="100%.txt"', 'text/plain', '100%.txt'],
  ['inline; filename="a.pdf"', 'application/pdf', ''],
  ['', 'text/html; charset=utf-8', ''],
  ['', 'application/x-javascript', ''],
  ['', '', ''],
])('what comes with “%s” as %s is saved as “%s”', (disposition, type, name) => {
  // The path ends in “list”, which names the file when the disposition names none. “100%.txt”
  // cannot be percent-decoded, so it stays as written.
  expect(fileNameOf(disposition, type, 'https://a.example/files/list?year=2026')).toBe(name)
})
