import { readDevice, removeDevice, writeDevice } from '#core/device-store'
import { count } from '#core/readers'

/** Up to which change of the relay's list this device knows it. */
const latest = 'vexora_relay_list'

export const followedVersion = (): number => readDevice(latest, count) ?? 0

export function noteVersion(version: unknown): void {
  if (typeof version === 'number') writeDevice(latest, version)
}

export const forgetVersion = (): void => removeDevice(latest)
