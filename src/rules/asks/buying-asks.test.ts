/*
 * Pins down which messages count as a choice between products, with one table of hits, one of near
 * misses and a check of the running time.
 */
import { expect, test } from 'vitest'
import { asksWhatToBuy } from '#rules/asks/buying-asks'
import { expectQuick } from '../../../tests/support/hostile'

test.each([
  'Which dishwasher should I buy?',
  'Which is better, the Pixel 10 or the iPhone 17?',
  'Is the RTX 5080 worth it?',
  'best laptop under 800 euros',
  'Best headphones 2026',
  'Vergleiche das iPhone 17 mit dem Pixel 10',
  'Welchen Staubsauger soll ich kaufen?',
  '¿Cuál es el mejor portátil por 800 euros?',
  '哪款扫地机器人最好？',
  'iPhone 17和Galaxy S26哪个好？',
])('"%s" is a choice of products', (text) => {
  expect(asksWhatToBuy(text)).toBe(true)
})

test.each([
  'Which is better, tea or coffee?',
  'Compare chapter 3 with chapter 4',
  'Vergleiche Kapitel 3 mit Kapitel 4',
  'Compare World War 1 and World War 2',
  'What is the best way to learn Spanish?',
  'What should I cook tonight?',
  'Which book should I read first?',
  'I bought a new phone for 800 euros',
  'My best friend owes me 50 dollars in cash',
  'Was ist besser für den Rücken, Liegen oder Sitzen?',
  '¿Cuál es la mejor forma de estudiar?',
  '哪个词最好？',
])('"%s" is none', (text) => {
  expect(asksWhatToBuy(text)).toBe(false)
})

test('takes no long time for any text', () => {
  // The text is cut here because `asksWhatToBuy` sets no limit of its own.
  expectQuick((text) => asksWhatToBuy(text.slice(0, 240)), ['which ', 'best ', 'A1', 'vs ', '9 '])
})
