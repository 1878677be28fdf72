import { writeLasting } from '#core/late-writes'
import { readName } from '#core/outlive-clearing'
import { type LiveViewFailure, lvPost5 } from '#relay/live-view'
import { isSameSite } from '#rules/pages/saved-logins'
import { listOf, recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import type { LiveViewAnswer } from '#rules/wire/live-view-routes'
import type { LoginsListed } from '#rules/wire/vault-routes'

const stored = 'vexora_vault_id_v1'
const vaultMs = 20_000
const soon = 30_000

let madeHere = ''
let session = ''
let cached: { token: string; expiresAt: number } | null = null
/** Whether the vault asks for proof of who calls; null until it has said so. */
let proof: boolean | null = null

/** By this the key vault knows the device. It opens the vault, so it belongs into no export, prompt or log. */
export function lvVaultId5(): string {
  const known = readName(stored) ?? ''
  if (/^[\w-]{16,64}$/.test(known)) return known
  // Where nothing can be stored it lasts as long as the page: what is saved has to be found again.
  madeHere ||= `qv${hexDigits(32).slice(0, 41)}`
  writeLasting(stored, madeHere)
  return madeHere
}

/** Goes with every call to the vault. Without a token the vault decides whether it answers. */
export async function vaultAuth76(): Promise<{ vaultSession: string; vaultToken?: string }> {
  const vaultToken = await vaultToken76()
  return { vaultSession: vaultSessionId76(), ...(vaultToken && { vaultToken }) }
}

/** Of this page alone, and never stored. */
export function vaultSessionId76(): string {
  session ||= hexDigits(16)
  return session
}

export function vaultProof76(): boolean | null {
  return proof
}

/** One request to the vault of this device. */
export async function askVault<Path extends string>(
  path: Path,
  more: object = {},
  ms: number = vaultMs,
  signal?: AbortSignal,
): Promise<LiveViewAnswer<Path>> {
  const ask = async () => lvPost5(path, { vaultId: lvVaultId5(), ...more, ...(await vaultAuth76()) }, ms, signal)
  try {
    return await ask()
  } catch (error) {
    // The server may have been set up anew since it gave out the token.
    if (!cached || codeOf(error) !== 'VAULT_PROOF') throw error
    cached = null
    return ask()
  }
}

export type SavedLogin = LoginsListed['entries'][number]

export async function fetchVaultEntries20(): Promise<SavedLogin[]> {
  return (await readVault()).entries
}

/** Where others are out of reach, its screen says how they come back. */
export async function readVault(): Promise<{ entries: SavedLogin[]; isDisputed: boolean }> {
  const { entries, isDisputed } = await askVault('/vault/list')
  // Nothing but these two leaves this place, whatever the vault has sent.
  const logins = listOf(entries).flatMap((entry) => {
    const { host, username } = recordOf(entry)
    return host ? { host: textOf(host), username: textOf(username) } : []
  })
  return { entries: logins, isDisputed: isDisputed === true }
}

/** Whether a login is saved for the site. False also when nobody can say. */
export async function lvVaultHas5(site: string): Promise<boolean> {
  const entries = await fetchVaultEntries20().catch(() => [])
  return entries.some(({ host }) => isSameSite(host, site))
}

async function vaultToken76(): Promise<string> {
  if (cached && cached.expiresAt > Date.now() + soon) return cached.token
  cached = null
  const request = { vaultId: lvVaultId5(), vaultSession: vaultSessionId76() }
  try {
    const answer = await lvPost5('/vault/token', request, vaultMs)
    if (answer.proof === false) proof = false
    else if (typeof answer.token === 'string' && answer.token) {
      proof = true
      cached = { token: answer.token, expiresAt: Number(answer.expiresAt) || 0 }
      return answer.token
    }
  } catch (error) {
    if (codeOf(error) === 'NO_PROOF_SECRET') proof = false
  }
  return ''
}

const codeOf = (error: unknown) => (error as Partial<LiveViewFailure>).code

function hexDigits(bytes: number): string {
  const drawn = crypto.getRandomValues(new Uint8Array(bytes))
  return Array.from(drawn, (byte) => byte.toString(16).padStart(2, '0')).join('')
}
