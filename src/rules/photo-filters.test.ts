/*
 * Runs `recolor` on a single half-transparent pixel, which it changes in place, and expects alpha
 * to stay 128.
 */
import { expect, test } from 'vitest'
import { type Colors, recolor } from '#rules/photo-filters'

/**
 * Neutral settings that leave a pixel as it is, so each row shows one filter.
 */
const usual: Colors = { brightness: 100, contrast: 100, sepia: 0, grayscale: 0, invert: 0 }

test.each<[string, Partial<Colors>, number[]]>([
  ['nothing', {}, [200, 100, 50, 128]],
  ['black and white', { grayscale: 100 }, [118, 118, 118, 128]],
  ['brighter', { brightness: 200 }, [255, 200, 100, 128]],
  ['without contrast', { contrast: 0 }, [128, 128, 128, 128]],
  ['inverted', { invert: 100 }, [55, 155, 205, 128]],
  ['brown', { sepia: 100 }, [165, 147, 114, 128]],
])('a colour that shows through: %s', (_, colors, expected) => {
  // Doubled brightness makes 400 of 200, which this array stores as 255.
  const pixels = new Uint8ClampedArray([200, 100, 50, 128])
  recolor(pixels, { ...usual, ...colors })
  expect([...pixels]).toEqual(expected)
})
