import { connStatus74 } from '#connectors/accounts'
import { asJson, askServer, connectOAuth } from '#connectors/ask-service'
import { CONNECTOR_CATALOG76 } from '#connectors/catalogue'
import { connFind76 } from '#connectors/find-connector'
import { legsOfTile } from '#connectors/operation-tables'
import { changeConnector, connectorRecord, connState76, forgetConnector } from '#connectors/records'
import { connectorView, noteConnectors } from '#connectors/screen-state'
import { signInOf } from '#connectors/sign-in'
import { late } from '#core/late'
import { text } from '#core/readers'
import { repaint } from '#core/shows'

export type SignedOut = { ok: true } | { ok: false; error: string }

/** Asks whether a sign-in still holds, so that a dead one never stands there as connected. */
export async function connRevalidate64(id: string): Promise<{ ok: boolean; reason: string }> {
  const { valid, reason, needs_reauth } = await connStatus74(id)
  if (valid === null) return { ok: false, reason: 'unavailable' }
  const { revocationPending, needsReauth, state } = connectorRecord(id) ?? {}
  if (valid) {
    connectorView.attentionReasons.delete(id)
    // A sign-out that could not be confirmed has not come about.
    if (revocationPending || needs_reauth !== Boolean(needsReauth)) {
      changeConnector(id, { revocationPending: undefined, needsReauth: needs_reauth || undefined })
      repaint()
    }
    return { ok: true, reason: '' }
  }
  if (revocationPending) {
    forgetConnector(id)
    repaint()
    return { ok: true, reason: '' }
  }
  connectorView.attentionReasons.set(id, reason)
  if (state === 'connected') changeConnector(id, { state: 'attention' })
  repaint()
  return { ok: false, reason }
}

/** Whether there is a sign-in at a provider that could have ended, or a sign-out that waits to be confirmed. */
export function canBeRevalidated(id: string): boolean {
  if (!('provider' in signInOf(id))) return false
  return connState76(id) === 'connected' || connectorRecord(id)?.revocationPending === true
}

/** All at once: nobody waits for them. */
export function connRevalidateAll66(): void {
  for (const { items } of CONNECTOR_CATALOG76) {
    for (const { id } of items) if (canBeRevalidated(id)) void connRevalidate64(id)
  }
}

/** Signs out one account, or the whole service. It counts as done only when the server says that the sign-in is gone. */
export async function connSignout64(id: string, email?: string): Promise<SignedOut> {
  const { status, isGood, body } = await askServer(
    '/api/auth/service-signout',
    asJson({ service: id, ...(email && { email }) }),
  )
  if (status === 0) return { ok: false, error: 'network' }
  if (!isGood || body?.ok !== true) return { ok: false, error: text(body?.error) || 'signout_failed' }
  if (email) {
    late.forgetReads?.(id)
    return { ok: true }
  }
  changeConnector(id, { revocationPending: true })
  const { valid } = await connStatus74(id)
  if (valid === false) forgetConnector(id)
  else if (valid) changeConnector(id, { state: 'attention', revocationPending: undefined })
  else changeConnector(id, { state: 'attention' })
  repaint()
  if (valid === false) return { ok: true }
  return { ok: false, error: valid ? 'revoke_failed' : 'status_unavailable' }
}

/** As long as one that doesn't answer may hold up a reset. */
const longestMs = 8000

/** Before a reset, which removes what a sign-out needs: the names of the services that could not be reached. */
export async function signOutOfServices(): Promise<string[]> {
  const connected = CONNECTOR_CATALOG76.flatMap(({ items }) => items).filter(
    ({ id, provider }) => provider === 'google' && connState76(id) === 'connected',
  )
  const stuck = await Promise.all(
    connected.map(async ({ id, name }) => {
      const tooLate = new Promise<SignedOut>((settle) => {
        setTimeout(settle, longestMs, { ok: false, error: 'timeout' })
      })
      const { ok } = await Promise.race([connSignout64(id), tooLate])
      return ok ? [] : [name]
    }),
  )
  return stuck.flat()
}

/**
 * So that the assistant may also change something there. With a key that is up to the user alone; a provider has to be
 * asked, and the sign-in that is there goes on meanwhile.
 */
export async function connRequestWrite64(id: string): Promise<void> {
  // Some keys can't be proven, and do their work all the same.
  if (connState76(id) !== 'connected' && !connectorRecord(id)?.keyFingerprint) return
  const way = signInOf(id)
  if ('provider' in way && way.readsOnly) {
    noteConnectors(
      `A sign-in can only read at ${connFind76(id)?.name ?? id}. Add a key, and I can change things there.`,
    )
  } else if ('provider' in way) {
    changeConnector(id, { pendingWrite: true })
    await connectOAuth(way.provider, way.service, 'write', connFind76(id)?.name)
  } else if (way.by !== 'nothing') {
    changeConnector(id, { keyClass: 'write', pendingWrite: undefined })
    repaint()
  }
}

/** Whether the assistant may look into a service: at once, after a question, or not at all. One operation, or all. */
export function permitReads(id: string, tier: 'allow' | 'ask' | 'deny', only?: string): void {
  const reads = legsOfTile(id).flatMap(({ module, service }) =>
    Object.entries(module.LEGS[service]!.ops).flatMap(([op, [kind, permission]]) =>
      kind === 'r' && (!only || op === only) ? permission : [],
    ),
  )
  const perms = Object.fromEntries(reads.map((permission) => [permission, tier] as const))
  changeConnector(id, { perms: { ...connectorRecord(id)?.perms, ...perms } })
}
