/*
 * Weighs 700 kept texts against a reply of 600 lines in one call of heaviest, with the reply's
 * signs worked out before that call, so that expectLittleWork looks at the weighing alone.
 */
import { test } from 'vitest'
import { heaviest, signsBySentence, signsOf } from '#turn/others/made-of'
import { expectLittleWork } from '../../../tests/support/hostile'

test('a long answer is held against all that somebody keeps and has said at once', () => {
  const line = (at: number) => `Ann Ray${at} pays ${at * 3} euros for the plumber number${at} on Friday.`
  const reply = Array.from({ length: 600 }, (_, at) => line(at)).join('\n')
  const signs = signsOf(reply)
  const made = { reply, question: [], signs, sentences: signsBySentence(reply, signs), goesOn: false }
  // Texts 0 to 299 repeat a line of the reply (numbers 0 to 598), and the other 400 are mere near
  // misses.
  const texts = Array.from({ length: 700 }, (_, at) => line(at * 2))
  expectLittleWork(() => heaviest(texts, made), 'the second look', 700)
})
