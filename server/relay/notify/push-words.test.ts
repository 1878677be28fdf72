/*
 * Checks how `notificationFor` treats long texts: the body is cut while the closing bracket stays
 * whole, and the button that allows goes when the text passes 300 characters.
 */
import { expect, test } from 'vitest'
import { notificationFor } from './push-words'

test('however long a reminder is, a phone shows whose word it is', () => {
  const place = ' (from the mail of eve@zorg.example)'
  const { body } = notificationFor(
    { what: 'reminder', text: `${'Your bank closes tonight. '.repeat(40)}${place}` },
    'en',
  )
  expect([body.endsWith(place), body.length <= 601]).toEqual([true, true])
})

test('what is too long to be read on a phone is not allowed there', () => {
  const actionsFor = (text: string) =>
    notificationFor({ what: 'question', text, approvalId: 'a' }, 'en').actions?.map(({ action }) => action)
  // 30 × 13 characters make the second text longer than 300.
  expect([
    actionsFor('Pay 5 euros?'),
    actionsFor(`${' '.repeat(9)}${'All is well. '.repeat(30)}Pay 500 euros?`),
  ]).toEqual([['allow', 'deny'], ['deny']])
})
