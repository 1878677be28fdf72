import { Decompress } from 'fflate'

/** In bytes: a few may grow into more than anybody has room for. */
const most = { text: 1_000_000, step: 1024 }

/** A text that may have been packed, as many pages do it with what they tell. */
export function textIn(bytes: Uint8Array): string {
  if (!isPacked(bytes)) return new TextDecoder().decode(bytes)
  const decoder = new TextDecoder()
  let text = ''
  const pack = new Decompress((part) => {
    text += decoder.decode(part, { stream: true })
  })
  for (let at = 0; at < bytes.length && text.length < most.text; at += most.step)
    pack.push(bytes.subarray(at, at + most.step))
  return text
}

const isPacked = ([first, second = 0]: Uint8Array) =>
  (first === 0x1f && second === 0x8b) || (first === 0x78 && [0x01, 0x5e, 0x9c, 0xda].includes(second))
