import { expect, test } from 'vitest'
import { isOnceMore } from '#browser/task/what-was-sent'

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
  expect(isOnceMore(first, next, before)).toBe(isAgain)
})
