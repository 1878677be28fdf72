/*
 * Feeds short texts to Thoughts and compares what comes out as thoughts with what comes out as
 * answer, joined over the pieces and the last flush from end().
 */
import { expect, test } from 'vitest'
import { Thoughts } from './thoughts'

function apart(pieces: string[]): [thoughts: string, answer: string] {
  const thoughts = new Thoughts()
  const all = [...pieces.map((content) => thoughts.take({ content })), thoughts.end()]
  const joined = (name: 'reasoning_content' | 'content') => all.map((piece) => piece[name] ?? '').join('')
  return [joined('reasoning_content'), joined('content')]
}

test.each([
  ['<think>\nHm, 2 < 3.\n</think>\n\nYes.', '\nHm, 2 < 3.\n', 'Yes.'],
  [' \n<think></think>Yes.', '', 'Yes.'],
  ['<think>It never ends </thi', 'It never ends </thi', ''],
  ['A `<think>` tag holds thoughts</think>.', '', 'A `<think>` tag holds thoughts</think>.'],
  ['<thin air', '', '<thin air'],
  ['<th', '', '<th'],
  ['  Indented', '', '  Indented'],
])('%j', (text, thoughts, answer) => {
  expect(apart([text])).toEqual([thoughts, answer])
  // Cut sign by sign, a tag is spread over several pieces, so it is found only if its beginning is
  // held back from one call to the next.
  expect(apart([...text])).toEqual([thoughts, answer])
})
