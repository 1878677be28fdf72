/*
 * Checks which line tells of an answer in another chat: an empty one counts as ready, and a quoted
 * failure text is no failure.
 */
import { expect, test } from 'vitest'
import { pillText149, turnOutcome149 } from '#turn/sending/answer-in-other-chat'

test.each([
  ['Blue.', 'Reply ready in another chat'],
  ['', 'Reply ready in another chat'],
  ['temporary issue. send again in a minute', 'A reply failed in another chat'],
  ['It said "Temporary issue. Send again"', 'Reply ready in another chat'],
])('after "%s" the line says "%s"', (content, line) => {
  expect(pillText149(turnOutcome149({ role: 'assistant', content, ts: 1 }))).toBe(line)
})
