import { type DeviceKey, staysAtReset } from '#core/device-keys'
import { session } from '#core/state'
import { safely } from '#rules/text'

/**
 * Small values that belong to this device and stand beside the saved state. The check turns what is stored,
 * which another version or a curious user may have written, into a value of the right form.
 */
export function readDevice<T>(key: DeviceKey, check: (value: unknown) => T): T {
  return check(safely(() => JSON.parse(readDeviceText(key) ?? ''), undefined))
}

/** False when the store refuses: it is full or locked. */
export function writeDevice(key: DeviceKey, value: unknown): boolean {
  return writeDeviceText(key, JSON.stringify(value))
}

export function readDeviceText(key: DeviceKey): string | null {
  try {
    return localStorage.getItem(key)
  } catch {
    return null
  }
}

export function writeDeviceText(key: DeviceKey, text: string): boolean {
  // What still runs while the app is being reset would bring back what the user wants gone.
  if (session.resetting76 && !staysAtReset(key)) return false
  try {
    localStorage.setItem(key, text)
    return true
  } catch {
    return false
  }
}

export function removeDevice(key: DeviceKey): void {
  try {
    localStorage.removeItem(key)
  } catch {
    // A store that cannot be opened holds nothing to remove.
  }
}

/** What stands behind the name in the keys that begin with it: for each record of a list, its id. */
export function idsBehind(name: string): string[] {
  try {
    const keys = Object.keys(localStorage).filter((key) => key.startsWith(name))
    return keys.map((key) => key.slice(name.length))
  } catch {
    return []
  }
}

/** How many records a list on the device holds, or those whose stored text has a part. */
export function countDevice(name: string, part = ''): number {
  const ids = idsBehind(name)
  return part ? ids.filter((id) => readDeviceText(`${name}${id}` as DeviceKey)?.includes(part)).length : ids.length
}

/** For rules that take a store: none where the browser blocks it, or while the app is being reset. */
export function deviceStorage(): Storage | null {
  try {
    return session.resetting76 ? null : localStorage
  } catch {
    return null
  }
}
