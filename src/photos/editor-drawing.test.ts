/*
 * Checks the sums behind the photo editor without a canvas: the size a turned photo gets, the
 * filter text, and the name an edit is saved under.
 */
import { expect, test } from 'vitest'
import { editedName } from '#photos/editor'
import { DEFAULT_STATE, filterString, outputSize } from '#photos/editor-drawing'

test.each([
  [6000, 4000, 0, 1024, '1024 × 683'],
  [6000, 4000, 0, 4096, '4096 × 2731'],
  [6000, 4000, 90, 4096, '2731 × 4096'],
  [800, 600, 180, 1024, '800 × 600'],
  [9000, 1, 0, 1024, '1024 × 1'],
])('a photo of %i × %i, turned by %i°, within %i is %s', (width, height, turn, most, expected) => {
  const size = outputSize(width, height, turn, most)
  expect(`${size.width} × ${size.height}`).toBe(expected)
})

test('only what was changed is a filter', () => {
  expect(filterString(DEFAULT_STATE)).toBe('none')
  expect(filterString({ ...DEFAULT_STATE, contrast: 90, brightness: 120, blur: 3 })).toBe(
    'brightness(120%) contrast(90%) blur(3px)',
  )
})

test.each([
  ['beach.jpg', 'beach-edited.png'],
  ['beach', 'beach-edited.png'],
  ['.png', 'photo-edited.png'],
])('%s is saved as %s', (name, expected) => {
  expect(editedName(name)).toBe(expected)
})
