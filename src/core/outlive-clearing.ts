import { type DeviceKey, deviceKeys, staysAtReset } from '#core/device-keys'
import { readDeviceText, writeDeviceText } from '#core/device-store'

/** Large, and made anew from what the page holds. */
const notHeld: readonly string[] = ['vexora_v6', 'vexora_v6.bak', 'vexora_sync76']

let held = new Map<DeviceKey, string>()

/**
 * A browser may clear the data of a site whose page is open. What the page holds is then the only copy, and without its
 * keys the device would not find its backup again.
 */
export function holdDeviceValues(): void {
  const keys = (Object.keys(deviceKeys) as DeviceKey[]).filter((key) => !notHeld.includes(key))
  held = new Map(
    keys.map((key) => [key, readDeviceText(key)]).filter((row): row is [DeviceKey, string] => row[1] !== null),
  )
}

/** In milliseconds: the browser clears one store after the other, so what was put back at once may go as well. */
const looksAgain = [100, 500, 2000, 5000]

export function putBackDeviceValues(): void {
  const values = held
  putBack(values)
  const lasting = Array.from(values.keys()).filter(staysAtReset)
  const isCleared = () => lasting.length > 0 && lasting.every((key) => readDeviceText(key) === null)
  for (const wait of looksAgain) setTimeout(() => isCleared() && putBack(values), wait)
}

function putBack(values: ReadonlyMap<DeviceKey, string>): void {
  for (const [key, value] of values) {
    // What the device is known by may have been made anew meanwhile.
    if (staysAtReset(key) || readDeviceText(key) === null) writeDeviceText(key, value)
  }
}
