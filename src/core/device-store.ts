/**
 * Small values that belong to this device and stand beside the saved state. The check turns what is stored,
 * which another version or a curious user may have written, into a value of the right form.
 */
export function readDevice<T>(key: string, check: (value: unknown) => T): T {
  return check(parse(readDeviceText(key)))
}

/** False when the store refuses: it is full or locked. */
export function writeDevice(key: string, value: unknown): boolean {
  return writeDeviceText(key, JSON.stringify(value))
}

export function readDeviceText(key: string): string | null {
  try {
    return localStorage.getItem(key)
  } catch {
    return null
  }
}

export function writeDeviceText(key: string, text: string): boolean {
  try {
    localStorage.setItem(key, text)
    return true
  } catch {
    return false
  }
}

export function removeDevice(key: string): void {
  try {
    localStorage.removeItem(key)
  } catch {
    // A store that cannot be opened holds nothing to remove.
  }
}

function parse(text: string | null): unknown {
  if (text === null) return undefined
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}
