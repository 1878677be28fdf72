import { legOf } from '#connectors/operations/index'
import type { ServiceProof, ServiceStanding } from '#rules/wire/service-routes'
import { type Access, apiWith } from './access'
import type { Grant, Grants, Held } from './grants'
import { type Clients, providerOf } from './providers'
import { Refused } from './service'
import { services } from './services'
import { identityOf, revoked } from './tokens'

/** Whether keys and sign-ins work, and how they end. */
export interface Proofs {
  status(install: string, service: string): Promise<ServiceProof & ServiceStanding>
  /** Tries a key that nobody has kept. */
  verify(service: string, typed: Held): Promise<ServiceProof>
  /** Of one account, or of all. True once the provider has taken back what it had granted, where it can. */
  signOut(install: string, service: string, email?: string): Promise<boolean>
}

/** For a read that only proves something. */
const patience = 20_000
/** What this server's own test provider gives out: nobody outside would know it. */
export const playedKey = 'test-sign-in-'

export const repairLink = (service: string): string => `vexora://connect?service=${encodeURIComponent(service)}`

export function openProofs(grants: Grants, { fresh, renew }: Access, clients: Clients, hasOwnKey: boolean): Proofs {
  async function verify(id: string, typed: Held): Promise<ServiceProof> {
    const leg = legOf(id)
    if (!leg) return { ok: false, error: 'unknown_service' }
    return outcomeOf(async () => {
      const service = Object.hasOwn(services, id) ? services[id]! : null
      if (!service) throw new Refused('not_configured')
      const budget = { until: Date.now() + patience, signal: new AbortController().signal }
      const api = await apiWith(service, leg, typed, budget)
      await service.probe?.(api)
      return Boolean(service.probe ?? service.exchange)
    })
  }

  /** The provider is asked whose account it is, which it tells only while the grant stands. */
  function verifyAccount(grant: Grant): Promise<ServiceProof> {
    return outcomeOf(async () => {
      const { key } = await fresh(grant)
      const provider = providerOf(grant.provider)
      if (!provider || key.startsWith(playedKey)) return false
      await identityOf(provider, key, renew(grant))
      return true
    })
  }

  async function handBack(grant: Grant): Promise<boolean> {
    const [provider, client, held] = [providerOf(grant.provider), clients[grant.provider], grants.held(grant)]
    if (!provider?.revoke || !client || !held || grant.needsReauth || held.key.startsWith(playedKey)) return true
    if (provider.revoke.endsAll && grants.isAlsoUsed(grant)) return true
    try {
      return await revoked(provider, client, await fresh(grant))
    } catch (error) {
      // It had ended by itself.
      return error instanceof Refused && error.code === 'token_invalid'
    }
  }

  return {
    verify,

    async status(install, service) {
      const leg = legOf(service)
      if (leg?.auth === 'firecrawl') {
        return hasOwnKey
          ? { ok: true, valid: true, probed: false }
          : { ok: true, valid: false, reason: 'not_configured' }
      }
      const [grant] = grants.of(install, service)
      const held = grant && grants.held(grant)
      if (!grant || !held) return { ok: true, valid: false, reason: 'not_connected' }
      const proof = grant.provider ? await verifyAccount(grant) : await verify(service, held)
      const isOver = proof.ok && proof.reason === 'token_invalid'
      return {
        ...proof,
        ...(grant.email && { email: grant.email }),
        // Whether a key may write is for the user to say, in the app.
        ...(grant.provider ? { scopeLevel: grant.level } : { keyFingerprint: grant.fingerprint }),
        ...(grant.provider && isOver && { needs_reauth: true, repair_url: repairLink(service) }),
      }
    },

    async signOut(install, service, email) {
      let isDone = true
      for (const grant of grants.of(install, service, email)) {
        if (await handBack(grant)) grants.remove(grant)
        else isDone = false
      }
      return isDone
    },
  }
}

async function outcomeOf(tried: () => Promise<boolean>): Promise<ServiceProof> {
  try {
    return { ok: true, valid: true, probed: await tried() }
  } catch (error) {
    if (!(error instanceof Refused)) throw error
    const { code, details } = error
    if (code === 'token_invalid') return { ok: true, valid: false, probed: true, reason: 'token_invalid' }
    if (code === 'invalid_request' && details.missing) {
      return { ok: true, valid: false, probed: false, reason: 'not_configured', missing: details.missing }
    }
    return { ok: false, error: code }
  }
}
