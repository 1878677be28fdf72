import type { Size } from '#photos/pictures'

/**
 * How large a picture says that it is, before anything is unpacked: a small file may hold more pixels than a memory.
 * Null for a form that isn't known here.
 */
export function sizeInFile(bytes: Uint8Array): Size | null {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  try {
    return readers.find(({ sign }) => sign.every((byte, at) => byte === null || bytes[at] === byte))?.read(view) ?? null
  } catch {
    return null
  }
}

const letters = (text: string) => Array.from(text, (letter) => (letter === '?' ? null : letter.charCodeAt(0)))

const readers: readonly { sign: readonly (number | null)[]; read(view: DataView): Size | null }[] = [
  { sign: [0x89, ...letters('PNG')], read: (view) => sides(view.getUint32(16), view.getUint32(20)) },
  { sign: letters('GIF8'), read: (view) => sides(view.getUint16(6, true), view.getUint16(8, true)) },
  { sign: letters('BM'), read: (view) => sides(view.getInt32(18, true), Math.abs(view.getInt32(22, true))) },
  { sign: [0xff, 0xd8, 0xff], read: sizeOfJpeg },
  { sign: letters('RIFF????WEBP'), read: sizeOfWebp },
  { sign: letters('????ftyp'), read: sizeOfHeif },
]

function sides(width: number, height: number): Size {
  return { width, height }
}

/** Segment after segment, up to the one that describes the picture. */
function sizeOfJpeg(view: DataView): Size | null {
  for (let at = 2; view.getUint8(at) === 0xff; at += 2 + view.getUint16(at + 2)) {
    const mark = view.getUint8(at + 1)
    const isFrame = mark >= 0xc0 && mark <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(mark)
    if (isFrame) return sides(view.getUint16(at + 7), view.getUint16(at + 5))
  }
  return null
}

function sizeOfWebp(view: DataView): Size | null {
  const form = view.getUint8(15)
  if (form === 'X'.charCodeAt(0)) {
    const side = (at: number) => (view.getUint32(at, true) & 0xffffff) + 1
    return sides(side(24), side(27))
  }
  if (form === 'L'.charCodeAt(0)) {
    const packed = view.getUint32(21, true)
    return sides((packed & 0x3fff) + 1, ((packed >> 14) & 0x3fff) + 1)
  }
  return sides(view.getUint16(26, true) & 0x3fff, view.getUint16(28, true) & 0x3fff)
}

/** Photos of phones are made of tiles; the whole is the largest of what is described. */
function sizeOfHeif(view: DataView): Size | null {
  let largest: Size | null = null
  for (let at = 0; at + 16 <= Math.min(view.byteLength, 64 * 1024); at += 1) {
    if (view.getUint32(at) !== 0x69737065) continue
    const size = sides(view.getUint32(at + 8), view.getUint32(at + 12))
    if (!largest || size.width * size.height > largest.width * largest.height) largest = size
  }
  return largest
}
