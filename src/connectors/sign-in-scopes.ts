import { ASK_EXPIRY_MS125 } from '#chats/ask-once'
import { asJson } from '#connectors/ask-service'
import { isSendClassPerm125, revokeAlwaysAllow125 } from '#connectors/may-do'
import { googleScopes } from '#connectors/operations/google-scopes'
import { guard } from '#core/guard'
import type { state } from '#core/state'
import { connInstallHeaders64 } from '#relay/device-secret'
import { VexoraAuth } from '#relay/sign-in'
import { consentText125 } from '#rules/records/consent'

type Connectors = typeof state.connectors76
type Answer = Record<string, unknown>

/** What the user can do about a sign-in that doesn't do, by the server's word for it. */
export const REPAIR_TEXT125: Readonly<Record<string, string>> = {
  token_invalid: 'Your sign-in has expired. Tap Reconnect to sign in again.',
  scope_missing: 'Vexora does not have the permission this needs yet. Tap Add permission to add just that one.',
  account_mismatch: 'That is signed in as a different account. Check which account you are using, then try again.',
  needs_reauth: 'This connection needs you to sign in again. Tap Reconnect to fix it.',
  invalid_grant: 'Your sign-in was removed. Tap Reconnect to sign in again.',
  revoke_failed: 'The sign-out did not go through. Nothing was removed — try again.',
  not_connected: 'This is not connected yet. Connect it first, then try again.',
}

export function repairText125(code: string): string {
  return Object.hasOwn(REPAIR_TEXT125, code)
    ? REPAIR_TEXT125[code]!
    : 'Something went wrong with this connection. Try again, or reconnect it.'
}

function accounts125(connectors: Connectors, service: string): unknown[] {
  const { accounts } = ((Object.hasOwn(connectors, service) && connectors[service]) || {}) as { accounts?: unknown[] }
  return accounts ?? []
}

const defaultAccount125 = (connectors: Connectors, service: string) => accounts125(connectors, service)[0]

/** Whether a sign-in covers one operation. It can have become narrower since, so it is asked anew each time. */
function scopeCheck125(service: string, op: string, account?: string): Promise<Answer> {
  const query = new URLSearchParams({ service, op, ...(account && { account }) })
  return ask(`/api/oauth/scope-check?${query}`).catch(() => ({ ok: false, error: 'scope_check_failed' }))
}

/** The sign-in that adds one permission to those that are there. */
async function scopeAdd125(service: string, scope: string, account = ''): Promise<Answer> {
  const proof = guard('Making the proof of a sign-in', VexoraAuth.newState125, '')
  const order = asJson({ service, scope, account, state: proof })
  return ask('/api/oauth/scope-add', order).catch(() => ({ ok: false, error: 'scope_add_failed' }))
}

/** Linear begins with reading alone. These two fail where there is no answer. */
const connectLinear125 = (proof: string) =>
  ask('/api/auth/oauth125/start', asJson({ provider: 'linear', service: 'linear', scopeLevel: 'read', state: proof }))
const completeLinear125 = (handoff: string, proof: string) =>
  ask('/api/auth/oauth125/complete', asJson({ handoff, state: proof }))

async function ask(path: string, request: RequestInit = {}): Promise<Answer> {
  const given = request.headers as Record<string, string>
  const headers = { 'X-Vexora-Client': '1', ...connInstallHeaders64(), ...given }
  const response = await fetch(path, { ...request, headers })
  return response.json()
}

/** What connected services and their permissions offer to callers from outside, who know it by name alone. */
export const ApiVault125 = {
  ASK_EXPIRY_MS125,
  REPAIR_TEXT125,
  OP_SCOPES125_MIRROR: googleScopes,
  scopeCheck125,
  scopeAdd125,
  consentText125,
  repairText125,
  accounts125,
  defaultAccount125,
  revokeAlwaysAllow125,
  isSendClassPerm125,
  connectLinear125,
  completeLinear125,
}
