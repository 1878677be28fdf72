/*
 * Tells orders that are carried out by pressing something on a site from requests to read or to be
 * told something, in several languages.
 */
import { expect, test } from 'vitest'
import { wantsDeed } from '#browser/task/errand'

test.each([
  'Book a table for two',
  'open http://shop.example and buy the red lamp',
  'delete this note',
  'please cancel my subscription',
  'Abre http://form.example y reserva una mesa para el 24 de diciembre',
  'Öffne shop.example und bestell mir eine Lampe',
  'Réserve une table',
  '打开 shop.example 并预订一张桌子',
])('“%s” is done only by a press', (text) => expect(wantsDeed(text)).toBe(true))

// Many of these contain a verb of the other list, but as a noun, inside a question, or with the
// user as the receiver.
test.each([
  'Send me the opening hours',
  'schick mir den Preis',
  'find book recommendations',
  'When does the post office open?',
  'Which order is the latest?',
  'Read the post about lamps',
  'What does it cost to cancel?',
  'Find the reserve price',
  'compare the two shops',
  '取消订单要多少钱？',
])('“%s” is not', (text) => expect(wantsDeed(text)).toBe(false))
