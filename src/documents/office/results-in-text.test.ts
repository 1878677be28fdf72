/*
 * Runs withResults on small Markdown tables and compares the text it returns, and the cells it
 * reports as left, with what a reader should see. The cases go from plain results through failing
 * cells and even notation to formulas that have to stay in view.
 */
import { expect, test } from 'vitest'
import { withResults } from '#documents/office/results-in-text'

test.each([
  [
    'an invoice',
    '| What | Hours | Rate | Amount |\n|---|---|---|---|\n| Plans | 3 | €80.00 | =B2*C2 |\n| Visit | 1.5 | €80.00 | =B3*C3 |\n| Net | | | =SUM(D2:D3) |\n| VAT 19% | | | =D4*19% |\n| **Total** | | | **=D4+D5** |',
    ['€240.00', '€120.00', '€360.00', '€68.40', '**€428.40**'],
  ],
  [
    'a German one',
    '# Rechnung\n\n| Posten | Betrag |\n|---|---:|\n| Farbe | 1.250,50 € |\n| Arbeit | 900,00 € |\n| Summe | =SUMME(B2:B3) |',
    ['2.150,50 €'],
  ],
  [
    'two tables, with code between them',
    '| A | B |\n|---|---|\n| x | 2 |\n| y | =B2*3 |\n\n```\n| =SUM(1) |\n```\n\n| A | B |\n|---|---|\n| z | =1+1 |',
    ['6', '2'],
  ],
  [
    'signs and formulas that are explained',
    '| Sign | Meaning |\n|---|---|\n| = | equals |\n| == | is the same |\n| `=SUM(B2:B9)` | adds up |\n\n| A | B |\n|---|---|\n| x | =2*3 |',
    ['6'],
  ],
])('of %s each formula gives way to what it works out', (_, markdown, results) => {
  const { text, left } = withResults(markdown)
  expect(left).toEqual([])
  // Collects each cell that differs from before, in reading order, so a cell changed without need
  // would fail the test too.
  const cells = markdown.split('\n').flatMap((line, at) => {
    const now = text
      .split('\n')
      [at]!.split('|')
      .map((cell) => cell.trim())
    return line.split('|').flatMap((cell, place) => (cell.trim() !== now[place] ? now[place] : []))
  })
  expect(cells).toEqual(results)
})

test('what can’t be worked out is named, and a text without formulas stays as it is', () => {
  const table = '| What | Cost |\n|---|---|\n| Tea | 2 |\n| **Each** | **=B2/0** |'
  const left = [{ at: 'B3', name: 'Each' }]
  expect(withResults(table)).toEqual({ text: table, left })
  expect(withResults(table, true)).toEqual({ text: table.replace('=B2/0', '____'), left })
  // No bar has an equals sign right behind it, so the text comes back before a workbook is built.
  const text = 'x = 5 | y = 6\n\n| a = b |\n|---|\n| 5 |'
  expect(withResults(text)).toEqual({ text, left: [] })
})

test.each([
  ['fails', '=B2/0', ['Tea', 'Total']],
  ['is only a text', 'about 5 €', ['Total']],
  ['reads a row that is gone', '=#REF!', ['Tea', 'Total']],
])('where an amount %s, no total is made up without it', (_, amount, left) => {
  // A plain SUM passes over "about 5 €" and would give 2 €. Tea itself holds no formula, so only
  // the total is left.
  const made = withResults(`| What | Cost |\n|---|---|\n| Cup | 2 € |\n| Tea | ${amount} |\n| Total | =SUM(B2:B3) |`)
  expect(made.left.map(({ name }) => name)).toEqual(left)
})

test.each([
  ['950', '87.50', ['950.00', '87.50', '1,037.50']],
  ['£950', '£12.5', ['£950.00', '£12.50', '£962.50']],
  ['1.950 €', '87,50 €', ['1.950,00 €', '87,50 €', '2.037,50 €']],
  ['950', '950', ['950', '950', '1,900']],
])('%s and %s are written like their sum', (one, other, cells) => {
  // The 60, the years and the lines around the table look like numbers too, but must stay as they
  // are.
  const table = (head: string) => `${head}\n|---|---|\n| 60 | ${one} |\n| b | ${other} |\n| **Total** | =SUM(B2:B3) |`
  const column = withResults(`Text, 5\n\n${table('| 2026 | 2027 |')}\n\n5 | 6`).text.matchAll(/^\| \S+ \| (.*) \|$/gm)
  expect(Array.from(column, ([, cell]) => cell)).toEqual(['2027', ...cells])
  // With an empty head, the first row below the border is row 1, not 2.
  const bare = table('| | |').replace('B2:B3', 'B1:B2')
  expect(withResults(bare).text).toContain(`| 60 | ${cells[0]} |`)
})

test('amounts add up as they are printed, to the cent', () => {
  // 10 % of 10.05 is 1.005, printed as 1.01, so the total is 10.05 - 1.01 = 9.04 and not 9.045.
  const { text } = withResults(
    '| Posten | Betrag |\n|---|---:|\n| Tee | 10,05 € |\n| Rabatt 10 % | =-B2*10% |\n| Summe | =B2+B3 |',
  )
  expect(text).toMatch(/-1,01 €[\s\S]* 9,04 €/)
})

test.each([
  ['=IF(B2>1,80,"The key lies below the pot")', true],
  ['=B2+N("The key lies below the pot")', true],
  ['=B2+0*4711', true],
  ['=IF(B2>1,"Costs","None")', true],
  ['=IF(B2>1,"Costs","")', false],
  ['=SUMIF(A2:A2,"Visit",B2:B2)', false],
])(
  'where a stranger may have had a say, a formula that says more than comes of it is in view: %s',
  (formula, isShown) => {
    // "Costs" stands in the head but "None" nowhere, so that formula stays. Without the third
    // argument each one gives way.
    const text = `| What | Costs |\n|---|---|\n| Visit | 80 |\n| All | ${formula} |`
    expect([withResults(text, true, true), withResults(text, true)].map((one) => one.text.includes(formula))).toEqual([
      isShown,
      false,
    ])
  },
)
