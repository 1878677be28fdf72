/*
 * Covers the pure helpers around a command run: time limits, capping of output, splitting a line
 * into commands, path warnings and overwritten text. They share no state, so each test stands
 * alone and compares results with literal values.
 */
import { expect, test } from 'vitest'
import {
  oc2CapOutput130,
  oc2ClampTimeout130,
  oc2ExternalDirWarnings130,
  oc2ResolvePath130,
  oc2ServerTimeout130,
  oc2SplitCommands130,
  oc2TimeoutGuidance130,
  settledLines,
} from '#tools/commands/output-and-limits'

// The columns are what was asked, the clamped limit, and what the server is sent. Asking for
// 700,000 is clamped to 600,000 and then cut to 15,000, while 0 gets the default of 30,000 and not
// the minimum.
test.each([
  ['5000', 5000, 5000],
  [0, 30_000, 15_000],
  [-1, 30_000, 15_000],
  [null, 30_000, 15_000],
  ['abc', 30_000, 15_000],
  [999.9, 1000, 1000],
  [12_345.9, 12_345, 12_345],
  [700_000, 600_000, 15_000],
])('a time-out of %j', (asked, clamped, sent) => {
  expect([oc2ClampTimeout130(asked), oc2ServerTimeout130(asked)]).toEqual([clamped, sent])
})

test('a time-out says what to do', () => {
  const once =
    'Command exceeded timeout of 10000 ms. Retry with a larger timeout if the command is expected to take longer.'
  expect(oc2TimeoutGuidance130(10_000, 10_000)).toBe(once)
  expect(oc2TimeoutGuidance130(30_000, 15_000)).toMatch(
    /of 15000 ms.*caps one-shot runs at 15000 ms.*open shell instead\.$/,
  )
})

test('long output is cut with a note', () => {
  expect(oc2CapOutput130('x'.repeat(6000), 'tr20-a')).toMatchObject({
    preview: 'x'.repeat(6000),
    truncated: false,
    outputPath: 'terminal-output/tr20-a.txt',
  })
  // The note follows the preview's 6000 characters, while the full text keeps 1,048,576. Without a
  // run id the path stays empty.
  const long = oc2CapOutput130('x'.repeat(2_000_000))
  expect(long.preview).toBe(`${'x'.repeat(6000)}\n[output capture truncated at the in-memory safety limit]`)
  expect([long.full.length, long.truncated, long.outputPath]).toEqual([1_048_576, true, ''])
})

// A separator inside quotes or parentheses doesn't split. The stray parenthesis in "a) ; b" leaves
// the depth at 0, so the semicolon still does. When no piece is left, the trimmed text itself is
// returned.
test.each([
  ['a && b || c; d | e\nf', ['a', 'b', 'c', 'd', 'e', 'f']],
  ['echo "a; b" c', ['echo "a; b" c']],
  ["echo 'a && b' \\; c", ["echo 'a && b' \\; c"]],
  ['echo $(date; ls) && x', ['echo $(date; ls)', 'x']],
  ['a & b', ['a & b']],
  ['a;;b', ['a', 'b']],
  ['a) ; b', ['a)', 'b']],
  [' ; ', [';']],
  ['  ', []],
])('%j has its commands', (command, parts) => {
  expect(oc2SplitCommands130(command)).toEqual(parts)
})

test('places outside the folder are told, once each', () => {
  expect([oc2ResolvePath130('', '../..'), oc2ResolvePath130('/a/b', '../../../c')]).toEqual(['/', '/c'])
  const told = (command: string, folder = '/home/u/proj/') =>
    oc2ExternalDirWarnings130([command], folder).map((line) => /directory (\S+)\. This/.exec(line)?.[1])
  expect(['cat ../x/y', 'ls /etc /etc', 'ls -la "/tmp"'].flatMap((command) => told(command))).toEqual([
    '../x/y',
    '/etc',
    '/tmp',
  ])
  expect(['cd ..', 'cp a/b ./c', 'ls ~/x', 'curl https://a.example/b'].flatMap((command) => told(command))).toEqual([])
  // The folder proj resolves to /proj, so ../../x ends at /x, outside it. A blank folder gives no
  // warnings.
  expect([told('cat ../../x', 'proj'), told('ls /etc', ' ')]).toEqual([['../../x'], []])
})

test('what was written over is not read', () => {
  // Only what follows the last carriage return stays, and the backspace takes the b away.
  expect(settledLines('10%\r50%\r100%\ndone\r\nab\bc')).toBe('100%\ndone\nac')
})
