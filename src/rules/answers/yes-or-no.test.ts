/*
 * Feeds replies in several languages to yesOrNo; "Jam" must give null, since "ja" counts only with
 * no letter behind it.
 */
import { expect, test } from 'vitest'
import { yesOrNo } from '#rules/answers/yes-or-no'

test.each([
  ['Yes.', true],
  ['**Yes**, the user wants that.', true],
  ['Sí', true],
  ['是的。', true],
  ['好的', true],
  ['No.', false],
  ['Não', false],
  ['不要', false],
  ['不是。', false],
  ['“不对”', false],
  ['Jam is on the list', null],
  ['', null],
])('%j is %s', (reply, answer) => expect(yesOrNo(reply)).toBe(answer))
