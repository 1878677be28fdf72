import { guard } from '#core/guard'
import { late } from '#core/late'
import { whenMainTab } from '#core/main-tab'
import { state as fleet, loadNodes76 } from '#relay/nodes'

/** Finds the nodes and brings the backup and the paired devices in step. Without a live node the relay does it all. */
export function bootFleet76(fresh: boolean): Promise<void> {
  return guard('Bringing up the fleet', () => bringUp(fresh), undefined)
}

async function bringUp(fresh: boolean): Promise<void> {
  await loadNodes76()
  late.syncPrivacyHistory189?.()
  if (fleet.live.length === 0) return
  whenMainTab(() => void guard('Bringing devices in step', () => joinFleet(fresh), undefined))
}

async function joinFleet(fresh: boolean): Promise<void> {
  if (fleet.cfg.historySync) {
    if (fresh) await late.pullHistory76?.()
    else void late.syncPush76?.().catch(() => undefined)
  }
  late.ensureThisDevice150?.()
  if (!late.isPaired150?.()) return
  void late.announceDevices150?.().catch(() => undefined)
  late.scheduleSharedPull150?.()
}
