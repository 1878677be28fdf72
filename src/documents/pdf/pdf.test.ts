/*
 * Tests the PDF writer from end to end: text or Markdown goes in, and the finished file is read
 * back as lines with their text and position on each page. Most checks compare words, so they hold
 * wherever a line breaks, and coordinates are checked where the layout itself matters. The
 * expected numbers follow from the margins and line distances of the writer and have to change
 * with them. Before each test, fetch is replaced by one that reads from the working directory.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { makePdf } from '#documents/make-pdf'
import { documentFrom } from '#documents/office/from-markdown'
import { markdownBlocks } from '#documents/pdf/blocks'
import { writeSheet } from '#documents/pdf/write-pdf'
import { linesOfPdf as read, wordsOfPdf as words } from '../../../tests/support/read-pdf'

beforeEach(() => {
  // The address is taken as a path below the directory in which the tests run, so these requests
  // need no server.
  vi.stubGlobal('fetch', async (address: string) => new Response(await readFile(join('.', address))))
  // Registered for each test, so the real fetch is back even after one that failed.
  onTestFinished(() => void vi.unstubAllGlobals())
})

test('a text becomes a PDF with its name above it, line by line, over as many pages as it needs', async () => {
  // Makes 52 lines. From y 92 in steps of 16 down to 770, the first page holds 43, which leaves 9
  // for the second.
  const text = ['Café “Zoë” – 5 €', '  indented', ...Array.from({ length: 50 }, (_, place) => `Line ${place}`)].join(
    '\n',
  )
  const made = await makePdf('weekly-report', text)
  expect(made!.filename).toBe('weekly-report.pdf')
  const [first, second, ...more] = await read(made!.blob)
  expect(first!.slice(0, 3)).toEqual([
    { text: 'weekly report', x: 48, y: 56 },
    { text: 'Café “Zoë” – 5 €', x: 48, y: 92 },
    expect.objectContaining({ text: expect.stringMatching(/indented$/) }),
  ])
  expect(first!.at(-1)!.y).toBeLessThanOrEqual(770)
  expect(second![0]).toMatchObject({ x: 48, y: 56 })
  // The footer stands 22 above the lower edge: 842 - 22 = 820.
  expect(second!.at(-1)).toMatchObject({ text: expect.stringMatching(/^Vexora · /), y: 820 })
  // Nothing in the rest means exactly two pages, and the footer is on the last one only.
  expect([more, words([first!]).some((line) => line.startsWith('Vexora ·'))]).toEqual([[], false])
  expect(words(await read((await makePdf('', ''))!.blob))).toContain('Vexora')
})

test('Greek and Russian are written in letters that the file brings along', async () => {
  const pages = await read(await writeSheet({ title: 'Отчёт', text: 'Привет, мир\nΚαλημέρα κόσμε ≥ 3' }))
  expect(words(pages)).toEqual(['Отчёт', 'Привет, мир', 'Καλημέρα κόσμε ≥ 3'])
})

test('signs that nothing here can draw are left out, and without its letters a text becomes no PDF', async () => {
  // Whether the space before the missing sign stays is left open.
  expect(words(await read(await writeSheet({ text: 'Party 🎉!' }))).join('')).toMatch(/^Party\s*!$/)
  expect(await writeSheet({ text: '你好' })).toBeNull()
})

test('Markdown is laid out, and its marks are gone', async () => {
  // Holds a heading, emphasis, a link, a nested list, a table with an entity and a code block, so
  // that the marks of each are seen to vanish.
  const text = `# Trains

Take the **night** train, see [the plan](https://trains.example/a).

1. Pack
2. Go
   - early

| From | To |
|---|---|
| Bern | Rome &amp; back |

\`\`\`
a  =  1
\`\`\``
  const lines = (await read(await writeSheet({ title: 'trains', text, isMarkdown: true }))).flat()
  expect(lines.map(({ text }) => text).join(' ')).toBe(
    'Trains Take the night train, see the plan. 1. Pack 2. Go • early From To Bern Rome & back a = 1',
  )
  // Looks at the end of a line only, since a marker may have been read together with its text.
  const place = (text: string) => lines.find((line) => line.text.endsWith(text))!
  expect(place('early').x).toBeGreaterThan(place('Go').x)
  // Cells of one row share a baseline.
  expect(place('Rome & back').y).toBe(place('Bern').y)
})

test('words that no line has room for are parted, and none is lost', async () => {
  // Over 300 letters without a space, far more than a line can take.
  const address = `https://files.example/${'abcdefghij'.repeat(30)}`
  const lines = words(await read(await writeSheet({ text: `See ${address} soon` })))
  expect(lines.length).toBeGreaterThan(2)
  // Spaces are taken out on both sides, because the breaks may fall anywhere.
  expect(lines.join('').replaceAll(' ', '')).toBe(`See${address}soon`)
})

test('of a cell that is longer than a page nothing runs out of it, and words of wide tables stay whole', async () => {
  const said = Array.from({ length: 900 }, (_, place) => `word${place}`)
  const months = ['Item', 'January', 'February', 'March', 'April', 'September', 'October', 'November', 'December']
  const wide = `|${months.join('|')}|\n|${'-|'.repeat(9)}\n|${'1|'.repeat(9)}`
  // The first cell of 900 words has to go on over the page, next to one that ends much sooner.
  const text = `| A | B | C |\n|-|-|-|\n| x | ${said.join(' ')} | ${said.slice(0, 200).join(' ')} |\n| y | end | z |`
  const pages = await read(await writeSheet({ text, isMarkdown: true }))
  expect(pages.length).toBeGreaterThan(1)
  const all = words(pages).join(' ')
  // The lookahead keeps "word1" from being found in "word10".
  expect(said.filter((word) => !new RegExp(`${word}(?!\\d)`).test(all))).toEqual([])
  expect(pages.flat().filter(({ y }) => y > 790 && y < 800)).toEqual([])
  // Words of a cell may go a little below the last line of plain text at 770, but have to stay
  // above 785.
  expect(Math.max(...pages.flat().flatMap(({ text, y }) => (text.includes('word') ? y : [])))).toBeLessThan(785)
  const [page] = await read(await writeSheet({ text: wide, isMarkdown: true }))
  expect(words([page!]).join(' ')).toContain(months.join(' '))
})

test('formulas and notes of an answer are written out on paper, and prices and code stay', () => {
  // Mixes formulas with dollar signs that are prices and with code that looks like a formula, so
  // that a greedy reading would show.
  const text =
    'He found $E = mc^2$[^b] in 1905, for $5 or $6.\n\n$$\\frac{a}{b} = \\sqrt{x_{12}}$$\n\n`$a^2$[^b]`\n\n[^b]: In *Bern*'
  // Blocks other than text are shown by their kind, which is how the rule above the notes appears
  // as "rule".
  const said = markdownBlocks(text).map((block) =>
    block.kind === 'text' ? block.spans.map((span) => span.text).join('') : block.kind,
  )
  expect(said).toEqual([
    ...['He found E = mc²[1] in 1905, for $5 or $6.', '(a/b) = √(x₁₂)', '$a^2$[^b]', 'rule', '[1] In Bern'],
  ])
})

test('a table of many columns has a page that is wide enough for its words', async () => {
  const head = Array.from({ length: 16 }, (_, column) => `Nachtschicht${column}`)
  const table = [head, head.map(() => '---'), head].map((cells) => `| ${cells.join(' | ')} |`).join('\n')
  const pages = await read(await writeSheet({ text: table, isMarkdown: true }))
  // The same words serve as head and as row, so they are expected twice, none of them parted.
  expect(words(pages)).toEqual([...head, ...head])
  // 842 is the longer side of A4, so a word that begins beyond it proves a wider page.
  expect(Math.max(...pages.flat().map(({ x }) => x))).toBeGreaterThan(842)
})

// Each case has the text, its printed lines and whether room to sign is expected. The last four
// look like a closing with a name but aren't one, or already have a line to sign on.
test.each([
  ['Kind regards,\n\nAnn Lee', 'Kind regards,|Ann Lee', true],
  ['Mit freundlichen Grüßen\nAnn Lee\nGärtnerin', 'Mit freundlichen Grüßen|Ann Lee|Gärtnerin', true],
  ['Atentamente,\n\n[Your Name]', 'Atentamente,|[Your Name]', true],
  [
    'Je vous prie d’agréer, Madame, mes salutations distinguées.\n\nAnn Lee',
    'Je vous prie d’agréer, Madame, mes salutations distinguées.|Ann Lee',
    true,
  ],
  ['I loved her truly\nMad with joy', 'I loved her truly|Mad with joy', false],
  ['Viele Grüße\n\nMit freundlichen Grüßen', 'Viele Grüße|Mit freundlichen Grüßen', false],
  ['She sends her regards\n\nThen the garden closes.', 'She sends her regards|Then the garden closes.', false],
  ['Kind regards,\n\nSignature: ____', 'Kind regards,|Signature:', false],
])('%j leaves room for a signature: %s', async (text, lines, hasRoom) => {
  const written = (await read(await writeSheet({ text, isMarkdown: true }))).flat()
  expect(words([written]).join('|')).toBe(lines)
  // Ordinary paragraphs begin 24 apart, a line of 16 and a distance of 8, so more than 50 can only
  // come from added room.
  expect(written[1]!.y - written[0]!.y > 50).toBe(hasRoom)
  // The office document has to decide the same way. There the room shows as empty lines within the
  // first block.
  expect(String(documentFrom(text, '').blocks![0]!.text).includes('\n\n\n')).toBe(hasRoom)
})
