import { zipSync } from 'fflate'
import { openArchive } from '#files/archives/open-archive'
import { readWorkspace } from '#files/archives/zip-text'

const signs = { end: 0x06054b50, listed: 0x02014b50 }
const endLength = 22
/** What stands before the name. */
const headLengths = { member: 30, listed: 46 }

/** New names by the old ones. */
export type Moved = ReadonlyMap<string, string>

interface Entry {
  name: string
  /** Its line in the list at the end of the archive. */
  listed: Uint8Array
  start: number
}

/**
 * The same archive with some members written anew, added, or, for null, left out. Those that have moved have their new
 * names in the changes too. Every other member is copied as it lies there, packed, with its date and all that belongs to
 * it. Null for an archive of a kind that can't be rewritten so.
 */
export async function replaceMembers(
  archive: Blob,
  changes: ReadonlyMap<string, Uint8Array | null>,
  moved: Moved = new Map(),
): Promise<Blob | null> {
  const bytes = new Uint8Array(await archive.arrayBuffer())
  const found = readList(bytes)
  if (!found) return null
  const { entries, listStart, note } = found
  const starts = entries.map(({ start }) => start).sort((one, other) => one - other)
  const ends = new Map(starts.map((start, place) => [start, starts[place + 1] ?? listStart]))
  const left = new Map(changes)
  const members: Uint8Array[] = []
  const list: Uint8Array[] = []
  let length = 0
  const add = (member: Uint8Array, listed: Uint8Array) => {
    const line = listed.slice()
    viewOf(line).setUint32(42, length, true)
    members.push(member)
    list.push(line)
    length += member.length
  }
  for (const { name: before, listed, start } of entries) {
    const name = moved.get(before) ?? before
    const change = changes.get(name)
    const member = bytes.subarray(start, ends.get(start))
    // An archive may name a file twice: then the change takes the place of both.
    if (change === undefined && name === before) add(member, listed)
    else if (change === undefined)
      add(called(name, member, headLengths.member), called(name, listed, headLengths.listed))
    else if (change && left.has(name)) add(...packed(name, change, listed))
    left.delete(name)
  }
  for (const [name, content] of left) if (content) add(...packed(name, content))
  const listLength = list.reduce((sum, line) => sum + line.length, 0)
  if (list.length > 0xfffe) return null
  const end = new Uint8Array(endLength + note.length)
  const view = viewOf(end)
  view.setUint32(0, signs.end, true)
  view.setUint16(8, list.length, true)
  view.setUint16(10, list.length, true)
  view.setUint32(12, listLength, true)
  view.setUint32(16, length, true)
  view.setUint16(20, note.length, true)
  end.set(note, endLength)
  return new Blob([...members, ...list, end] as BlobPart[], { type: archive.type })
}

/**
 * An archive whose texts have changed, or for null gone, for an archive of any kind that can be read. A text that says
 * what it said before stays as it lies there, whatever letters it is written in.
 */
export async function withTexts(
  archive: Blob,
  texts: readonly (readonly [path: string, text: string | null])[],
  moved: Moved = new Map(),
): Promise<Blob | null> {
  const nameNow = (name: string) => moved.get(name) ?? name
  const before = new Map((await readWorkspace(archive)).files.map(([path, text]) => [nameNow(path), text]))
  const { members, unpack } = await openArchive(archive)
  /** Some programs need this mark to read a text, and whoever reads it for a model leaves it out. */
  const markOf = (path: string) => {
    const member = members.find(({ name }) => nameNow(name) === path)
    const [start] = member ? unpack(member) : []
    return start?.[0] === 0xef && start[1] === 0xbb && start[2] === 0xbf ? '\uFEFF' : ''
  }
  const changes = new Map(
    texts
      .filter(([path, text]) => text === null || before.get(path) !== text)
      .map(([path, text]) => [path, text === null ? null : new TextEncoder().encode(markOf(path) + text)]),
  )
  const changed = await replaceMembers(archive, changes, moved)
  if (changed) return changed
  const files = Object.create(null) as Record<string, Uint8Array>
  for (const member of members) {
    if (!member.isFolder)
      files[nameNow(member.name)] = new Uint8Array(await new Blob([...unpack(member)] as BlobPart[]).arrayBuffer())
  }
  for (const [path, content] of changes) {
    if (content) files[path] = content
    else delete files[path]
  }
  return new Blob([zipSync(files, { level: 6 }) as BlobPart], {
    type: archive.type,
  })
}

/**
 * An archive with this one file is made, and its two records are taken out of it. Where it was there before, it stays what
 * it was: a program that can be started, say.
 */
function packed(name: string, content: Uint8Array, before?: Uint8Array): [member: Uint8Array, listed: Uint8Array] {
  const files = Object.create(null) as Record<string, Uint8Array>
  files[name] = content
  const archive = zipSync(files, { level: 6 })
  const listStart = viewOf(archive).getUint32(archive.length - endLength + 16, true)
  const listed = archive.subarray(listStart, archive.length - endLength)
  if (before) {
    const [system, rights] = [5, 38]
    listed[system] = before[system]!
    listed.set(before.subarray(rights, rights + 4), rights)
  }
  return [archive.subarray(0, listStart), listed]
}

/** A record under another name. */
function called(name: string, record: Uint8Array, headLength: number): Uint8Array {
  const encoded = new TextEncoder().encode(name)
  const [flags, lengthAt] = headLength === headLengths.member ? [6, 26] : [8, 28]
  const view = viewOf(record)
  const rest = record.subarray(headLength + view.getUint16(lengthAt, true))
  const now = new Uint8Array(headLength + encoded.length + rest.length)
  now.set(record.subarray(0, headLength))
  now.set(encoded, headLength)
  now.set(rest, headLength + encoded.length)
  viewOf(now).setUint16(lengthAt, encoded.length, true)
  // Says that the name is written in UTF-8.
  viewOf(now).setUint16(flags, view.getUint16(flags, true) | 0x800, true)
  return now
}

function readList(bytes: Uint8Array): { entries: Entry[]; listStart: number; note: Uint8Array } | null {
  const view = viewOf(bytes)
  let end = bytes.length - endLength
  while (end >= 0 && view.getUint32(end, true) !== signs.end) end -= 1
  if (end < 0) return null
  const count = view.getUint16(end + 10, true)
  const listStart = view.getUint32(end + 16, true)
  // Larger numbers stand elsewhere, and before a program that unpacks itself all places are moved.
  if (count === 0xffff || listStart + view.getUint32(end + 12, true) > end) return null
  const entries: Entry[] = []
  let at = listStart
  while (entries.length < count) {
    if (at + 46 > end || view.getUint32(at, true) !== signs.listed) return null
    const nameLength = view.getUint16(at + 28, true)
    const next = at + 46 + nameLength + view.getUint16(at + 30, true) + view.getUint16(at + 32, true)
    const start = view.getUint32(at + 42, true)
    if (start >= listStart) return null
    const name = new TextDecoder().decode(bytes.subarray(at + 46, at + 46 + nameLength))
    entries.push({ name, listed: bytes.subarray(at, next), start })
    at = next
  }
  return { entries, listStart, note: bytes.subarray(end + endLength) }
}

function viewOf(bytes: Uint8Array): DataView {
  return new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
}
