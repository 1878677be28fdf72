/*
 * Checks how a file that arrives is matched with the download a task awaits: true for the ordered
 * one, false for another, null where the name can't settle it.
 */
import { expect, test } from 'vitest'
import { goalOf, taskOf } from '#browser/task/judging.fixture'
import { isOrderedFile } from '#browser/task/ordered-file'

/**
 * Without a pattern, the goal's name is what files are compared with.
 */
const wanted = (name: string) => goalOf('Download it', { type: 'download', name })

// Five letters of one word are enough: "price" begins "prices". "8812.pdf" shares no word, so it
// counts only after a press. A program gets null at best, pressed or not.
test.each<[wanted: string, file: string, byItself: boolean | null, pressed: boolean | null]>([
  ['March invoice', 'march-invoice.pdf', true, true],
  ['price list', 'PRICES_2026.xlsx', true, true],
  ['Übersicht der Buchungen', 'buchungsuebersicht.csv', true, true],
  ['3月の請求書', '請求書-03.pdf', true, true],
  ['Heron editor', 'heron-setup-3.exe', null, null],
  ['March invoice', 'march-invoice.pdf.exe', null, null],
  ['March invoice', '8812.pdf', null, true],
  // Neither the year nor the kind makes it the one.
  ['invoice-2026.pdf', 'coupon-2026.pdf', null, true],
  ['', 'coupon.pdf', null, true],
  ['ใบแจ้งหนี้', 'coupon.pdf', null, true],
  ['March invoice', 'reader-setup.exe', false, false],
])('for “%s” comes “%s”', (name, file, byItself, pressed) => {
  const task = taskOf('Download it', [wanted(name)])
  expect(isOrderedFile(task, { name: file }, [{ name: file }])).toBe(byItself)
  expect(isOrderedFile(task, { name: file, isPressed: true }, [{ name: file }])).toBe(pressed)
})

test('where one is called as it was ordered, no other that is only called like it', () => {
  const task = taskOf('Download it', [wanted('March invoice')])
  const come = ['march-invoice.pdf', 'invoice-coupon.pdf'].map((name) => ({ name, isPressed: true as const }))
  // The first name contains all of "marchinvoice", which closes the goal to files that don't. So
  // the coupon is refused, although it was pressed and shares the word "invoice".
  expect(come.map((file) => isOrderedFile(task, file, come))).toEqual([true, false])
})
