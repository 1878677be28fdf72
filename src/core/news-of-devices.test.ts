/*
 * Tries out how this device and a second one, played by the tests, exchange their lists, read
 * marks and commands through the common store. The tests write there with the phone's headers, let
 * this device pull or announce, then compare what is left in the store and in the state. Setup
 * pairs afresh before each test, since the exchange needs a key.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { clearChatNew76, markChatNew76 } from '#chats/lists/unseen'
import { announceDevices150, deviceContextLine150, ensureThisDevice150 } from '#core/devices'
import { offer } from '#core/late'
import { claimMainTab } from '#core/main-tab'
import { announceReadPending150, sendDeviceCommand150, syncPullShared150 } from '#core/news-of-devices'
import { pairFromCode150 } from '#core/pairing'
import { state } from '#core/state'
import { deviceId150, syncKey150 } from '#core/sync-key'
import { loadNodes76 } from '#relay/nodes'
import { freshState } from '../../tests/support/fresh-state'
import { deviceHeaders, type LocalApp } from '../../tests/support/local-app'
import { reachLocalRelay } from '../../tests/support/local-relay'
import { savedChat } from '../../tests/support/saved-state'

const day = 86_400_000
const phone = { id: 'phone', name: 'My phone', kind: 'app', pairedAt: 5, lastSeen: 5 }

let app: LocalApp

beforeEach(async () => {
  freshState()
  // Pulling reaches these two through optional calls on `late`. Were they not offered, a delivery
  // would be taken from the store without its chat being marked.
  offer({ markChatNew76, clearChatNew76 })
  app = reachLocalRelay({})
  await Promise.all([claimMainTab(), loadNodes76()])
  // Without a pairing, pulling, announcing a result and sending a command return at once.
  pairFromCode150('ABCDEFGH23')
  state.chats.a = savedChat('a', ['Hello'])
})

// Two tests below put their own fetch in place, which must not reach the next one.
afterEach(() => vi.unstubAllGlobals())

/** What the other device has left in the common store, and what stands there now. */
const put = (chatId: string, chat: object) =>
  app.ask(`/relay/history/${syncKey150()}`, {
    method: 'PUT',
    headers: deviceHeaders('phone'),
    body: { chatId, chat },
  })
const read = async (id: string) =>
  (await (await app.ask(`/relay/history/${syncKey150()}/${id}`, { headers: deviceHeaders('phone') })).json()).chat

test('both devices get to know each other, and a model is told of them', async () => {
  expect(deviceContextLine150()).toBe(
    '\n[DEVICES]\nYou are on This laptop (device).\nResults go to: whichever device you are on.',
  )
  // The phone is in the store first, so announcing has to add to the list and not replace it.
  await put('__devices150', { v: 150, devices: [phone] })
  ensureThisDevice150()
  await announceDevices150()
  expect((await read('__devices150')).devices.map(({ id }: { id: string }) => id)).toEqual([deviceId150(), 'phone'])
  await syncPullShared150()
  expect(state.devices150.list.map(({ name }) => name)).toEqual(['This laptop', 'My phone'])
  state.devices150.deliverTo = 'phone'
  // Months count from zero, so 5 is June. Noon keeps the date away from midnight.
  state.deviceData150 = {
    ...state.deviceData150,
    contacts: [{} as never],
    updatedAt: new Date(2026, 5, 10, 12).getTime(),
  }
  expect(deviceContextLine150()).toBe(
    [
      '\n[DEVICES]',
      'You are on This laptop (device).',
      'Paired devices: My phone (device).',
      'Results go to: My phone.',
      'Saved contacts/calendar on this device: 1 contacts, 0 events (saved 2026-06-10).',
    ].join('\n'),
  )
})

test('a device that has been open for long is known to those that come later, and seen lately', async () => {
  await put('__devices150', { v: 150, devices: [phone] })
  await syncPullShared150()
  const own = { id: deviceId150(), lastSeen: expect.toSatisfy((at) => at > Date.now() - 60_000) }
  expect(await read('__devices150')).toMatchObject({ devices: [own, phone] })
  // Now the own entry exists, but its lastSeen of 5 is older than half the pull interval (two and
  // a half minutes), so pulling announces this device again.
  await put('__devices150', { v: 150, devices: [phone, { ...phone, id: deviceId150() }] })
  await syncPullShared150()
  expect(await read('__devices150')).toMatchObject({ devices: [own, phone] })
})

test('results for this device are shown here, and what was read elsewhere is read here', async () => {
  // Unread for a day and cleared elsewhere a second ago: the clearing is the later one, so the
  // mark goes.
  state.chats.b = savedChat('b', ['Hi'], { hasNew76: true, unreadAt76: Date.now() - day })
  const mine = { deviceId: deviceId150(), outcome: 'failure', at: Date.now() }
  // One delivery for each case: `a` has its chat here and is taken, `far` has none and stays,
  // `theirs` is for the phone but, at eight days, past the seven that a delivery is kept.
  const pending = { a: mine, far: mine, theirs: { ...mine, deviceId: 'phone', at: Date.now() - 8 * day } }
  await put('__read150', { v: 150, cleared: { b: Date.now() - 1000 }, pending })
  await syncPullShared150()
  expect(state.chats.a).toMatchObject({ hasNew76: true, newOutcome149: 'failure' })
  expect(state.chats.b!.hasNew76).toBeUndefined()
  // The chat that is not on this device yet may still come.
  expect(Object.keys((await read('__read150')).pending)).toEqual(['far'])

  // An outcome that isn't known is stored as a success.
  expect(await announceReadPending150('a', 'phone', 'odd')).toBe(true)
  expect((await read('__read150')).pending).toMatchObject({ far: mine, a: { deviceId: 'phone', outcome: 'success' } })
})

test('commands are run by the device that they are for, while they are fresh', async () => {
  await sendDeviceCommand150('phone', 'ping')
  const [theirs] = (await read('__cmd150')).cmds
  const own = { to: deviceId150(), at: Date.now() }
  const old = { ...own, type: 'ping', at: Date.now() - 2 * 3_600_000 }
  // The unknown type is taken out of the store like any command for this device, but sets nothing
  // off. The two hours old one is past its single hour, and 7 has no time at all, so both are
  // dropped.
  await put('__cmd150', { v: 150, cmds: [theirs, { ...own, type: 'sync-now' }, { ...own, type: 'explode' }, old, 7] })
  await syncPullShared150()
  expect((await read('__cmd150')).cmds).toEqual([theirs])
  // The pull doesn't wait for the push, so the chat may reach the store after it has settled.
  await vi.waitFor(async () => expect(await read('a')).toMatchObject({ v: 76 }))
})

test('of two devices that come at the same moment both are known', async () => {
  const relay = fetch
  let isFirst = true
  // The phone writes after the first answer was made but before this device gets it, so the
  // announcement starts from a list that no longer holds. The flag is lowered first, so that this
  // happens once.
  vi.stubGlobal('fetch', async (address: string, options?: RequestInit) => {
    const answer = await relay(address, options)
    if (isFirst && address.endsWith('__devices150')) {
      isFirst = false
      await put('__devices150', { v: 150, devices: [phone], updatedAt: 7 })
    }
    return answer
  })
  await announceDevices150()
  expect((await read('__devices150')).devices.map(({ id }: { id: string }) => id)).toEqual([deviceId150(), 'phone'])
})

test('a common record that can’t be read is never replaced', async () => {
  await put('__devices150', { v: 150, devices: [phone] })
  const relay = fetch
  // This answer comes with a good status but without a record, which must not be taken for an
  // empty list. Other addresses still reach the relay.
  vi.stubGlobal('fetch', (address: string, options?: RequestInit) =>
    address.endsWith('__devices150') ? Response.json({ ok: false }) : relay(address, options),
  )
  await announceDevices150()
  vi.stubGlobal('fetch', relay)
  expect((await read('__devices150')).devices).toEqual([phone])
})
