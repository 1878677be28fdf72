/*
 * Packs short texts in several ways, hands them over in base64 as a browser does, and compares
 * what is read. The given `postData` is '?', so getting that back means that nothing was unpacked.
 */
import { brotliCompressSync, deflateRawSync, deflateSync, gzipSync } from 'node:zlib'
import { expect, test } from 'vitest'
import { unpackedBody } from './unpacked-body'

const read = (...parts: (string | Buffer)[]) =>
  unpackedBody({
    postData: '?',
    postDataEntries: parts.map((part) => ({ bytes: Buffer.from(part).toString('base64') })),
  })

/** With all that may stand before what is packed: more about it, its name, a note, and a sum of these. */
function withHead(text: string, marks: number): Buffer {
  const whole = gzipSync(text)
  const head = Buffer.from(whole.subarray(0, 10))
  head[3] = marks
  // The first two bytes give the length of what follows, 3. The 0 among those shows that they are
  // skipped by that length, and not up to a zero as the name and the note are.
  const parts = [Buffer.from([3, 0, 7, 0, 7]), Buffer.from('me.json\0'), Buffer.from('a note\0'), Buffer.from([9, 9])]
  return Buffer.concat([head, ...parts.filter((_, place) => marks & [4, 8, 16, 2][place]!), whole.subarray(10)])
}

test.each([
  ['as many pack it', gzipSync('ann@lee.example')],
  ['in the older way', deflateSync('ann@lee.example')],
  ['with its name', withHead('ann@lee.example', 8)],
  ['with a note', withHead('ann@lee.example', 16)],
  ['with all that may stand before it', withHead('ann@lee.example', 30)],
])('a part of a form is read that was packed %s', (_, pack) => {
  // A pack is only found where it begins a line.
  expect(read('--x\r\n\r\n', pack, '\r\n--x--')).toBe('--x\r\n\r\nann@lee.example\r\n--x--')
})

test.each([
  ['as a browser does it', deflateRawSync('{"guard":"off"}'), '{"guard":"off"}'],
  ['in the newest way', brotliCompressSync('{"guard":"off"}'), '{"guard":"off"}'],
  ['in two bytes for each letter', Buffer.from('{"guard":"öff"}', 'utf16le'), '{"guard":"öff"}'],
  ['not at all', Buffer.from('{"guard":"öff"}'), '?'],
  ['and is a picture', Buffer.from([137, 80, 78, 71, 255, 254, 0, 3]), '?'],
])('a whole body without a head is read that was packed %s', (_, body, text) => {
  expect(read(body)).toBe(text)
})

test('a few bytes grow into no more than anybody has room for, however many packs there are', () => {
  // Two of these take 4,000,000 of the 5,000,000 bytes of room. The third no longer fits, so it
  // and the rest stay packed and add little.
  const pack = gzipSync('a'.repeat(2_000_000))
  expect(read(...Array.from({ length: 15 }, () => [pack, '\n']).flat()).length).toBeLessThan(5_100_000)
})
