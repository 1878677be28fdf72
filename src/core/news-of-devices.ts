import { syncPush76 } from '#core/backup'
import { readDevice, removeDevice, writeDevice } from '#core/device-store'
import { announceDevices150 } from '#core/devices'
import { guard } from '#core/guard'
import { randomDigits } from '#core/ids'
import { late } from '#core/late'
import { isMainTab } from '#core/main-tab'
import { pullHistory76 } from '#core/restore'
import { changeSharedBlob, sharedBase150, sharedBlobGet150 } from '#core/shared-blobs'
import { repaint } from '#core/shows'
import { state } from '#core/state'
import { save } from '#core/storage'
import { deviceId150, isPaired150, syncKey150 } from '#core/sync-key'
import { whenBack } from '#core/user-is-back'
import { moveFromFormerKey } from '#relay/former-key'
import { isLeftKey } from '#relay/server-copy'
import { listOf, recordOf } from '#rules/record'
import { adoptSharedData150 } from '#rules/records/device-data'
import {
  type Delivery,
  type Device,
  mergeDevices150,
  outcomeOf,
  pendingForMe150,
  pruneCleared150,
  reconcileRead150,
  timeOf,
} from '#rules/records/devices'
import { DAY_MS } from '#rules/time/calendar'

export type DeviceCommand = 'ping' | 'sync-now'

interface Command {
  id: string
  to: string
  type: string
  chatId: string
  at: number
}

const everyMs = 5 * 60_000
/** What is said or written down on one device is on the others within a minute. */
const newsMs = 20_000
const deliveryMs = 7 * DAY_MS
const commandMs = 3_600_000
const mostCommands = 20

let timers: ReturnType<typeof setInterval>[] = []

/** A result is announced on the device that is to show it. */
export async function announceReadPending150(chatId: string, deviceId: string, outcome: string): Promise<boolean> {
  if (!isPaired150()) return false
  const delivery: Delivery = { deviceId, outcome: outcomeOf(outcome), at: Date.now() }
  return changeSharedBlob('__read150', ({ cleared, pending }) => ({
    v: 150,
    cleared: pruneCleared150(cleared, Date.now()),
    pending: { ...recordOf(pending), [chatId]: delivery },
  }))
}

export async function sendDeviceCommand150(to: string, type: DeviceCommand, chatId = ''): Promise<boolean> {
  if (!isPaired150()) return false
  const at = Date.now()
  const command: Command = { id: `c${at.toString(36)}${randomDigits(2)}`, to, type, chatId, at }
  return changeSharedBlob('__cmd150', ({ cmds }) => ({ v: 150, cmds: [...listOf(cmds), command].slice(-mostCommands) }))
}

/** Takes over what the paired devices have left for this one. */
export async function syncPullShared150(): Promise<void> {
  if (!isPaired150() || !sharedBase150()) return
  void guard('Leaving the former key', moveFromFormerKey, undefined)
  await pullHistory76()
  void syncPush76()
  await takeReadState()
  if (isLeftKey(syncKey150())) return late.tellCodeReplaced?.()
  await takeDevices()
  await runCommands()
  await takeDeviceData()
}

/** Now, every few minutes, and whenever the user comes back. */
export function scheduleSharedPull150(): void {
  if (timers.length === 0) whenBack(reconcile)
  for (const timer of timers) clearInterval(timer)
  timers = [setInterval(reconcile, everyMs), setInterval(followNews, newsMs)]
  void reconcile()
}

function followNews(): void {
  if (isMainTab() && isPaired150()) void syncPush76()
}

let isAtWork = false
let isWantedAgain = false

/** Of the times that are asked for while it is at work, one more follows: many at once would never come to an end. */
async function reconcile(): Promise<void> {
  if (!isMainTab()) return
  isWantedAgain = true
  if (isAtWork) return
  isAtWork = true
  while (isWantedAgain) {
    isWantedAgain = false
    await guard('Bringing the paired devices in step', syncPullShared150, undefined)
  }
  isAtWork = false
}

function takeReadState(): Promise<boolean> {
  return changeSharedBlob('__read150', (blob) => {
    const cleared = recordOf(blob.cleared)
    const pending = { ...recordOf(blob.pending) }
    const waiting = Object.keys(pending).length
    for (const { chatId, outcome } of pendingForMe150(pending, deviceId150())) {
      const chat = state.chats[chatId]
      if (!chat) continue
      if (!chat.hasNew76) late.markChatNew76?.(chatId, outcome)
      delete pending[chatId]
    }
    for (const [chatId, entry] of Object.entries(pending)) {
      if (timeOf(recordOf(entry).at) < Date.now() - deliveryMs) delete pending[chatId]
    }
    let hasCleared = false
    for (const [chatId, at] of Object.entries(cleared)) {
      const chat = state.chats[chatId]
      if (chat && reconcileRead150(chat, at) === 'clear') hasCleared = late.clearChatNew76?.(chatId) || hasCleared
    }
    if (hasCleared) repaint()
    if (!hasCleared && Object.keys(pending).length === waiting) return null
    return { v: 150, cleared: pruneCleared150(cleared, Date.now()), pending }
  })
}

let isJoining = false

/** The user has just typed in the code of other devices: these are no news to them. */
export function joinDevices(): void {
  isJoining = true
}

const untold = 'vexora_new_devices'

/** Those that have been paired since the user last looked, also in an earlier page. */
export const newDevices = {
  ids: (): unknown[] => readDevice(untold, listOf),
  forget: (): void => removeDevice(untold),
  note(former: readonly Device[], all: readonly Device[]): void {
    const known = new Set(former.map(({ id }) => id))
    // After a reset none is known, and all of them have been there before.
    const isNews = known.size > 0 && !isJoining
    isJoining = false
    const waiting = newDevices.ids()
    const others = all.filter(({ id }) => waiting.includes(id) || (isNews && !known.has(id)))
    if (others.length === 0) return
    writeDevice(
      untold,
      others.map(({ id }) => id),
    )
    void guard('Telling of new devices', async () => late.tellNewDevices?.(others), undefined)
  },
}

/** Each tells that it is there whenever it looks for the others: they may have come after its start, or under a new code. */
async function takeDevices(): Promise<void> {
  const blob = await sharedBlobGet150('__devices150')
  const own = (listOf(blob?.devices) as Partial<Device>[]).find((device) => recordOf(device).id === deviceId150())
  if (timeOf(own?.lastSeen) < Date.now() - everyMs / 2) await announceDevices150()
  if (!Array.isArray(blob?.devices)) return
  const merged = mergeDevices150(state.devices150, blob.devices, deviceId150(), Date.now())
  const { list: before } = state.devices150
  if (JSON.stringify(merged.list) !== JSON.stringify(before)) {
    state.devices150 = merged
    save()
  }
  newDevices.note(before, merged.list)
}

async function runCommands(): Promise<void> {
  const own: Command[] = []
  await changeSharedBlob('__cmd150', (blob) => {
    const all = listOf(blob.cmds) as Partial<Command>[]
    const fresh = all.filter((command) => timeOf(recordOf(command).at) >= Date.now() - commandMs)
    const others = fresh.filter(({ to }) => to !== deviceId150())
    own.push(...(fresh.filter(({ to }) => to === deviceId150()) as Command[]))
    return others.length === all.length ? null : { v: 150, cmds: others }
  })
  if (own.some(({ type }) => type === 'ping')) await announceDevices150()
  if (own.some(({ type }) => type === 'sync-now')) void syncPush76()
}

async function takeDeviceData(): Promise<void> {
  const adopted = adoptSharedData150(state.deviceData150, await sharedBlobGet150('__devicedata150'))
  if (!adopted) return
  state.deviceData150 = adopted
  save()
}
