/*
 * Checks how controls are picked out of a page by their label, address, form and place. Plain
 * element lists go in, in page order, and the same objects are expected back, so a wrong choice
 * between two links of one name shows up too. No browser is needed and no state is shared. Most
 * cases set a tempting wrong control beside the right one, often before it.
 */
import { expect, test } from 'vitest'
import { controlNamed, hasTurned, nextPageLink, resultsIn, searchField } from '#rules/pages/page-controls'
import type { PageElement } from '#rules/wire/live-view-routes'

/**
 * Usable unless `more` says otherwise, and at y 0 with a height of 9, so that elements stand in
 * one row until a test moves them.
 */
const element = (text: string, more: Partial<PageElement> = {}): PageElement => ({
  ...{ i: 0, tag: 'a', text, x: 0, y: 0, w: 9, h: 9, interactable: true },
  ...more,
})
const link = (text: string, href: string) => element(text, { href: `https://find.example${href}` })
const names = (elements: PageElement[]) => elements.map(({ text }) => text)

test('results are the headings that lead on, and no menus', () => {
  const elements = [
    link('Images', '/images'),
    link('Settings', '/settings'),
    link('', '/a'),
    link('Lakes of Norway', '/a'),
    link('find.example › a', '/a'),
    link('Lakes of Finland', '/b'),
    link('Next', '/?p=2'),
  ]
  const headings = ['Results', 'Lakes of Norway', 'Lakes of Finland']
  // Three links lead to /a. The one without text is skipped, and “find.example › a”, though a
  // character longer than “Lakes of Norway”, can't replace it, as that one is a heading.
  expect(names(resultsIn({ url: 'https://find.example/?q=lakes', headings, elements }))).toEqual(headings.slice(1))
  expect(nextPageLink({ elements })?.text).toBe('Next')
})

test('results may stand behind the #, where apps keep their places, and parts of the same page are none', () => {
  const [first, second] = [link('Lakes of Norway', '/#/lake/1'), link('Lakes of Finland', '/#/lake/2')] as const
  // With its six words the first link would count as a long one, so only its address can keep it
  // out.
  const elements = [link('To the end of this list', '/#end'), first, second]
  expect(resultsIn({ url: 'https://find.example/', headings: [], elements })).toEqual([first, second])
})

test('the name of the site above its news is none of them', () => {
  const [home, ...news] = [link('Lake news', '/'), link('Snow closes roads', '/1'), link('The museum opens', '/2')]
  const elements = [home!, ...news]
  // Every link is a heading here, the home link too. It goes because its address has nothing
  // behind the host, and the two that are left are enough to be the results.
  expect(resultsIn({ url: 'https://find.example/winter', headings: names(elements), elements })).toEqual(news)
  expect(resultsIn({ url: 'https://find.example/#/winter', headings: names(elements), elements })).toEqual(news)
})

test('without headings long links count, and without these all', () => {
  const menu = [link('Home', '/'), link('News', '/news')]
  const stories = [link('A long story about lakes', '/1'), link('Another story of some length', '/2')]
  const page = { url: 'https://find.example/x', headings: [] }
  expect(resultsIn({ ...page, elements: [...menu, ...stories] })).toEqual(stories)
  // Neither is 20 characters long or has three words, so there are no long links to prefer.
  expect(resultsIn({ ...page, elements: menu })).toEqual(menu)
})

test('an offer above the news is none of them, and in a shop each has its price', () => {
  const [card, ...news] = ['Read all of it, 39 € a year', 'Snow closes three roads', 'The museum opens again'].map(
    (title, at) => link(title, `/${at}`),
  )
  const shop = ['Red boat, 12 €', 'Blue boat, 14 €'].map((title, at) => link(title, `/boat/${at}`))
  const url = 'https://find.example/x'
  // An offer is dropped only where it is the single result with a price: two of three have none
  // here. In the shop below none is without one, so both stay.
  expect(resultsIn({ url, headings: [], elements: [card!, ...news] })).toEqual(news)
  expect(resultsIn({ url, headings: names(shop), elements: shop })).toEqual(shop)
})

test.each([
  ['contact', 'Contact'],
  ['Über uns', 'Über uns'],
  ['uber uns', 'Über uns'],
  ['sign', 'Sign up now'],
  ['tact', undefined],
  ['up', 'Sign up now'],
])('"%s" is the control %s', (name, text) => {
  const elements = [element('Contact details'), element('Contact'), element('Über uns'), element('Sign up now')]
  // “Contact details” comes first, but an exact label wins. “up” is found as a whole word within a
  // label, while “tact” is only a part of one.
  expect(controlNamed({ elements }, name)?.text).toBe(text)
})

test.each([
  ['jan. 3.', 'jan. 3.'],
  ['Jan 3', 'jan. 3.'],
  ['jan.\u00a03.', 'jan. 3.'],
  ['jan. 2', undefined],
  ['30', 'jan. 30.'],
  ['0', undefined],
  ['2–3', '2 – 3'],
  ['+', undefined],
])('of a list, “%s” is the entry %s', (name, text) => {
  const elements = ['jan. 30.', 'jan. 29.', 'jan. 3.', '2 – 3', '−'].map((one) => element(one))
  // “jan. 2” would begin “jan. 29.”, and “0” would end the 30, but a number is never cut in two.
  // “+” and “−” are both empty once their signs are taken off, so an empty name has to match
  // nothing, or one would press the other.
  expect(controlNamed({ elements }, name)?.text).toBe(text)
})

test('what was pressed has gone, or is a switch that stands the other way', () => {
  const on = { text: 'Count me in', role: 'switch', value: 'checked' }
  const off = { ...on, value: 'unchecked' }
  const box = { text: 'Gift', role: 'checkbox', value: 'unchecked' }
  expect(hasTurned('Count me in', [off], [on])).toBe(true)
  // States are counted off one by one whatever their order, so two switches that change places
  // have not turned.
  expect(hasTurned('Count me in', [off, on], [on, off])).toBe(false)
  expect(hasTurned('Count me in', [off], [])).toBe(true)
  expect(hasTurned('Gift', [box], [{ ...box, value: 'checked' }])).toBe(false)
  const list = element('Language', { tag: 'select', value: 'German' })
  // The option is gone, which alone would count as turned. The list now has its label as value, so
  // it was only chosen.
  expect(hasTurned('German', [list, element('German', { tag: 'option' })], [list])).toBe(false)
})

test('the field to search with says so, or the button beside it does', () => {
  const [name, mail] = [
    element('Name', { tag: 'input', type: 'text' }),
    element('Mail', { tag: 'input', type: 'email' }),
  ]
  const search = element('', { tag: 'input', type: 'text', placeholder: 'Suche im Shop' })
  expect(searchField({ elements: [name, mail, search] })).toBe(search)
  // It may be the one in which its user speaks to all others.
  expect(searchField({ elements: [name, mail] })).toBeUndefined()
  const [plain, button] = [{ ...name, form: '1' }, element('Search', { tag: 'button', type: 'submit', form: '1' })]
  // The field itself says only “Name”. The submit button of the same form tells what it is for,
  // and that counts only for a page's single text field.
  expect(searchField({ elements: [plain, button] })).toBe(plain)
  expect(searchField({ elements: [name, { ...name }] })).toBeUndefined()
})

test('the next page is that of the numbers, and not of an offer above them', () => {
  const [offer, right] = [link('Next', '/card/start'), { ...link('Next', '/?p=2'), y: 90 }]
  const numbers = ['1', '2', '3'].map((text) => ({ ...link(text, `/?p=${text}`), y: 90 }))
  // The offer comes first and is a link as well. Only the row decides: it lies 90 pixels away from
  // the numbers, where less than half a height, 4.5, is allowed.
  expect(nextPageLink({ elements: [offer, ...numbers, right] })).toBe(right)
  expect(nextPageLink({ elements: [offer] })).toBe(offer)
})
