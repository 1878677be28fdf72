import { expect, test } from 'vitest'
import { codeBlocks } from '#rules/builds/reply-files'

const found = (reply: string) => codeBlocks(reply).map(({ heading, tag, content }) => [heading, tag, content])

test.each([
  ['### a.py\n\n```python\nx = 1\n\ny = 2\n```\nDone.', [['a.py', 'python', 'x = 1\n\ny = 2']]],
  ['### `b/c.md`\n````md\nRun:\n```sh\nls\n```\nThen go.\n````', [['b/c.md', 'md', 'Run:\n```sh\nls\n```\nThen go.']]],
  ['### d.md\n```\nRun:\n```sh\nls\n```\nThen go.\n```', [['d.md', '', 'Run:\n```sh\nls\n```\nThen go.']]],
  [
    '### a\nSome words\n```\n1\n```\n```\n\n```',
    [
      ['', '', '1'],
      ['', '', ''],
    ],
  ],
  ['```js\nnever closed', []],
])('%j', (reply, blocks) => {
  expect(found(reply)).toEqual(blocks)
})

test('a block says where it stands', () => {
  const reply = 'Here:\n```\nx\n```\nend'
  const [{ start, end }] = codeBlocks(reply) as [ReturnType<typeof codeBlocks>[0]]
  expect(reply.slice(start, end)).toBe('```\nx\n```')
})
