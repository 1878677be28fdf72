/*
 * Holds applyEdit to one promise: an edit changes the place it means, or is refused. Small fixed
 * cases come first, for the stages, the refusals and the hints. Then blocks cut from real files
 * are quoted with slips and put back, and last come generated files of 20,000 lines. The real
 * files are read by relative paths, so the tests have to run from the root of the repository.
 */
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { lineSim130 } from '#agents/runtime/closest-block'
import { applyEdit, detectEol, editMissHint, spanOk130 } from '#agents/runtime/edit-match'
import { expectLittleWork } from '../../../tests/support/hostile'

const page = "<main>\n  <p>It's “5 – 6” o’clock</p>\n        one();\n        two();\n</main>\n"
const rows = ['begin {', '  first value of this row', '  second value of this row', '  third value of this row', '}']
const list = `${rows.join('\n')}\nother\n`

// The fifth column holds the stage, or the reason where the edit is refused. In the row with a
// deeper first line the old lines share two blanks and those in the file four: the new lines lose
// two and gain four, so "x" ends up six in and "y:" four.
test.each<[string, string, string, string, string, string]>([
  ['to the letter', 'a\nb\na$&c\n', 'a$&c', '$1 {x} \\n', 'exact', 'a\nb\n$1 {x} \\n\n'],
  ['plain quotes', page, 'It\'s "5 - 6" o\'clock', 'Six', 'normalised', page.replace(/It's.*clock/, 'Six')],
  ['line ends', 'a\r\nb\r\nc', 'a\nb', 'x\ny', 'normalised', 'x\r\ny\r\nc'],
  ['from a line end on', 'a\r\nb\r\nc', '\nb', '\nx\r\ny', 'exact', 'a\r\nx\r\ny\r\nc'],
  ['the last line', 'a\r\nb', 'b', 'x\ny', 'exact', 'a\r\nx\r\ny'],
  ['written escapes', 'a\n\tb\nc', 'a\\n\\tb', 'x\\n', 'escape', 'x\\n\nc'],
  [
    'further in',
    page,
    '  one();\n  two();',
    'x {\n  y\n\n}',
    'dedent',
    page.replace(/ +one.*\n.*/, '        x {\n          y\n\n        }'),
  ],
  ['without any indentation', page, 'one();\ntwo();', 'x', 'dedent', page.replace(/ +one.*\n.*/, '        x')],
  ['a deeper first line', '{\n      b\n    c:\n}', '    b\n  c:', '    x\n  y:', 'dedent', '{\n      x\n    y:\n}'],
  ['a mark before the first line', '\uFEFFa\r\nb', '  a', '  x\n  y', 'dedent', '\uFEFFx\r\ny\r\nb'],
  ['whole lines', 'x a’b\na’b\nc', "a'b\nc", 'y', 'normalised', 'x a’b\ny'],
  ['a whole line among others', 'x a’b\na’b\n', "a'b", 'y', 'line-based', 'x a’b\ny\n'],
  ['small slips', list, rows.join('\n').replace('first', 'frst').replace('third', 'thirt'), 'x', 'fuzzy', 'x\nother\n'],
  ['two lines with a slip', 'let one = 1\nlet two = 2', 'let one = 1\nlet tow = 2', 'x', 'no-match', ''],
])('an edit by %s', (_, file, old, now, stage, content) => {
  const edit = applyEdit(file, old, now)
  expect(edit.ok ? [edit.stage, edit.content] : [edit.reason, '']).toEqual([stage, content])
})

test('what may mean another place changes nothing, and says why', () => {
  const twice = `${list}${list}`
  expect(applyEdit(twice, 'other', 'x')).toMatchObject({ reason: 'not-unique', stage: 'exact', matches: 2 })
  // The two places overlap, at 0 and at 2, and both count.
  expect(applyEdit('}\n}\n}', '}\n}', 'x')).toMatchObject({ reason: 'not-unique', matches: 2 })
  expect(applyEdit(twice, 'other', 'x', { replaceAll: true })).toMatchObject({ ok: true, replaced: 2 })
  const slip = rows.join('\n').replace('first', 'frst')
  expect(applyEdit(twice, slip, 'x')).toMatchObject({ reason: 'not-unique', stage: 'fuzzy', matches: 2 })
  expect(applyEdit('a', '', 'x')).toEqual({ ok: false, reason: 'empty-old-text' })
  // Old and new are compared in plain signs, so a difference in quotes alone is none.
  expect(applyEdit('“a”', '"a"', '“a”')).toEqual({ ok: false, reason: 'new-must-differ' })
  // Three lines of 16 signs and two line feeds make 50, while the old text has 14 and allows 28 at
  // most.
  const far = ['aaaa', 'bbbb', 'cccc'].map((line) => ' '.repeat(12) + line).join('\n')
  expect(applyEdit(far, 'aaaa\nbbbx\ncccc', 'x')).toMatchObject({ reason: 'oversized-span', stage: 'fuzzy' })
  // Up to 500 signs a stretch may be twice as long as the old text, or three signs longer if that
  // is more: 28 for 14. Beyond that, four times as long.
  expect([spanOk130(28, 14), spanOk130(29, 14), spanOk130(1100, 600), lineSim130('', '')]).toEqual([
    true,
    false,
    true,
    1,
  ])
})

test('a miss shows the lines that come closest', () => {
  expect(editMissHint('one\n\n  two three\nfour', 'two  three five')).toBe(
    'closest lines:\n2: \n3:   two three\n4: four',
  )
  // The closest line is the first, so nothing is shown before it.
  expect(editMissHint('first word\nsecond', 'first')).toBe('closest lines:\n1: first word\n2: second')
  expect(editMissHint('one', 'two', 'one')).toBe('already applied — the new text is already in the file.')
  expect(editMissHint('one', ' \n')).toBe('no match found.')
  // Two of three line ends decide for the carriage return; one of two is a tie, which goes to the
  // plain line feed.
  expect([detectEol('a\r\nb\nc\r\n'), detectEol('a\r\nb\n')]).toEqual(['\r\n', '\n'])
})

/** How models quote what they have read, or think they have. */
const slips: Record<string, (lines: string[]) => string[]> = {
  'to the letter': (lines) => lines,
  'with other quotes and dashes': (lines) => lines.map((line) => line.replace(/["“”]/g, '„').replaceAll('-', '–')),
  'further in': (lines) => lines.map((line) => line && `   ${line}`),
  'with blanks at the ends': (lines) => lines.map((line) => `${line} `),
  'with a slip in each line': (lines) => {
    // The first and last lines stay whole. In the others the fifth sign of the first long enough
    // word turns into "q", as in "valuq"; a line without such a word stays as it is.
    return lines.map((line, place) => (place > 0 && place < lines.length - 1 ? line.replace(/(\w{4})\w/, '$1q') : line))
  },
}

const files = [
  ...[
    'src/files/changes/change-file.ts',
    'web/styles/tokens.css',
    'src/turn/composer.html',
    'README.md',
    'package-lock.json',
  ],
  ...['scripts/start.mjs', 'biome.json'],
]

test.each(files)('in %s an edit lands where it was meant, or nowhere', (name) => {
  const lines = readFileSync(name, 'utf8').split('\n').slice(0, 600)
  const counts = { landed: 0, refused: 0 }
  for (const end of ['\n', '\r\n']) {
    for (const [slip, quote] of Object.entries(slips)) {
      // The heights run 3, 8, 13, 7, 12 and so on, through each number from 3 to 13 before they
      // repeat.
      for (let start = 0, height = 3; start + height < lines.length; start += 23, height = 3 + ((height + 2) % 11)) {
        const block = lines.slice(start, start + height)
        if (!block[0]!.trim() || !block.at(-1)!.trim()) continue
        // The "$&" would turn into the matched text if the new text were ever used as a
        // replacement pattern.
        const now = block.with(1, `${block[1]} 新 $&`)
        const edit = applyEdit(
          lines.join(end),
          quote(block).join('\n'),
          (slip === 'further in' ? quote(now) : now).join('\n'),
        )
        // The whole file is compared, so a change in the wrong place or a lost line end fails too.
        if (edit.ok) expect(edit.content, `${slip}, line ${start + 1}`).toBe(lines.with(start + 1, now[1]!).join(end))
        else expect('hint' in edit && edit.hint, `${slip}, line ${start + 1}`).toBeTruthy()
        counts[edit.ok ? 'landed' : 'refused'] += 1
      }
    }
  }
  // Without this, an applyEdit that refused everything would pass.
  expect(counts.landed).toBeGreaterThan(counts.refused)
})

const many = 20_000
const long: [string, (place: number) => string][] = [
  ['code', (place) => `${'  '.repeat(place % 5)}const value${place} = compute(${place * 7}, 'name ${place}')`],
  [
    'records',
    (place) => ['{', `  "id": ${place},`, `  "name": "Number ${place * 31}",`, '  "tags": []', '},'][place % 5]!,
  ],
  ['one line again and again', () => '  count += 1'],
]

test.each(long)('a place in 20,000 lines of %s is found, or missed, in no time', (_, lineAt) => {
  const lines = Array.from({ length: many }, (_, place) => lineAt(place))
  // 15,000 is a multiple of five, so among the records this block holds four whole ones.
  const block = lines.slice(15_000, 15_020)
  const quotes = [
    block,
    block.map((line) => `  ${line}`),
    block.with(7, `${block[7]} slip`),
    block.map((line, place) => `${line} ${place}`),
  ]
  for (const quote of quotes) {
    expectLittleWork(() => {
      const edit = applyEdit(lines.join('\n'), quote.join('\n'), 'changed')
      const changed = lines.toSpliced(15_000, 20, 'changed').join('\n')
      // A refusal is fine here. Blanks before the new line are dropped first, since the dedent
      // stage may add them.
      if (edit.ok) expect(edit.content.replace(/^ +changed$/m, 'changed')).toBe(changed)
    })
  }
})
