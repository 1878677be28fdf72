/*
 * Checks that a message is a yes or a no only when nothing but such words, repeated or with a
 * polite ending, stands in it.
 */
import { expect, test } from 'vitest'
import { saysNo, saysYes } from '#rules/asks/yes-no'

test.each(['Yes', 'yes, please!', 'ok', 'Ja bitte', 'd’accord', '好的。', 'Sí, por favor', 'Ja, mach das'])(
  '“%s” is a yes',
  (text) => {
    expect([saysYes(text), saysNo(text)]).toEqual([true, false])
  },
)

test.each([
  'No',
  'no thanks',
  'Nein, danke',
  "don't",
  '不要',
  'Nein, lieber nicht',
  'No, don’t buy it!',
  'Nicht kaufen, bitte',
])('“%s” is a no', (text) => {
  expect([saysYes(text), saysNo(text)]).toEqual([false, true])
})

// “please” is stripped as politeness and leaves nothing, which is no answer. “Ja, nein” takes a
// word from each list, and neither pattern spans both.
test.each([
  'yes, and book a table',
  'please',
  'not yet',
  'okay but first tell me why',
  'No, take the blue one',
  'Nein, lieber die blaue',
  'Ja, nein',
  '',
])('“%s” is neither', (text) => {
  expect([saysYes(text), saysNo(text)]).toEqual([false, false])
})
