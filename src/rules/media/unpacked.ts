import { Decompress, inflateSync } from 'fflate'
import { safely } from '#rules/text'

/** In letters, for all packs of a request together: a few bytes may grow into more than anybody has room for. Each costs some time, whatever is in it. */
const most = { text: 1_000_000, step: 1024, leastCost: 1000 }

/** What the packs of one request may still grow into. */
export interface Room {
  left: number
}
export const newRoom = (): Room => ({ left: most.text })

/** A text that may have been packed, as many pages do it with what they tell. Empty where there is no room for it. */
export function textIn(bytes: Uint8Array, room: Room = newRoom()): string {
  if (!isPacked(bytes)) return new TextDecoder().decode(bytes)
  const decoder = new TextDecoder()
  let text = ''
  const pack = new Decompress((part) => {
    text += decoder.decode(part, { stream: true })
  })
  try {
    for (let at = 0; at < bytes.length && text.length < room.left; at += most.step)
      pack.push(bytes.subarray(at, at + most.step))
  } finally {
    room.left -= Math.max(text.length, most.leastCost)
  }
  return text
}

const isPacked = ([first, second = 0]: Uint8Array) =>
  (first === 0x1f && second === 0x8b) || (first === 0x78 && [0x01, 0x5e, 0x9c, 0xda].includes(second))

/** What was packed without a head that says so. Of anything else nothing comes, or no text. */
export const inflated = (bytes: Uint8Array): string =>
  // As a rule it is in one piece, and says so first.
  bytes.length < 8 || ![1, 3, 5].includes(bytes[0]! & 7)
    ? ''
    : safely(() => new TextDecoder().decode(inflateSync(bytes, { out: new Uint8Array(bytes.length * 20) })), '')
