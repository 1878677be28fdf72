import { type Box, boxesIn, letters, wordIn } from '#photos/boxes'
import { forgetWay, notesOfWay } from '#photos/tracks-of-place'
import { safely } from '#rules/text'

/**
 * Photos of newer phones, and films, are boxes within boxes. Each says elsewhere in the file where the others begin, so what is taken out of one is
 * written over in its place. Films of older cameras don't say first of which type they are.
 */
export const isBoxed = (bytes: Uint8Array): boolean => /^(?:ftyp|wide|mdat|moov)$/.test(letters(bytes, 4, 8))

/**
 * Gives `forget` the notes of the camera, and writes over where a film or a list of notes says that it was taken. `forget` tells whether it could read
 * them; otherwise none of them stays.
 */
export function forgetInBoxes(bytes: Uint8Array<ArrayBuffer>, forget: (notes: Uint8Array) => boolean): void {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length)
  for (const { kind, from, to } of allIn(view, 0, bytes.length)) {
    if (kind === 'moov') forgetPlaces(bytes.subarray(from, to))
    if (kind === 'trak') safely(() => forgetWay(bytes, from, to), undefined)
    // A camera in a car tells at the end where its notes lie among the frames.
    if (kind === 'gps ') for (const note of notesOfWay(view, from, to)) bytes.fill(0, note.from, note.to)
    // The same in numbers, behind its tongue. Nought is a place in the sea.
    if (kind === 'loci') bytes.fill(0, from + 6, to)
    if (kind !== 'meta') continue
    for (const part of safely(() => partsIn(view, from + 4, to), [])) {
      const notes = bytes.subarray(part.from, part.to)
      if (part.kind === 'mime') notes.fill(blank)
      // Its first four bytes say where the notes begin behind them.
      else if (!forget(notes.subarray(4 + safely(() => view.getUint32(part.from), 0)))) notes.fill(0)
    }
  }
}
const blank = 0x20

/** Also what a film holds, and the film that a phone has put into a photo. */
const holding = ['moov', 'trak', 'udta', 'mpvd']
const allIn = (view: DataView, from: number, to: number): Box[] =>
  safely(() => boxesIn(view, from, to), []).flatMap((box) =>
    holding.includes(box.kind) ? [box, ...allIn(view, box.from, box.to)] : [box],
  )

/** The notes of a photo, which lie anywhere in the file. */
function partsIn(view: DataView, from: number, to: number): Box[] {
  const boxes = boxesIn(view, from, to)
  const [names, places, data] = ['iinf', 'iloc', 'idat'].map((kind) => boxes.find((box) => box.kind === kind))
  if (!names || !places) return []
  const kinds = kindsIn(view, names)
  return placesIn(view, places, data?.from ?? 0).flatMap(({ id, ...place }) => {
    const kind = kinds.get(id)
    return kind ? [{ ...place, kind }] : []
  })
}

/** Of those that are notes: of the camera, or of a program. */
function kindsIn(view: DataView, { from, to }: Box): Map<number, string> {
  const kinds = new Map<number, string>()
  for (const entry of boxesIn(view, from + (view.getUint8(from) === 0 ? 6 : 8), to)) {
    const isLong = view.getUint8(entry.from) === 3
    const id = isLong ? view.getUint32(entry.from + 4) : view.getUint16(entry.from + 4)
    const kind = wordIn(view, entry.from + (isLong ? 10 : 8))
    if (kind === 'Exif' || kind === 'mime') kinds.set(id, kind)
  }
  return kinds
}

function placesIn(view: DataView, { from, to }: Box, data: number): { id: number; from: number; to: number }[] {
  const places: { id: number; from: number; to: number }[] = []
  const version = view.getUint8(from)
  let at = from + 4
  const next = (bytes: number): number => {
    let value = 0
    for (const end = at + bytes; at < end; at += 1) value = value * 256 + view.getUint8(at)
    return value
  }
  const sizes = next(2)
  const [ofPlace, ofLength, ofBase, ofIndex] = [sizes >> 12, (sizes >> 8) & 15, (sizes >> 4) & 15, sizes & 15]
  const ofId = version < 2 ? 2 : 4
  for (let left = next(ofId); left > 0 && at < to; left -= 1) {
    const id = next(ofId)
    const isInData = version > 0 && (next(2) & 15) === 1
    next(2)
    const base = next(ofBase) + (isInData ? data : 0)
    for (let parts = next(2); parts > 0 && at < to; parts -= 1) {
      if (version > 0) next(ofIndex)
      const start = base + next(ofPlace)
      places.push({ id, from: start, to: start + next(ofLength) })
    }
  }
  return places
}

/** “+41.1389+016.8755+012.000/”: so films of all phones say it. */
const place = /[+-]\d{2,6}(?:\.\d+)?[+-]\d{3,7}(?:\.\d+)?(?:[+-]\d+(?:\.\d+)?)?(?=\/|CRS)/g

function forgetPlaces(film: Uint8Array): void {
  for (const { 0: said, index } of new TextDecoder('latin1').decode(film).matchAll(place))
    film.set(
      Array.from(said, (sign) => (/\d/.test(sign) ? 0x30 : sign.charCodeAt(0))),
      index,
    )
}
