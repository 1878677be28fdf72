/*
 * Checks that text formatted while it grows ends up the same as text formatted at once. An answer
 * is fed to growText in ever longer beginnings, and the resulting elements are compared by name
 * and words with what fmt makes of the whole. On the way, the first test also looks for raw signs
 * and for nodes that were needlessly replaced.
 */
import katex from 'katex'
import { expect, test } from 'vitest'
import { libraries } from '#files/libraries'
import { growText } from '#render/growing-text'
import { fmt } from '#render/markdown'

// Handed over directly, so formulas can be set from the first call on.
libraries.maths = katex

/**
 * Mixes the hard cases: a price beside a formula, a list point with a blank line inside, and prose
 * right after a closing fence.
 */
const answer = `## Three days in **Lisbon**

**Day one**

Take \`tram 28\`, see [the castle](https://castle.example) and pay $5 for $\\frac{a}{b}$.

1. Alfama

   its lanes
2. Belém

| Place | Hours |
|---|---|
| Tower | 10 to 17 |

$$
\\sigma = 1
$$

\`\`\`js
const a = 1

const b = 2
\`\`\`
Enjoy **every** bit.
`

/**
 * Runs of white space count as one space, since the two ways of formatting may differ there.
 */
const wordsOf = (element: Element) => element.textContent!.replace(/\s+/g, ' ').trim()

test('an answer is formatted from its first word, and what is finished stays', () => {
  const element = document.createElement('div')
  let first: ChildNode | null = null
  const raw = new Set<string>()
  for (let end = 1; end <= answer.length; end += 1) {
    growText(element, answer.slice(0, end))
    // By now the heading is finished, so this very node must still be first at the end.
    if (answer.slice(0, end).endsWith('Take `tram')) first = element.firstChild
    // Signs are looked for in a copy, because formulas and code may rightly contain them and are
    // taken out first. "$5" is allowed as a price.
    const prose = element.cloneNode(true) as HTMLElement
    for (const part of prose.querySelectorAll('.katex, .code-wrap')) part.remove()
    for (const sign of wordsOf(prose).match(/\*|#|`|\||\]\(|\\|\$(?!5)/g) ?? [])
      raw.add(`${sign} in ${wordsOf(prose).slice(-20)}`)
  }
  expect([...raw]).toEqual([])
  expect(element.firstChild).toBe(first)
  const whole = document.createElement('div')
  whole.innerHTML = fmt(answer).text
  const shape = (root: Element) =>
    Array.from(
      root.querySelectorAll('h2, strong, code, a, li, th, td, .katex-display, p'),
      (one) => `${one.localName}: ${wordsOf(one)}`,
    )
  expect(shape(element)).toEqual(shape(whole))
})

test('an answer that begins anew takes the place of the former one', () => {
  const element = document.createElement('div')
  growText(element, 'One\n\nTwo and three')
  growText(element, 'Four')
  expect(wordsOf(element)).toBe('Four')
  growText(element, '```\na\nb')
  // "b" grows to "bc" and "d" is new, so one line must change and one be added without touching
  // "a".
  growText(element, '```\na\nbc\nd')
  expect(Array.from(element.querySelectorAll('pre div'), (line) => line.textContent)).toEqual(['a\n', 'bc\n', 'd'])
})

/**
 * At over 30 characters a line, 150 lines make more than 4,500, past the 3,000 at which growText
 * starts to part an open block.
 */
const many = (line: (place: number) => string) => Array.from({ length: 150 }, (_, place) => line(place))

test.each([
  ['table', `| Place | Wait |\n|---|---:|\n${many((n) => `| Hall **${n}** of the fair | ${n} min |`).join('\n')}`],
  ['list', many((n) => `${n + 1}. Take the *ferry* to island ${n} at noon`).join('\n')],
  ['paragraph', many((n) => `**Sentence ${n}** has [a link](https://a.example/${n}), $5 and \`code\`.`).join(' ')],
  ['Chinese paragraph', many((n) => `第${n}句话很长，**说的是**北京的秋天和香山的红叶，还有颐和园的湖水。`).join('')],
])('a long %s is formatted piece by piece, and is one in the end', (_, block) => {
  const element = document.createElement('div')
  const text = `Before.\n\n${block}\n\nAfter it.\n\nThe end.`
  // The bound goes 40 beyond the length, so the last step takes in the whole text whatever its
  // length.
  for (let end = 40; end < text.length + 40; end += 40) growText(element, text.slice(0, end))
  const whole = document.createElement('div')
  whole.innerHTML = fmt(text).text
  const shape = (root: Element) =>
    Array.from(root.querySelectorAll('p, ol, li, table, tr, td, strong'), (one) => `${one.localName}: ${wordsOf(one)}`)
  expect(shape(element)).toEqual(shape(whole))
})
