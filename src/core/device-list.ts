import type { DeviceKey, deviceKeys } from '#core/device-keys'
import { idsBehind, readDevice } from '#core/device-store'
import { removeLasting, writeLasting } from '#core/late-writes'
import { repaint } from '#core/shows'

/** Names in the table of keys that end with a colon: each record has a key of its own behind it. */
type ListName = Extract<keyof typeof deviceKeys, `${string}:`>

export interface DeviceList<Entry extends { id: string }> {
  /** In the order in which `before` puts them. */
  all(): Entry[]
  get(id: string): Entry | null
  /** False when the store refuses: it is full or locked. */
  put(entry: Entry): boolean
  /** True when it was there. */
  remove(id: string): boolean
}

/**
 * A list on this device that several tabs may change at once. A list that is read, changed and written back as a whole
 * loses what another tab has added meanwhile; here each record lies under a key of its own, so nobody writes another
 * one's record, and only a removal removes.
 *
 *   const reminders = deviceList('vexora-reminder:', readReminder, (one, other) => one.at - other.at)
 */
export function deviceList<Entry extends { id: string }>(
  name: ListName,
  read: (value: unknown) => Entry | null,
  before: (one: Entry, other: Entry) => number,
): DeviceList<Entry> {
  const keyOf = (id: string) => `${name}${id}` as DeviceKey
  const get = (id: string) => readDevice(keyOf(id), (value) => (value === undefined ? null : read(value)))
  return {
    all: () =>
      idsBehind(name)
        .map(get)
        .filter((entry) => entry !== null)
        .sort(before),
    get,
    put(entry) {
      repaint()
      return writeLasting(keyOf(entry.id), JSON.stringify(entry))
    },
    remove(id) {
      const found = get(id) !== null
      removeLasting(keyOf(id))
      if (found) repaint()
      return found
    },
  }
}
