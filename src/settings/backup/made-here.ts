import { hmac } from '@noble/hashes/hmac.js'
import { scryptAsync } from '@noble/hashes/scrypt.js'
import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex, hexToBytes, utf8ToBytes } from '@noble/hashes/utils.js'
import { readDeviceText } from '#core/device-store'
import { writeLasting } from '#core/late-writes'
import { nextTurn } from '#core/next-turn'
import { pairSecret150 } from '#core/sync-key'

/** It never leaves this device: whoever else writes a file can't make it look like one of these. */
const keyName = 'vexora_backup_key'

/** Stands at the end of a backup, behind all that it vouches for. */
const mark = /,"madeHere":"([\da-f]{64})([\da-f]{64})?"\}\s*$/
const pieceLength = 2_000_000

/**
 * The same file with a proof that this device has made it, and one for those that are paired with it: who has the code on a new
 * phone comes with their own file. Without secure random numbers, or room for the key, there is none.
 */
export async function withProof(text: string): Promise<string> {
  const key = ownKey() || newKey()
  if (!key) return text
  const proofs = [await proofOf(key, text), pairSecret150() && (await proofOf(await pairedKey(), text))]
  return `${text.slice(0, -1)},"madeHere":"${proofs.join('')}"}`
}

/** By this device or a paired one, and nobody has changed a letter of it since. */
export async function isMadeHere(file: string): Promise<boolean> {
  const found = mark.exec(file.slice(-200))
  if (!found) return false
  const [whole, own, paired] = found
  const text = `${file.slice(0, file.lastIndexOf(whole))}}`
  const key = ownKey()
  if (key && (await proofOf(key, text)) === own) return true
  return Boolean(paired && pairSecret150()) && (await proofOf(await pairedKey(), text)) === paired
}

/** The code is short, and whoever gets hold of a backup could try them all if each took no time. */
async function pairedKey(): Promise<string> {
  return bytesToHex(await scryptAsync(pairSecret150(), 'vexora-backup', { N: 2 ** 15, r: 8, p: 1, dkLen: 32 }))
}

const ownKey = () => /^[\da-f]{64}$/.exec(readDeviceText(keyName) ?? '')?.[0] ?? ''

function newKey(): string {
  if (!globalThis.crypto?.getRandomValues) return ''
  const key = bytesToHex(crypto.getRandomValues(new Uint8Array(32)))
  return writeLasting(keyName, key) ? key : ''
}

/** A file may be many millions of letters long. */
async function proofOf(key: string, text: string): Promise<string> {
  const proof = hmac.create(sha256, hexToBytes(key))
  const bytes = utf8ToBytes(text)
  for (let start = 0; start < bytes.length; start += pieceLength) {
    if (start > 0) await nextTurn()
    proof.update(bytes.subarray(start, start + pieceLength))
  }
  return bytesToHex(proof.digest())
}
