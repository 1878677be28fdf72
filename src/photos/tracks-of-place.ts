import { type Box, boxesIn, letters } from '#photos/boxes'
import { safely } from '#rules/text'

/**
 * Cameras for sport and cars, and some phones, write down beside picture and sound where the film was at each moment. That is a track of its own: it keeps its length, and
 * says nothing any more.
 */
export function forgetWay(bytes: Uint8Array, from: number, to: number): void {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length)
  const inside = (at: { from: number; to: number } | undefined, kind: string) =>
    at && boxesIn(view, at.from, at.to).find((box) => box.kind === kind)
  const media = inside({ from, to }, 'mdia')
  const head = inside(media, 'hdlr')
  const held = inside(media, 'minf')
  const table = inside(held, 'stbl')
  // What is seen or heard has a head that says so, also the pictures of a photo that moves.
  if (!head || !table || inside(held, 'vmhd') || inside(held, 'smhd')) return
  const kind = letters(bytes, head.from + 8, head.from + 12)
  // Phones keep faces and the moment of a photo in such a track as well.
  const told = letters(bytes, from, Math.min(to, from + mostOfHead))
  if (shown.includes(kind) || (told.includes('mebx') && !/location/i.test(told))) return
  const rows = (name: string) => {
    const box = inside(table, name)
    return box && { at: box.from + 4, to: box.to }
  }
  const [sizes, chunks, short, long] = ['stsz', 'stsc', 'stco', 'co64'].map(rows)
  const places = short ?? long
  if (!sizes || !chunks || !places) return
  const each = view.getUint32(sizes.at)
  let [sample, row] = [0, 0]
  for (let chunk = 0; chunk < view.getUint32(places.at) && places.at + 4 + chunk * 4 < places.to; chunk += 1) {
    let at = short ? view.getUint32(places.at + 4 + chunk * 4) : Number(view.getBigUint64(places.at + 4 + chunk * 8))
    const isNext = row + 1 < view.getUint32(chunks.at) && view.getUint32(chunks.at + 4 + (row + 1) * 12) === chunk + 1
    if (isNext) row += 1
    for (let left = view.getUint32(chunks.at + 8 + row * 12); left > 0 && at < bytes.length; left -= 1) {
      const size = each || safely(() => view.getUint32(sizes.at + 8 + sample * 4), 0)
      const part = bytes.subarray(at, at + size)
      // What is said in a film is read below it. Only drones write their way there.
      if (!written.includes(kind)) part.fill(0)
      else if (ofPlace.test(letters(part, 0, Math.min(size, mostOfLine)))) part.subarray(2).fill(0x20)
      at += size
      sample += 1
      if (size === 0) break
    }
  }
}
const mostOfHead = 4000
const mostOfLine = 2000
/** The time of each frame, and words below the picture that are pictures themselves */
const shown = ['tmcd', 'subp']
const written = ['text', 'sbtl', 'subt', 'clcp']
const ofPlace = /gps|latitude|longitude|-?\d{1,3}\.\d{4,}[^\d-]{1,12}-?\d{1,3}\.\d{4,}/i

/** From the second pair of numbers on, each says where one begins, and how long it is. Its own length and kind stay. */
export const notesOfWay = (view: DataView, from: number, to: number): Pick<Box, 'from' | 'to'>[] =>
  Array.from({ length: Math.max(0, Math.floor((to - from) / 8) - 1) }, (_, place) => {
    const [start, length] = [0, 4].map((next) => view.getUint32(from + 8 + place * 8 + next)) as [number, number]
    return { from: start + 8, to: start + length }
  })
