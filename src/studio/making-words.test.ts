import { expect, test } from 'vitest'
import { makingWords } from '#studio/making-words'

test.each([
  ['einen Fuchs im Schnee', 'Noch einmal'],
  ['un zorro en la nieve', 'Intentar de nuevo'],
  ['a fox in the snow', 'Try again'],
])('below “%s” one reads “%s”', (prompt, again) => {
  expect(makingWords(prompt).again).toBe(again)
})
