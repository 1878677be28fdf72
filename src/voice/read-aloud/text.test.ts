/*
 * Checks how a written answer becomes speech. prepareSpokenText105, splitDialogue105 and
 * voiceForSpeaker105 are tried by themselves, then whole texts go through chunksOf to see the
 * pieces and their languages. The last test gives chunksOf text that would make a careless pattern
 * slow.
 */
import { expect, test } from 'vitest'
import { chunksOf } from '#voice/read-aloud/read-aloud'
import { prepareSpokenText105, splitDialogue105, voiceForSpeaker105 } from '#voice/read-aloud/text'
import { expectQuick } from '../../../tests/support/hostile'

// A row holds the text, what is spoken of it, its links and what is skipped. A repeated address is
// listed once, and code blocks are told as one sum. The last row asks for exact reading: marks and
// address stay, and the link is collected all the same.
test.each([
  ['', '', [], []],
  [
    'See [the map](https://a.example/x_(y)), https://b.example/1 and [the map](https://a.example/x_(y)) [1].',
    'See the map, and the map .',
    ['https://a.example/x_(y)', 'https://b.example/1'],
    [],
  ],
  ['[file: report.pdf] and [image: x]', 'and', [], ['an attachment', 'an attachment']],
  ['Run:\n```sh\nls\n```\nand\n```js\nlet a\n```\n`npm test`', 'Run:\n\nand\n\nnpm test', [], ['2 code blocks']],
  ['## Plan\n- **first** step\n2. ~~second~~ *it*', 'Plan\nfirst step\nsecond it', [], []],
  ['| day | rain |\n|---|:-:|\n| Monday | 3 mm |', 'day, rain\n\nMonday, 3 mm', [], []],
  [
    '> Take a jacket.\n\nThe share is $s = \\frac{c}{n}$, for $5 or $10.',
    'Take a jacket.\n\nThe share is s = (c/n), for $5 or $10.',
    [],
    [],
  ],
  ['Read it exactly: **a** https://a.example', 'Read it exactly: **a** https://a.example', ['https://a.example'], []],
])('%j is prepared', (text, spoken, links, skipped) => {
  expect(prepareSpokenText105(text)).toMatchObject({ spoken, links, skipped })
})

test('who reads along in a call sees the addresses that nobody wants to hear', () => {
  // The vexora link isn't http, so in both forms its label stays and its target goes.
  const text = 'Open `http://127.0.0.1:3000/` and look into the file `.env`, or [Settings → Models](vexora://models).'
  const said = (isRead: boolean) => prepareSpokenText105(text, { isRead }).spoken
  expect([said(false), said(true)]).toEqual([
    'Open and look into the file .env, or Settings → Models.',
    'Open http://127.0.0.1:3000/ and look into the file .env, or Settings → Models.',
  ])
})

test('a dialogue is told by its names, each with a voice of its own', () => {
  // "10:30" doesn't begin with a capital letter, and "A" is one letter short of a name, so both
  // lines stay with Ann.
  expect(splitDialogue105('Once.\nAnn: Hi\nthere\nBob Smith: Hello\nAnn: Bye\n10:30: x\nA: yes')).toEqual([
    { speaker: null, text: 'Once.' },
    { speaker: 'Ann', text: 'Hi\nthere' },
    { speaker: 'Bob Smith', text: 'Hello' },
    { speaker: 'Ann', text: 'Bye\n10:30: x\nA: yes' },
  ])
  // Bob has place 1 and gets the first of the other voices, Cy the second. With eve picked, those
  // are vexo and ara.
  const voices = (picked?: string) =>
    [null, 'Ann', 'Bob', 'Cy'].map((one) => voiceForSpeaker105(one, ['Ann', 'Bob', 'Cy'], picked))
  expect([voices(), voices('eve')]).toEqual([
    ['vexo', 'vexo', 'ara', 'eve'],
    ['eve', 'eve', 'vexo', 'ara'],
  ])
})

// The weekdays look like speakers by their colon, yet they have to be said. "eggs" gets a stop
// because a line follows it, "milk" none because it is the last.
test.each([
  [
    'Monday: rain.\nTuesday: sun.',
    [
      ['Monday: rain.', 'en'],
      ['Tuesday: sun.', 'en'],
    ],
  ],
  [
    '## Plan\n- eggs\n- milk\n',
    [
      ['Plan.', 'en'],
      ['eggs. milk', 'en'],
    ],
  ],
  [
    'Ann: Hi there, my friend.\nBob: Hello.\nAnn: Good bye.',
    [
      ['Hi there, my friend.', 'en'],
      ['Hello.', 'en'],
      ['Good bye.', 'en'],
    ],
  ],
  [
    'Die Suppe braucht noch zehn Minuten. Rühre sie bitte um.',
    [
      ['Die Suppe braucht noch zehn Minuten.', 'de'],
      ['Rühre sie bitte um.', 'de'],
    ],
  ],
])('%j is spoken piece by piece', (text, pieces) => {
  expect(chunksOf(text).chunks.map(({ text, language }) => [text, language])).toEqual(pieces)
})

test('hostile text is prepared at once', () => {
  expectQuick(
    (text) => chunksOf(text),
    ['![', '[a](https://', '**a', '__', ' _a', '`', '```', '|', '| ', '# ', '\n', 'Ann: a\n', '1. ', '*a '],
  )
})
