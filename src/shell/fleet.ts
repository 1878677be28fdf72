import { scheduleSync76, syncPush76 } from '#core/backup'
import { announceDevices150, ensureThisDevice150 } from '#core/devices'
import { guard } from '#core/guard'
import { whenMainTab } from '#core/main-tab'
import { scheduleSharedPull150 } from '#core/reconcile'
import { isUnanswered, pullHistory76 } from '#core/restore'
import { repaint } from '#core/shows'
import { getState } from '#relay/connection'
import { state as fleet, loadNodes76 } from '#relay/nodes'

/** In milliseconds. A server that was only busy is back soon; one that is gone is asked ever more rarely. */
const soonest = 5000
const latest = 5 * 60_000

let hasJoined = false
let coming: Promise<void> | null = null

/**
 * Finds the nodes and brings the backup and the paired devices in step. Without a live node the relay does it all.
 * Nodes that were missing, because they or the connection were down, are looked for again while the page is open.
 */
export function bootFleet76(fresh: boolean): Promise<void> {
  const look = () => bringUp(fresh)
  window.addEventListener('vexora:reconnected', (event) => {
    // The first connection of a page comes while this already looks.
    if ((event as CustomEvent<{ prev: string }>).detail.prev !== 'checking') void look()
  })
  lookAgain(look, soonest)
  return look()
}

function lookAgain(look: () => Promise<void>, pause: number): void {
  setTimeout(async () => {
    const isComplete = fleet.live.length >= fleet.cfg.nodes.length
    if (!isComplete && getState() === 'connected') await look()
    lookAgain(look, isComplete ? soonest : Math.min(pause * 2, latest))
  }, pause)
}

function bringUp(fresh: boolean): Promise<void> {
  coming ??= guard('Bringing up the fleet', () => findNodes(fresh), undefined).finally(() => {
    coming = null
  })
  return coming
}

async function findNodes(fresh: boolean): Promise<void> {
  await loadNodes76()
  repaint()
  if (fleet.live.length === 0) return
  if (hasJoined) return scheduleSync76()
  hasJoined = true
  // Whichever tab the user looks at offers the backup; the rest is the work of one.
  const offering = fresh || isUnanswered() ? guard('Offering the backup', pullHistory76, undefined) : Promise.resolve()
  whenMainTab(() => void guard('Bringing devices in step', () => joinFleet(fresh, offering), undefined))
}

async function joinFleet(fresh: boolean, offering: Promise<void>): Promise<void> {
  await offering
  if (!fresh) void syncPush76()
  ensureThisDevice150()
  void announceDevices150()
  scheduleSharedPull150()
}
