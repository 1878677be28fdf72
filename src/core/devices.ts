/*
 * Keeps this device's own entry among the known devices, shares it with the paired ones and puts
 * the list into words for a model. The entry comes from currentDevice150; ensureThisDevice150
 * writes it into the state and saves, while announceDevices150 merges it into a shared blob.
 */
import type { Device } from '#core/records'
import { changeSharedBlob } from '#core/shared-blobs'
import { state } from '#core/state'
import { save } from '#core/storage'
import { deviceId150, isPaired150 } from '#core/sync-key'
import { userZone } from '#core/zone'
import { isNameless, mergeDevices150, normDevices150 } from '#rules/records/devices'
import { asLine, safely } from '#rules/text'
import { dayText, partsIn } from '#rules/time/calendar'

/**
 * A listed device is returned as the object in the state itself, so changing it changes the state.
 * One that isn't listed is made anew at each call until ensureThisDevice150 adds it.
 */
export function currentDevice150(): Device {
  const id = deviceId150()
  const known = state.devices150.list.find((device) => device.id === id)
  return known ?? { id, name: defaultDeviceName150(), kind: 'app', pairedAt: Date.now(), lastSeen: Date.now() }
}

/** Without those of whom nothing is known but that they have the code. */
export const namedDevices = (): Device[] => state.devices150.list.filter(({ id }) => !isNameless(id))

export function defaultDeviceName150(): string {
  return /android|iphone|ipad|ipod/i.test(navigator.userAgent) ? 'This phone' : 'This laptop'
}

export function ensureThisDevice150(): void {
  const { list, deliverTo } = state.devices150
  const own = { ...currentDevice150(), lastSeen: Date.now() }
  const isListed = list.some(({ id }) => id === own.id)
  // Replaced where it stands, so the order of the list stays; a new device goes to the end.
  const next = isListed ? list.map((device) => (device.id === own.id ? own : device)) : [...list, own]
  state.devices150 = normDevices150({ list: next, deliverTo }, Date.now())
  save()
}

/** Tells the paired devices that this one is there. */
export async function announceDevices150(): Promise<void> {
  if (!isPaired150()) return
  const own = currentDevice150()
  own.lastSeen = Date.now()
  await changeSharedBlob('__devices150', ({ devices }) => {
    // Only this device's entry is offered, so what the local list says of the others isn't sent.
    const { list } = mergeDevices150({ list: [own] }, devices, own.id, Date.now())
    return { v: 150, devices: list }
  })
}

/** Tells a model which devices there are and where results go. */
export function deviceContextLine150(): string {
  const { list, deliverTo } = state.devices150
  const own = currentDevice150()
  const others = namedDevices().filter(({ id }) => id !== own.id)
  // A deliverTo that is no longer in the list finds nothing, and the text then names whichever
  // device is in use.
  const target = list.find(({ id }) => id === deliverTo)
  const lines = [
    '[DEVICES]',
    `You are on ${asLine(own.name) || 'this device'} (${kindOf(own)}).`,
    others.length > 0 && `Paired devices: ${others.map((one) => `${asLine(one.name)} (${kindOf(one)})`).join(', ')}.`,
    `Results go to: ${target ? asLine(target.name) : 'whichever device you are on'}.`,
    savedData(),
  ]
  return `\n${lines.filter(Boolean).join('\n')}`
}

function kindOf({ kind }: Device): string {
  return kind === 'chrome-extension' ? 'Desktop Chrome' : 'device'
}

function savedData(): string {
  const { contacts, calendar, updatedAt } = state.deviceData150
  if (contacts.length === 0 && calendar.length === 0) return ''
  // With no time of saving, or one that can't be put into a date, the line goes without the day.
  const day = safely(() => (updatedAt > 0 ? ` (saved ${dayText(partsIn(updatedAt, userZone()))})` : ''), '')
  return `Saved contacts/calendar on this device: ${contacts.length} contacts, ${calendar.length} events${day}.`
}
