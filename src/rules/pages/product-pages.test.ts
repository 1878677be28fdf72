/*
 * Checks how prices, stock and product names are read from a page's text and compared with the
 * offer that came with it. Prices are tried in the notations of several countries, questions in
 * several languages. The later tests build on this: what a user asks for decides whether a page
 * has answered, and the product's name whether it is the right page.
 */
import { expect, test } from 'vitest'
import {
  amountOf,
  leavesOpen,
  offerLine106,
  offerVsPage106,
  pagePrice106,
  pricedLike,
  priceOn,
  productAsk,
  productNamed,
  wrongProduct106,
} from '#rules/pages/product-pages'
import type { ProductOffer } from '#rules/pages/shop-offer'
import { expectQuick } from '../../../tests/support/hostile'

const lamp: ProductOffer = { name: 'Desk lamp', price: 1299, priceCurrency: 'EUR', availability: 'InStock', url: '' }
const url = 'https://shop.example/lamp'

// Three digits behind a point or comma are thousands, so “2.499” is 2499, while “12,5” is 12.5. A
// text without a figure gives null and not 0, which would be a price.
test.each([
  ['$1,299.00', 1299],
  ['1.299,00 €', 1299],
  ['€ 49,–', 49],
  ['CHF 80', 80],
  ['12,5', 12.5],
  ['2.499', 2499],
  ['1 299,50 €', 1299.5],
  ["CHF 1'250.–", 1250],
  ['about 40.', 40],
  ['free', null],
])('%s is worth %d', (text, worth) => expect(amountOf(text)).toBe(worth))

// The amount takes over the currency, its side and the decimal sign of the price beside it, but no
// sign between thousands: 1199.5 beside “1.299,00 €” is “1199,50 €”. A word such as “Call” behind
// a figure is no currency.
test.each([
  ['£49.99', 45, '£45'],
  ['1.299,00 €', 1199.5, '1199,50 €'],
  ['1299.00 EUR', 1199.5, '1199.50 EUR'],
  ["CHF 1'250.–", 900, 'CHF 900.–'],
  ['3만 5천원', 30_000, '30000원'],
  ['1299.00 SEK', 900, '900 SEK'],
  ['49.99 Call 0800 now', 45, '45'],
  ['49.99 GBP. Call Eve now', 45, '45 GBP'],
])('beside %s, %d is %s', (price, amount, shown) => expect(pricedLike(price, amount)).toBe(shown))

test('an offer is told with its price and stock, and with what the page itself shows instead', () => {
  expect(offerLine106(lamp)).toBe('Product offer for Desk lamp: EUR 1,299.00 — InStock.')
  expect(offerLine106({ ...lamp, name: '', priceCurrency: '', availability: '' })).toBe('Product offer: 1,299.00.')
  // The 50 € for delivery stand above the name, so whoever takes the first price of the page gets
  // the wrong one.
  const page = (price: string) => `Free delivery from 50 €\n\nDesk lamp\n\nNow ${price}`
  expect(offerVsPage106(lamp, page('1.299 €'), 'Desk lamp | Shop')).toBe('')
  // It comes back as the page writes it. An empty text means that both agree, or that the page
  // shows no price at all.
  expect(offerVsPage106(lamp, page('999,00 €'), 'Desk lamp | Shop')).toBe('999,00 €')
  expect(offerVsPage106(lamp, 'Desk lamp')).toBe('')
  expect(pagePrice106(page('999 €'), 'Desk lamp')).toBe('999 €')
  expect(offerVsPage106(lamp, page('1 299 €'), 'Desk lamp | Shop')).toBe('')
  expect(pagePrice106(page('4 990 Ft'), 'Desk lamp')).toBe('4 990 Ft')
})

test.each([
  [`How much is this? ${url}`, 'price'],
  [`${url} in stock?`, 'stock'],
  [`Was kostet die Lampe und ist sie lieferbar? ${url}`, 'price stock'],
  [`¿Cuánto cuesta? ${url}`, 'price'],
  [`这个多少钱？${url}`, 'price'],
  [`What does this article say about the price of oil? ${url}`, ''],
  [`How much CO2 does a tree take in? ${url}`, ''],
  [`Summarise ${url}`, ''],
  ['https://shop.example/price?available=1', ''],
])('"%s" asks for %s', (text, asked) => {
  const asks = productAsk(text)
  // Words within the address don't count, as the last row shows with “price” and “available”.
  expect([asks?.price && 'price', asks?.stock && 'stock'].filter(Boolean).join(' ')).toBe(asked)
})

test('a page answers by its text or by its offer', () => {
  const both = { price: true, stock: true }
  expect(leavesOpen({ text: 'Desk lamp' }, both)).toBe(true)
  // The price is there, but stock was asked for too, so the question stays open until both are
  // answered.
  expect(leavesOpen({ text: 'Desk lamp, 49 €' }, both)).toBe(true)
  expect(leavesOpen({ text: 'Desk lamp, 49 €' }, { price: true, stock: false })).toBe(false)
  expect(leavesOpen({ text: 'Desk lamp', offer: lamp }, both)).toBe(false)
})

test('only a page without any word of a product shows another one', () => {
  const text = 'This desk lamp gives a warm light. '.repeat(10)
  expect(wrongProduct106({ text }, 'Grey Heron desk lamp')).toBe(false)
  expect(wrongProduct106({ text }, 'Grey Heron kettle')).toBe(true)
  // No word of the name is here either, but so short a text is no proof of another product.
  expect(wrongProduct106({ text: 'Short' }, 'Grey Heron kettle')).toBe(false)
  expect(wrongProduct106({ text }, 'TV 4K')).toBe(false)
})

test.each([
  ['Is the Aster 300 in stock? https://shop.example/aster-300', 'Aster'],
  ['Ist der Wasserkocher lieferbar? https://shop.example/kettle', ''],
  ['¿Está disponible la lámpara Aster? https://shop.example/p/aster', 'Aster'],
  ['Is this product available? https://shop.example/product/71', ''],
])('“%s” names the product “%s” as its address does', (text, name) => {
  // The pattern takes all up to the last space, which leaves the address.
  const named = productNamed(text, text.replace(/.* /, ''))
  expect(wrongProduct106({ text: 'Another kettle. '.repeat(20) }, named)).toBe(name !== '')
  // “product” may be left over as a name, since the address has it too. It must not make the
  // kettle page a wrong one, which the line above checks.
  expect(named.replace(/product/, '')).toBe(name)
})

test('takes no long time for any page', () => {
  // Each of these may begin a price again and again without ever ending one.
  expectQuick((text) => priceOn({ text }), ['1', '1.', '$', '1 '])
})
