/*
 * Pins down what bare leaves of an order once politeness, outer marks and accents are gone, down
 * to an empty string for mere dots.
 */
import { expect, test } from 'vitest'
import { bare } from '#rules/asks/order-words'
import { expectQuick } from '../../../tests/support/hostile'

test.each([
  ['  “Can you open it, please?!”  ', 'open it'],
  ['Open it please , thanks...', 'open it'],
  ['...', ''],
  ['Abre la página, por favor', 'abre la pagina'],
])('%s orders “%s”', (text, order) => {
  expect(bare(text)).toBe(order)
})

test('whatever is pasted keeps nobody waiting', () => {
  expectQuick(bare, [', '])
})
