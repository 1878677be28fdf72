import { expect, test } from 'vitest'
import { zipIntent40, zipListReply40 } from '#builder/zip-turns'

test.each([
  ['what files are in the zip?', 'list'],
  ["What's inside", 'list'],
  ['show me the folder structure', 'list'],
  ['how do I fix the login?', 'question'],
  ['thanks', 'question'],
  ['please go on', 'build'],
  ['Fix the login', 'build'],
  ['Refer to the following contents', 'none'],
])('"%s" wants: %s', (text, intent) => {
  expect(zipIntent40(text)).toBe(intent)
})

test('the list leaves out the folder around it all, and ends somewhere', () => {
  const paths = ['shop/b/x.py', 'shop/main.py', ...Array.from({ length: 90 }, (_, n) => `shop/a/${100 + n}.py`)]
  const lines = zipListReply40({ name: 'shop.zip', files: new Map(paths.map((path) => [path, ''])) }).split('\n')
  expect(lines.slice(0, 5)).toEqual([
    'Here are the files and folders in **shop.zip** — 92 text file(s) loaded. I have not started a build.',
    '• main.py',
    '',
    '**a/**',
    '• a/100.py',
  ])
  expect(lines.filter((line) => line.startsWith('• '))).toHaveLength(81)
  expect(lines).toContain('• …and 12 more')
})
