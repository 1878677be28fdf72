import { expect, test } from 'vitest'
import { blurPixels, type Colors, recolor } from '#rules/media/photo-filters'

const usual: Colors = { brightness: 100, contrast: 100, sepia: 0, grayscale: 0, invert: 0 }

test.each<[string, Partial<Colors>, number[]]>([
  ['nothing', {}, [200, 100, 50, 128]],
  ['black and white', { grayscale: 100 }, [118, 118, 118, 128]],
  ['brighter', { brightness: 200 }, [255, 200, 100, 128]],
  ['without contrast', { contrast: 0 }, [128, 128, 128, 128]],
  ['inverted', { invert: 100 }, [55, 155, 205, 128]],
  ['brown', { sepia: 100 }, [165, 147, 114, 128]],
])('a colour that shows through: %s', (_, colors, expected) => {
  const pixels = new Uint8ClampedArray([200, 100, 50, 128])
  recolor(pixels, { ...usual, ...colors })
  expect([...pixels]).toEqual(expected)
})

test('a blur spreads a point, and leaves an even colour as it is up to the edges', () => {
  const size = { width: 9, height: 9 }
  const even = new Uint8ClampedArray(9 * 9 * 4).fill(200)
  blurPixels(even, size, 2)
  expect(new Set(even)).toEqual(new Set([200]))
  const point = new Uint8ClampedArray(9 * 9 * 4)
  point[(4 * 9 + 4) * 4] = 255
  blurPixels(point, size, 1)
  const [middle, beside, far] = [4, 5, 8].map((column) => point[(4 * 9 + column) * 4]!)
  expect([middle! > beside!, beside! > 0, far]).toEqual([true, true, 0])
})
