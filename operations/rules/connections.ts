import { terseError } from '#rules/answers/replies'
import { messageOf, textOf } from '#rules/text'

/** Why a connection failed, as advice. The port is named when there is one. */
export function networkSentence(error: unknown, port?: number | string | null): string {
  const text = messageOf(error).toLowerCase()
  if (text.includes('refused'))
    return port
      ? `Is the service running, and is port ${port} open in the server's firewall?`
      : 'Is the service running? The connection was refused.'
  if (text.includes('timed out') || text.includes('timeout'))
    return port
      ? `Check the address, and open TCP port ${port} in the provider's firewall panel as well.`
      : 'Check the address — the connection timed out.'
  return 'The connection did not answer. Check the address and try again.'
}

export function manifestCheck(
  present: readonly string[] | null | undefined,
  required: readonly string[] | null | undefined,
): { ok: boolean; missing: string[] } {
  const names = new Set(present)
  const missing = (required ?? []).filter((name) => !names.has(name))
  return { ok: missing.length === 0, missing }
}

export type AssetResult = { ok: true } | { ok: false; fallback: string; fix: string }

/** A file that came in half must not break the app: without it the plain core still runs. */
export function assetCheck(_name: string, size?: number | null, minimum?: number | null): AssetResult {
  return (size ?? -1) >= (minimum || 4096)
    ? { ok: true }
    : { ok: false, fallback: 'plain core', fix: 'Re-fetch that one file again.' }
}

/** True for data files whose name says that they hold secrets; code is never one. */
export function secretIsDataOnly(name: string): boolean {
  const file = textOf(name).toLowerCase()
  return /\.(?:json|toml|ya?ml|ini|env|txt)$/.test(file) && /api[_-]?key|secret|token|password|credential/.test(file)
}

/** Failed attempts lock pairing for so many minutes. */
export const PAIRING_LOCKOUT: Readonly<{ attempts: number; minutes: number }> = { attempts: 10, minutes: 15 }

/** Names the part that failed, so that a voice that is silent is not taken for a model that cannot be reached. */
export function attributeFailure(part: string, error: unknown): { part: string; message: string } {
  return { part, message: terseError(error) }
}
