import { type DeviceKey, deviceKeys, staysAtReset } from '#core/device-keys'
import { idsBehind, readDeviceText, writeDeviceText } from '#core/device-store'

/** Large, and made anew from what the page holds. */
const notHeld: readonly string[] = ['vexora_v6', 'vexora_v6.bak', 'vexora_sync76']

/** What the device is known by elsewhere. Nothing in the app takes these away. */
const names = [
  'vexora_nodekey76',
  'vexora_pair150',
  'vexora_install_id',
  'vexora_install_secret',
  'vexora_vault_id_v1',
] as const satisfies readonly DeviceKey[]

/** What the user has written down or ordered, and lies on the device alone. */
const lists = [
  'vexora-reminder:',
  'vexora_life_notes_v1:',
  'vexora-queued:',
  'vexora-job:',
  'vexora-browser-job:',
  'vexora-told:',
  'vexora-still-online:',
] as const satisfies readonly (keyof typeof deviceKeys)[]

type Values = Map<DeviceKey, string>

let held: Values = new Map()
let inLists: Values = new Map()
let listedAt: string | null = null

/**
 * Whoever finds no name makes a new one, under which nothing lies. So one that the browser has just cleared is put back
 * before anybody misses it.
 */
export function readName(name: (typeof names)[number]): string | null {
  if (isCleared()) putBack(held)
  const text = readDeviceText(name)
  if (text !== null) held.set(name, text)
  return text
}

const isCleared = () => names.some((name) => held.has(name) && readDeviceText(name) === null)

/**
 * A browser may clear the data of a site whose page is open. What the page holds is then the only copy, and without its
 * keys the device would not find its backup again.
 */
export function holdDeviceValues(): void {
  const keys = (Object.keys(deviceKeys) as DeviceKey[]).filter((key) => !notHeld.includes(key))
  const changedAt = readDeviceText('vexora_written_at')
  // They may be long, and each change of them is noted there.
  if (!changedAt || changedAt !== listedAt) inLists = valuesOf(lists.flatMap(keysBehind))
  listedAt = changedAt
  held = new Map([...valuesOf(keys), ...inLists])
}

const keysBehind = (name: (typeof lists)[number]) => idsBehind(name).map((id): DeviceKey => `${name}${id}`)

const valuesOf = (keys: readonly DeviceKey[]): Values =>
  new Map(keys.map((key) => [key, readDeviceText(key)]).filter((row): row is [DeviceKey, string] => row[1] !== null))

/** The browser may have cleared this store and not yet the other, which has just taken a write. */
export function followDeviceValues(): void {
  if (isCleared()) putBack(held)
  holdDeviceValues()
}

/** In milliseconds: the browser clears one store after the other, so what was put back at once may go as well. */
const looksAgain = [100, 500, 2000, 5000]

export function putBackDeviceValues(): void {
  const values = held
  putBack(values)
  const lasting = Array.from(values.keys()).filter(staysAtReset)
  const isAllGone = () => lasting.length > 0 && lasting.every((key) => readDeviceText(key) === null)
  for (const wait of looksAgain) setTimeout(() => (isCleared() || isAllGone()) && putBack(values), wait)
}

function putBack(values: Values): void {
  for (const [key, value] of values) {
    // What the device is known by may have been made anew meanwhile.
    const isOurs = staysAtReset(key) && !inLists.has(key)
    if (isOurs || readDeviceText(key) === null) writeDeviceText(key, value)
  }
}
