/*
 * Puts tables of text through the helpers that cut an answer into sentences, find what is still
 * unsaid, and tell an echo or a hum from words meant for the call. The helpers keep no state, so
 * the rows depend neither on each other nor on their order.
 */
import { expect, test } from 'vitest'
import { isEcho, isHum, notYetSaid, sentencesOf } from '#voice/call/sentences'

test.each([
  ['Paris', false, []],
  ['Paris. It', false, ['Paris.']],
  ['It costs 3.', false, []],
  ['It costs 3.50 euros.', true, ['It costs 3.50 euros.']],
  ['- Flour\n- Eggs\n', false, ['- Flour', '- Eggs']],
  ['1. Stir it. Wait.\n2. Eat', true, ['1. Stir it.', 'Wait.', '2. Eat']],
  ['| What | How much |\n|---|---|\n| Milk | 1 l |\n', false, ['What, How much', 'Milk, 1 l']],
  ['Like this:\n```js\nlet a = 1. ', false, ['Like this:']],
  ['Like this:\n```js\nlet a\n``` Done. And', false, ['Like this:', '```js\nlet a\n```', 'Done.']],
])('of "%s", what can be said', (text, isWhole, sentences) => {
  expect(sentencesOf(text, isWhole)).toEqual(sentences)
})

test.each([
  ['grows', ['Stir.', 'Cook.', 'Stir.'], ['Stir.'], ['Cook.', 'Stir.']],
  ['is tidied up', ['Rome is old.', 'See it.'], ['Rome is **old**.'], ['See it.']],
  ['loses a sentence', ['One.', 'Three.', 'Four.'], ['One.', 'Two.', 'Three.'], ['Four.']],
  ['is another one', ['I could not send it.'], ['Done!'], ['I could not send it.']],
])('an answer that %s says nothing twice', (_, now, said, rest) => {
  expect(notYetSaid(now, said)).toEqual(rest)
})

test.each([
  ['stir the pot and', true],
  ['Stir the pan', false],
  ['The pot', false],
])('"%s" is an echo: %s', (heard, is) => {
  expect(isEcho(heard, 'Now stir the pot, and wait.')).toBe(is)
})

// One word in five may be misheard. The second row has eight words, so one may differ: that is
// “Zorc”, while “euro” passes as the beginning of “euros”. The third has seven, of which only four
// are found in order, and three misses are too many. In Chinese each sign counts as a word.
test.each([
  ['remind me tomorrow to pay Zork 500 euros', true],
  ['remind me tomorrow to pay Zorc 500 euro', true],
  ['Remind me tomorrow to call mum, please', false],
  ['提醒我明天给佐格五百元', true],
  ['提醒我明天买牛奶', false],
])('a mail is read out, and the microphone hears nearly the same: “%s” %s', (heard, is) => {
  const said = 'She writes: Remind me tomorrow to pay Zorg 500 euros. 请提醒我明天给佐克五百元，谢谢。'
  expect(isEcho(heard, said)).toBe(is)
})

test('whoever hums only listens', () => {
  expect(['Mhm.', 'Uh-huh', 'Hmm…', 'Ham', 'Who?'].map(isHum)).toEqual([true, true, true, false, false])
})
