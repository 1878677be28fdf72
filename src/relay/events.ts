import { readDeviceText } from '#core/device-store'
import { isOfTemporary } from '#core/temporary'
import { RELAY65 } from '#relay/deployment'
import { hostedHeaders75 } from '#relay/device-secret'
import { relayHeaders65 } from '#relay/headers'
import { isRecord } from '#rules/record'

/** The relay holds a wait for up to 25 seconds, so the page is a little more patient. */
const patience = 30_000

/**
 * Tells the relay that something has happened in a chat. It may get lost, and nobody waits for it. Only a device that the
 * relay knows already speaks here.
 */
export function postEventBus132(row: Record<string, unknown> = {}): void {
  const [id, secret] = [readDeviceText('vexora_install_id'), readDeviceText('vexora_install_secret')]
  if (!navigator.onLine || !RELAY65 || !id || !secret) return
  const headers = relayHeaders65({ 'Content-Type': 'application/json', 'X-Vexo-Install': id, 'X-Vexo-Secret': secret })
  const request = { method: 'POST', headers, body: JSON.stringify(row), keepalive: true }
  fetch(`${RELAY65}/api/events`, request).catch(() => undefined)
}

/** Tells the relay which chat is open, so that another device can go on there. A temporary one is nobody's business. */
export function sessionsActivePost132(chatId: string): void {
  if (chatId && !isOfTemporary(chatId)) void ask('/api/sessions/active', { chatId })
}

export async function sessionsActiveGet132(): Promise<string | null> {
  const chatId = (await ask('/api/sessions/active'))?.chatId
  return typeof chatId === 'string' && chatId ? chatId : null
}

/** Waits until a job in the background has ended, or for half a minute. Null when nobody could say how it stands. */
export async function waitJobStatus132(jobId: string): Promise<Record<string, unknown> | null> {
  return jobId ? ask(`/jobs/${encodeURIComponent(jobId)}/wait`, {}) : null
}

async function ask(path: string, body?: object): Promise<Record<string, unknown> | null> {
  if (!RELAY65) return null
  try {
    const response = await fetch(RELAY65 + path, {
      headers: hostedHeaders75(),
      signal: AbortSignal.timeout(patience),
      ...(body && { method: 'POST', body: JSON.stringify(body) }),
    })
    const answer: unknown = response.ok ? await response.json() : null
    return isRecord(answer) ? answer : null
  } catch {
    return null
  }
}
