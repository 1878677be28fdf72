/*
 * Builds small photos, pictures and films as strings with one character per byte, and compares
 * what is left of them after both ways of taking traces out. The first helpers write JPEG, PNG and
 * WebP; the later ones write the notes of cameras and the nested boxes of newer photos and films.
 * Many offsets are fixed numbers that fit the exact texts, so a longer or shorter text can make
 * them point elsewhere.
 */
import { expect, test } from 'vitest'
import { photoWithoutPlace, withoutTraces } from '#photos/without-traces'

const bytes = (text: string) => Uint8Array.from(text, (letter) => letter.charCodeAt(0))
const text = (bytes: Uint8Array) => String.fromCharCode(...bytes)
/**
 * The length counts its own two bytes, but not the mark. Only the low byte is computed, so a body
 * can have 253 characters at most.
 */
const part = (mark: string, body: string) => `\xff${mark}\0${String.fromCharCode(body.length + 2)}${body}`
const chunk = (kind: string, body: string) => `\0\0\0${String.fromCharCode(body.length)}${kind}${body}CRC.`
const webp = (kind: string, body: string) => `${kind}${String.fromCharCode(body.length)}\0\0\0${body}`

/**
 * A single note, low byte first: 0x112 with the value 6, which says how the camera was held. The
 * first case below expects just this to survive, written anew with the high byte first.
 */
const lying = 'II*\0\x08\0\0\0\x01\0\x12\x01\x03\0\x01\0\0\0\x06\0\0\0\0\0\0\0'
const size = part('\xc0', '\x08\x02\x58\x03\x20')
/**
 * Neither 0xff 0 nor 0xff 0xd0 ends the dots. Were the scan to stop at one of them, "b" or "c"
 * would be missing from the result.
 */
const dots = `${part('\xda', '\x01')}a\xff\0b\xff\xd0c`

// In the one from the web, 42 bytes remain without EXIF, so its size says 42 - 8 = 34, or 0x22.
// The flags 0x1c lose 0x0c and become 0x10.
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

const number = (value: number, size = 4) =>
  String.fromCharCode(...Array.from({ length: size }, (_, at) => (value >> (8 * at)) & 255))
const notes = (...rows: [tag: number, kind: number, count: number, at: number][]) =>
  `${number(rows.length, 2)}${rows.map(([tag, kind, count, at]) => number(tag, 2) + number(kind, 2) + number(count) + number(at)).join('')}${number(0)}`
const day = '2027:01:02 12:00:00\0'
/**
 * Offsets count from the "II". The list at 8 takes 2 + 2 * 12 + 4 = 30 bytes, so the day stands at
 * 38, the list of the place at 58, and its numbers at 76: three fractions of 8 bytes, which are
 * the 24 characters at the end.
 */
const exif = `II*\0${number(8)}${notes([0x132, 2, 20, 38], [0x8825, 4, 1, 58])}${day}${notes([2, 5, 3, 76])}41.1389 north, 16.8 east`

const large = (value: number, size = 4) => Array.from(number(value, size)).reverse().join('')
/**
 * The length counts itself and the kind, hence the 8.
 */
const box = (kind: string, body: string) => `${large(body.length + 8)}${kind}${body}`
const item = (id: number, kind: string) => box('infe', `\x02\0\0\0${large(id, 2)}\0\0${kind}\0`)
/** As newer phones write it: what it says of its notes stands apart from them. */
function boxed(parts: readonly (readonly [kind: string, body: string])[]): string {
  const head = box('ftyp', 'heic\0\0\0\0')
  const names = box(
    'iinf',
    `\0\0\0\0${large(parts.length, 2)}${parts.map(([kind], at) => item(at + 1, kind)).join('')}`,
  )
  // Each row tells where a body begins, counted from the start of the file, and how long it is.
  // The bodies follow one another without a gap.
  const placesFrom = (start: number) => {
    let at = start
    const rows = parts.map(([, { length }], place) => {
      at += length
      return `${large(place + 1, 2)}\0\0${large(1, 2)}${large(at - length)}${large(length)}`
    })
    return box('iloc', `\0\0\0\0\x44\0${large(parts.length, 2)}${rows.join('')}`)
  }
  const meta = (start: number) => box('meta', `\0\0\0\0${names}${placesFrom(start)}`)
  // The offsets depend on the length of the box that holds them. Each takes four bytes whatever
  // its value, so a draft made with 0 already has the right length. With two parts, the first body
  // begins at 16 + 112 + 8 = 136.
  return `${head}${meta(head.length + meta(0).length + 8)}${box('mdat', parts.map(([, body]) => body).join(''))}`
}

/** Two of these stand among its frames, in one piece. */
function filmWith(kind: string, form: string, told: string, seen = ''): string {
  const head = box('ftyp', 'mp42')
  const rows = (...numbers: number[]) => `\0\0\0\0${numbers.map((one) => large(one)).join('')}`
  // The samples begin after the first box of 12 bytes, the 8 that open the next, and the 6 of
  // "frames": at 26. One chunk holds both, and they share one size.
  const table = `${box('stsd', form)}${box('stsz', rows(told.length, 2))}${box('stsc', rows(1, 1, 2, 1))}${box('stco', rows(1, head.length + 14))}`
  const media = `${box('hdlr', `${rows(0)}${kind}`)}${box('minf', `${seen && box(seen, '')}${box('stbl', table)}`)}`
  return `${head}${box('mdat', `frames${told}${told}sound`)}${box('moov', box('trak', box('mdia', media)))}`
}

// Picture and sound are known by their vmhd or smhd box, and "subp" by its kind, so "GPS north"
// stays in them. The words in the first film are looked at, and stay because they tell no place.
test.each([
  ['what is said in a film', filmWith('text', 'tx3g', '\0\x07Good day')],
  ['its picture', filmWith('vide', 'avc1', 'GPS north', 'vmhd')],
  ['its sound', filmWith('soun', 'mp4a', 'GPS north', 'smhd')],
  ['a photo that moves', filmWith('pict', 'av01', 'GPS north', 'vmhd')],
  ['words below it that are pictures', filmWith('subp', 'mp4s', 'GPS north', 'nmhd')],
])('%s stays', async (_, film) => {
  expect(text(await photoWithoutPlace(new Blob([bytes(film)])))).toBe(film)
})

// The third column lists what must still be found afterwards. Notes that point to 9999 can't be
// followed, so they are emptied as a whole and only the 6 for the way it was held is put back. In
// the car's film the second pair, 12 and 17, leads to the "free" box: it begins after the 12 bytes
// of ftyp and is 8 + 9 long. Of the words below a picture, the first two bytes stay and the rest
// turns into blanks.
test.each([
  [
    'a photo',
    `\xff\xd8${part('\xe1', `Exif\0\0${exif}`)}${part('\xe1', 'http://ns.adobe.com/xap GPSLatitude="41"')}${part('\xe1', 'http://ns.adobe.com/xap photoshop:City="Northam"')}${part('\xed', 'Photoshop 3.0\0\x1c\x02\x5a\0\x07Northam')}${part('\xed', 'Photoshop 3.0\0by Ann')}${size}${dots}\xff\xd9`,
    [day, 'by Ann', `${size}${dots}\xff\xd9`],
  ],
  [
    'one of a newer phone',
    boxed([
      ['hvc1', 'dots'],
      ['Exif', `${large(6)}Exif\0\0${exif}`],
      ['mime', 'GPSLatitude="41"'],
    ]),
    ['dots', day],
  ],
  ['one whose notes begin at once', boxed([['Exif', `${large(0)}${exif}`]]), [day]],
  ['one that says so, and has their name before them', boxed([['Exif', `${large(0)}Exif\0\0${exif}`]]), [day]],
  ['one as the camera has kept it', exif, [day]],
  [
    'a film',
    `${box('ftyp', 'qt  ')}${box('mdat', 'frames +41.1389+016.8755/')}${box('moov', `${box('mvhd', day)}${box('udta', '\xa9xyz+41.1389+016.8755+012.000/')}`)}`,
    ['frames +41.1389+016.8755/', day, '\xa9xyz+00.0000+000.0000+000.000/'],
  ],
  [
    'a film of an older camera',
    `${box('wide', '')}${box('mdat', 'frames')}${box('moov', box('udta', `\xa9xyz+41.1389+016.8755/${day}`))}`,
    ['frames', day, '\xa9xyz+00.0000+000.0000/'],
  ],
  [
    'a photo whose notes lead nowhere, and that stays upright',
    `\xff\xd8${part('\xe1', `Exif\0\0II*\0${number(8)}${notes([0x112, 3, 1, 6], [0x8825, 4, 1, 9999])}41.1 north`)}${size}${dots}\xff\xd9`,
    ['Exif\0\0MM\0*\0\0\0\x08\0\x01\x01\x12\0\x03\0\0\0\x01\0\x06', `${size}${dots}\xff\xd9`],
  ],
  [
    'the film within a photo',
    `${boxed([['hvc1', 'dots']])}${box('mpvd', `${box('ftyp', 'mp42')}${box('moov', box('udta', `\xa9xyz+41.1389+016.8755/${day}`))}`)}`,
    ['dots', day, '\xa9xyz+00.0000+000.0000/'],
  ],
  [
    'a film that says it in numbers',
    `${box('ftyp', '3gp4')}${box('moov', `${box('mvhd', day)}${box('udta', box('loci', '\0\0\0\0\x15\xc7north of Bari\0'))}`)}`,
    [day, 'loci\0\0\0\0\x15\xc7\0\0\0\0'],
  ],
  [
    'a film of a camera in a car',
    `${box('ftyp', 'mp42')}${box('free', 'GPS north')}${box('mdat', 'frames')}${box('moov', box('gps ', `${large(1)}${large(0)}${large(12)}${large(17)}`))}`,
    ['free\0\0\0', 'frames'],
  ],
  ['a film whose way was written down', filmWith('meta', 'gpmd', 'GPS north'), ['frames', '\0'.repeat(18), 'sound']],
  [
    'one that has it below the picture',
    filmWith('text', 'tx3g', '\0\x07north GPS'),
    ['frames', '\0\x07         ', 'sound'],
  ],
])('%s in a mail or on a site says when it was taken, and not where', async (_, photo, stays) => {
  const sent = text(await photoWithoutPlace(new Blob([bytes(photo)])))
  // A piece that got lost appears in the failure by its text, beside the length. That must not
  // change, since offsets elsewhere in the file would no longer fit.
  expect([sent.length, ...stays.filter((one) => !sent.includes(one))]).toEqual([photo.length])
  // Upper and lower case count alike, so "Northam" is found as well.
  expect(sent).not.toMatch(/north|GPSL/i)
})

test('for everybody, a photo of a newer phone says nothing of its camera either, and a broken one stays as long as it is', () => {
  const photo = boxed([
    ['hvc1', 'dots'],
    ['Exif', `${large(6)}Exif\0\0${exif}`],
  ])
  const shown = text(withoutTraces(bytes(photo)))
  expect([shown.length, shown.includes('dots'), shown.includes(day)]).toEqual([photo.length, true, false])
  // The boxes before the bodies end at 128, so each of these cuts falls within them, and lengths
  // and offsets point past the end.
  for (const end of [20, 40, 60, 90, 120]) expect(withoutTraces(bytes(photo.slice(0, end)))).toHaveLength(end)
})

test('what a phone has put behind a photo stays at home, and a gap before its notes hides no place', async () => {
  // One more 0xff stands before the first mark. Taken for a mark itself, it would give a wrong
  // length, and the notes behind it would be passed over.
  const photo = `\xff\xd8\xff${part('\xe1', `Exif\0\0${exif}`)}${size}${dots}\xff\xd9`
  const sent = text(await photoWithoutPlace(new Blob([bytes(`${photo}film of Bari`)])))
  expect([sent.length, sent.includes(day)]).toEqual([photo.length, true])
  expect(sent).not.toMatch(/north|Bari/)
})

test('whoever gets the picture of a diagram can open and change it as before', async () => {
  const png = (notes: string) =>
    `\x89PNG\r\n\x1a\n${chunk('IHDR', 'size')}${chunk('tEXt', 'mxfile\0%3Cmxfile%3E')}${notes}${chunk('IDAT', 'dots')}${chunk('IEND', '')}`
  // Each of these goes as a whole, while the tEXt with the diagram stays. The zero before "41" is
  // written as \x00 because \0 may not stand before a digit.
  const places = [
    chunk('eXIf', exif.slice(0, 90)),
    chunk('iTXt', 'XML:com.adobe.xmp\0Bari'),
    chunk('tEXt', 'exif:GPSLatitude\x0041'),
  ]
  expect(text(await photoWithoutPlace(new Blob([bytes(png(places.join('')))])))).toBe(png(''))
})
