import { sha256hex20 } from '#rules/hash'
import { isRecord, listOf, recordOf } from '#rules/record'
import { cut } from '#rules/text'
import { DAY_MS } from '#rules/time/calendar'

export interface Device {
  id: string
  name: string
  kind: string
  pairedAt: number
  lastSeen: number
}

/** The user's devices, and which of them gets the results of work in the background. */
export interface Devices {
  list: Device[]
  /** A device's id, or "any" for whichever is in use. */
  deliverTo: string
}

/** A result that waits for the device that is to show it. */
export interface Delivery {
  deviceId: string
  outcome: 'success' | 'failure' | 'empty'
  at: number
}

/** What other devices know one by. No way back leads from it to the key of that device. */
export const deviceIdOf = (key: string): string => sha256hex20(`device:${key}`).slice(0, 16)

const mostDevices = 20
/** The server lists whoever comes with the pairing code and isn't among the devices. */
const ofNameless = 'code:'
export const isNameless = (id: string): boolean => id.startsWith(ofNameless)
export const namelessId = (digest: string): string => ofNameless + digest.slice(0, 16)

export const longestName = 40
const month = 30 * DAY_MS

/** A row that nobody sees would be no row. */
const hasLook = /[^\s\p{Default_Ignorable_Code_Point}\p{Cc}\u2800]/u

export function normDevice150(value: unknown, now: number): Device | null {
  if (!isRecord(value)) return null
  const { id, name, kind, pairedAt, lastSeen } = value
  const device = {
    id: wordsOf(id),
    name: cut(wordsOf(name), longestName),
    kind: kind === 'chrome-extension' ? kind : 'app',
    pairedAt: timeOf(pairedAt) || now,
    lastSeen: timeOf(lastSeen) || now,
  }
  return device.id && hasLook.test(device.name) ? device : null
}

export function normDevices150(value: unknown, now: number): Devices {
  const stored = recordOf(value)
  const list: Device[] = []
  for (const entry of listOf(stored.list)) {
    const device = normDevice150(entry, now)
    if (device && list.length < mostDevices && !list.some(({ id }) => id === device.id)) list.push(device)
  }
  const { deliverTo } = stored
  return { list, deliverTo: list.some(({ id }) => id === deliverTo) ? (deliverTo as string) : 'any' }
}

/** What another device knows of the user's devices is added. A name that this one already shows stays. */
export function mergeDevices150(local: unknown, remote: unknown, ownId: string, now: number): Devices {
  const merged = normDevices150(local, now)
  const told = new Set(listOf(remote).map((entry) => recordOf(entry).id))
  // Who has said by now which device it is stands there under its name.
  merged.list = merged.list.filter(({ id }) => !isNameless(id) || told.has(id))
  for (const entry of listOf(remote)) {
    if (merged.list.length >= mostDevices) break
    const device = normDevice150(entry, now)
    if (!device || device.id === ownId) continue
    // Only the own desktop browser is unpaired without a new code, and no other device tells of it.
    device.kind = 'app'
    const known = merged.list.find(({ id }) => id === device.id)
    if (known) known.lastSeen = Math.max(known.lastSeen, device.lastSeen)
    else merged.list.push(device)
  }
  return merged
}

/** The one device of that name. Of two with the same name neither can be meant. */
export function findDevice150(list: readonly Device[], name: string): Device | null {
  const fold = (text: string) => text.trim().toLowerCase()
  const found = fold(name) ? list.filter((device) => fold(device.name) === fold(name)) : []
  return found.length === 1 ? found[0]! : null
}

/** Where a chat's results go: its own choice before that of all chats, and a device that is gone counts as none. */
export function targetFor(chosen: string | undefined, { list, deliverTo }: Devices): string {
  const target = chosen || deliverTo
  return list.some(({ id }) => id === target && !isNameless(id)) ? target : 'any'
}

/** A mark is taken off when it was seen on another device after it had been set here. */
export function reconcileRead150(
  chat: { hasNew76?: boolean; unreadAt76?: number },
  clearedAt: unknown,
): 'clear' | 'keep' {
  return chat.hasNew76 && timeOf(clearedAt) > (chat.unreadAt76 ?? 0) ? 'clear' : 'keep'
}

export function pendingForMe150(pending: unknown, ownId: string): { chatId: string; outcome: Delivery['outcome'] }[] {
  if (!ownId) return []
  return Object.entries(recordOf(pending)).flatMap(([chatId, entry]) => {
    const { deviceId, outcome } = recordOf(entry)
    return deviceId === ownId ? [{ chatId, outcome: outcomeOf(outcome) }] : []
  })
}

export function outcomeOf(value: unknown): Delivery['outcome'] {
  return value === 'failure' || value === 'empty' ? value : 'success'
}

export function pruneCleared150(cleared: unknown, now: number): Record<string, number> {
  return Object.fromEntries(
    Object.entries(recordOf(cleared)).filter((entry): entry is [string, number] => timeOf(entry[1]) > now - month),
  )
}

function wordsOf(value: unknown): string {
  return typeof value === 'string' ? value.trim() : ''
}

/** Milliseconds; 0 for what is no time. */
export function timeOf(value: unknown): number {
  return Number.isFinite(value) && (value as number) > 0 ? (value as number) : 0
}

const units = [
  [DAY_MS, 'd ago'],
  [3_600_000, 'h ago'],
  [60_000, 'min ago'],
] as const

/** "3 min ago", "just now". */
export function agoInWords(at: number, now: number): string {
  const [size, unit] = units.find(([size]) => now - at >= size) ?? []
  return size ? `${Math.floor((now - at) / size)} ${unit}` : 'just now'
}

export const lastSeenText150 = (at: number, now: number): string => `seen ${agoInWords(at, now)}`
