import { forgetInBoxes, isBoxed } from '#photos/boxed-traces'
import { joined } from '#rules/media/joined'
import { safely } from '#rules/text'

/**
 * A photo without what stands unseen in its file: where and when it was taken, with which camera, by whom, and the small pictures and films that
 * phones put behind it. Not a dot of it changes, and it stays upright. Another kind of file is left as it is.
 */
export function withoutTraces(bytes: Uint8Array<ArrayBuffer>): Uint8Array<ArrayBuffer> {
  const begins = (sign: string, at = 0) => wordAt(bytes, at, sign.length) === sign
  if (begins('\xff\xd8\xff')) return joined(Uint8Array, partsOfJpeg(bytes))
  if (begins('\x89PNG')) return joined(Uint8Array, partsOfPng(bytes))
  if (begins('RIFF') && begins('WEBP', 8)) return bareWebp(bytes)
  if (!isBoxed(bytes)) return bytes
  const bare = bytes.slice()
  forgetInBoxes(bare, () => false)
  return bare
}

/** The same for a file that goes out. */
export async function barePhoto(file: Blob): Promise<Blob> {
  const head = new Uint8Array(await file.slice(0, 12).arrayBuffer())
  const isKnown = isBoxed(head) || /^(?:\xff\xd8\xff|\x89PNG|RIFF.{4}WEBP)/s.test(wordAt(head, 0, 12))
  return isKnown ? new Blob([withoutTraces(new Uint8Array(await file.arrayBuffer()))], { type: file.type }) : file
}

/** For somebody to whom the user writes: they learn what is in view, and not where its owner lives. By its day an album is sorted, so that stays. */
export async function photoWithoutPlace(file: Blob): Promise<Uint8Array<ArrayBuffer>> {
  const bytes = new Uint8Array(await file.arrayBuffer())
  if (isBoxed(bytes)) {
    forgetInBoxes(bytes, tellsNoPlace)
    return bytes
  }
  // As some cameras keep them, such notes with a picture behind.
  if (/^(?:II\*\0|MM\0\*)/.test(wordAt(bytes, 0, 4))) forgetPlace(bytes)
  if (wordAt(bytes, 0, 4) === '\x89PNG') return joined(Uint8Array, partsOfPng(bytes, isNoPlaceInPng))
  if (wordAt(bytes, 0, 3) !== '\xff\xd8\xff') return withoutTraces(bytes)
  let last = 2
  for (const { mark, from, next, to } of stretchesOf(bytes)) {
    const notes = bytes.subarray(from + 4, next)
    const turned = mark === 0xe1 ? turnedIn(notes) : 0
    const isTold = [0xe1, 0xed].includes(mark) && !tellsNoPlace(notes)
    if (isTold || (mark === 0xe2 && wordAt(notes, 0, 3) === 'MPF')) notes.fill(0)
    // Without it, the photo would lie on its side.
    if (isTold && turned > 1) notes.set(turnedBy(turned).subarray(4))
    last = to
  }
  // The film that a phone has put behind it tells the place as well.
  return joined(Uint8Array, [bytes.subarray(0, last), Uint8Array.of(0xff, end)])
}

/** Programs for photos also write down the town and the street, in one of two forms. */
const place = /GPSL|:(?:City|Location)|\x1c\x02[\x5a\x5c]/
const hasPlace = (notes: Uint8Array) => place.test(new TextDecoder('latin1').decode(notes))
/** Of the notes of a camera only the place goes. Those of a program are text, and stay or go as a whole. */
function tellsNoPlace(notes: Uint8Array): boolean {
  if (wordAt(notes, 0, 6) === 'Exif\0\0') return forgetPlace(notes.subarray(6))
  return /^(?:II|MM)/.test(wordAt(notes, 0, 2)) ? forgetPlace(notes) : !hasPlace(notes)
}

const wordAt = (bytes: Uint8Array, at: number, length: number) =>
  String.fromCharCode(...bytes.subarray(at, at + length))

const [start, end, scan, comment] = [0xd8, 0xd9, 0xda, 0xfe]
/** What programs have put there for themselves begins with such a mark. These alone say how the picture is to be shown. */
const showsHow: Readonly<Record<number, string>> = { 224: 'JFIF', 226: 'ICC_PROFILE', 238: 'Adobe' }

interface Stretch {
  mark: number
  /** Its own notes end at `next`, and the dots that may follow them at `to`. */
  from: number
  next: number
  to: number
}

/** Stretch after stretch, as readers go through it: what lies between two of them they pass over. */
function stretchesOf(bytes: Uint8Array): Stretch[] {
  const stretches: Stretch[] = []
  let at = 2
  while (true) {
    at = bytes.indexOf(0xff, at)
    const mark = bytes[at + 1]
    if (at < 0 || mark === undefined || mark === end) return stretches
    if (mark === 0xff) at += 1
    else if (mark <= 1 || (mark >= 0xd0 && mark <= start)) at += 2
    else {
      const next = at + 2 + (bytes[at + 2] ?? 0) * 256 + (bytes[at + 3] ?? 0)
      const to = mark === scan ? endOfScan(bytes, next) : next
      stretches.push({ mark, from: at, next, to })
      at = to
    }
  }
}

function partsOfJpeg(bytes: Uint8Array): Uint8Array[] {
  const parts = stretchesOf(bytes).flatMap(({ mark, from, next, to }) => {
    const isOfProgram = (mark >= 0xe0 && mark <= 0xef) || mark === comment
    const isKept = !isOfProgram || (showsHow[mark] && wordAt(bytes, from + 4, 12).startsWith(showsHow[mark]))
    const turned = mark === 0xe1 ? turnedIn(bytes.subarray(from + 4, next)) : 0
    return [...(turned > 1 ? [turnedBy(turned)] : []), ...(isKept ? [bytes.subarray(from, to)] : [])]
  })
  return [Uint8Array.of(0xff, start), ...parts, Uint8Array.of(0xff, end)]
}

/** The dots themselves, up to the next mark that is none of theirs. */
function endOfScan(bytes: Uint8Array, from: number): number {
  for (let at = bytes.indexOf(0xff, from); at >= 0; at = bytes.indexOf(0xff, at + 1)) {
    const next = bytes[at + 1] ?? end
    if (next !== 0 && next !== 0xff && !(next >= 0xd0 && next < start)) return at
  }
  return bytes.length
}

/** In bytes, by the kind of a note: a letter, a number, a fraction. */
const sizes = [0, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8]

/** Empties the list of where the camera was. False where it can't be read. */
function forgetPlace(notes: Uint8Array): boolean {
  const view = new DataView(notes.buffer, notes.byteOffset, notes.length)
  const isLittle = notes[0] === 0x49
  const entriesOf = (list: number) =>
    Array.from({ length: view.getUint16(list, isLittle) }, (_, place) => list + 2 + 12 * place)
  return safely(() => {
    for (const entry of entriesOf(view.getUint32(4, isLittle))) {
      if (view.getUint16(entry, isLittle) !== 0x8825) continue
      const list = view.getUint32(entry + 8, isLittle)
      for (const one of entriesOf(list)) {
        const size = (sizes[view.getUint16(one + 2, isLittle)] ?? 8) * view.getUint32(one + 4, isLittle)
        const from = size > 4 ? view.getUint32(one + 8, isLittle) : one + 8
        notes.fill(0, from, from + size)
        notes.fill(0, one, one + 12)
      }
      view.setUint16(list, 0, isLittle)
    }
    return true
  }, false)
}

/** How the camera was held, as a number from 1 to 8. */
function turnedIn(notes: Uint8Array): number {
  if (wordAt(notes, 0, 6) !== 'Exif\0\0' || notes.length < 16) return 0
  const view = new DataView(notes.buffer, notes.byteOffset + 6, notes.length - 6)
  const isLittle = view.getUint8(0) === 0x49
  const list = view.getUint32(4, isLittle)
  const count = list + 2 <= view.byteLength ? view.getUint16(list, isLittle) : 0
  for (let at = list + 2; at < list + 2 + 12 * count && at + 12 <= view.byteLength; at += 12) {
    if (view.getUint16(at, isLittle) === 0x112) return Math.min(8, view.getUint16(at + 8, isLittle))
  }
  return 0
}

const turnedBy = (turned: number) =>
  Uint8Array.from([
    ...[0xff, 0xe1, 0, 34, ...Array.from('Exif\0\0MM\0*', (letter) => letter.charCodeAt(0)), 0, 0, 0, 8],
    ...[0, 1, 1, 0x12, 0, 3, 0, 0, 0, 1, 0, turned, 0, 0, 0, 0, 0, 0],
  ])

const shownOfPng = /^(?:IHDR|PLTE|IDAT|IEND|tRNS|gAMA|cHRM|sRGB|iCCP|cICP|sBIT|bKGD|pHYs|acTL|fcTL|fdAT)$/

/** Beside such notes, programs keep there what they have made the picture of: a diagram can be opened again and changed. */
const isNoPlaceInPng = (part: Uint8Array): boolean =>
  !/^(?:eXIf|[zi]TXt(?:XML:com\.adobe\.xmp|Raw profile type ))/.test(wordAt(part, 4, 30)) &&
  !(wordAt(part, 4, 4) === 'tEXt' && hasPlace(part))

function partsOfPng(
  bytes: Uint8Array<ArrayBuffer>,
  isKept = (part: Uint8Array) => shownOfPng.test(wordAt(part, 4, 4)),
): Uint8Array[] {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length)
  const parts = [bytes.subarray(0, 8)]
  for (let at = 8; at + 8 <= bytes.length; ) {
    const next = at + 12 + view.getUint32(at)
    const part = bytes.subarray(at, next)
    if (isKept(part)) parts.push(part)
    if (wordAt(part, 4, 4) === 'IEND') break
    at = next
  }
  return parts
}

function bareWebp(bytes: Uint8Array<ArrayBuffer>): Uint8Array<ArrayBuffer> {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length)
  const parts = [bytes.subarray(0, 12)]
  for (let at = 12; at + 8 <= bytes.length; ) {
    const size = view.getUint32(at + 4, true)
    const next = at + 8 + size + (size % 2)
    if (/^(?:VP8[ LX]|ICCP|ANIM|ANMF|ALPH)$/.test(wordAt(bytes, at, 4))) parts.push(bytes.subarray(at, next))
    at = next
  }
  const bare = joined(Uint8Array, parts)
  new DataView(bare.buffer).setUint32(4, bare.length - 8, true)
  // Its head says that notes follow.
  if (wordAt(bare, 12, 4) === 'VP8X') bare[20]! &= ~0x0c
  return bare
}
