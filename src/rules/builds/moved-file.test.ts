/*
 * One small project, shared by the rows and never altered, is put through afterMove under
 * different renames. The result is compared whole, so a text that changes without need fails just
 * like a link that was forgotten. movedTo is tested apart, as it only works out the new path.
 */
import { expect, test } from 'vitest'
import { afterMove, movedTo } from '#rules/builds/moved-file'
import { expectLittleWork } from '../../../tests/support/hostile'

test.each([
  ['css/main.css', 'style', 'css/style.css'],
  ['css/main.css', 'style.scss', 'css/style.scss'],
  ['css/main.css', 'styles/main.css', 'styles/main.css'],
  ['LICENSE', 'COPYING', 'COPYING'],
])('%s that is to be called "%s" stands at %s', (from, name, to) => {
  expect(movedTo(from, name)).toBe(to)
})

const page = '<link href="css/main.css?v=2"><a href="about.html">main.css</a><script src="./js/app.js"></script>'
/**
 * Some of these must stay as they are: class="main" and 'math' have neither a dot nor a slash, so
 * they are not taken for paths, and the comment in dark.css has no quotes or brackets.
 */
const files = new Map([
  ['index.html', page],
  ['about.html', '<link href="/css/main.css"><p class="main">main</p>'],
  ['css/main.css', '@import "./dark.css"; body { background: url(../sky.png) }'],
  ['css/dark.css', '/* see main.css */'],
  ['js/app.js', "import { add } from './math'\nimport { t } from 'math'"],
  ['js/math.js', 'export const add = 1'],
  ['tool/run.py', 'import steps\nfrom steps import go\nsteps.go()'],
  ['tool/steps.py', 'def go(): pass'],
  ['sky.png', ''],
])

// A new folder also changes what the moved file itself refers to: from the top, "../sky.png"
// becomes "./sky.png". Within the same folder its text stays, so it is not in the result.
test.each<[string, string, Record<string, string>]>([
  [
    'css/main.css',
    'css/style.css',
    {
      'index.html': page.replace('css/main.css?', 'css/style.css?'),
      'about.html': '<link href="/css/style.css"><p class="main">main</p>',
    },
  ],
  [
    'css/main.css',
    'main.css',
    {
      'index.html': page.replace('css/main.css?', 'main.css?'),
      'about.html': '<link href="/main.css"><p class="main">main</p>',
      'main.css': '@import "./css/dark.css"; body { background: url(./sky.png) }',
    },
  ],
  ['js/math.js', 'js/sums.js', { 'js/app.js': "import { add } from './sums'\nimport { t } from 'math'" }],
  ['tool/steps.py', 'tool/moves.py', { 'tool/run.py': 'import moves as steps\nfrom moves import go\nsteps.go()' }],
])('what led to %s leads to %s, and nothing else changes', (from, to, changed) => {
  expect(Object.fromEntries(afterMove(files, from, to))).toEqual(changed)
})

test('a file that holds long data is gone through at once', () => {
  // The name "logo" in the text keeps the file from being skipped early, so the pattern really
  // meets the 200,000 characters.
  const data = new Map([
    ['data.js', `const logo = "${'ab-_'.repeat(50_000)}="`],
    ['logo.svg', '<svg/>'],
  ])
  expectLittleWork(() => expect(afterMove(data, 'logo.svg', 'sign.svg').size).toBe(0))
})
