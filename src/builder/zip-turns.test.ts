/*
 * Checks the listing reply on an archive of 92 text files: the wrapper folder shop is gone from
 * the paths, root files come before folders, and the list stops at its limit.
 */
import { expect, test } from 'vitest'
import { zipListReply40 } from '#builder/zip-list'

test('the list leaves out the folder around it all, and ends somewhere', () => {
  const paths = ['shop/b/x.py', 'shop/main.py', ...Array.from({ length: 90 }, (_, n) => `shop/a/${100 + n}.py`)]
  const files = new Map(paths.map((path) => [path, '']))
  const lines = zipListReply40({ name: 'shop.zip', files, others: ['shop/logo.png'] }).split('\n')
  expect(lines.slice(0, 5)).toEqual([
    'Here are the files and folders in **shop.zip** — 92 text file(s) loaded. I have not started a build.',
    '• main.py',
    '',
    '**a/**',
    '• a/100.py',
  ])
  // 80 paths (main.py and 79 from folder a) plus the closing line, which counts the 92 − 80 = 12
  // left out.
  expect(lines.filter((line) => line.startsWith('• '))).toHaveLength(81)
  expect(lines).toContain('• …and 12 more')
  expect(lines).toContain('Besides, it has 1 file of other kinds.')
})
