import type { Lookups, ModuleNumber, OperationSpec } from '#connectors/operation-specs'
import type { Leg } from '#connectors/operations/leg'
import type { state } from '#core/state'
import { asksAlways } from '#tools/permission-store'

/** What the gate reads of a connector's record. */
export interface Allowances {
  perms?: Readonly<Record<string, string | null>>
  /** Whether the user lets writes be done with the stored key. */
  keyClass?: string
  /** Of the sign-in. */
  scopeLevel?: string
}

export interface GateResult {
  ok: boolean
  /** Runs only when the user has confirmed the line. */
  confirm?: boolean
  line?: string
}

type Opening = 'key' | 'sign-in' | null

const openedBy: Readonly<Record<ModuleNumber, Partial<Record<Leg['auth'], Opening>>>> = {
  // What these sign-ins allow is left to the server.
  112: { apikey: 'key' },
  113: { apikey: 'key', oauth_s2s: 'key', oauth: 'sign-in' },
  114: { microsoft: 'sign-in' },
  115: { apikey: 'key', oauth_s2s: 'key', oauth: 'sign-in' },
}

/** Whether an operation may be run from its row: reads may. What changes something needs the user's permission. */
export function operationGate(
  number: ModuleNumber,
  { legs, opSpec }: Lookups,
  service: string,
  op: string,
  record: Allowances | null | undefined,
): GateResult {
  const spec = opSpec(service, op)
  if (!spec) return { ok: false, line: 'Unknown operation.' }
  if (spec.cls === 'r') return { ok: true }
  const permission = permissionValue(record, spec.perm)
  if (permission === 'deny') return { ok: false, line: denied(spec) }
  const opening = openedBy[number][legs[service]!.auth]
  if (opening === 'key' && record?.keyClass !== 'write') return { ok: false, line: writesAreOff('key') }
  if (opening === 'sign-in' && record?.scopeLevel !== 'write') return { ok: false, line: writesAreOff('sign-in') }
  if (spec.destructive) return { ok: true, confirm: true, line: 'This cannot be undone — tap Confirm to run it.' }
  if (permission !== 'allow') {
    return { ok: true, confirm: true, line: 'This changes something — tap Confirm to run it.' }
  }
  return { ok: true }
}

/** What the user has set for a permission. Whatever isn't known is asked about, and so is all that "Always ask" holds for. */
export function permissionValue(
  record: Allowances | null | undefined,
  permission: string,
): 'allow' | 'ask' | 'deny' | 'unknown' {
  const perms = record?.perms
  const value = perms && Object.hasOwn(perms, permission) ? perms[permission] : null
  if (value == null || value === 'allow') return asksAlways('connectors') ? 'ask' : 'allow'
  return value === 'ask' || value === 'deny' ? value : 'unknown'
}

/** To send or write is never allowed for good: each time is asked about. */
export function isSendClassPerm125(permission: string | null | undefined): boolean {
  return /send|write/i.test(permission ?? '')
}

/** Takes back that mail to an address goes out unasked. False when it never did; the caller saves. */
export function revokeAlwaysAllow125(
  connectors: typeof state.connectors76,
  service: string,
  recipient: string,
): boolean {
  const allowed = Object.hasOwn(connectors, service) ? connectors[service]?.alwaysAllow : undefined
  const address = (recipient ?? '').toLowerCase()
  if (!allowed || !Object.hasOwn(allowed, address) || allowed[address] !== true) return false
  delete allowed[address]
  return true
}

function denied({ perm }: OperationSpec): string {
  return `That needs the "${perm}" permission, which is set to Deny for this service. Change it in the permissions above to use it.`
}

function writesAreOff(opening: string): string {
  return `Writes are off for this ${opening}. Tap Add on the write permission above to allow them.`
}
