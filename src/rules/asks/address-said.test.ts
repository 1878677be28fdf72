/*
 * Checks where an address ends when its sentence goes on without a space. Single words go through
 * addressSaid and a whole text through urlsSaid, which share the same cutting of endings.
 */
import { expect, test } from 'vitest'
import { addressSaid, urlsSaid } from '#rules/asks/address-said'
import { expectQuick } from '../../../tests/support/hostile'

test.each([
  ['shop.example에서', 'shop.example'],
  ['“shop.example”에서', 'shop.example'],
  ['shop.exampleで土曜日の席を', 'shop.example'],
  ['土曜にshop.exampleで', 'shop.example'],
  ["shop.example'da", 'shop.example'],
  ['shop.example’s', 'shop.example'],
  ['shop.example-n', 'shop.example'],
  ['shop.example:ssa', 'shop.example'],
  ['shop.example/tickets에서', 'shop.example/tickets'],
  // These belong to the address.
  ['shop.example/카페', 'shop.example/카페'],
  ['https://shop.com한.kr/a', 'https://shop.com한.kr/a'],
  ['shop.example-store.com', 'shop.example-store.com'],
  ['shop.example:8080', 'shop.example:8080'],
  ['shop.example/play-on', 'shop.example/play-on'],
  // And these are none.
  ['node.js에서', ''],
  ['3.14에', ''],
  ['ann@mail.example에게', ''],
  ['v2.final-version', ''],
])('the address in “%s” is “%s”', (word, address) => expect(addressSaid(word)).toBe(address))

test('a whole address ends where its sentence goes on', () => {
  // The Korean path stays whole: inside a path a cut needs a Latin letter, digit or underscore
  // right before the foreign letter, and here a slash stands there. In the first address "에서"
  // follows the host itself, so it goes.
  const text = 'https://shop.example에서 https://ko.example/위키/서울, https://en.example/Mercury_(planet)'
  const urls = ['https://shop.example', 'https://ko.example/위키/서울', 'https://en.example/Mercury_(planet)']
  expect(urlsSaid(text)).toEqual(urls)
})

test('takes no long time for any word', () => {
  expectQuick(addressSaid, ['shop.example', '한', 'a.', '/', "'", ':n'])
})
