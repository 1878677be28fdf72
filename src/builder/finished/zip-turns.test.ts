/*
 * Checks the listing of an archive's contents, for a small and a large project.
 */
import { expect, test } from 'vitest'
import { zipListReply40 } from '#builder/finished/zip-list'

const list = (paths: readonly string[]) =>
  zipListReply40({ name: 'shop.zip', files: new Map(paths.map((path) => [path, ''])), others: ['shop/logo.png'] })

test('the list leaves out the folder around it all, and shows each file of a small project', () => {
  expect(list(['shop/main.py', 'shop/a/b/x.py']).split('\n').slice(0, 6)).toEqual([
    '**shop.zip** has 3 files:',
    '',
    '- **a/**',
    '  - **b/**',
    '    - x.py',
    '- logo.png',
  ])
})

test('of a large one it shows what fits a screen, and counts the rest', () => {
  const many = Array.from({ length: 400 }, (_, n) => `shop/src/${n % 8}/${n}.py`)
  const lines = list(['shop/main.py', ...many]).split('\n')
  expect(lines.length).toBeLessThan(40)
  // Root, src and one opened folder take 3 + 8 + 13 = 24 lines. A second would make 37, above 32,
  // so this one is only counted.
  expect(lines).toContain('  - **3/** · 50 files')
})
