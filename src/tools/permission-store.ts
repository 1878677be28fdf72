import { readDevice, writeDevice } from '#core/device-store'
import { isRecord } from '#core/readers'

/** What the user allows to leave the device. It stays on the device, and is neither backed up nor synced. */
export const PERMS_KEY6 = 'vexora_perms_v1'

export type Rule = 'always' | 'never'
export type Strictness = 'some' | 'always'

/** Rooms keep fields of their own in it, which everyone carries along. */
export interface PermissionStore {
  rules: Record<string, Rule>
  used: Record<string, { count: number; last: number }>
  /** "always" asks each time, whatever rule there is. */
  defaults: { connectors: Strictness; web: Strictness }
}

/** No answer comes about without these, so they are never asked about. Their use is counted. */
export const PERM_LOCKED6: readonly string[] = ['tokenharbor', 'zai', 'pollinations', 'e2b', 'websearch', 'gemini']

export function permsLoad6(): PermissionStore {
  return readDevice(PERMS_KEY6, (stored) => {
    const store = isRecord(stored) ? stored : {}
    const part = (name: string) => (isRecord(store[name]) ? store[name] : {})
    return {
      ...store,
      rules: part('rules'),
      used: part('used'),
      defaults: { connectors: 'some', web: 'some', ...part('defaults') },
    } as PermissionStore
  })
}

export function permsSave6(store: PermissionStore): void {
  writeDevice(PERMS_KEY6, store)
}

export function countUse(store: PermissionStore, service: string, now: number): void {
  store.used[service] = { count: (store.used[service]?.count ?? 0) + 1, last: now }
}
