import { zlibSync } from 'fflate'
import { catalogOf, isOf, type PdfObject, parsePdfObjects116, serialized } from '#documents/pdf/objects'
import { dictionaryOf, entriesOf } from '#documents/pdf/values'
import { bytesOfLetters, lettersOf } from '#rules/media/base64'

/** From hardly to plainly seen. */
const steps = [
  { side: 2400, quality: 0.8 },
  { side: 1700, quality: 0.65 },
  { side: 1200, quality: 0.5 },
  { side: 900, quality: 0.4 },
]
/** Less than a tenth is worth no worse picture. */
const worthIt = 0.9

/**
 * The same PDF with smaller pictures: its pages, words and fields stay as they are. Without a limit the first that is
 * plainly smaller, else the first that fits, or the smallest. Null where none is smaller.
 */
export async function lightened(file: Uint8Array, limit: number): Promise<Uint8Array<ArrayBuffer> | null> {
  const read = parsePdfObjects116(file)
  const root = read.ok && catalogOf(read.objects)?.num
  // A signature holds for these very bytes.
  if (!read.ok || !root || read.text.includes('/ByteRange')) return null
  let smallest: Uint8Array<ArrayBuffer> | null = null
  const packed = new Map(Array.from(read.objects, ([number, object]) => [number, deflated(object)]))
  for (const step of steps) {
    const objects = new Map(packed)
    for (const object of packed.values()) objects.set(object.num, (await redrawn(object, step)) ?? object)
    const made = serialized(objects, root)
    if (made.length < (smallest ?? file).length * worthIt) smallest = made
    if (smallest && (!limit || smallest.length <= limit)) break
  }
  return smallest
}

function deflated(object: PdfObject): PdfObject {
  const { dict, stream } = object
  if (stream === null || stream.length < 100 || isOf(object, 'Metadata') || entriesOf(dict).has('Filter')) return object
  return withStream(object, zlibSync(bytesOfLetters(stream)), { Filter: '/FlateDecode' })
}

function withStream(object: PdfObject, bytes: Uint8Array, more: Readonly<Record<string, string>>): PdfObject {
  const entries = entriesOf(object.dict)
  for (const [key, value] of Object.entries({ ...more, Length: `${bytes.length}` })) entries.set(key, value)
  return { ...object, dict: dictionaryOf(entries), stream: lettersOf(bytes) }
}

/** Only photos: in drawings and scans in black and white each line would get a halo, and they are small. */
async function redrawn(object: PdfObject, { side, quality }: (typeof steps)[number]): Promise<PdfObject | null> {
  const entries = entriesOf(object.dict)
  const isPhoto = entries.get('Subtype') === '/Image' && /^\[?\s*\/DCTDecode\s*\]?$/.test(entries.get('Filter') ?? '')
  if (
    !isPhoto ||
    object.stream === null ||
    entries.has('Decode') ||
    /CMYK|DeviceN/.test(entries.get('ColorSpace') ?? '')
  )
    return null
  const picture = await createImageBitmap(new Blob([withoutNotes(bytesOfLetters(object.stream))])).catch(() => null)
  if (!picture) return null
  const { width, height } = picture
  try {
    // One with four colours comes out of the browser in others than its program has meant.
    if (`${width}` !== entries.get('Width') || colorsOf(object.stream) === 4) return null
    const scale = Math.min(1, side / Math.max(width, height))
    const size = { width: Math.max(1, Math.round(width * scale)), height: Math.max(1, Math.round(height * scale)) }
    const surface = new OffscreenCanvas(size.width, size.height)
    surface.getContext('2d')!.drawImage(picture, 0, 0, size.width, size.height)
    const drawn = await surface.convertToBlob({ type: 'image/jpeg', quality })
    if (drawn.size >= object.stream.length) return null
    return withStream(object, new Uint8Array(await drawn.arrayBuffer()), {
      Width: `${size.width}`,
      Height: `${size.height}`,
      ColorSpace: '/DeviceRGB',
      BitsPerComponent: '8',
      Filter: '/DCTDecode',
    })
  } finally {
    picture.close()
  }
}

/** Without what the camera has noted: a PDF shows a picture as it lies, and a browser would turn it. */
function withoutNotes(jpeg: Uint8Array<ArrayBuffer>): Uint8Array<ArrayBuffer> {
  let at = 2
  while (jpeg[at] === 0xff && (jpeg[at + 1]! & 0xf0) === 0xe0) at += 2 + jpeg[at + 2]! * 256 + jpeg[at + 3]!
  const bare = jpeg.slice(at - 2)
  bare.set([0xff, 0xd8])
  return bare
}

/** Stands in the head of the picture, behind its size. */
const colorsOf = (jpeg: string) => /\xff[\xc0-\xc2][\s\S]{7}([\s\S])/.exec(jpeg)?.[1]?.charCodeAt(0)
