/*
 * Titles are read against one fixed Wednesday, so the results depend neither on the day nor on the
 * place of the run. The first table has phrases that give a date or nothing, the second those that
 * give a month alone.
 */
import { expect, test } from 'vitest'
import { parseDuePhrase191 } from '#understand/due-dates'

/** Wednesday. */
const now = Date.parse('2026-06-10T14:30+03:00')
/**
 * Both are handed over, since the reader would otherwise take the present time and the user's
 * zone.
 */
const read = (title: string) => parseDuePhrase191(title, now, 'Africa/Nairobi')

// 3 June is past on the 10th, so it moves to 2027; 29 February has to wait for 2028. "Wednesday"
// is today, "next Wednesday" seven days on.
test.each([
  ['Learn Spanish by 2026-09-01', '2026-09-01'],
  ['by 2026-02-31', ''],
  ['by 5/7/2026', '2026-07-05'],
  ['by 30th June', '2026-06-30'],
  ['by the 30th of June 2027', '2027-06-30'],
  ['by June the 3rd', '2027-06-03'],
  ['by 1 June', '2027-06-01'],
  ['Learn Spanish by 29 February', '2028-02-29'],
  ['by 31 February', ''],
  ['by end of May', '2027-05-31'],
  ['before September', '2026-08-31'],
  ['by end of next month', '2026-07-31'],
  ['finish today', '2026-06-10'],
  ['finish tomorrow', '2026-06-11'],
  ['by Friday', '2026-06-12'],
  ['by Wednesday', '2026-06-10'],
  ['by next Wednesday', '2026-06-17'],
  ['by next Friday', '2026-06-12'],
  ['by Friday week', '2026-06-19'],
  ['by next week', '2026-06-15'],
  ['march for peace', ''],
  ['', ''],
])('"%s" is due on "%s"', (title, date) => {
  expect(read(title)).toEqual({ date, ambiguous: null })
})

// June is still running and ends this year, April is over and moves to 2027. The date stays empty
// until the user agrees.
test.each([
  ['by June', { candidate: '2026-06-30', label: '30 June 2026', month: 'June' }],
  ['by April', { candidate: '2027-04-30', label: '30 April 2027', month: 'April' }],
  ['by next month', { candidate: '2026-07-31', label: '31 July 2026', month: 'next month' }],
])('"%s" names no day, so one is proposed', (title, ambiguous) => {
  expect(read(title)).toEqual({ date: '', ambiguous })
})
