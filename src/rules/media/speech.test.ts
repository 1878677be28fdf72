import fc from 'fast-check'
import { expect, test } from 'vitest'
import { createStreamFilter, speakable, speechFlush, speechText } from '#rules/media/speech'
import { expectQuick } from '../../../tests/support/hostile'

test.each([
  ['See [the map](https://a.example/x_(y)) and ![a red fox](fox.png).', 'See the map and a red fox.'],
  ['[![logo](a.png)](https://a.example)', 'logo'],
  ['```js\nlet a = `1`\n```', ''],
  ['~~~js\nlet a = 1\n~~~\nDone ~~at last~~', 'Done at last'],
  ['Run `npm test` now', 'Run now'],
  ['## Plan\n\n- **first** step\n+ *second*\n 3) ~~third~~ __last__', 'Plan first step second third last'],
  ['2 * 3 * 4 is 24, and 2*3 is *6*', '2 × 3 × 4 is 24, and 2×3 is 6'],
  ['Rows * columns * pages', 'Rows * columns * pages'],
  ['***Both*** and snake_case', 'Both and snake_case'],
  ['Rain:\n| day | mm |\n|---|---|\n  | Monday | 3 |  \ndone', 'Rain: done'],
  ['42.\nIt is the answer.', '42. It is the answer.'],
  ['Look (https://a.example/b?c=d) or HTTP://b.example now', 'Look ( ) or now'],
  ['[DEVICES] are [fine] [OK]', 'are [fine] [OK]'],
  ['Héllo 👩‍👩‍👧 wörld 🇰🇪👍🏽 1️⃣ 你好 © 2026', 'Héllo wörld 1 你好 © 2026'],
  ['x'.repeat(10_000), 'x'.repeat(10_000)],
  [undefined, ''],
])('%.60s is spoken as %.60s', (text, spoken) => {
  expect(speechText(text as string)).toBe(spoken)
})

test('joiners that belong to a word stay in it', () => {
  const words = 'می\u200Cخواهم क्\u200Dष'
  expect(speakable(words)).toBe(words)
})

test('hostile text is projected at once', () => {
  const pieces = [
    '![',
    '[a](',
    '[a]((b)',
    '**a',
    '*',
    '`',
    '``` ',
    '[A',
    '|',
    '# ',
    '\n',
    ' ',
    '- ',
    '1',
    '~~a',
    'http://',
    '👩\u200D',
  ]
  expectQuick((text) => [speechText(text), createStreamFilter('').push(text)], pieces)
})

test.each([
  ['I will look. [TOOL search] Found.', 'I will look.'],
  ['One.\nTool use: search\n[called x]', 'One.'],
  ['No [tool] here', 'No [tool] here'],
  [null, ''],
])('before its tool call %j speaks %j', (reply, spoken) => {
  expect(speechFlush(reply as string)).toBe(spoken)
})

test.each([
  [
    ['Hello\n[cal', 'led search]\nNew'],
    ['Hello\n', 'New'],
  ],
  [
    ['a <b', '>c</b> [1'],
    ['a ', '<b>c</b> '],
  ],
  [[`a <${'b'.repeat(90)}`], [`a <${'b'.repeat(90)}`]],
  [['  Tool use: search\r\nA Tool use: b'], ['A Tool use: b']],
  [[`[${'é'.repeat(80)}]\n[${'é'.repeat(81)}]`], [`[${'é'.repeat(81)}]`]],
  [
    ['```toml\n[dependencies]\nx = 1\n``', '`\n[called x]\nend'],
    ['```toml\n[dependencies]\nx = 1\n``', '`\nend'],
  ],
  [['use ```a``` so\n[called x]\nend'], ['use ```a``` so\nend']],
])('%j is shown as %j', (chunks, shown) => {
  const filter = createStreamFilter('')
  expect(chunks.map((chunk) => filter.push(chunk))).toEqual(shown)
})

test('what is held comes back at the end, once', () => {
  const filter = createStreamFilter('')
  expect(filter.push('see [1')).toBe('see ')
  expect(filter.flush()).toBe('[1')
  expect(filter.flush()).toBe('')
})

test('text without an echo arrives whole, however it is cut', () => {
  const piece = fc.constantFrom('<', ']', '>', '`', 'a', ' ', '\n', '😀')
  fc.assert(
    fc.property(fc.array(fc.string({ unit: piece })), (chunks) => {
      const filter = createStreamFilter('')
      const shown = chunks.map((chunk) => filter.push(`x${chunk}x`)).join('') + filter.flush()
      expect(shown).toBe(chunks.map((chunk) => `x${chunk}x`).join(''))
    }),
  )
})

test.each([
  ['6', '6', false],
  ['The answer is six,  as\nbefore.', ' The answer is six, as before.', true],
  ['The answer is seven.', 'The answer is six.', false],
  ['', '', false],
])('%j after %j is a repeat: %s', (reply, previous, repeat) => {
  const filter = createStreamFilter(previous)
  expect(filter.isRepeatOfPrevious(reply)).toBe(repeat)
  expect(filter.droppedRepeat).toBe(repeat)
})
