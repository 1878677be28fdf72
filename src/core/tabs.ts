import { idsBehind, readDevice, removeDevice, writeDevice } from '#core/device-store'
import type { Generation } from '#core/generation'
import { guard } from '#core/guard'
import { newId } from '#core/ids'
import { count, text } from '#core/readers'
import { recordOf } from '#rules/record'

/**
 * Several tabs may be open, and each sees the chats of all. A tab that answers a message gives a sign of life for it in
 * the store that they share, so that no other takes the turn for one that was left behind. Locks would tell more
 * exactly, and do so where the browser has them: over plain http it has none.
 */
const signOf = (messageId: string) => `vexora-turn:${messageId}` as const
const lockOf = (messageId: string) => `vexora-turn-${messageId}`

/** The name of this tab, the same after a reload. */
export const tab: string = tabName()
const everyMs = 5000
/** Browsers let a hidden tab's timers run once a minute. */
const freshMs = 70_000
/** Until what one tab writes can be read in all others. */
const settledMs = 300

declare module '#core/generation' {
  interface Generation {
    /** The user's message that it answers. */
    messageId20?: string
    /** Lets other tabs know that it is over. */
    release?: () => void
  }
}

/** What this tab works for, and how often: trying again while the first try still ends is no conflict. */
const held = new Map<string, number>()
let beat: ReturnType<typeof setInterval> | undefined

export function holdTurn({ generation }: { generation: Generation }, stored?: Promise<void>): void {
  if (generation.messageId20) generation.release = holdWork(generation.messageId20, stored)
}

/**
 * Lets other tabs know that this one works for it, until the answer is called. Of what isn't `stored` yet they know nothing,
 * so there the sign can wait as well: it takes the disk.
 */
export function holdWork(id: string, stored?: Promise<void>): () => void {
  held.set(id, (held.get(id) ?? 0) + 1)
  if (stored === undefined) giveSigns()
  else void stored.then(giveSigns)
  beat ??= setInterval(giveSigns, everyMs)
  const freeLock = holdLock(id)
  return () => {
    const left = (held.get(id) ?? 1) - 1
    if (left > 0) held.set(id, left)
    else if (held.delete(id)) removeDevice(signOf(id))
    if (held.size === 0) {
      clearInterval(beat)
      beat = undefined
    }
    freeLock()
  }
}

/** What broke off with the last page of this tab may be taken up at once, here or in another tab. */
export function endFormerSigns(): void {
  for (const id of idsBehind(signOf(''))) {
    if (!held.has(id) && !isAnsweredElsewhere(id)) removeDevice(signOf(id))
  }
}

function giveSigns(): void {
  for (const id of held.keys()) writeDevice(signOf(id), { tab, at: Date.now() })
}

function holdLock(messageId: string): () => void {
  let free = () => {}
  const over = new Promise<void>((release) => {
    free = release
  })
  void navigator.locks?.request(lockOf(messageId), { mode: 'shared' }, () => over).catch(() => undefined)
  return free
}

/** Whether another tab has lately said that it works for this message. */
export function isAnsweredElsewhere(messageId: string | undefined): boolean {
  if (!messageId) return false
  const sign = readDevice(signOf(messageId), recordOf)
  const at = count(sign.at)
  if (at === undefined || text(sign.tab) === tab) return false
  const isFresh = Math.abs(Date.now() - at) < freshMs
  if (!isFresh) removeDevice(signOf(messageId))
  return isFresh
}

/** The messages that other tabs are answering, each with the last sign of life. */
export function answersElsewhere(): { messageId: string; at: number }[] {
  const ids = idsBehind(signOf('')).filter(isAnsweredElsewhere)
  return ids.map((messageId) => {
    return { messageId, at: readDevice(signOf(messageId), (sign) => count(recordOf(sign).at) ?? 0) }
  })
}

/** What is to run once another tab has stopped working for a message: a turn and a build may both wait for it. */
const awaited = new Map<string, Set<() => unknown>>()

/** True for the first one, which has to see to it that `goOn` is called. */
function isFirstToWait(messageId: string, then: () => unknown): boolean {
  const others = awaited.get(messageId)
  if (!others) awaited.set(messageId, new Set([then]))
  else others.add(then)
  return !others
}

function goOn(messageId: string): void {
  const waiting = awaited.get(messageId) ?? []
  awaited.delete(messageId)
  for (const then of waiting) then()
}

/** Runs once no other tab gives a sign of life for the message any more. */
export function onceFree(messageId: string, then: () => unknown): void {
  if (!isFirstToWait(messageId, then)) return
  const look = setInterval(() => {
    if (isAnsweredElsewhere(messageId)) return
    clearInterval(look)
    goOn(messageId)
  }, 1000)
}

/** Whether another tab works for this message. When it does, `then` runs once it has stopped. */
export async function runsElsewhere(messageId: string, then: () => unknown): Promise<boolean> {
  if (!navigator.locks) return !(await claim(messageId, then))
  const name = lockOf(messageId)
  // To try the lock would hold it for a moment, and whoever looks just then would take this tab for another one.
  const { held = [] } = await navigator.locks.query()
  if (!held.some((lock) => lock.name === name)) return false
  if (isFirstToWait(messageId, then)) {
    const wait = navigator.locks.request(name, () => undefined)
    void wait.then(
      () => goOn(messageId),
      () => awaited.delete(messageId),
    )
  }
  return true
}

/** Of several tabs that want the same turn at once, the one whose sign stands last gets it. */
async function claim(messageId: string, then: () => unknown): Promise<boolean> {
  if (!isAnsweredElsewhere(messageId)) {
    writeDevice(signOf(messageId), { tab, at: Date.now() })
    await new Promise((settled) => setTimeout(settled, settledMs))
    if (!isAnsweredElsewhere(messageId)) return true
  }
  onceFree(messageId, then)
  return false
}

function tabName(): string {
  const key = 'vexora-tab'
  const make = () => {
    const name = sessionStorage.getItem(key) ?? newId('tab')
    sessionStorage.setItem(key, name)
    return name
  }
  return guard('Naming this tab', make, newId('tab'))
}
