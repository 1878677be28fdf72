import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex } from '@noble/hashes/utils.js'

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
    return [this.first, this.second].map((lane) => (lane >>> 0).toString(16).padStart(8, '0')).join('')
  }
}
