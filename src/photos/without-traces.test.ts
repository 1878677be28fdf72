import { expect, test } from 'vitest'
import { photoWithoutPlace, withoutTraces } from '#photos/without-traces'

const bytes = (text: string) => Uint8Array.from(text, (letter) => letter.charCodeAt(0))
const text = (bytes: Uint8Array) => String.fromCharCode(...bytes)
const part = (mark: string, body: string) => `\xff${mark}\0${String.fromCharCode(body.length + 2)}${body}`
const chunk = (kind: string, body: string) => `\0\0\0${String.fromCharCode(body.length)}${kind}${body}CRC.`
const webp = (kind: string, body: string) => `${kind}${String.fromCharCode(body.length)}\0\0\0${body}`

const lying = 'II*\0\x08\0\0\0\x01\0\x12\x01\x03\0\x01\0\0\0\x06\0\0\0\0\0\0\0'
const size = part('\xc0', '\x08\x02\x58\x03\x20')
const dots = `${part('\xda', '\x01')}a\xff\0b\xff\xd0c`

test.each([
  [
    'a photo from a phone, with a film behind it',
    `\xff\xd8${part('\xe0', 'JFIF\0')}${part('\xe1', `Exif\0\0${lying}GPS 41.1389`)}between${part('\xe1', 'http://ns.adobe.com/xap Bari')}${part('\xe2', 'MPF\0')}${part('\xe2', 'ICC_PROFILE\0')}${part('\xfe', 'by Ann')}${size}${dots}\xff\xd9film of Bari`,
    `\xff\xd8${part('\xe0', 'JFIF\0')}${part('\xe1', 'Exif\0\0MM\0*\0\0\0\x08\0\x01\x01\x12\0\x03\0\0\0\x01\0\x06\0\0\0\0\0\0')}${part('\xe2', 'ICC_PROFILE\0')}${size}${dots}\xff\xd9`,
  ],
  [
    'a picture of the screen',
    `\x89PNG\r\n\x1a\n${chunk('IHDR', 'size')}${chunk('eXIf', 'GPS')}${chunk('iTXt', 'Bari')}${chunk('IDAT', 'dots')}${chunk('IEND', '')}more`,
    `\x89PNG\r\n\x1a\n${chunk('IHDR', 'size')}${chunk('IDAT', 'dots')}${chunk('IEND', '')}`,
  ],
  [
    'one from the web',
    `RIFF\x30\0\0\0WEBP${webp('VP8X', '\x1cabcdefghi')}${webp('VP8 ', 'dots')}${webp('EXIF', 'GPS ')}`,
    `RIFF\x22\0\0\0WEBP${webp('VP8X', '\x10abcdefghi')}${webp('VP8 ', 'dots')}`,
  ],
  ['another file', 'GPS 41.1389', 'GPS 41.1389'],
])('%s goes out with all its dots, and without where it was taken', (_, photo, bare) => {
  expect(text(withoutTraces(bytes(photo)))).toBe(bare)
})

test('a photo in a mail says when it was taken, and not where', async () => {
  const number = (value: number, size = 4) =>
    String.fromCharCode(...Array.from({ length: size }, (_, at) => (value >> (8 * at)) & 255))
  const notes = (...rows: [tag: number, kind: number, count: number, at: number][]) =>
    `${number(rows.length, 2)}${rows.map(([tag, kind, count, at]) => number(tag, 2) + number(kind, 2) + number(count) + number(at)).join('')}${number(0)}`
  const day = '2027:01:02 12:00:00\0'
  const exif = `II*\0${number(8)}${notes([0x132, 2, 20, 38], [0x8825, 4, 1, 58])}${day}${notes([2, 5, 3, 76])}41.1389 north, 16.8 east`
  const photo = `\xff\xd8${part('\xe1', `Exif\0\0${exif}`)}${part('\xe1', 'http://ns.adobe.com/xap GPSLatitude="41"')}${size}${dots}\xff\xd9`
  const sent = text(await photoWithoutPlace(new Blob([bytes(photo)])))
  expect([sent.length, sent.includes(day), sent.endsWith(`${size}${dots}\xff\xd9`)]).toEqual([photo.length, true, true])
  expect(sent).not.toMatch(/north|GPSL/)
})
