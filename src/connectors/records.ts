import { late } from '#core/late'
import { state } from '#core/state'
import { save } from '#core/storage'
import { RELAY65 } from '#relay/deployment'
import { state as fleet } from '#relay/nodes'

declare module '#core/records' {
  interface Message {
    /** Connected services that the answer was read from. A short question may go on from there. */
    readFrom?: string[]
  }

  /** What the app knows of a service that the user has connected, or tried to. Keys and tokens lie on the server. */
  interface Connector {
    /** Missing for a service that was never connected. */
    state?: 'connected' | 'pending' | 'attention' | 'disconnected'
    email?: string
    /** Of the account. */
    name?: string
    service?: string
    /** Of the sign-in. */
    scopeLevel?: 'read' | 'write'
    /** By what is permitted, in plain words. */
    perms?: Record<string, 'allow' | 'ask' | 'deny'>
    /** A second account is being signed in; Cancel leaves the first one. */
    addingAccount74?: true
    /** A sign-in that also lets the assistant write is under way. */
    pendingWrite?: boolean
    /** The server was told to sign out, and nothing has shown yet that it is done. */
    revocationPending?: true
    /** The service wants the user to sign in again. */
    needsReauth?: boolean
    /** The end of the key that the server keeps: all that the app has of it. */
    keyFingerprint?: string
    keyClass?: 'read' | 'write'
    keyProof?: 'verified' | 'not-accepted' | 'not-configured' | 'unproven'
    keyProofMissing?: string
    bgSync?: 'allow' | 'deny'
    /** Tasks on the server that were stopped with it, or with a permission, by their ids. */
    bgPaused?: string[]
    /** By address in lower case: mail to these goes out without a question. */
    alwaysAllow?: Record<string, true>
    draftsTier?: 'allow' | 'ask' | 'deny'
    grantedScopes?: string[]
  }
}

/** A server of the user's own that speaks the Model Context Protocol. */
export interface CustomConnector {
  id: string
  name: string
  url: string
  authMode: 'none' | 'oauth-2.1' | 'bearer-api-key'
  desc: string
  perms: string[]
}

type Connector = (typeof state.connectors76)[string]

export function connectorRecord(id: string): Connector | undefined {
  return id !== 'custom' && Object.hasOwn(state.connectors76, id) ? state.connectors76[id] : undefined
}

/**
 * The one way to change a record: only the given fields, on the record as it is now, since others may have changed it
 * while an answer was awaited. A field that is given as undefined goes. Whoever shows it paints it anew.
 */
export function changeConnector(id: string, fields: { [Name in keyof Connector]?: Connector[Name] | undefined }): void {
  const changed = Object.entries({ ...connectorRecord(id), ...fields }).filter(([, value]) => value !== undefined)
  state.connectors76[id] = Object.fromEntries(changed)
  save()
  if (allowances.some((name) => name in fields)) late.forgetRefusedWrites?.(id)
  if (fields.perms) late.followPermissions?.(id)
}

/** What may make possible what was refused before. */
const allowances = ['state', 'scopeLevel', 'keyClass', 'keyFingerprint', 'perms'] as const

export function forgetConnector(id: string): void {
  delete state.connectors76[id]
  save()
  late.forgetReads?.(id)
}

export function customConnectors(): readonly CustomConnector[] {
  return state.connectors76.custom ?? []
}

export function keepCustomConnectors(list: readonly CustomConnector[]): void {
  Object.assign(state.connectors76, { custom: list })
  save()
}

/** Some keys can't be proven, and do their work all the same. */
export function isUsable(id: string): boolean {
  const { keyFingerprint, keyProof } = connectorRecord(id) ?? {}
  return connState76(id) === 'connected' || (Boolean(keyFingerprint) && keyProof === 'unproven')
}

/** Who signs in there once more has had it before, with all that was allowed. */
export const wasConnected = (id: string): boolean =>
  connState76(id) === 'pending' && Boolean(connectorRecord(id)?.email)

export function isAnythingConnected(): boolean {
  return Object.keys(state.connectors76).some(isUsable)
}

export function connState76(id: string): NonNullable<Connector['state']> {
  return connectorRecord(id)?.state ?? (serverHasKey(id) ? 'connected' : 'disconnected')
}

/** Of a service that everybody uses with the server's own key. Undefined for others, and until the server has told. */
export function serverHasKey(id: string): boolean | undefined {
  return id === 'firecrawl' ? fleet.health[RELAY65]?.outside?.[id] : undefined
}

/** Whether drafts are found as well when the mail is searched. */
export function connDraftsTier119(): 'allow' | 'ask' | 'deny' {
  const tier = connectorRecord('gmail')?.draftsTier
  return tier === 'ask' || tier === 'deny' ? tier : 'allow'
}

/** Whether it may be used while nobody looks. It may, until the user turns it off. */
export function connBgSyncAllowed74(id: string): boolean {
  return connectorRecord(id)?.bgSync !== 'deny'
}
