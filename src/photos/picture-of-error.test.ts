/*
 * Feeds made-up pixels and texts to the two ways of spotting an error picture, by colours and by
 * words. The near misses matter as much as the hits.
 */
import { expect, test } from 'vitest'
import { imagePixelStats35, imgPlaceholder29, isProviderErrorText35 } from '#photos/picture-of-error'

const filled = (...colours: [number, number, number][]) =>
  Uint8ClampedArray.from({ length: 64 * 64 * 4 }, (_, at) => {
    const pixel = Math.floor(at / 4)
    // The colours take turns pixel by pixel; the missing fourth part becomes 255, which is opaque.
    return colours[pixel % colours.length]![at % 4] ?? 255
  })

// Among three colours the yellow has 1366 of 4096 pixels, about 0.33: too few for the 0.35 rule,
// enough for the 0.3 one.
test.each([
  ['the yellow of the cards', filled([255, 208, 47]), true],
  ['red', filled([220, 20, 20]), false],
  ['a card with much black on it', filled([255, 208, 47], [0, 0, 0], [0, 0, 0]), false],
  ['a third of yellow among few colours', filled([250, 200, 60], [0, 0, 0], [255, 255, 255]), true],
  ['nothing', new Uint8ClampedArray(8), false],
])('%s is an error card: %s', (_, pixels, isCard) => {
  expect(imgPlaceholder29(pixels)).toBe(isCard)
})

test('of two equally frequent colours the first counts', () => {
  expect(imagePixelStats35(filled([250, 200, 60], [0, 0, 0]))).toMatchObject({
    distinct: 2,
    domShare: 0.5,
    domIsYellow: true,
  })
})

test.each([
  ['RATE LIMIT reached!', true],
  ['Try again in 30 seconds', true],
  ['Sign in — Pollinations', true],
  ['Please sign in at the front desk', false],
  ['Speed limit 50', false],
  ['', false],
])('"%s" is a notice of a service: %s', (text, isNotice) => {
  expect(isProviderErrorText35(text)).toBe(isNotice)
})
