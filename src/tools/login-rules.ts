import { asSignIn, normalizeVaultHost20, signInPart } from '#rules/pages/saved-logins'
import { type PermissionStore, permsLoad6, permsSave6, type SignIn } from '#tools/permission-store'

/** Under which key the rule for a site's saved login stands. Null without a site. */
export function vaultScopeKey57(site: string): string | null {
  const host = normalizeVaultHost20(site)
  return host ? `vault:${host}` : null
}

/** The same for whether this very host may know who the user is where a task only reads there, or only its sign-in (`asSignIn`). */
export function accountKey(site: string): string {
  const host = normalizeVaultHost20(site)
  return `account:${site.endsWith(signInPart) ? asSignIn(host) : host}`
}

const mostSignIns = 50

export function recordVaultAudit57(store: PermissionStore | null, host: string, via: SignIn['via'] = 'once'): void {
  if (!store || !host) return
  store.vaultAudit76 = [{ host, at: Date.now(), via }, ...signInsOf(store)].slice(0, mostSignIns)
  permsSave6(store)
}

export function vaultAuditList57(): SignIn[] {
  return signInsOf(permsLoad6())
}

function signInsOf({ vaultAudit76 }: PermissionStore): SignIn[] {
  return Array.isArray(vaultAudit76) ? vaultAudit76 : []
}
