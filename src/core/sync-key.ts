import { writeLasting } from '#core/late-writes'
import { readName } from '#core/outlive-clearing'
import { sha256hex20 } from '#rules/hash'
import { randomDigits } from '#rules/ids'
import { deviceIdOf } from '#rules/records/devices'
import { foldPairCode } from '#rules/safety/pairing'

const deviceKeyName = 'vexora_nodekey76'
export const PAIR_CODE = 'vexora_pair150'

/** Kept for the life of the page where the store refuses it, so that one page has one key. */
let unstored = ''

/** The key of this device's own backup: the only thing that opens it, and no way back leads from it to the device. */
export function userKey76(): string {
  return keyFrom(deviceKey() || mintDeviceKey())
}

/** What other devices know this one by. Empty until it has a key. */
export function deviceId150(): string {
  const key = deviceKey()
  return key && deviceIdOf(key)
}

/** All who have the pairing code know that name. Only this device knows what it is made of. */
export const proofOfDevice = (): string => deviceKey()

export function pairSecret150(): string {
  return readName(PAIR_CODE) ?? ''
}

export function isPaired150(): boolean {
  return pairSecret150() !== ''
}

/** What the backup and the user's public keys lie under. Paired devices share it. */
export function syncKey150(): string {
  const code = pairSecret150()
  return code ? keyFrom(code) : userKey76()
}

/** A number from 0 to 1 that nobody can guess. */
export function secureRandom(): number {
  return crypto.getRandomValues(new Uint32Array(1))[0]! / 2 ** 32
}

/** Where those lie who have this code. */
export const keyOfCode = (typed: string): string => keyFrom(foldPairCode(typed))

function keyFrom(secret: string): string {
  return sha256hex20(`sync:${secret}`).slice(0, 32)
}

function deviceKey(): string {
  return readName(deviceKeyName) || unstored
}

function mintDeviceKey(): string {
  const key = `dev${Date.now().toString(36)}${randomDigits(22, secureRandom)}`
  if (!writeLasting(deviceKeyName, key)) unstored = key
  return key
}
