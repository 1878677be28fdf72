import { markChatNew76 } from '#chats/lists/unseen'
import { announceReadPending150 } from '#core/news-of-devices'
import { state } from '#core/state'
import { deviceId150 } from '#core/sync-key'
import { APP_ORIGIN, RELAY65 } from '#relay/deployment'
import { hostedHeaders75 } from '#relay/device-secret'
import { targetFor } from '#rules/records/devices'

export type Outcome = 'success' | 'empty' | 'failure'

const words: Record<Outcome, string> = {
  success: 'A reply is ready in another chat',
  failure: 'A reply failed in another chat',
  empty: 'A reply came back empty in another chat',
}

/** Says that something new stands in a chat: here, or on the device to which its results go. */
export function announceResult150(chatId: string, outcome: Outcome): void {
  const chat = state.chats[chatId]
  const target = chat ? targetFor(chat.deliverTo150, state.devices150) : 'any'
  if (target === 'any' || target === deviceId150()) markChatNew76(chatId, outcome)
  else void announceElsewhere(chatId, target, outcome)
}

/** Lets the paired device show that something new stands in the chat. If it can't be told, this one shows it. */
async function announceElsewhere(chatId: string, deviceId: string, outcome: Outcome): Promise<void> {
  if (await announceReadPending150(chatId, deviceId, outcome)) void notifyDevice(chatId, deviceId, outcome)
  else markChatNew76(chatId, outcome)
}

/** The mark is there when that device is opened next, so nobody waits for this. */
async function notifyDevice(chatId: string, deviceId: string, outcome: Outcome): Promise<void> {
  const url = `${APP_ORIGIN}/#chat=${encodeURIComponent(chatId)}`
  const about = { title: 'Vexora', body: words[outcome], url, tag: `result:${chatId}`, kind: 'result', chatId, outcome }
  const body = JSON.stringify({ deviceId, ...about })
  await fetch(`${RELAY65}/push/notify`, { method: 'POST', headers: hostedHeaders75(), body }).catch(() => undefined)
}
