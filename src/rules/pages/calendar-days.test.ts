import { expect, test } from 'vitest'
import { dayIn } from '#rules/pages/calendar-days'
import { plain } from '#rules/pages/site-words'

test.each<[string, number | null]>([
  ['18', 18],
  ['Do 18.', 18],
  ['18. 2.', 18],
  ['To 18.', 18],
  ['18 木', 18],
  ['2月18日(木)', 18],
  ['2월 18일', 18],
  ['Thu, Feb 18th', 18],
  ['18 lutego', 18],
  ['18 de febrero', 18],
  ['ven. 19', 19],
  ['Torsdag', 0],
  ['周四', 0],
  ['18:30', null],
  ['10.40', null],
  ['18 h', null],
  ['13–16', null],
  ['12A', null],
  ['Seat 18', null],
  ['Uge 8', null],
  ['4번', null],
  ['32', null],
  ['May', null],
  ['Do', null],
  ['Next', null],
])('in a calendar “%s” is the day %s', (label, day) => {
  expect(dayIn(plain(label))).toBe(day)
})
