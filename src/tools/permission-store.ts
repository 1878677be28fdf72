import { readDevice, writeDevice } from '#core/device-store'
import { isRecord } from '#core/readers'

/** What the user allows to leave the device. It stays on the device, and is neither backed up nor synced. */
export const PERMS_KEY6 = 'vexora_perms_v1'

export type Rule = 'always' | 'never'
export type Strictness = 'some' | 'always'

/** Rooms keep fields of their own in it, which everyone carries along. */
export interface PermissionStore {
  /** By service; for a saved login by its site, as `vaultScopeKey57` names it. */
  rules: Record<string, Rule>
  used: Record<string, { count: number; last: number }>
  /** "always" asks each time, whatever rule there is. */
  defaults: { connectors: Strictness; web: Strictness }
  /** Sign-ins with a saved login, newest first. */
  vaultAudit76?: SignIn[]
}

export interface SignIn {
  host: string
  at: number
  via: 'once' | 'always'
}

/** No answer comes about without these, so they are never asked about. Their use is counted. */
export const PERM_LOCKED6: readonly string[] = ['tokenharbor', 'zai', 'pollinations', 'e2b', 'websearch', 'gemini']

/** Saved logins have a rule for each site instead of one for all. */
export function isUpToUser(key: string): boolean {
  return key !== 'vault' && !PERM_LOCKED6.includes(key)
}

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

/** Whether the user wants a question each time, whatever was allowed for good. */
export function asksAlways(kind: keyof PermissionStore['defaults']): boolean {
  return permsLoad6().defaults[kind] === 'always'
}

export function permsSave6(store: PermissionStore): void {
  writeDevice(PERMS_KEY6, store)
}

/**
 * The way to change anything in it: on the store as it is at this moment, since another tab or room may have written
 * while somebody was thinking.
 */
export function changePermissions(change: (store: PermissionStore) => void): void {
  const store = permsLoad6()
  change(store)
  permsSave6(store)
}

/** No rule means that the user is asked. */
export function setRule(key: string, rule: Rule | null): void {
  changePermissions(({ rules }) => {
    if (rule) rules[key] = rule
    else delete rules[key]
  })
}

export function countUse(store: PermissionStore, service: string, now: number): void {
  store.used[service] = { count: (store.used[service]?.count ?? 0) + 1, last: now }
}
