/*
 * Checks the width and height read from a file's bytes, with stored pictures for JPEG, HEIC, AVIF
 * and WebP, and bytes written by hand for PNG and GIF.
 */
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { sizeInFile } from '#photos/size-in-file'

const made = (name: string) => new Uint8Array(readFileSync(`tests/support/files/${name}`))
const bytes = (...values: (number | string)[]) =>
  new Uint8Array(
    values.flatMap((value) => (typeof value === 'number' ? value : [...value].map((sign) => sign.charCodeAt(0)))),
  )

test('a picture tells its size before it is unpacked', () => {
  expect(sizeInFile(made('turned.jpg'))).toEqual({ width: 300, height: 400 })
  for (const name of ['photo.heic', 'photo.avif', 'photo.webp']) {
    expect([name, sizeInFile(made(name))]).toEqual([name, { width: 400, height: 300 }])
  }
  const png = bytes(0x89, 'PNG', 13, 10, 26, 10, 0, 0, 0, 13, 'IHDR', 0, 0, 0x75, 0x30, 0, 0, 0x75, 0x30)
  expect(sizeInFile(png)).toEqual({ width: 30_000, height: 30_000 })
  // GIF puts the low byte first: 1, 2 is 1 + 2 * 256 = 513.
  expect(sizeInFile(bytes('GIF89a', 1, 2, 3, 0))).toEqual({ width: 513, height: 3 })
})

test.each([
  ['nothing', []],
  ['text', ['Dear all']],
  ['a picture that ends too soon', [0xff, 0xd8, 0xff, 0xe0, 0xff]],
])('%s has no size', (_, values) => {
  // The cut JPEG has one byte left where a length takes two; that read throws, and becomes null.
  expect(sizeInFile(bytes(...values))).toBeNull()
})
