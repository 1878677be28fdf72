/*
 * Feeds build output to classifyBuildError and checks the class, the place and the one-line label,
 * then times it on awkward text. The rows also pin precedence: a time-out is no error unless the
 * text mentions one as well.
 */
import { expect, test } from 'vitest'
import { classifyBuildError } from '#operations/rules/file-errors'
import { expectQuick } from '../../tests/support/hostile'

test.each([
  [
    'Traceback:\n  File "app.py", line 3\n    x =\nSyntaxError: invalid syntax',
    ['syntax_error', 'app.py', 3],
    /^syntax error — app\.py:3: Traceback: File "app\.py", line 3 x = SyntaxError/,
  ],
  ['src/a-b/main.ts:12:4 Cannot find module x', ['import_error', 'src/a-b/main.ts', 12], /^import error — src/],
  ['npm ERR! code E1\nnpm ERR! 404 Not Found', ['dependency_error', '', 0], /^dependency error: npm ERR!/],
  ['npm ERR! code\n404', ['runtime_error', '', 0], /^runtime error: npm ERR! code 404$/],
  ['request timed out', ['none', '', 0], /^timed out \(not an error\)$/],
  ['Error: request timed out', ['runtime_error', '', 0], /^runtime error: Error: request timed out$/],
  [' \n', ['none', '', 0], /^no output$/],
  ['x'.repeat(500), ['runtime_error', '', 0], /^runtime error: x{120}$/],
])('build output "%s"', (output, [kind, file, line], label) => {
  // Class, file and line must match exactly, the label only its pattern, since it goes on with the
  // flattened output.
  expect(classifyBuildError(output)).toEqual({ kind, file, line, label: expect.stringMatching(label) })
})

test('hostile text takes no time', () => {
  // These fragments begin what the patterns look for and never complete it.
  expectQuick(classifyBuildError, ['ERR! ', 'ERR!', 'File "', 'File "a.py', 'time ', 'a.js', 'a.js:'])
})
