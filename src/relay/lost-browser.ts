import { isRecord } from '#core/readers'
import { RELAY65 } from '#relay/deployment'
import { hostedHeaders75 } from '#relay/install'

const patience = { asking: 8000, taking: 60_000 }

/** How many chats the server keeps of another browser on this machine. Null when it did not say. */
export async function chatsOfLostBrowser(): Promise<number | null> {
  const answer = await ask('GET', patience.asking)
  return answer && Number(answer.chats)
}

/** Has them put into this browser's own copy, and its tasks among its own. */
export async function takeLostBrowser(): Promise<boolean> {
  return (await ask('POST', patience.taking)) !== null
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
