/*
 * Checks that a picture's file name comes from its prompt and its ending from the data type or the
 * address, with `jpg` when neither tells.
 */
import { expect, test } from 'vitest'
import { imageNameFor76 } from '#studio/save-file'

test.each([
  ['A red fox in the snow, watercolour', 'data:image/png;base64,AAAA', 'red-fox-snow-watercolour.png'],
  ['Fox', 'https://x.example/a.webp?size=2.5', 'fox.webp'],
  ['Fox', 'https://x.example/a', 'fox.jpg'],
  ['please make it', 'data:image/tiff,AAAA', 'generated-image.jpg'],
])('a picture of "%s" at %s is called %s', (prompt, url, name) => {
  expect(imageNameFor76(prompt, url)).toBe(name)
})
