import { expect, test } from 'vitest'
import type { Attachment } from '#files/attachment'
import { detectRunIntent } from '#tools/code-to-command'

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
