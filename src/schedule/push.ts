import { state } from '#core/state'
import { save } from '#core/storage'
import { deviceId150 } from '#core/sync-key'
import { matches } from '#kit/screen-size'
import { withTimeout } from '#relay/deadline'
import { RELAY65 } from '#relay/deployment'
import { hostedHeaders75 } from '#relay/device-secret'
import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'

/** Notifications on this device while the app is closed there. */

export type PushFailure = 'unsupported' | 'denied' | 'no_relay' | 'push_not_configured' | 'subscribe_failed'
type Outcome<Failure> = { ok: true } | { ok: false; error: Failure }

/** Some browsers never answer. */
const patience = 20_000

interface Obstacle {
  isThere(): boolean
  /** What the user can do about it. */
  remedy: string
  /** Nothing that is done on this device would help. */
  isForGood?: true
}

const isApple = () => /iphone|ipad|ipod/i.test(navigator.userAgent)
const isInstalled = () =>
  matches('(display-mode: standalone)') || (navigator as { standalone?: boolean }).standalone === true
const isBlocked = () => 'Notification' in window && Notification.permission === 'denied'

/** What stands in the way, the first first. */
const obstacles: readonly Obstacle[] = [
  {
    isThere: () => window.VexoraAndroid !== undefined,
    remedy:
      'This device cannot receive push notifications (the Android app shell does not support Web Push). In Chrome on the same device they work: open Vexora there and turn them on.',
    isForGood: true,
  },
  {
    isThere: () => !window.isSecureContext,
    remedy:
      'Browsers allow notifications only at a secure address, one that begins with https://. Give your server such an address, open Vexora there, and turn them on.',
  },
  {
    isThere: () => isApple() && !isInstalled(),
    remedy:
      'On an iPhone or iPad, notifications reach only apps on the home screen. Press Share, then “Add to Home Screen”, open Vexora from there and turn them on. It begins without your chats: pair it under Settings → Devices, and they come along.',
  },
  {
    isThere: () => !('Notification' in window && 'serviceWorker' in navigator && 'PushManager' in window),
    remedy:
      'This browser cannot receive push notifications. Another one on this device may: open Vexora there and turn them on.',
    isForGood: true,
  },
  {
    isThere: isBlocked,
    remedy:
      'This browser blocks notifications from Vexora. Open its settings for this site, allow notifications, and come back here.',
  },
]

/** Why there can't be any notifications here. Null where they work. */
export function pushObstacle(): Obstacle | null {
  return obstacles.find(({ isThere }) => isThere()) ?? null
}

export function isPushOn(): boolean {
  return state.pushEnabled153 === true && !pushObstacle()
}

export async function pushSubscribe153(): Promise<Outcome<PushFailure>> {
  if (pushObstacle()) return { ok: false, error: isBlocked() ? 'denied' : 'unsupported' }
  const permission = await Notification.requestPermission().catch(() => 'denied')
  if (permission !== 'granted') return { ok: false, error: 'denied' }
  if (!RELAY65) return { ok: false, error: 'no_relay' }
  const { ok, publicKey } = await ask('vapid-public')
  if (ok !== true || !publicKey) return { ok: false, error: 'push_not_configured' }
  try {
    if (!(await subscribe(textOf(publicKey)))) return { ok: false, error: 'subscribe_failed' }
    setPush(true)
    return { ok: true }
  } catch {
    return { ok: false, error: 'subscribe_failed' }
  }
}

async function subscribe(publicKey: string): Promise<boolean> {
  const { pushManager } = await withTimeout(navigator.serviceWorker.ready, patience)
  const key = pushUrlB64ToU8_153(publicKey)
  const before = await pushManager.getSubscription()
  // One that was made for a server with another key would take nothing from this one.
  const isOurs = before && sameBytes(before.options.applicationServerKey, key)
  if (before && !isOurs) await before.unsubscribe()
  const made = isOurs
    ? before
    : await withTimeout(pushManager.subscribe({ userVisibleOnly: true, applicationServerKey: key }), patience)
  const body = { subscription: made.toJSON(), deviceId: deviceId150(), language: navigator.language }
  return (await ask('subscribe', body)).ok === true
}

/** Off it is in any case: without the relay's yes, its messages find nobody any more. */
export async function pushUnsubscribe153(): Promise<Outcome<'unsubscribe_failed'>> {
  try {
    await ask('unsubscribe', {})
    const registration = await navigator.serviceWorker?.getRegistration()
    await (await registration?.pushManager?.getSubscription())?.unsubscribe().catch(() => false)
    return { ok: true }
  } catch {
    return { ok: false, error: 'unsubscribe_failed' }
  } finally {
    setPush(false)
  }
}

/** At each start: browsers change their addresses, pairing the user's key, and people the permission. */
export async function renewPush(): Promise<void> {
  if (state.pushEnabled153 !== true) return
  if (pushObstacle() || Notification.permission !== 'granted') return setPush(false)
  const { ok, publicKey } = await ask('vapid-public')
  if (ok === true && publicKey) await subscribe(textOf(publicKey))
}

function setPush(isOn: boolean): void {
  state.pushEnabled153 = isOn
  save()
}

/** The status of an answer says nothing here; only its words count. */
async function ask(path: string, body?: object): Promise<Record<string, unknown>> {
  try {
    const request = body && { method: 'POST', headers: hostedHeaders75(), body: JSON.stringify(body) }
    const response = await fetch(`${RELAY65}/push/${path}`, { ...request, signal: AbortSignal.timeout(patience) })
    return recordOf(await response.json())
  } catch {
    return {}
  }
}

/** Empty for what is no key. */
export function pushUrlB64ToU8_153(text: string): Uint8Array<ArrayBuffer> {
  try {
    const plain = atob(
      text
        .replaceAll('-', '+')
        .replaceAll('_', '/')
        .padEnd(Math.ceil(text.length / 4) * 4, '='),
    )
    return Uint8Array.from(plain, (sign) => sign.charCodeAt(0))
  } catch {
    return new Uint8Array()
  }
}

function sameBytes(one: ArrayBuffer | null, other: Uint8Array): boolean {
  return one !== null && new Uint8Array(one).join() === other.join()
}
