/*
 * Holds the cleaning of model answers to examples from both sides: what has to go, and similar
 * text that has to stay. The rules work on plain strings, so nothing is set up. The last test runs
 * three of them against awkward input for their speed.
 */
import { expect, test } from 'vitest'
import { isPlaceholderBrief, sanitize, snippetBriefFromSources, stripToolTail } from '#render/clean-text'
import { expectQuick } from '../../tests/support/hostile'

const call = '{"tool_calls": [{"function": {"name": "search"}}]}'

// A tool call goes when it is the entire answer, fenced or not, but stays as an example after a
// sentence. Blank text becomes "Ready.", whereas undefined becomes an empty string.
test.each([
  [undefined, ''],
  ['  \n', 'Ready.'],
  [' Yes. ', 'Yes.'],
  [call, ''],
  [`\`\`\`json\n${call}\n\`\`\``, ''],
  [
    `Such a call looks like this:\n\`\`\`json\n${call}\n\`\`\``,
    `Such a call looks like this:\n\`\`\`json\n${call}\n\`\`\``,
  ],
  ['{"role" : "assistant", "function": {}}', ''],
  ['The word "function" stands in quotes.', 'The word "function" stands in quotes.'],
  [`Hello! I am Zed.Chat${'x'.repeat(100)}`, 'Ready.'],
  [`hello I am Zed.chat${'x'.repeat(400)} ${'y'.repeat(600)}`, 'y'.repeat(600)],
])('of %j stays %j', (text, clean) => {
  expect(sanitize(text)).toBe(clean)
})

// A remark goes only if it speaks of results, ends the text and has an answer before it.
test.each([
  ['The answer.\n(Inspired by Smith, as referenced in the tool results) ', 'The answer.'],
  ['The answer. \n\n  (Based on the search results)', 'The answer.'],
  ['The answer.\n(see page 4)', 'The answer.\n(see page 4)'],
  ['The answer.\n(based on the tool results)\nMore.', 'The answer.\n(based on the tool results)\nMore.'],
  ['(based on the tool results)', '(based on the tool results)'],
])('%j is left as %j', (text, rest) => {
  expect(stripToolTail(text)).toBe(rest)
})

test.each([
  ['Hi!', true],
  ['Hello, here is what I found about the harbour project so far.', true],
  ['Here is what I found about the harbour project so far, in short.', false],
  ['That is all I have on the harbour. Let me know if you need anything else.', true],
  [`${'The harbour grew. '.repeat(30)}Just let me know what you need.`, true],
  [`${'The harbour grew. '.repeat(30)}How can I help you?`, false],
])('%s: a placeholder is %s', (brief, isOne) => {
  expect(isPlaceholderBrief(brief)).toBe(isOne)
})

test('a brief can be made of the sources alone', () => {
  const sources = [
    { url: 'a', title: 'One', snippet: ' It \n grew. ' },
    { url: 'b', title: 'Two' },
    { url: 'c', snippet: 'Then it fell.' },
  ]
  // Only the last three lines are compared. The numbers follow the order of the sources, and one
  // without a title is called by its number.
  expect(snippetBriefFromSources('Harbour', { sources }, 'In short:').split('\n').slice(-3)).toEqual([
    '- **One** — It grew. [1]',
    '- **Two** [2]',
    '- **Source 3** — Then it fell. [3]',
  ])
  expect(snippetBriefFromSources('', null, '')).toMatch(/^No readable sources came back for "Research" this time/)
})

test('no answer takes long to clean', () => {
  const rules = [sanitize, stripToolTail, isPlaceholderBrief]
  expectQuick((text) => rules.map((rule) => rule(text)), ['\n(', '\n ', '"role" ', 'Hello '])
})
