import { hmac } from '@noble/hashes/hmac.js'
import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex, hexToBytes, utf8ToBytes } from '@noble/hashes/utils.js'
import { readDeviceText } from '#core/device-store'
import { writeLasting } from '#core/late-writes'
import { nextTurn } from '#core/next-turn'

/** It never leaves this device: whoever else writes a file can't make it look like one of these. */
const keyName = 'vexora_backup_key'

/** Stands at the end of a backup, behind all that it vouches for. */
const mark = /,"madeHere":"([\da-f]{64})"\}\s*$/
const pieceLength = 2_000_000

/** The same file with a proof that this device has made it. Without secure random numbers, or room for the key, there is none. */
export async function withProof(text: string): Promise<string> {
  const key = ownKey() || newKey()
  return key ? `${text.slice(0, -1)},"madeHere":"${await proofOf(key, text)}"}` : text
}

/** Nobody has changed a letter of it since. */
export async function isMadeHere(file: string): Promise<boolean> {
  const found = mark.exec(file.slice(-200))
  const key = ownKey()
  if (!found || !key) return false
  const text = `${file.slice(0, file.lastIndexOf(found[0]))}}`
  return (await proofOf(key, text)) === found[1]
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
