/*
 * Small Markdown texts go through the three converters, and the whole result is compared, so an
 * extra or lost block, slide or sheet fails a test just as a wrong value does. The deck with code
 * is checked by validateSpec116 as well.
 */
import { expect, test } from 'vitest'
import { deckFrom, documentFrom, workbookFrom } from '#files/office-writer/from-markdown'
import { validateSpec116 } from '#files/office-writer/slides'

// Bold signs survive, three full stops become one character, and numbered items stay paragraphs
// that keep their number, while bullets next to each other join into one list.
test('an answer becomes a document as it stands there', () => {
  const text = '# Offer\n\nDear **Ann**...\n\n1. Tea\n2. Cake\n\n- one\n- two\n\n| A | B |\n|---|---|\n| 1 | x |'
  expect(documentFrom(text, 'Offer').blocks).toEqual([
    { type: 'heading', level: 1, text: 'Offer' },
    { type: 'paragraph', text: 'Dear **Ann**…' },
    { type: 'paragraph', text: '1. Tea' },
    { type: 'paragraph', text: '2. Cake' },
    { type: 'list', items: ['one', 'two'] },
    {
      type: 'table',
      rows: [
        ['A', 'B'],
        ['1', 'x'],
      ],
    },
  ])
})

// The row "Sum" is left out of the chart, or it would stand as a bar beside May. A table of words
// becomes points without its header row.
test('headings begin slides, quotations are notes, and numbers a chart without their sum', () => {
  const text =
    '# Talk\n\n## Sales\n\n- Up\n\n> Slowly\n\n| M | Tea |\n|-|-|\n| May | 3 |\n| Sum | 3 |\n\n## TODO\n\n| A | B |\n|-|-|\n| x | y |'
  expect(deckFrom(text, 'Talk').slides).toEqual([
    { id: 's1', title: 'Talk', bullets: [] },
    {
      id: 's2',
      title: 'Sales',
      bullets: ['Up'],
      notes: 'Slowly',
      chart: { title: 'Sales', categories: ['May'], series: [{ name: 'Tea', values: [3] }] },
    },
    { id: 's3', title: 'To do', bullets: ['x – y'] },
  ])
})

test('“todo” is a word like others, and code may have three full stops', () => {
  const deck = deckFrom('# Para todo el equipo\n\n```js\ncall(...list)\n```', 'Plan')
  expect(deck.slides).toEqual([{ id: 's1', title: 'Para todo el equipo', bullets: ['call(…list)'] }])
  expect(validateSpec116(deck)).toEqual({ ok: true, issues: [] })
})

// The slash may not stand in a sheet's name but stays in the chart's title. The chart needs the
// formula's result: 1200.5 / 100 is 12.005. The second table under one heading gets a 2 after its
// name.
test('tables become sheets with numbers, formulas and a chart of what they give', () => {
  const text =
    '# Costs/May\n\n| What | €  |\n|-|-|\n| Rent | 1,200.50 |\n| Tea | =B2/100 |\n\nChart: pie\n\n| What |\n|-|\n| 2 x |'
  expect(workbookFrom(text, 'Costs').sheets).toEqual([
    {
      name: 'Costs May',
      headerRow: true,
      rows: [
        ['What', '€'],
        ['Rent', 1200.5],
        ['Tea', { f: '=B2/100' }],
      ],
      charts: [
        {
          type: 'pie',
          title: 'Costs/May',
          categories: ['Rent', 'Tea'],
          series: [{ name: '€', values: [1200.5, 12.005] }],
        },
      ],
    },
    { name: 'Costs May 2', headerRow: true, rows: [['What'], ['2 x']], charts: [] },
  ])
})
