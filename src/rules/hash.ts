import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex } from '@noble/hashes/utils.js'
import { safely } from '#rules/text'

/** SHA-256 of a text, at once: the platform's own digest answers later, and approvals are compared on the spot. */
export function sha256hex20(text: string): string {
  return bytesToHex(sha256(new TextEncoder().encode(text)))
}

/** A quick print that tells whether something changed. Anyone can make a text that fits one, so it guards nothing. */
export function hash76(text: string): string {
  const print = new Print()
  print.add(text)
  return print.toString()
}

/** The same print of a long text, taken piece by piece. */
export class Print {
  private first = 0x811c9dc5
  private second = 0x9e3779b9

  add(piece: string): void {
    let { first, second } = this
    for (let index = 0; index < piece.length; index += 1) {
      const unit = piece.charCodeAt(index)
      first = Math.imul(first ^ unit, 0x01000193)
      second = Math.imul(second ^ unit, 0x85ebca6b)
    }
    Object.assign(this, { first, second })
  }

  toString(): string {
    return [this.first, this.second].map((lane) => hex(lane >>> 0)).join('')
  }
}

/** Not a print: what stands where none could be taken. */
export const NO_PRINT = 'fnv64:0'

/**
 * The print of a span of turns, for places that cannot wait: 64-bit FNV-1a over UTF-16 units. The hash is kept in two
 * halves, since big integers take ten times as long.
 */
export function foldPrintSync(turns: unknown): string {
  return safely(() => {
    const text = JSON.stringify(turns ?? [])
    let high = 0xcbf29ce4
    let low = 0x84222325
    for (let at = 0; at < text.length; at += 1) {
      low = (low ^ text.charCodeAt(at)) >>> 0
      // The prime is 2 ** 40 + 0x1b3.
      const product = low * 0x1b3
      high = (high * 0x1b3 + Math.floor(product / 2 ** 32) + low * 2 ** 8) % 2 ** 32
      low = product % 2 ** 32
    }
    return `fnv64:${hex(high)}${hex(low)}`
  }, NO_PRINT)
}

const hex = (lane: number): string => lane.toString(16).padStart(8, '0')
