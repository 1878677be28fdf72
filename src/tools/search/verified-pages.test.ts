/*
 * Checks which product page is found again for a shop and a question, and which shop gives way
 * when the store is full. The pages lie in localStorage, so it's emptied before each test.
 */
import { beforeEach, expect, test } from 'vitest'
import { verifiedLookup106, verifiedRecord106 } from '#tools/search/verified-pages'

beforeEach(() => localStorage.clear())

test('a product is found again in its shop, and no other one', () => {
  verifiedRecord106('https://www.lamps.example/p/815', 'Red lamp')
  const find = (address: string, about: string) => verifiedLookup106(address, about)
  // Words need four letters to count, so "lamp" makes the match and "red" doesn't.
  expect(find('https://lamps.example/', 'How much is the red lamp at lamps.example now?')).toBe(
    'https://www.lamps.example/p/815',
  )
  // Without a scheme no host is found, though the product fits.
  expect(find('lamps.example', 'red lamp')).toBe('')
  expect(find('https://lamps.example/', 'How much is the blue sofa at lamps.example?')).toBe('')
  expect(find('https://bulbs.example/', 'red lamp')).toBe('')
})

test('fifty shops are known at most, and the one that was asked for last stays', () => {
  for (let count = 0; count < 50; count += 1) verifiedRecord106(`https://shop${count}.example/p`, 'Lamp')
  // Recording shop0 again moves it to the end, so shop50 pushes out shop1.
  verifiedRecord106('https://shop0.example/p', 'Lamp')
  verifiedRecord106('https://shop50.example/p', 'Lamp')
  expect(verifiedLookup106('https://shop0.example/', 'lamp')).toBe('https://shop0.example/p')
  expect(verifiedLookup106('https://shop1.example/', 'lamp')).toBe('')
  expect(verifiedLookup106('https://shop50.example/', 'lamp')).toBe('https://shop50.example/p')
})
