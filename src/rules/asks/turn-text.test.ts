/*
 * Pins down which part of a message counts as the user's own wish: what is left without fenced
 * code and the middle of a long paste, and what is left without leading greetings.
 */
import { expect, test } from 'vitest'
import { intentTextOf, withoutGreeting } from '#rules/asks/turn-text'

test('intentions are looked for in the own words of the user', () => {
  expect(intentTextOf('fix this ```rm -rf /``` please')).toBe('fix this   please')
  expect(intentTextOf('run ```rm -rf /')).toBe('run  ')
  // This makes 5010 characters, past the limit of 2000, so just the first 500 and the last 300
  // remain.
  const long = `Build ${'x'.repeat(5000)} now`
  expect(intentTextOf(long)).toBe(`${long.slice(0, 500)}\n${long.slice(-300)}`)
})

test.each([
  ["Good morning, what's the weather?", "what's the weather?"],
  ['Hi! Hello again, open my notes', 'open my notes'],
  ['Good morning!', 'Good morning!'],
  ['Hello world in Python', 'Hello world in Python'],
  ['Good Hope, is it in Africa?', 'Good Hope, is it in Africa?'],
])('"%s" asks "%s"', (text, asked) => {
  expect(withoutGreeting(text)).toBe(asked)
})
