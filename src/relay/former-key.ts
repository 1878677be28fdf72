import { readDeviceText, removeDevice, writeDeviceText } from '#core/device-store'
import { RELAY65 } from '#relay/deployment'
import { hostedHeaders75 } from '#relay/device-secret'

const name = 'vexora_former_key'
const patience = 20_000

/** What the server keeps for this user is to go along to the new key: whoever was shut out still has the former one. */
export function leaveFormerKey(key: string): Promise<void> {
  // One that was left while the server was away comes first: all that matters lies there.
  if (!readDeviceText(name)) writeDeviceText(name, key)
  return moveFromFormerKey()
}

/** Until the server has done it, also in later pages. */
export async function moveFromFormerKey(): Promise<void> {
  const former = readDeviceText(name)
  if (!former || !RELAY65) return
  const request = { method: 'POST', headers: hostedHeaders75(), body: JSON.stringify({ former }) }
  const signal = AbortSignal.timeout(patience)
  const answer = await fetch(`${RELAY65}/former-key`, { ...request, signal }).catch(() => null)
  // A server that knows no such thing, or no such key, never will.
  if (answer && (answer.ok || answer.status === 400 || answer.status === 404)) removeDevice(name)
}
