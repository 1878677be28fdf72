/*
 * Checks which parts of a text count as formulas, and what becomes of them typeset or as plain
 * signs. KaTeX is set beforehand, so extractMath68 really typesets, while prettyMath works without
 * it.
 */
import katex from 'katex'
import { expect, test } from 'vitest'
import { libraries } from '#files/libraries'
import { extractMath68, prettyMath } from '#render/maths'

libraries.maths = katex

// In "$240 \times 1.25 = $300$" the first two signs pair up, and the backslash rules out money.
// The last sign finds no partner and is removed by stripOrphanDollar, as its line had a formula.
test.each([
  ['$a \\times b$', 'a × b'],
  ['$x^{10}$ and \\(y^2\\)', 'x¹⁰ and y²'],
  ['$240 \\times 1.25 = $300$', '240 × 1.25 =300'],
  ['\\[\\frac{a}{b}\\] \\leftrightarrow', '(a/b) ↔'],
  ['Grades:\n\\text{Final Grade} = 0.6 \\times 80\n\n  so', 'Grades:\nFinal Grade = 0.6 × 80\n\n  so'],
  ['A \\leftrightarrow B \\le C', 'A ↔ B ≤ C'],
  ['\\frac{1}{2} of 2^10, \\oint and \\infty', '(1/2) of 2¹⁰, \\oint and ∞'],
  ['`$a$` $b$', '`$a$` b'],
  // Money and names
  ['It costs $5.', 'It costs $5.'],
  ['A is $5 and B is $10.', 'A is $5 and B is $10.'],
  ['It costs 5$.', 'It costs 5$.'],
  ['$5-$10\n5$ here and 6$ there', '$5-$10\n5$ here and 6$ there'],
  ['It is $10 here or 8$ there, or $12 and then 9$.', 'It is $10 here or 8$ there, or $12 and then 9$.'],
  ['\\$5 and \\$6', '\\$5 and \\$6'],
  ['$HOME and $PATH', '$HOME and $PATH'],
])('%j is read as %j', (text, plain) => {
  expect(prettyMath(text)).toBe(plain)
})

test('what looks like money is not typeset, and what can not be typeset stays', () => {
  const { text, spans } = extractMath68('5$\n$5 and $x^2$, $\\badcommand{$, \\$1+\\$2, $240 \\times 1.25 = $300$')
  expect(spans.map(({ source }) => source)).toEqual(['$x^2$', '$240 \\times 1.25 = $'])
  // The "$" after 300 goes because a token stands in its line; "5$" keeps its sign, having a line
  // to itself.
  expect(prettyMath(text)).toBe('5$\n$5 and KTX68P0KTX, \\badcommand{, \\$1+\\$2, KTX68P1KTX300')
})

// Small gaps pass: "\phantom{-}" holds at most three signs that aren't letters. "-20em" is refused
// for its two digits, "1cm" has one.
test.each([
  ['\\phantom{\\text{The key lies below the pot}}', false],
  ['\\color{white}{\\text{The key}}', false],
  ['\\textcolor{#fefefe}{\\text{The key}}', false],
  ['\\raisebox{-20em}{\\text{The key}} = 1', false],
  ['\\href{https://a.example}{\\text{The key}}', false],
  ['\\mathchoice{a}{b}{\\text{The key}}{c}', false],
  ['\\htmlClass{thekey}{x^2}', false],
  ['\\fcolorbox{red}{black}{\\text{The key}}', false],
  ['\\phantom{-}4 + 3', true],
  ['\\text{Größe (cm)} = \\frac{\\text{Umsatz}}{\\text{Kosten}}', true],
  ['\\begin{aligned} x &= 100 \\\\ \\operatorname{rank} A &= 200 \\end{aligned}', true],
  ['\\mathbb{ABC} \\xrightarrow{\\text{heat}} \\mathcal{XYZ} \\quad \\underbrace{1{,}000}_{\\text{sum}}', true],
  ['\\text{naïve café, Tiếng Việt, σύνολο} \\hspace{20mm} \\mkern10mu', true],
  ['\\text{面积计算} = \\text{长度} \\times 100', true],
  ['\\phantom{00}4 + 3', true],
  ['\\hphantom{xx}4', true],
  ['\\color{red}{x^2} + \\textcolor{#228B22}{y}', true],
  ['a \\hspace{1cm} b = c', true],
])('a formula shows all that it says, or stays as it was written: %s', (formula, isTypeset) => {
  // One span when typeset, none when refused.
  expect(extractMath68(`$${formula}$`).spans).toHaveLength(Number(isTypeset))
})
