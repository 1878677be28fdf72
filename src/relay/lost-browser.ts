import { isRecord } from '#core/readers'
import { RELAY65 } from '#relay/deployment'
import { hostedHeaders75 } from '#relay/device-secret'
import { listOf } from '#rules/record'

const patience = { asking: 8000, taking: 60_000 }

/** What the server keeps of another browser on this machine: how many chats, and when it was last here. Null when it did not say. */
export async function findLostBrowser(): Promise<{ chats: number; seenAt: number } | null> {
  const answer = await ask('GET', patience.asking)
  return answer && { chats: Number(answer.chats) || 0, seenAt: Number(answer.seenAt) || 0 }
}

/** Has them put into this browser's own copy, and its tasks among its own. Answers the services that came along, or null. */
export async function takeLostBrowser(): Promise<string[] | null> {
  const answer = await ask('POST', patience.taking)
  return answer && listOf(answer.services).map(String)
}

async function ask(method: string, ms: number): Promise<Record<string, unknown> | null> {
  try {
    const signal = AbortSignal.timeout(ms)
    const response = await fetch(`${RELAY65}/lost-browser`, { method, headers: hostedHeaders75(), signal })
    const answer: unknown = await response.json()
    return response.ok && isRecord(answer) && answer.ok === true ? answer : null
  } catch {
    return null
  }
}
