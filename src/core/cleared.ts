import { type DeviceKey, deviceKeys, staysAtReset } from '#core/device-keys'
import { readDeviceText, writeDeviceText } from '#core/device-store'
import { newId } from '#core/ids'

/**
 * A browser may clear the data of a site whose page is open. What the page holds is then the only copy, while after a
 * reset in another tab it is what the user wanted gone. So a reset leaves a mark, and absence alone says nothing.
 */
const mark = 'vexora_reset_mark'

/** Large, and made anew from what the page holds. */
const notHeld: readonly string[] = ['vexora_v6', 'vexora_v6.bak', 'vexora_sync76', mark]

let seen: string | null = null
let held = new Map<DeviceKey, string>()

export function markReset(): void {
  writeDeviceText(mark, newId('reset'))
}

export function seeMark(): void {
  seen = readDeviceText(mark)
}

export function isReset(): boolean {
  const found = readDeviceText(mark)
  return found !== null && found !== seen
}

/** The small values too: without its keys the device would not find its backup again. */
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
