/*
 * Checks how messages are joined and filled up until the roles take turns, with short notation for
 * plain texts and whole objects for the rest.
 */
import { expect, test } from 'vitest'
import { inTurns } from './roles-in-turn'

const picture = { role: 'user', content: [{ type: 'image_url' }] }
const call = { role: 'assistant', content: '', tool_calls: [{}] }

test.each([
  ['s:A s:B u:C', 's:A\n\nB u:C'],
  ['u:A u:B a:C a:D u:E', 'u:A\n\nB a:C\n\nD u:E'],
  ['s:A a:B u:C', 's:A u:[…] a:B u:C'],
  ['a:B u:C', 'u:[…] a:B u:C'],
  ['u:A', 'u:A'],
])('%j becomes %j', (given, expected) => {
  // Each letter stands for a role, and the result is written back the same way, so 's:A' is a
  // system message saying A.
  const roles = { s: 'system', u: 'user', a: 'assistant' }
  const messages = given.split(' ').map((part) => {
    const [role, content] = part.split(':') as [keyof typeof roles, string]
    return { role: roles[role], content }
  })
  expect(
    inTurns(messages)
      .map(({ role, content }) => `${role[0]}:${content}`)
      .join(' '),
  ).toBe(expected)
})

test('pictures and tool calls stay as they are', () => {
  const messages = [{ role: 'user', content: 'Look' }, picture, call, call]
  // Neighbours share a role here, yet nothing is joined, since the picture has a list as content
  // and the calls have a third property.
  expect(inTurns(messages)).toEqual(messages)
})
