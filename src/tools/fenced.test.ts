import { expect, test } from 'vitest'
import type { Attachment } from '#files/attachment'
import { detectMathIntent, detectRunIntent, extractRunBlock, extractToolBlocks46 } from '#tools/fenced'

test('a reply asks for tools in fenced blocks, three at most', () => {
  const block = (kind: string, body: string) => `\`\`\`${kind}\n${body}\n\`\`\`\n`
  expect(extractToolBlocks46(['a', 'b', 'c', 'd'].map((body) => block('run', body)).join(''))).toHaveLength(3)
  expect(
    extractToolBlocks46(block('run', ' ') + block('Run', 'x') + block('runner', 'x') + block('search', ' owls ')),
  ).toEqual([{ kind: 'search', arg: 'owls' }])
  expect([extractRunBlock(block('run', ' ls ')), extractRunBlock('none')]).toEqual(['ls', null])
})

const decoded = (command = '') => command.replace(/printf %s (\S+) \| base64 -d/, (_, text) => atob(text))
const script = (name: string, text?: string): Attachment => ({ name, text })

test.each<[message: string, command: string | null, files?: Attachment[]]>([
  ['Is owls.example up?', "curl -sI -m 10 'https://owls.example' | head -n 5"],
  ["check if http://a.example/$x'`y` is live", "curl -sI -m 10 'http://a.example/$x'\\''`y`' | head -n 5"],
  ['Is the server up?', null],
  [
    'Run this',
    'print(1) > /tmp/main.py && python3 /tmp/main.py',
    [script('notes.txt', 'x'), script('a.PY', 'print(1)')],
  ],
  ['Run this', null, [script('report.pdf', 'x')]],
  ['run this\n```ruby\nputs 1\n```\nin the terminal: ls', null],
  ['run this\n```js\n1\n```', '1\n > /tmp/main.js && node /tmp/main.js'],
  ['run this\n```\nls -la\n```', 'ls -la'],
  ['Run this command in the terminal: echo hi', 'echo hi'],
  ['How do I run echo hi?', null],
  ['run: the meeting notes are ready', null],
  ['run: ./build.sh', './build.sh'],
  ['Please run `ls -la` in the shell', 'ls -la'],
  ['run this\n$ ls -la', 'ls -la'],
  ['Run echo hi', null],
  ['tell me of herons', null],
])('%j orders %j', (message, command, files = []) => {
  const own = message.replace(/```.*?```/gs, ' ')
  const found = detectRunIntent(message, own, files)
  expect(found && decoded(found.cmd)).toBe(command)
})

test.each([
  ['1,234.5 x 2', 'print(1234.5 * 2)'],
  ['compute 3 / 4 please', 'print(3 / 4)'],
  ['1234 * 5678', 'print(1234 * 5678)'],
  ['1234 times 5', 'print(1234 * 5)'],
  ['what is 1234 * 5678', null],
  ['12 times 34', null],
  ['12 + 5', null],
  ['calculate 12 plus 5', 'print(12 + 5)'],
])('%j is %j', (message, program) => {
  expect(detectMathIntent(message)?.cmd).toBe(program ? `python3 -c "${program}"` : undefined)
})
