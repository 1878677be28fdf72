import { libraries, loadZipReader20 } from '#files/libraries'
import { joined } from '#rules/media/joined'

/** One entry of an archive, as the archive's own list tells it. */
export interface Member {
  name: string
  /** How long it claims to be once it is unpacked. It may lie. */
  size: number
  isFolder: boolean
}

export interface Archive {
  /** In the order of the archive. */
  members: readonly Member[]
  /** Bit by bit, so that whoever has seen enough can stop. Throws for a damaged or locked member. */
  unpack(member: Member): Generator<Uint8Array>
}

export type ArchiveProblem = 'no reader' | 'damaged' | 'too large' | 'locked'

export class ArchiveError extends Error {
  override name = 'ArchiveError'
  constructor(
    readonly problem: ArchiveProblem,
    message: string,
  ) {
    super(message)
  }
}

/** More than anyone packs by hand, and as many as the usual form of the list can count. */
const mostMembers = 65_535

/** What is unpacked of one archive altogether. A few kilobytes can be made to hold a thousand times as much. */
const mostUnpacked = 268_435_456

/** So little is unpacked at once that even the tightest packing can't fill the memory before it is noticed. */
const bite = 16 * 1024

/** Thousands of small members would each want a memory of a hundred kilobytes to be unpacked bit by bit. */
const small = 4096

interface Entry extends Member {
  isLocked: boolean
  method: number
  packed: number
  /** Where its own head begins. */
  start: number
}

/**
 * Opens a ZIP archive. The library's own ways to do so believe the sizes that stand in the archive, so the list is read
 * here, and each member is measured while it is unpacked.
 */
export async function openArchive(file: Blob): Promise<Archive> {
  if (!(await loadZipReader20()))
    throw new ArchiveError('no reader', 'the ZIP reader did not load — try again in a moment')
  const zip = libraries.zip!
  const bytes = new Uint8Array(await file.arrayBuffer())
  const entries = readList(bytes)
  let unpacked = 0

  function* unpack(member: Member): Generator<Uint8Array> {
    for (const piece of piecesOf(bytes, member as Entry, zip)) {
      unpacked += piece.length
      if (unpacked > mostUnpacked) throw new ArchiveError('too large', 'it unpacks to far more than can be read')
      yield piece
    }
  }
  return { members: entries, unpack }
}

/** The text of a member, or null when it is longer than that. */
export function textOfMember(
  archive: Archive,
  member: Member,
  most: number,
  decode: (bytes: Uint8Array) => string,
): string | null {
  // No letter takes more than three bytes for each of its characters.
  const bytes = bytesOfMember(archive, member, most * 3)
  const text = bytes && decode(bytes)
  return text !== null && text.length <= most ? text : null
}

/** All that a member holds, or null when it is longer than that. */
export function bytesOfMember(archive: Archive, member: Member, most: number): Uint8Array<ArrayBuffer> | null {
  const pieces: Uint8Array[] = []
  let length = 0
  for (const piece of archive.unpack(member)) {
    length += piece.length
    if (length > most) return null
    pieces.push(piece)
  }
  return joined(Uint8Array, pieces)
}

function* piecesOf(
  bytes: Uint8Array,
  entry: Entry,
  { Inflate, inflateSync }: typeof import('fflate'),
): Generator<Uint8Array> {
  const { start, packed, method, isLocked, name, size } = entry
  if (isLocked) throw new ArchiveError('locked', `"${name}" is protected with a password`)
  const head = viewOf(bytes)
  if (start + 30 > bytes.length || head.getUint32(start, true) !== signs.member) throw damaged()
  const from = start + 30 + head.getUint16(start + 26, true) + head.getUint16(start + 28, true)
  const until = from + packed
  if (until > bytes.length) throw damaged()
  if (method === 0) yield bytes.subarray(from, until)
  else if (method !== 8) throw new ArchiveError('damaged', `"${name}" is packed in a way that is not known here`)
  else {
    if (packed <= small && size <= bite * 4) {
      const whole = inflateSync(bytes.subarray(from, until), { out: new Uint8Array(size + 1) })
      // A longer one has a wrong size in the list.
      if (whole.length <= size) {
        yield whole
        return
      }
    }
    const out: Uint8Array[] = []
    const inflate = new Inflate((piece) => out.push(piece))
    for (let at = from; at < until; at += bite) {
      const end = Math.min(until, at + bite)
      inflate.push(bytes.subarray(at, end), end === until)
      yield* out.splice(0)
    }
  }
}

const signs = {
  end: 0x06054b50,
  largeEndPlace: 0x07064b50,
  largeEnd: 0x06064b50,
  listed: 0x02014b50,
  member: 0x04034b50,
}

/** The list stands at the end of an archive, and behind it a short record that tells where it begins. */
function readList(bytes: Uint8Array): Entry[] {
  const view = viewOf(bytes)
  const end = findEnd(view)
  let length = view.getUint32(end + 12, true)
  let start = view.getUint32(end + 16, true)
  let behind = end
  const place = end - 20
  // Programs that don't know the size beforehand write a second record for larger numbers.
  if (place >= 0 && view.getUint32(place, true) === signs.largeEndPlace) {
    const large = Number(view.getBigUint64(place + 8, true))
    if (large + 56 > end || view.getUint32(large, true) !== signs.largeEnd) throw damaged()
    length = Number(view.getBigUint64(large + 40, true))
    start = Number(view.getBigUint64(large + 48, true))
    behind = large
  }
  // An archive that unpacks itself has a program before it, which its numbers may leave out.
  const moved = behind - length - start
  if (moved < 0) throw damaged()
  const entries: Entry[] = []
  for (let at = start + moved; at < behind; ) {
    if (at + 46 > behind || view.getUint32(at, true) !== signs.listed) throw damaged()
    if (entries.length >= mostMembers) throw new ArchiveError('too large', 'it lists more files than can be read')
    const [nameLength, moreLength, noteLength] = [28, 30, 32].map((field) => view.getUint16(at + field, true)) as [
      number,
      number,
      number,
    ]
    const flags = view.getUint16(at + 8, true)
    const name = nameOf(bytes.subarray(at + 46, at + 46 + nameLength), Boolean(flags & 0x800))
    const numbers = largeNumbers(view, at, nameLength, moreLength)
    entries.push({
      name,
      size: numbers.size,
      isFolder: name.endsWith('/'),
      isLocked: Boolean(flags & 1),
      method: view.getUint16(at + 10, true),
      packed: numbers.packed,
      start: numbers.start + moved,
    })
    at += 46 + nameLength + moreLength + noteLength
  }
  return entries
}

function findEnd(view: DataView): number {
  const length = 22
  const first = Math.max(0, view.byteLength - length - 0xffff)
  for (let at = view.byteLength - length; at >= first; at -= 1) {
    if (view.getUint32(at, true) === signs.end) return at
  }
  throw damaged()
}

/** A number that doesn't fit into its field is full of ones there and stands in a field of its own behind the name. */
function largeNumbers(view: DataView, at: number, nameLength: number, moreLength: number) {
  const numbers = {
    size: view.getUint32(at + 24, true),
    packed: view.getUint32(at + 20, true),
    start: view.getUint32(at + 42, true),
  }
  const end = Math.min(view.byteLength, at + 46 + nameLength + moreLength)
  for (let field = at + 46 + nameLength; field + 4 <= end; field += 4 + view.getUint16(field + 2, true)) {
    if (view.getUint16(field, true) !== 1) continue
    let next = field + 4
    for (const name of ['size', 'packed', 'start'] as const) {
      if (numbers[name] !== 0xffffffff || next + 8 > end) continue
      numbers[name] = Number(view.getBigUint64(next, true))
      next += 8
    }
  }
  return numbers
}

/** What the letters above 127 are in archives of older programs. */
const oldLetters =
  'ÇüéâäàåçêëèïîìÄÅÉæÆôöòûùÿÖÜ¢£¥₧ƒáíóúñÑªº¿⌐¬½¼¡«»░▒▓│┤╡╢╖╕╣║╗╝╜╛┐└┴┬├─┼╞╟╚╔╩╦╠═╬╧╨╤╥╙╘╒╓╫╪┘┌█▄▌▐▀αßΓπΣσµτΦΘΩδ∞φε∩≡±≥≤⌠⌡÷≈°∙·√ⁿ²■\u00a0'

/** Many programs write UTF-8 without saying so. */
function nameOf(bytes: Uint8Array, isUtf8: boolean): string {
  try {
    return new TextDecoder('utf-8', { fatal: !isUtf8 }).decode(bytes)
  } catch {
    return Array.from(bytes, (byte) => (byte < 128 ? String.fromCharCode(byte) : oldLetters[byte - 128])).join('')
  }
}

function viewOf(bytes: Uint8Array): DataView {
  return new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
}

function damaged(): ArchiveError {
  return new ArchiveError('damaged', 'it is damaged, or no ZIP archive')
}
