/*
 * Three made-up descriptions, a letter, a deck and a workbook, that put awkward input side by
 * side: Arabic and Chinese text, umlauts in names, a control character, null entries, empty rows
 * and ampersands or angle brackets that XML has to escape. The letter and the deck draw on one
 * shared list of pictures and refer to them by name, so a changed name has to change in both.
 */
import type { DeckSpec } from '#documents/office/slides'
import type { DocumentSpec } from '#documents/office/word'
import type { WorkbookSpec } from '#documents/office/workbook'

const dot =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='

/**
 * Both pictures hold the same bytes. The second swaps the first "png" of the address, which is the
 * one in the media type, so it claims to be a GIF and states a size of its own.
 */
const images = [
  { name: 'größe', dataUrl: dot },
  { name: 'old one', dataUrl: dot.replace('png', 'gif'), width: 900, height: 300 },
]

export const letter: DocumentSpec = {
  title: 'Offer & terms',
  images,
  blocks: [
    { type: 'heading', text: '## An **offer** for you' },
    {
      type: 'paragraph',
      text: 'Dear Ms Okafor,\nthis is <our> offer, "as it is".',
      comment: { text: 'Check the name' },
    },
    { type: 'paragraph', text: 'Valid until May.', revision: { type: 'ins', date: '' } },
    { type: 'heading', level: 2, text: 'Old', revision: { type: 'del', author: 'Ann', date: '2026-03-01' } },
    { type: 'list', items: ['- Tea', '*Cake*', null] },
    { type: 'table', rows: [['What', 'Price'], ['Tea'], []] },
    { type: 'table', rows: [['A', 5]] },
    { type: 'image', name: 'größe', width: 1200, height: 800, caption: 'A dot' },
    { type: 'image', name: 'old one' },
    { type: 'image', name: 'größe' },
    { type: 'paragraph', text: 'مرحبا بالعالم' },
    { type: 'paragraph', text: '季度报告\u0007 و **重要**' },
  ],
}

export const deck: DeckSpec = {
  title: 'Monday',
  images,
  slides: [
    { id: 'a', title: 'The plan for Monday' },
    {
      id: 'b',
      title: 'What we do',
      bullets: ['Tea & cake', 'أهلا', 'Two\nlines'],
      notes: 'Speak slowly',
      sources: ['Ann'],
    },
    {
      id: 'c',
      title: 'Numbers',
      bullets: ['They grow'],
      chart: { title: 'Sales', categories: ['May', 'June'], series: [{ name: 'Tea', values: [3, 5] }] },
    },
    { id: 'd', title: 'A picture', image: 'größe' },
    {
      id: 'e',
      title: 'Both',
      image: 'old one',
      chart: { type: 'pie', categories: ['x'], series: [{ values: ['?', 2] }] },
    },
  ],
}

/**
 * The formulas build on one another: B2 is 900, so B3 gives 900/100 = 9, B4 gives 909, and C4 says
 * "too much" because 909 is above 900. The first chart repeats 900 and 9 by hand and has to follow
 * when B2 changes.
 */
export const budget: WorkbookSpec = {
  title: 'Budget',
  readme: { legend: 'Fill in column B', exampleRow: ['Rent', 900] },
  sheets: [
    {
      name: 'Plan & more',
      headerRow: true,
      rows: [
        ['What', 'Euros', 'Paid'],
        ['Rent', 900, true],
        ['Tea', { f: '=B2/100' }, null],
        ['Sum', { f: 'SUM(B2:B3)' }, { f: '=IF(B4>900,"too much","fine")' }],
        ['Rest', { f: '=B2%7' }, { f: '=B2>5' }],
      ],
      charts: [
        { type: 'bar', title: 'Costs', categories: ['Rent', 'Tea'], series: [{ name: 'Euros', values: [900, 9] }] },
        { type: 'line', categories: ['Rent'], series: [{ values: [1] }, null] },
        null,
      ],
    },
    { name: 'Second', rows: [['مرحبا', 'أهلا'], []], charts: [{ type: 'pie', series: [{ values: [1, 2] }] }] },
  ],
}
