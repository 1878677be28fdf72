import type { DeviceKey } from '#core/device-keys'
import { readDevice, readDeviceText, removeDevice, writeDevice, writeDeviceText } from '#core/device-store'
import { guard } from '#core/guard'
import { count } from '#core/readers'
import { dropWrite, isOpen, keepWrite, readWrites } from '#core/record-store'

/**
 * The browser brings the key-value store to the disk up to a minute late, and whatever ends it before takes the rest
 * away. So the lists of the device, and what it is known by elsewhere, go into the store of records too, which is on the
 * disk at once, and what is missing is put back at the next start.
 */
const latest = 'vexora_written_at'
/** In milliseconds: by then it is on the disk in any case. */
const untilThere = 3_600_000

const lastWrite = () => readDevice(latest, count) ?? 0
let onTheirWay: Promise<unknown> = Promise.resolve()

/** False when the store refuses: it is full or locked. */
export function writeLasting(name: DeviceKey, text: string): boolean {
  const isWritten = writeDeviceText(name, text)
  if (isWritten) makeLasting(name)
  return isWritten
}

export function removeLasting(name: DeviceKey): void {
  removeDevice(name)
  makeLasting(name)
}

/** Written before the store of records was open. */
const early = new Set<DeviceKey>()

/** To be called after the write, so that its time never reaches the disk without it. */
export function makeLasting(name: DeviceKey): void {
  if (!isOpen()) return void early.add(name)
  const at = Math.max(Date.now(), lastWrite() + 1)
  writeDevice(latest, at)
  const write = { name, text: readDeviceText(name), at }
  onTheirWay = Promise.all([onTheirWay, guard('Writing to the disk', () => keepWrite(write), undefined)])
}

/** A full disk may never answer. */
const longestWait = 3000

/** Settles when all that was written up to now would outlive the browser. */
export async function onDisk(): Promise<void> {
  await Promise.race([onTheirWay, new Promise((settle) => setTimeout(settle, longestWait))])
}

/** Before anybody reads the lists. */
export async function putBackWrites(): Promise<void> {
  const known = lastWrite()
  const writes = await readWrites()
  for (const write of writes.filter(({ at }) => at > known)) {
    const name = write.name as DeviceKey
    if (write.text === null) removeDevice(name)
    else writeDeviceText(name, write.text)
  }
  const last = Math.max(known, ...writes.map(({ at }) => at))
  if (last > known) writeDevice(latest, last)
  for (const write of writes.filter(({ at }) => at < last - untilThere)) void dropWrite(write).catch(() => undefined)
  for (const name of early) makeLasting(name)
  early.clear()
}
