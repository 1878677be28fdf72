/*
 * Checks that a patch lands exactly where its lines stand, or not at all. Most cases are tables
 * that go through applyPatch with a small map of files and compare the text, the diffs or the
 * reason for a refusal. The last test does the same with real files of the repository, read
 * relative to the working directory.
 */
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { applyPatch, parsePatch } from '#agents/runtime/patch'

const update = (path: string, ...lines: string[]) => [`--- ${path}`, '@@ update', ...lines].join('\n')

// Context settles which of two equal lines is meant: "c", "b" stands in "b, c, b" once, from place
// 1, so the second "b" changes. New lines take the line end found there: behind "a\r\nb" the "c"
// comes after "\r\n", and the file still ends without a break.
test.each([
  ['in place', 'a\nb\nc\n', [' a', '-b', '+x', '+y', ' c'], 'a\nx\ny\nc\n'],
  ['with the line ends of the file', 'a\r\nb\r\nc\r\n', ['-b', '+x'], 'a\r\nx\r\nc\r\n'],
  ['an empty line without its blank', 'a\n\nb\n', ['', ' a', '', '-b', '+x', ''], 'a\n\nx\n'],
  ['at the end of a file without a last line break', 'a\r\nb', [' b', '+c'], 'a\r\nb\r\nc'],
  ['only new lines', 'a\n', ['+b'], 'a\nb\n'],
  ['only new lines, no last line break', 'a', ['+b'], 'a\nb'],
  ['in an empty file', '', ['+b', '+c'], 'b\nc'],
  ['a line taken out', 'a\nb\nc', ['-b'], 'a\nc'],
  ['never a part of a line', 'ab\nb\n', ['-b', '+x'], 'ab\nx\n'],
  ['of two equal lines, the one behind "c"', 'b\nc\nb\n', [' c', '-b', '+x'], 'b\nc\nx\n'],
])('an update: %s', (_, before, lines, after) => {
  expect(applyPatch({ 'a.js': before }, update('a.js', ...lines))).toMatchObject({ ok: true, files: { 'a.js': after } })
})

// The last column is the first line the hunk looks for, not the one at fault: " c", " a" reports
// "c", though "c" does stand in the file.
test.each([
  ['twice there', update('a.js', '-b', '+x'), 'update-context-missing', 'a.js', 'b'],
  ['not in that order', update('a.js', ' c', ' a'), 'update-context-missing', 'a.js', 'c'],
  ['no such file', update('z.js', '+b'), 'update-missing', 'z.js', undefined],
  ['a new one that is there', '--- a.js\n@@ add\n+x', 'add-exists', 'a.js', undefined],
  ['gone already', '--- z.js\n@@ delete', 'delete-missing', 'z.js', undefined],
  ['moved nowhere', '--- a.js\n@@ move', 'move-missing-target', 'a.js', undefined],
  ['moved onto another', '--- a.js\n@@ move b.js', 'move-exists', 'a.js', undefined],
])('%s: nothing of the patch is done', (_, hunk, reason, path, line) => {
  const files = { 'a.js': 'a\nb\nb\nc', 'b.js': '' }
  const before = structuredClone(files)
  // A good hunk goes first, so that there is something to hold back when the second is refused.
  // Its diff is still reported, but the given files must equal the copy made before.
  const result = applyPatch(files, `--- n.js\n@@ add\n+new\n${hunk}`)
  const added = { path: 'n.js', kind: 'added', added: ['new'], removed: [] }
  expect(result).toEqual({ ok: false, reason, path, ...(line && { line }), diffs: [added] })
  expect(files).toEqual(before)
})

test('hunks build on each other, and a file may have any name', () => {
  const patch =
    '--- __proto__\r\n@@ add\r\n+a\r\n--- __proto__\r\n@@update\r\n@@ update\r\n-a\r\n+b\r\n--- __proto__\r\n@@ move src/c.js'
  const result = applyPatch({}, patch)
  expect(result).toMatchObject({ ok: true, files: { 'src/c.js': 'b' } })
  expect(result.diffs.map(({ kind, moveTo }) => moveTo ?? kind)).toEqual(['added', 'changed', 'src/c.js'])
})

// Blank lines outside a hunk are no error in themselves. A missing operation is noticed only after
// the whole patch is read, so that error comes last.
test.each([
  ['\n \n', ['empty patch: no hunks']],
  [
    'Here you are:\n@@ add\n--- a.js\n+x',
    ['line 1 outside any hunk', 'hunk at line 2 has no file header', 'hunk for a.js has no @@ operation'],
  ],
])('%j is no patch', (patch, errors) => {
  expect(parsePatch(patch)).toMatchObject({ ok: false, errors })
  expect(applyPatch({}, patch)).toMatchObject({ reason: 'parse-failed', errors, diffs: [] })
})

test.each(['src/files/changes/change-file.ts', 'web/styles/tokens.css', 'README.md'])(
  'in %s each hunk lands in its place',
  (name) => {
    const lines = readFileSync(name, 'utf8').split('\n')
    const counts = { landed: 0, refused: 0 }
    // Starts and stops far enough from both ends that the line above and the line below exist.
    for (let place = 2; place < lines.length - 4; place += 5) {
      const [above, line, below] = lines.slice(place - 1, place + 2) as [string, string, string]
      // "$&" would turn into the matched text if the new line were ever used as a replacement
      // string, so it has to arrive unchanged.
      const result = applyPatch(
        { a: lines.join('\n') },
        update('a', ` ${above}`, `-${line}`, `+${line}$&`, ` ${below}`),
      )
      if (result.ok) expect(result.files.a).toBe(lines.with(place, `${line}$&`).join('\n'))
      counts[result.ok ? 'landed' : 'refused'] += 1
    }
    // A refusal is right where the same three lines stand twice, but it must stay rare. This also
    // fails if nothing landed, as 0 is not greater than 0.
    expect(counts.landed).toBeGreaterThan(counts.refused * 10)
  },
)
