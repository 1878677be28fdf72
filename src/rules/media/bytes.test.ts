/*
 * Writes small messages by hand in three binary notations and expects plain data back, or
 * undefined where no notation fits to the last byte.
 */
import { expect, test } from 'vitest'
import { fromBytes } from '#rules/media/bytes'

const letters = (text: string) => [...new TextEncoder().encode(text)]
/**
 * The length shares a byte with the sign, so this holds for fewer than 32 bytes; "click" starts
 * with 0xa5.
 */
const text = (said: string) => [0xa0 + letters(said).length, ...letters(said)]
/**
 * Kind 2 means that a length follows: field 1 begins with 1 * 8 + 2 = 10.
 */
const field = (number: number, said: string) => [number * 8 + 2, letters(said).length, ...letters(said)]
const order = [...field(1, 'subscribe'), 16, 24]
const click = [0x94, 1, 0x80, 0xc0, ...text('click')]

// 0xcd reads two bytes, 1 * 256 + 104 = 360. The call of mere numbers is accepted only because its
// five-byte head fits; without text, bare fields are refused.
test.each<[what: string, bytes: number[], said: unknown]>([
  ['a list with a text', click, [1, {}, null, 'click']],
  ['the same behind its length', [click.length, ...click], [1, {}, null, 'click']],
  [
    'names and numbers',
    [0x82, ...text('do'), ...text('join'), ...text('months'), 0xcd, 1, 0x68],
    { do: 'join', months: 360 },
  ],
  ['numbers below zero, and broken ones', [0x93, 0xff, 0xd1, 0xfe, 0x98, 0xca, 0x3f, 0xc0, 0, 0], [-1, -360, 1.5]],
  ['fields without names', order, { 'field 1': ['subscribe'], 'field 2': [24] }],
  ['a call of them', [0, 0, 0, 0, order.length, ...order], { 'field 1': ['subscribe'], 'field 2': [24] }],
  ['a call of mere numbers', [0, 0, 0, 0, 4, 8, 41, 16, 2], { 'field 1': [41], 'field 2': [2] }],
  ['a topic to listen to', [0x82, 9, 0, 200, 0, 4, ...letters('bus4'), 0], { 'listens to': ['bus4'] }],
  ['a topic with what is said', [0x30, 8, 0, 4, ...letters('lamp'), ...letters('on')], { topic: 'lamp', says: 'on' }],
  ['fields in a field', [26, order.length, ...order], { 'field 3': [{ 'field 1': ['subscribe'], 'field 2': [24] }] }],
])('%s is read', (_, bytes, said) => {
  expect(fromBytes(Uint8Array.from(bytes))).toEqual(said)
})

test('what is cut, or was never written so, is nothing', () => {
  const keys = Array.from({ length: 20_000 }, () => crypto.getRandomValues(new Uint8Array(24)))
  // Random bytes can fit by chance, so a few of the 20,000 may be read, but fewer than 40.
  expect(keys.filter((key) => fromBytes(key) !== undefined).length).toBeLessThan(40)
  // The shortened fields promise 9 letters and hold 3. The last case claims over four billion
  // items, and is refused before a list of that size is made.
  for (const bytes of [[], click.slice(0, -1), order.slice(0, 5), letters('subscribe'), [0xdd, 255, 255, 255, 255]])
    expect(fromBytes(Uint8Array.from(bytes))).toBeUndefined()
})
