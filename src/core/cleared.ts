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

export function putBackDeviceValues(): void {
  for (const [key, value] of held) {
    // What the device is known by may have been made anew meanwhile.
    if (staysAtReset(key) || readDeviceText(key) === null) writeDeviceText(key, value)
  }
}
