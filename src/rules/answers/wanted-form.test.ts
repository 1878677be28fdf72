/*
 * Pins down which wordings count as a wish for a form, which replies meet it, and how sentences
 * and lone numbers are counted. Messages go through constraints85, and the rules it returns are
 * handed on to validate85, so the reply checks also depend on the wording being recognised.
 */
import { expect, test } from 'vitest'
import { constraints85, countSentences85, onlyNumberIn, validate85 } from '#rules/answers/wanted-form'
import { expectLittleWork } from '../../../tests/support/hostile'

// The null rows mark the limits. Number words end at five, word limits run from 3 to 500, and
// "exactly 12 sentences" is over ten and does not fall back to the "in 3 sentences" behind it.
test.each([
  ['Just give me the number only', { numberOnly: true }],
  ['Reply with only the final number', { numberOnly: true }],
  ['only the numbers', null],
  ['What is 17 x 23? Just the number.', { numberOnly: true }],
  ['Was ist 17 mal 23? Nur die Zahl', { numberOnly: true }],
  ['Combien font 17 fois 23 ? Juste le nombre.', { numberOnly: true }],
  ['It is just the number of guests that worries me', null],
  ['Explain in 3 sentences', { exactSentences: 3 }],
  ['Explain in Two sentences', { exactSentences: 2 }],
  ['in six sentences', null],
  ['exactly 12 sentences, in 3 sentences', null],
  ['under 1000 words', null],
  ['max 2 words', null],
  ['no more than 50 words', { maxWords: 50 }],
  ['a one-line answer', { oneLine: true }],
  ['Respond only with JSON', { jsonOnly: true }],
])('"%s" asks for %j', (text, rules) => {
  expect(constraints85(text)).toEqual(rules && { ...rules, rule: expect.any(String) })
})

test('a model is told all wishes, in one order', () => {
  // The order is that of the kinds and not of the message: JSON is named first here and told last.
  expect(constraints85('JSON only, at most 20 words, in one sentence')?.rule).toBe(
    'Use EXACTLY 1 sentence. Use at most 20 words. Output ONLY valid JSON — no prose, no code fences.',
  )
})

// Only the first fault is reported. "A b. C d." has two sentences and four words, so it breaks
// both limits, but sentences are checked before words.
test.each([
  ['number only', ['42', '-3.5', '+7', ' 12% '], ['1,000', '.5', '5.', 'It is 5'], 'the reply was not just a number'],
  ['json only', ['```json\n{"a": 1}\n```', '42'], ['Here: {}'], 'the reply was not valid JSON only'],
  ['in 2 sentences', ['Hi!! There.'], ['Hi'], 'the reply had 1 sentence, not 2'],
  ['exactly one sentence, max 3 words', ['Three short words'], ['A b. C d.'], 'the reply had 2 sentences, not 1'],
  ['max 3 words', ['a b\nc'], ['a b c d'], 'the reply had 4 words, over the 3-word limit'],
  ['in one line', ['a b'], ['a\nb'], 'the reply had line breaks'],
  ['in one line', [], [' \n'], 'the reply was empty'],
])('%s', (text, good, bad, why) => {
  const rules = constraints85(text)!
  for (const reply of good) expect(validate85(reply, rules)).toEqual({ ok: true })
  for (const reply of bad) expect(validate85(reply, rules)).toEqual({ ok: false, why })
})

// Every run of end marks closes a piece, also the dot in 3.50, and a piece counts if it holds a
// letter or digit in any script. The last one needs no mark.
test.each([
  ['It costs 3.50 today.', 2],
  ['...', 0],
  ['Это так. Да', 2],
])('%s has %i sentences', (text, count) => {
  expect(countSentences85(text)).toBe(count)
})

// The row with the dots holds a single number, but its 122 characters are over the limit of 120
// for a short reply.
test.each([
  ['The answer is 1,234.5 metres.', '1234.5'],
  ['It is −7 degrees', '-7'],
  ['6 times 7 is 42.', null],
  ['About 3,5', null],
  [`42${'.'.repeat(120)}`, null],
  ['None', null],
])('the one number in "%.40s" is %s', (reply, number) => {
  expect(onlyNumberIn(reply)).toBe(number)
})

test.each([
  'I only have his phone number, how do I find him?',
  'Why is 2 the only even prime number?',
  'How do I return JSON from Flask?',
  'Why does my API return JSON with nulls?',
  'What happens in one line of code?',
  'How many words are in one sentence?',
])('"%s" asks for no form', (text) => {
  expect(constraints85(text)).toBeNull()
})

test.each(['List three planets and return JSON', 'Please output only JSON', 'Give me only the number'])(
  '"%s" asks for one',
  (text) => {
    expect(constraints85(text)).not.toBeNull()
  },
)

test('a long paste of blank lines holds nobody up', () => {
  expectLittleWork(() => expect(constraints85('\n'.repeat(100_000))).toBeNull())
})
