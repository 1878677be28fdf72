import { currentDevice150 } from '#core/devices'
import { sharedBase150, sharedBlobGet150 } from '#core/shared-blobs'
import { isPaired150, keyOfCode, secureRandom } from '#core/sync-key'
import { deleteBlob, readBlob, storeBlob } from '#relay/server-copy'
import { type Device, isNameless, longestName, normDevices150, timeOf } from '#rules/records/devices'
import { cut, textOf } from '#rules/text'

// A letter can bring a code, and nothing in the code tells whose it is. So the device that has it shows a number which is made only now: whoever
// types that has both devices at hand.

export interface PairingAsked {
  number: string
  /** The device that asks. */
  name: string
  at: number
}

const place = '__pairing150'
/** A number that is older belongs to a question that nobody has answered. */
const waitsMs = 5 * 60_000

/** Asks the devices that hold this code. Null where the server can't be reached. */
export async function askToPair(code: string): Promise<{ number: string; others: Device[] } | null> {
  const base = sharedBase150()
  const found = base ? await readBlob(base, keyOfCode(code), '__devices150') : null
  if (!found) return null
  const others =
    found === 'missing' ? [] : normDevices150({ list: found.devices }, 1).list.filter(({ id }) => !isNameless(id))
  // A letter that is sent to thousands would guess two digits for many of them.
  const number = String(1000 + Math.floor(secureRandom() * 9000))
  const asked: PairingAsked = { number, name: currentDevice150().name, at: Date.now() }
  if (others.length > 0) await storeBlob(base, keyOfCode(code), place, JSON.stringify(asked))
  return { number, others: others.toSorted((one, other) => other.lastSeen - one.lastSeen) }
}

export async function endAsking(code: string): Promise<void> {
  const base = sharedBase150()
  if (base) await deleteBlob(base, keyOfCode(code), place)
}

/** Which device has just typed the code of this one. */
export async function pairingAsked(): Promise<PairingAsked | null> {
  const found = isPaired150() ? await sharedBlobGet150(place) : null
  const [at, number] = [timeOf(found?.at), textOf(found?.number)]
  // Whoever has found the code would else say here in the app's voice what is to be typed.
  return at > Date.now() - waitsMs && /^\d{2,4}$/.test(number)
    ? { number, name: cut(textOf(found?.name), longestName), at }
    : null
}
