import { expect, test } from 'vitest'
import { secretsIn } from '#rules/safety/told-secrets'
import { said, says } from '#wishes/said'

const long = (unit: string) => unit.repeat(100_000 / unit.length)
const article = long('The council met on Tuesday about the bridge, which costs 12 million euros. ')

test('what is wanted with a long paste stands at its end, and each piece where it was written', () => {
  const message = `${article}\n\nTranslate this, please`
  const { text, pieces } = said(message)
  expect(says(message, 'words')).toBe(true)
  expect(pieces.filter((piece) => text.slice(piece.start, piece.end) !== piece.text)).toEqual([])
})

/** In milliseconds. What takes a hundredth of that is still in time on a machine that does other things besides. */
const patience = 3000

test.each([
  ['an article', article],
  ...['a', '1', ' x', 'a\n', '"', 'a@', 'a.', '密'].map((unit) => [unit, long(unit)]),
])('a message of nothing but %j keeps nobody waiting', (_, message) => {
  const start = performance.now()
  said(message!)
  secretsIn(message!)
  expect(performance.now() - start).toBeLessThan(patience)
})
