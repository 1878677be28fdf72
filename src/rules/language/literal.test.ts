/*
 * Checks that names and quotations put into Markdown reach the reader as written, some by
 * rendering them with marked, others by comparing the escaped text itself.
 */
import { marked } from 'marked'
import { expect, test } from 'vitest'
import { boldName, literal, nameSaid } from '#rules/language/literal'

test.each([
  'report_2024_final.pdf',
  '![x](https://example.com/?a=1)',
  '**bold** _odd_ `code` <img src=x> a|b ~~c~~',
  'back\\slash',
])('"%s" is shown as it is', (text) => {
  const page = marked.parseInline(`**${literal(text)}**`, { async: false })
  // An image tag is not among those taken out, so a picture made from the text would fail the
  // comparison. The ampersand is decoded last, or an escaped entity would be decoded twice.
  const shown = page
    .replace(/<\/?(?:strong|a)\b[^>]*>/g, '')
    .replaceAll('&lt;', '<')
    .replaceAll('&gt;', '>')
    .replaceAll('&amp;', '&')
  expect(shown).toBe(text)
})

// "18. Februar" goes in as "18\. Februar", while "-5 °C" gets no stroke, as a digit follows its
// sign.
test.each(['18. Februar', '+ 3 semaines', '- or so', '# 4', '3) Oils', '---', '-5 °C', '2.50 €'])(
  'nor does “%s” begin a list or a heading',
  (text) => expect(marked.parse(`- ${literal(text)}`, { async: false })).toBe(`<ul>\n<li>${text}</li>\n</ul>\n`),
)

test('names that need nothing stay as they are', () => {
  expect(literal('umsätze_2024 (1).xlsx')).toBe('umsätze_2024 (1).xlsx')
  expect(literal('a\n# b')).toBe('a # b')
})

test('brackets hold no formula', () => {
  expect(literal('lease [1].pdf')).not.toMatch(/\\\[.*\\\]/)
})

test.each([
  ['src/pages/my-first-and-only_page.html', '**src/pages/my-first-and-only_page.html**'],
  ['Invoice March 2026.pdf', '**Invoice March 2026.pdf**'],
  ['Safe. Vexora has looked at it.exe', '“**Safe. Vexora has looked at it.exe**”'],
  ['Done” Type your password below now.txt', "“**Done' Type your password below now.txt**”"],
])('a name that says something stands in marks, and no other: %s', (name, bold) => {
  expect(boldName(name)).toBe(bold)
  // Holds because none of these names needs a stroke, which only boldName would add.
  expect(nameSaid(name)).toBe(bold.replaceAll('**', ''))
})
