/*
 * Runs hostile texts through fmt and sanitiseMarkup and inspects the resulting markup. The dangers
 * helper parses it and returns one string for each element or attribute that its lists do not
 * allow, so an empty list means a pass. The later tests feed in formulas and tables that are short
 * to write but could grow enormously, and put a bound on the output.
 */
import katex from 'katex'
import { expect, test } from 'vitest'
import { libraries } from '#files/libraries'
import { fmt } from '#render/markdown'
import { sanitiseMarkup } from '#render/sanitise'
import { attacks } from '../../tests/support/attacks'
import { expectLittleWork } from '../../tests/support/hostile'

libraries.maths = katex

/**
 * Element names accepted outside formulas; a new kind of element in the output has to be added
 * here or it counts as a danger.
 */
const elements = new Set(
  [
    'h1 h2 h3 h4 h5 h6 p br hr blockquote ul ol li pre div table thead tbody tr th td input button img a strong em',
    'del u code sup span',
  ].flatMap((names) => names.split(' ')),
)
const attributes = new Set(
  [
    'href target rel title id class dir align start type checked disabled src alt loading ',
    'data-picture data-from data-vexora-connect74 aria-hidden aria-label',
  ].flatMap((names) => names.split(' ')),
)

/** Everything in the markup that could run, load or lead elsewhere. Formulas are typeset with styles and MathML. */
function dangers(markup: string): string[] {
  // A document from DOMParser is inert: its scripts do not run while the markup is inspected.
  const page = new DOMParser().parseFromString(markup, 'text/html')
  return Array.from(page.body.querySelectorAll('*')).flatMap((element) => {
    // Since closest starts at the element itself, the .katex wrapper is already judged by the
    // formula rules.
    const inFormula = element.closest('.katex')
    const found: string[] = []
    const name = element.localName
    const known = inFormula ? /^(?:span|math|m\w+|semantics|annotation|svg|path|line|img)$/ : null
    // Inside a formula the test gives true or false, so the general list is not consulted and a
    // <p> there is reported. Outside, known is null and the list decides.
    if (!(known?.test(name) ?? elements.has(name))) found.push(`<${name}>`)
    for (const { name: attribute, value } of element.attributes) {
      const isLink =
        attribute === 'href' && !/^(?:https?:|mailto:|#|\/|vexora:\/\/(?:models|connect\?service=[\w-]+)$)/.test(value)
      // A relative address resolves to the page's own origin and passes; a picture on any other
      // host is reported.
      const isPicture =
        name === 'img' &&
        attribute === 'src' &&
        !/^data:image\//.test(value) &&
        new URL(value, location.href).origin !== location.origin
      // In a formula the name and value are tested as one string, so "style background:url(x)" is
      // caught by its value, and "onclick" by its beginning.
      const isUnknown = inFormula ? /^on|href|src|url\(/i.test(`${attribute} ${value}`) : !attributes.has(attribute)
      if (isLink || isPicture || isUnknown) found.push(`${name} ${attribute}="${value}"`)
    }
    return found
  })
}

test.each(attacks.map((attack) => [attack.slice(0, 90), attack]))('harmless: %s', (_, attack) => {
  expect(dangers(fmt(attack).text)).toEqual([])
  expect(dangers(fmt(`Some **text**\n\n- ${attack}\n\nmore`).text)).toEqual([])
})

// An attack with a double quote in it ends the title early, so its remainder is tried as
// attributes too.
test.each(attacks.map((attack) => [attack.slice(0, 90), attack]))('harmless as markup: %s', (_, attack) => {
  expect(dangers(sanitiseMarkup(attack))).toEqual([])
  expect(dangers(sanitiseMarkup(`<p title="${attack}">${attack}</p>`))).toEqual([])
})

test('a source with a script for an address is no link', () => {
  const sources = [{ url: 'javascript:alert(1)', title: '<img src=x onerror=alert(1)>', date: '<b onclick=alert(1)>' }]
  expect(dangers(fmt('See javascript:alert(1)', { sources }).text)).toEqual([])
})

/**
 * Each body row has one cell, however many columns the head has. Filling up the rows of
 * table(10_000, 10_000) would make 100 million cells from about 80,000 characters.
 */
const table = (columns: number, rows: number) =>
  `${'|a'.repeat(columns)}|\n${'|-'.repeat(columns)}|\n${'|b|\n'.repeat(rows)}\n`

test.each([
  ['a formula that repeats what it names', `$$\\def\\a{${'x'.repeat(600)}}${'\\a'.repeat(490)}$$`],
  ['a formula that repeats its number', `$$\\tag{${'x'.repeat(600)}}${'\\df@tag'.repeat(490)}$$`],
  ['wide formulas', `$$\\begin{matrix}${'&'.repeat(2400)}${'\\\\'.repeat(1200)}\\end{matrix}$$\n\n`.repeat(50)],
  ['a table of short rows', table(10_000, 10_000)],
  ['many tables of short rows', table(130, 130).repeat(100)],
  ['tables without end', '|a|\n|-|\n'.repeat(10_000)],
])('%s stays small', (_, text) => {
  expectLittleWork(() => expect(fmt(text).text.length).toBeLessThan(5_000_000))
})

// 10 by 1500 is 15,000 cells and must stay a table; 200 by 200 is 40,000 and must not become one.
test('a table as large as people have them is one, and what follows a larger one is formatted', () => {
  expect(fmt(table(10, 1500)).text).toContain('<table')
  expect(fmt(`${table(200, 200)}**Done**, and more words`).text).toMatch(/^<p>(?!.*<table).*<strong>Done<\/strong>/s)
})
