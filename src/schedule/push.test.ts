/*
 * Runs the push functions against a made-up browser and a local relay. The permission and the
 * subscription are shared variables that the stubs read and change, so a test can play the user or
 * the browser between two calls. Everything is set up anew before each test, and the globals are
 * put back after it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { state } from '#core/state'
import { pushObstacle, pushSubscribe153, pushUnsubscribe153, pushUrlB64ToU8_153, renewPush } from '#schedule/push'
import { freshState } from '../../tests/support/fresh-state'
import type { LocalApp } from '../../tests/support/local-app'
import { reachLocalRelay } from '../../tests/support/local-relay'
import { pushedDevice } from '../../tests/support/push-service'

let permission: NotificationPermission
let subscribed: ReturnType<typeof pushedDevice>['subscription'] | null
let relay: LocalApp

beforeEach(() => {
  freshState()
  permission = 'default'
  subscribed = null
  vi.stubGlobal('isSecureContext', true)
  vi.stubGlobal('PushManager', class {})
  vi.stubGlobal('Notification', {
    // A getter, so that a permission changed in the middle of a test is seen at the next look.
    get permission() {
      return permission
    },
    requestPermission: async () => {
      if (permission === 'default') permission = 'granted'
      return permission
    },
  })
  // The key comes back with the subscription, because subscribe compares it with the relay's key
  // and keeps only one that was made for the same.
  const made = (key: Uint8Array | null) =>
    subscribed && {
      options: { applicationServerKey: key?.buffer },
      toJSON: () => subscribed,
      unsubscribe: async () => {
        subscribed = null
        return true
      },
    }
  let used: Uint8Array | null = null
  const pushManager = {
    getSubscription: async () => made(used),
    async subscribe({ applicationServerKey }: { applicationServerKey: Uint8Array }) {
      used = applicationServerKey
      subscribed = pushedDevice('phone').subscription
      return made(used)
    },
  }
  const registration = { pushManager }
  vi.stubGlobal('navigator', {
    ...{ userAgent: 'Android', language: 'de', onLine: true, mediaDevices: undefined },
    serviceWorker: { ready: Promise.resolve(registration), getRegistration: async () => registration },
  })
  relay = reachLocalRelay({})
})
afterEach(() => void vi.unstubAllGlobals())

test('notifications are turned on, renewed when the browser has dropped them, and turned off', async () => {
  expect(await pushSubscribe153()).toEqual({ ok: true })
  expect(state.pushEnabled153).toBe(true)
  // The browser drops the subscription while the flag stays on. Were the flag off, renewPush would
  // return at once.
  subscribed = null
  await renewPush()
  expect(subscribed).not.toBeNull()
  permission = 'denied'
  await renewPush()
  expect(state.pushEnabled153).toBe(false)
  permission = 'granted'
  await pushSubscribe153()
  // Without the relay, ask gives an empty record instead of throwing, so the browser's own
  // subscription is still ended and the flag cleared.
  await relay.close()
  expect(await pushUnsubscribe153()).toEqual({ ok: true })
  expect([state.pushEnabled153, subscribed]).toEqual([false, null])
})

test.each([
  ['refused', () => (permission = 'denied'), 'denied'],
  ['without a key', () => vi.stubGlobal('fetch', async () => Response.json({ ok: true })), 'push_not_configured'],
  [
    'not taken by the relay',
    () => {
      // The former fetch is kept, so the key still comes from the relay and only the subscribing
      // is turned down.
      const ask = fetch
      vi.stubGlobal('fetch', (url: string, ...more: []) =>
        url.endsWith('subscribe') ? Response.json({ ok: false }) : ask(url, ...more),
      )
    },
    'subscribe_failed',
  ],
])('when it is %s, it stays off', async (_, prepare, error) => {
  prepare()
  expect(await pushSubscribe153()).toEqual({ ok: false, error })
  // On these ways out setPush is not reached, so the flag stays as freshState left it.
  expect(state.pushEnabled153).toBeFalsy()
})

test.each([
  ['plain http', () => vi.stubGlobal('isSecureContext', false), /https:/],
  ['an iPhone', () => vi.stubGlobal('navigator', { ...navigator, userAgent: 'iPhone' }), /Add to Home Screen/],
  ['a refusal', () => (permission = 'denied'), /allow notifications/],
  ['the Android app', () => vi.stubGlobal('VexoraAndroid', {}), /Android app shell/],
])('%s is told with the way out', (_, prepare, remedy) => {
  // Nothing stands in the way at first, so the remedy found afterwards comes from what prepare
  // changed.
  expect(pushObstacle()).toBeNull()
  prepare()
  expect(pushObstacle()!.remedy).toMatch(remedy)
})

test.each([
  ['-_8', [251, 255]],
  ['AQID', [1, 2, 3]],
  ['no key!', []],
])('"%s" as bytes', (text, bytes) => {
  // "-_8" becomes "+/8" and is padded to four signs, which gives 251 and 255. The exclamation mark
  // in "no key!" makes atob throw, and the bytes are empty.
  expect([...pushUrlB64ToU8_153(text)]).toEqual(bytes)
})
