/** What the relay takes and gives for connected services. */

/**
 * POST `/api/connectors/call` of the relay does one operation of a connected service, for the device that asks. POST
 * `/api/connectors/upload` takes the same as a form, with `params` in JSON and a `file`.
 */
export interface ServiceOrder {
  service: string
  op: string
  params: Readonly<Record<string, unknown>>
  /** An address. The default account, unless another is named. */
  account?: string
  /** Where the user's clocks go: times without a zone are meant and told by these. */
  zone?: string
  /** It comes from a temporary chat, of which nothing is noted. */
  isTemporary?: boolean
  /** Somebody waits for an answer that needs it: what is silent is soon left out. */
  isLook?: boolean
}
export type ServiceAnswer = { ok: true; result: unknown } | ServiceRefused
export interface ServiceRefused {
  ok: false
  /** A code that the app has words for. After "no_answer" nobody knows whether a change was made. */
  error: string
  missing?: string
  address?: string
  /** In the words of the service. */
  detail?: string
}

/**
 * GET `/api/connectors/status?service=`, and POST `/api/connectors/key-verify` for a key that isn't kept yet. Refused
 * when nobody can tell at the moment.
 */
export type ServiceProof = ServiceProven | ServiceRefused
export interface ServiceProven {
  ok: true
  valid: boolean
  /** False when the service has no harmless read that would prove it. */
  probed?: boolean
  reason?: 'token_invalid' | 'not_configured' | 'not_connected'
  missing?: string
}
export interface ServiceStanding {
  email?: string
  scopeLevel?: 'read' | 'write'
  keyFingerprint?: string
  needs_reauth?: boolean
  /** Opens the service's screen in the app, where one signs in again. */
  repair_url?: string
}

/** GET `/api/connectors/accounts?service=`. */
export interface ServiceAccounts {
  ok: true
  accounts: { email: string; scopeLevel: 'read' | 'write'; default: boolean }[]
}

/** GET `/api/connectors/journal`: what was asked of connected services lately, the newest first. */
export interface ServiceJournal {
  ok: true
  entries: JournalEntry[]
}
export interface JournalEntry {
  service: string
  op: string
  /** What it was about, as it was asked for. */
  target: string
  /** "ok", or the code of a refusal. */
  outcome: string
  /** The last time, in milliseconds since 1970. */
  at: number
  times: number
}

/** GET `/api/gmail/permission?command=&account=`, for the commands "search" and "send". */
export interface MailPermission {
  ok: true
  scope_status: 'granted' | 'not_granted' | 'unknown'
  scopeLevel: 'read' | 'write'
  email: string
  needs_write: boolean
  scope_add_url: string
}

/** POST `/api/connectors/own-server` takes `{url, key?}`: how a server of the user's own has answered a greeting. */
export type OwnServerAnswer =
  | { ok: true; status: number; type: string; text: string }
  /** It can't be reached, or not in time. */
  | { ok: false; isLate: boolean }
