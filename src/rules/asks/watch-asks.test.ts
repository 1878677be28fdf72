/*
 * Feeds orders in several languages to `watchIn` and checks what is to be watched, the text, the
 * price or the stock, with the limit and the interval where they were said. The first table
 * flattens each answer to one string. The second tells orders for anything cheaper than now from
 * those that name a limit or ask for any change.
 */
import { expect, test } from 'vitest'
import { watchIn } from '#rules/asks/watch-asks'

/**
 * Joins address, kind, limit and interval in this order. Empty and null parts drop out, so the
 * result for a message without an address starts with the kind. The clock and the zone are fixed,
 * to give the same answer on each run.
 */
const told = (text: string) => {
  const { url, wish, args } = watchIn(text, Date.parse('2026-06-10T12:30:20Z'), 'Europe/Vienna')
  return [url, ...Object.values(wish), ...Object.values(args ?? {})].filter(Boolean).join(' ')
}
const shop = 'https://shop.example/kettle'

// Marks between digits group them in 1.200, 1'200, 1 299 and 1,20,000, but 49.90 has decimals. In
// “unter dem 3. Bild” the number counts something else, so the kind is price and no limit follows.
test.each([
  [`Tell me when the price of ${shop} falls below 300`, `${shop} price 300`],
  [`Watch ${shop} and tell me when it costs less than €49.90`, `${shop} price 49.9`],
  [`Watch ${shop}`, `${shop} text`],
  [`Please watch ${shop} every 30 minutes`, `${shop} text 30`],
  [`Let me know when ${shop} is back in stock`, `${shop} stock`],
  [`Notify me if ${shop} changes`, `${shop} text`],
  ['Watch this page', 'text'],
  ['Watch the bitcoin price', 'price'],
  ['Tell me when this is back in stock', 'stock'],
  ['Tell me when this page changes', 'text'],
  ['Tell me when the price of the kettle falls below 300', 'price 300'],
  [`Sag mir Bescheid, wenn der Preis von ${shop} unter 300 Euro fällt`, `${shop} price 300`],
  [`Sag mir, wenn ${shop} wieder lieferbar ist`, `${shop} stock`],
  ['Beobachte diese Seite', 'text'],
  [`Beobachte ${shop} und sag mir, wenn sich etwas ändert`, `${shop} text`],
  [`Avísame cuando el precio de ${shop} baje a 1.200`, `${shop} price 1200`],
  [`Sag mir, wenn ${shop} unter CHF 1'200.– kostet`, `${shop} price 1200`],
  [`Dis-moi quand le prix de ${shop} passe sous 1 299 €`, `${shop} price 1299`],
  [`Tell me when ${shop} costs less than 50 dollars`, `${shop} price 50`],
  [`Tell me when the price of ${shop} falls below Rs. 1,20,000`, `${shop} price 120000`],
  [`Beobachte ${shop}, unter dem 3. Bild steht der Preis`, `${shop} price`],
  [`${shop} 价格低于300时告诉我`, `${shop} price 300`],
])('“%s” is a watch', (text, wanted) => expect(told(text)).toBe(wanted))

// Words for a lower price give true just where no number is said: “cheaper than 40 euros” has the
// limit 40, and “changes” may also mean a higher price.
test.each([
  ['Sag Bescheid, wenn die Stehlampe auf lamps.example billiger wird', true],
  ['Tell me when the price on lamps.example drops', true],
  ['avísame cuando esté más barato en lamps.example', true],
  ['Tell me when it gets cheaper than 40 euros on lamps.example', false],
  ['Tell me when the price on lamps.example changes', false],
])('“%s” is only for less than now: %s', (text, isForLess) => {
  expect(watchIn(text, 0, 'UTC')).toMatchObject({ isForLess, wish: { kind: 'price' } })
})
