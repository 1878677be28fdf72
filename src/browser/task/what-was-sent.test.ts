/*
 * Checks, without any browser, how sent questions are compared: whether a press would repeat one,
 * and which earlier ones were merely the way to a refused one. The records are built by hand, and
 * `isOnceMore` and `waysTo` only read them.
 */
import { expect, test } from 'vitest'
import type { Sent } from '#browser/task/task-record'
import { isOnceMore, waysTo } from '#browser/task/what-was-sent'

/**
 * Puts the rows beneath the quoted label, as in “Book”? followed by “- Day: Friday”, so that they
 * can be read back as rows.
 */
const sent = (label: string, ...rows: string[]) => ({ label, question: [`“${label}”?`, ...rows].join('\n- ') })

const first = sent('Book', 'Day: Friday')
test.each([
  ['the same', [first], sent('Book', 'Day: Friday'), true],
  ['another day', [first], sent('Book', 'Day: Monday'), false],
  ['something else', [first], sent('Cancel', 'Day: Friday'), false],
  // The site wanted to know anew who they are, and has booked it then.
  ['the same after a sign-in', [first, sent('Go on', 'Number: 447')], sent('Book', 'Number: 447', 'Day: Friday'), true],
  ['it with a thing of another order', [first, sent('Book', 'Room: 3')], sent('Book', 'Day: Friday', 'Room: 3'), false],
])('who has booked Friday is told that it has gone out once where a press sends %s', (_, before, next, isAgain) => {
  // `before` matters for rows typed under another label: “Number: 447” passes because “Go on” has
  // sent it, whereas “Room: 3” from another “Book” doesn't.
  expect(isOnceMore(first, next, before)).toBe(isAgain)
})

const summary = ['Thank you for helping', 'For: choir']
test.each([
  ['“Next” has only led to a gift that was refused', 'Next', sent('Give', summary.join(' · ')), true],
  ['also where a choice may have sent it', 'Choir / Next', sent('Give', summary.join(' · ')), true],
  ['but not where it has brought more than that', 'Next', sent('Add a card', 'For: choir'), false],
  ['nor is it the way there to give something up', 'Give up', sent('Give', summary.join(' · ')), false],
])('%s', (_, label, refused, isWay) => {
  const one: Sent = {
    ...{ id: 1, label, to: 'choir.example', weight: 'deed', question: '', status: 200, isTaken: true, says: '' },
    shows: summary,
  }
  expect(waysTo(refused, { sent: [one] })).toEqual(isWay ? [one] : [])
})

test('whatever a look-up was called, it may have booked something before a no', () => {
  const look = { ...sent('This guide'), id: 1, to: 'peak.example', weight: 'look', status: 200, isTaken: true } as const
  const [booked, silent] = [['Your guide is booked.'], []].map((shows) => ({ ...look, says: '', shows }))
  // Of three look-ups only `booked` stays: `silent` shows no lines, and the third is a link.
  expect(waysTo(sent('Pay'), { sent: [booked!, silent!, { ...booked!, isLink: true }] })).toEqual([booked])
})
