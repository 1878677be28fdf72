/*
 * Checks how a watched page is judged, first in a single look and then over a series of looks. The
 * later tests hand a list of page texts to a helper that feeds the memory of each look into the
 * next and gives back one string per text. An empty string there means that the user hears
 * nothing.
 */
import { expect, test } from 'vitest'
import { extractOffer106 } from '#rules/pages/shop-offer'
import {
  lookAgain,
  type PageSeen,
  type WatchMemory,
  type WatchWish,
  watchGate106,
  watchUrlFromText106,
} from '#rules/time/watched-pages'

const page = (text: string): PageSeen => ({ text, state: 'ok', fetchedAt: 1 })

test('a look at a product says its price and stock, and whether they have moved', () => {
  const wanted = { wantPrice: true, wantStock: true, store: 'Acme' }
  // The price is the same, so the change comes from the stock alone: this comparison heeds case,
  // and “in stock” is not “In stock”.
  const first = watchGate106(page('$9.99 In stock'), { ...wanted, prev: { price: '$9.99', stock: 'in stock' } })
  expect(first).toMatchObject({
    answer:
      'Watch check at Acme: Price: $9.99. Stock: In stock. Read just now. The product page was read, not guessed.',
    changed: true,
  })
  // Only a settled result has value147, so the check also narrows the type.
  const prev = first.settle ? first.value147 : null
  expect(watchGate106(page('$9.99 In stock'), { ...wanted, prev })).toMatchObject({ changed: false })
  expect(watchGate106(page('$9.99'), wanted)).toMatchObject({ fallback: true, reason: 'no-stock' })
  expect(watchGate106({ text: '', state: 'login_wall' }, wanted)).toMatchObject({ reason: 'login_wall' })
})

test('an address is taken as it is written', () => {
  expect(watchUrlFromText106('Watch https://Shop.example/a?b=1, please.')).toBe('https://shop.example/a?b=1')
  expect(watchUrlFromText106('Tell me when www.shop.example/bikes changes.')).toBe('https://www.shop.example/bikes')
  for (const text of ['Watch the shop', 'Watch the price and/or the stock', 'Watch app.js', 'Mail ann@shop.example'])
    expect(watchUrlFromText106(text)).toBe('')
})

test('a shop’s own data tell the price, whatever a banner says', () => {
  const offer = extractOffer106(
    `<script type="application/ld+json">oops</script><script type='application/ld+json'>{"@graph":[{"@type":"WebPage"},
    {"@type":"Product","name":"Kettle","offers":{"price":"349.00","priceCurrency":"EUR","availability":"https://schema.org/InStock"}}]}</script>`,
  )
  expect(offer).toMatchObject({ name: 'Kettle', price: 349, availability: 'InStock' })
  const seen = watchGate106({ ...page('Free delivery from 50 €'), offer }, { wantPrice: true })
  expect(seen).toMatchObject({ value147: { price: '349.00 EUR' } })
})

/** What is told of a page that says these texts one after the other. An empty one can't be read. */
function watch(wish: WatchWish, texts: string[], isTold = true): string[] {
  let memory: WatchMemory | null = null
  // With isTold false, each report goes into the next look as one that nobody has heard, until a
  // look yields null.
  let untold = ''
  return texts.map((text, at) => {
    const seen: PageSeen = text ? page(text) : { text: '', state: 'error_page' }
    // Both readings of one look differ only where {n} stands, so a line with it counts as noise.
    const again = page(text.replace('{n}', `other ${at}`))
    const look = lookAgain(wish, memory, page(text).text ? page(text.replace('{n}', `one ${at}`)) : seen, {
      ...{ store: 'Acme', again, untold },
    })
    memory = look.memory
    if (!isTold) untold = look.report ?? ''
    return (look.report ?? '').replaceAll('\n', ' / ')
  })
}

const below = { kind: 'price', below: 300 } as const

test('a limit is told when it’s crossed, with the old and the new price', () => {
  // From 329 € to 289 € crosses 300 €, but 279 € was already below it. The rise to 310 € is
  // silent, yet it lets 299 € count as a new crossing.
  expect(watch(below, ['349 €', '329 €', '289 €', '279 €', '310 €', '299 €'])).toEqual([
    ...['', ''],
    'The price at Acme has fallen below 300 € / Before: 329 € / Now: 289 €',
    ...['', ''],
    'The price at Acme has fallen below 300 € / Before: 310 € / Now: 299 €',
  ])
})

test('what nobody has heard yet is told as it stands now, or not at all', () => {
  const fallen = 'The price at Acme has fallen below 300 € / Before: 349 € / Now: '
  // Each look compares with 349 €, the last price the user knew. The unreadable page repeats the
  // waiting report, and 320 € withdraws it, since 349 € to 320 € crosses nothing.
  expect(watch(below, ['349 €', '289 €', '', '279 €', '320 €'], false)).toEqual([
    '',
    `${fallen}289 €`,
    `${fallen}289 €`,
    `${fallen}279 €`,
    '',
  ])
})

test('a page that stays away is told once, and that it is back', () => {
  const told = watch({ kind: 'price' }, ['349 €', '', '', '', '', '', '349 €', '349 €'])
  // The third failure in a row is told, and the two after it are not.
  expect(told.map((line) => line.split(' / ')[0])).toEqual([
    ...['', '', ''],
    "Acme can't be checked just now",
    ...['', ''],
    'Acme can be read again',
    '',
  ])
})

test('of a whole page only what stays counts as a change', () => {
  const text = (word: string, time: string) => `Opening hours\n${word}\nAdvert {n}\nRead 5 minutes ago at ${time}`
  expect(watch({ kind: 'text' }, [text('Open', '10:00'), text('Open', '11:00'), text('Closed', '12:00')])).toEqual([
    ...['', ''],
    'Acme has changed / Before: Open / Now: Closed',
  ])
})
