/*
 * Reads a PDF into a map of numbered objects and writes such a map back as a file. Parsing scans
 * the text for objects instead of following the cross-reference table, opens compressed object
 * streams and refuses encrypted files. Dictionaries and streams stay as they stood, so callers
 * change an object by putting a new one with edited text under its number. Writing computes the
 * offsets and the table afresh, so they needn't be kept up to date in between.
 */
import { unzlibSync } from 'fflate'
import { entriesOf } from '#documents/pdf/values'
import { largestOf } from '#rules/largest'
import { bytesOfLetters, lettersOf } from '#rules/media/base64'

export interface PdfObject {
  num: number
  /** Its value as it stands in the file: mostly a dictionary. */
  dict: string
  /**
   * Still packed if the dictionary names a filter. Null means that the object has no stream, which
   * is not the same as an empty one.
   */
  stream: string | null
}

export interface PdfObjects {
  ok: true
  objects: Map<number, PdfObject>
  maxNum: number
  text: string
}

export interface Refusal {
  ok: false
  error: string
}

export const refuse = (error: string): Refusal => ({ ok: false, error })

const locked = 'This PDF is protected by a password — save a copy without it and try again.'
const packed =
  'This PDF uses compressed object streams — it needs a full PDF library. Open it in an external editor for merge/split/form work.'

/** Reads all objects of a PDF. The last of those with the same number counts: it is the newest. */
export function parsePdfObjects116(bytes: Uint8Array): PdfObjects | Refusal {
  const text = lettersOf(bytes)
  if (!text.startsWith('%PDF-')) return refuse('Not a PDF file (no %PDF- header).')
  const objects = new Map<number, PdfObject>()
  for (const [, number, content = ''] of text.matchAll(/(?<!\d)(\d+)\s+0\s+obj\b([\s\S]*?)\bendobj/g)) {
    // Without a stream the pattern fails, and the defaults make the whole content the dictionary.
    const [, dict = content, stream = null] = /^([\s\S]*?)stream\r?\n([\s\S]*?)\r?\n?endstream/.exec(content) ?? []
    const object = { num: Number(number), dict, stream }
    // Cross-reference streams are only searched for encryption and not kept, because writing makes
    // a table of its own.
    if (isOf(object, 'XRef')) {
      if (entriesOf(dict).has('Encrypt')) return refuse(locked)
    } else if (isOf(object, 'ObjStm')) {
      const inner = unpacked(object)
      if (!inner) return refuse(packed)
      // The objects inside take their places under their own numbers, and the container is left
      // out.
      for (const one of inner) objects.set(one.num, one)
    } else objects.set(object.num, object)
  }
  if (/\btrailer\s*<<[\s\S]{0,2000}?\/Encrypt\b/.test(text)) return refuse(locked)
  if (objects.size === 0) return refuse('No PDF objects found.')
  return { ok: true, objects, maxNum: largestOf(objects.keys()), text }
}

/**
 * The lookahead keeps "Page" from matching "/Type /Pages".
 */
export const isOf = ({ dict }: PdfObject, type: string): boolean =>
  new RegExp(`/Type\\s*/${type}(?![A-Za-z])`).test(dict)

/** Newer files keep their small objects together in one stream. */
function unpacked(object: PdfObject): PdfObject[] | null {
  const data = contentOf(object)
  const first = Number(entriesOf(object.dict).get('First'))
  if (data === null || !first) return null
  // The head holds pairs of number and offset. With "5 0 6 20", object 5 runs from the start of
  // the data to 20, and object 6 from 20 to the end.
  const numbers = data.slice(0, first).trim().split(/\s+/).map(Number)
  return numbers.flatMap((num, place) => {
    if (place % 2 === 1) return []
    const [start, end] = [numbers[place + 1]!, numbers[place + 3] ?? Number.POSITIVE_INFINITY]
    return { num, dict: `\n${data.slice(first + start, first + end)}\n`, stream: null }
  })
}

/** What a stream holds. Null where it is packed in a way that nobody here knows. */
export function contentOf({ dict, stream }: PdfObject): string | null {
  const filter = entriesOf(dict).get('Filter')
  if (stream === null || !filter) return stream
  // One Flate filter is understood, bare or alone in an array. A chain of filters gives null.
  if (!/^\[?\s*\/(?:FlateDecode|Fl)\s*\]?$/.test(filter)) return null
  try {
    return lettersOf(unzlibSync(bytesOfLetters(stream)))
  } catch {
    return null
  }
}

/**
 * Where several catalogs are left, the one with the highest number counts.
 */
export const catalogOf = (objects: ReadonlyMap<number, PdfObject>): PdfObject | undefined =>
  [...objects.values()].filter((object) => isOf(object, 'Catalog')).sort((one, other) => other.num - one.num)[0]

export const refersTo = (value: string = ''): number[] =>
  Array.from(value.matchAll(/(\d+)\s+0\s+R\b/g), ([, number]) => Number(number))

/** The pages in the order in which one reads them. */
export function pagesOf(objects: ReadonlyMap<number, PdfObject>): PdfObject[] {
  // Stops at a tree that loops, and lists a page once even if it is named twice.
  const seen = new Set<number>()
  const walk = (number: number): PdfObject[] => {
    const node = objects.get(number)
    if (!node || seen.has(number)) return []
    seen.add(number)
    return isOf(node, 'Page') ? [node] : refersTo(entriesOf(node.dict).get('Kids')).flatMap(walk)
  }
  const catalog = catalogOf(objects)
  const listed = refersTo(catalog && entriesOf(catalog.dict).get('Pages')).flatMap(walk)
  if (listed.length > 0) return listed
  // Without a usable tree, the object numbers stand in for the reading order.
  return [...objects.values()].filter((object) => isOf(object, 'Page')).sort((one, other) => one.num - other.num)
}

/** Writes a file of these objects. */
export function serialized(objects: ReadonlyMap<number, PdfObject>, root: number): Uint8Array<ArrayBuffer> {
  // One more than the highest number, because the table starts with entry 0.
  const size = largestOf(objects.keys()) + 1
  const places = new Map<number, number>()
  const parts = ['%PDF-1.4\n']
  // Offsets are counted in letters, so they hold only while one letter is written as one byte.
  let at = parts[0]!.length
  for (const { num, dict, stream } of [...objects.values()].sort((one, other) => one.num - other.num)) {
    places.set(num, at)
    const data = stream === null ? '' : `${/\s$/.test(dict) ? '' : '\n'}stream\n${stream}\nendstream`
    const part = `${num} 0 obj${dict}${data}\nendobj\n`
    parts.push(part)
    at += part.length
  }
  // A row is exactly 20 bytes long, as the format demands. Numbers without an object, 0 among
  // them, are marked as free.
  const rows = Array.from({ length: size }, (_, num) => {
    const place = places.get(num)
    return place === undefined ? '0000000000 65535 f \n' : `${String(place).padStart(10, '0')} 00000 n \n`
  })
  parts.push(`xref\n0 ${size}\n${rows.join('')}trailer\n<< /Size ${size} /Root ${root} 0 R >>\nstartxref\n${at}\n%%EOF`)
  return bytesOfLetters(parts.join(''))
}
