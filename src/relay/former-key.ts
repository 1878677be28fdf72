import { readDeviceText, removeDevice, writeDeviceText } from '#core/device-store'
import { RELAY65 } from '#relay/deployment'
import { hostedHeaders75 } from '#relay/device-secret'

const name = 'vexora_former_key'
const patience = 20_000

/** Those that the server has still to hear of, the earliest first. */
const formerKeys = () => readDeviceText(name)?.split(' ') ?? []

/** What the server keeps for this user is to go along to the new key: whoever was shut out still has the former one. */
export function leaveFormerKey(key: string): Promise<void> {
  writeDeviceText(name, [...formerKeys(), key].join(' '))
  return moveFromFormerKey()
}

/** The same for one that has taken the key of another device, which may have all of that as well. */
export const joinFromFormerKey = (key: string): Promise<void> => leaveFormerKey(joining + key)
const joining = '+'

let underWay: Promise<void> | undefined

/** Until the server has done it, also in later pages. */
export function moveFromFormerKey(): Promise<void> {
  underWay ??= leaveEach().finally(() => {
    underWay = undefined
  })
  return underWay
}

/** Whoever unpairs two devices has had a key for a moment only, and something may lie there already. */
async function leaveEach(): Promise<void> {
  for (let [former] = formerKeys(); former && RELAY65; [former] = formerKeys()) {
    const request = {
      method: 'POST',
      headers: hostedHeaders75(),
      body: JSON.stringify({ former: former.replace(joining, ''), joins: former.startsWith(joining) }),
    }
    const signal = AbortSignal.timeout(patience)
    const answer = await fetch(`${RELAY65}/former-key`, { ...request, signal }).catch(() => null)
    // A server that knows no such thing, or no such key, never will.
    if (!answer?.ok && answer?.status !== 400 && answer?.status !== 404) return
    const others = formerKeys().slice(1)
    if (others.length > 0) writeDeviceText(name, others.join(' '))
    else removeDevice(name)
  }
}
