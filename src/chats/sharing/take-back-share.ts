import { RELAY65 } from '#relay/deployment'
import { relayHeaders65 } from '#relay/request'

const relayMs = 20_000

/** Whoever has the link can then read nothing there any more. */
export async function takeBackShare(id: string): Promise<boolean> {
  const request = { method: 'DELETE', headers: relayHeaders65(), signal: AbortSignal.timeout(relayMs) }
  const answer = await fetch(`${RELAY65}/share/${encodeURIComponent(id)}`, request).catch(() => null)
  // What isn't there any more can't be read either.
  return answer !== null && (answer.ok || answer.status === 404)
}
