import { scheduleSync76, syncPush76 } from '#core/backup'
import { announceDevices150, ensureThisDevice150 } from '#core/devices'
import { guard } from '#core/guard'
import { whenMainTab } from '#core/main-tab'
import { scheduleSharedPull150 } from '#core/news-of-devices'
import { pullHistory76 } from '#core/restore'
import { isUnanswered } from '#core/restore-answer'
import { repaint } from '#core/shows'
import { state } from '#core/state'
import { savingHeld } from '#core/storage'
import { whenBack } from '#core/user-is-back'
import { getState } from '#relay/connection'
import { state as fleet, loadNodes76 } from '#relay/nodes'
import { offerServerCopy } from '#shell/storage-banners'

/** In milliseconds. A server that was only busy is back soon; one that is gone is asked ever more rarely. */
const soonest = 5000
const latest = 5 * 60_000
/** How long a node may take to say that it is there, once nobody waits for it. */
const patience = 6000

let hasJoined = false
/** Nodes that others have found, such as a list of models, don't know yet what was said while they were missing. */
let isInStep = false
let coming: Promise<void> | null = null

/**
 * Finds the nodes and brings the backup and the paired devices in step. Without a live node the relay does it all.
 * Nodes that were missing, because they or the connection were down or slow, are looked for again while the page is open,
 * and with more patience: nobody waits for that.
 */
export function bootFleet76(fresh: boolean): Promise<void> {
  const look = () => bringUp(fresh, patience)
  window.addEventListener('vexora:reconnected', (event) => {
    // At the first connection of a page all may have been found already.
    if ((event as CustomEvent<{ prev: string }>).detail.prev !== 'checking' || !isComplete()) void look()
  })
  whenBack(() => {
    if (!isComplete() && getState() === 'connected') void look()
  })
  lookAgain(look, soonest)
  return bringUp(fresh)
}

/** A list that hasn't come yet may name nodes. */
function isComplete(): boolean {
  isInStep &&= fleet.isListed && fleet.live.length >= fleet.cfg.nodes.length
  return isInStep
}

function lookAgain(look: () => Promise<void>, pause: number): void {
  setTimeout(async () => {
    if (!isComplete() && getState() === 'connected') await look()
    lookAgain(look, isComplete() ? soonest : Math.min(pause * 2, latest))
  }, pause)
}

function bringUp(fresh: boolean, probeTime?: number): Promise<void> {
  coming ??= guard('Bringing up the fleet', () => findNodes(fresh, probeTime), undefined).finally(() => {
    coming = null
  })
  return coming
}

async function findNodes(fresh: boolean, probeTime?: number): Promise<void> {
  await loadNodes76(probeTime)
  isInStep = true
  repaint()
  if (fleet.live.length === 0) return
  if (hasJoined) return scheduleSync76()
  hasJoined = true
  if (savingHeld()) void guard('Looking for what the server keeps', offerServerCopy, undefined)
  // Whichever tab the user looks at offers the backup; the rest is the work of one.
  const offering = fresh || isUnanswered() ? guard('Offering the backup', pullHistory76, undefined) : Promise.resolve()
  whenMainTab(() => void guard('Bringing devices in step', () => joinFleet(fresh, offering), undefined))
}

async function joinFleet(fresh: boolean, offering: Promise<void>): Promise<void> {
  await offering
  // The nodes may have been missing for longer than the first talk took.
  if (!fresh || Object.keys(state.chats).length > 0) void syncPush76()
  ensureThisDevice150()
  void announceDevices150()
  scheduleSharedPull150()
}
