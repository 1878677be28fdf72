import { expect, test } from 'vitest'
import { buildVerb20 } from '#builder/turn-shape'

test.each([
  ['bild a chess game', true],
  ['make a todo list', true],
  ['How do I build an app?', false],
  ['build apps', false],
  ['my app is fine', false],
  ['', false],
])('"%s" orders a build: %s', (text, orders) => {
  expect(buildVerb20(text)).toBe(orders)
})
