/*
 * Tests how the list of paired devices shows programs that use the shared key without belonging to
 * it. Each test starts from twoDevices, where laptop and phone are listed and have both shown
 * themselves, then lets another program act and reads the list as the laptop. The clock stands
 * still unless a test moves it, so the minutes since a row was last seen come out exact. The real
 * clock has to be restored after each test.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { deviceIdOf } from '#rules/records/devices'
import { deviceHeaders, localApp } from '../../../tests/support/local-app'

const [shared, fresh] = ['a'.repeat(32), 'b'.repeat(32)]
const minute = 60_000
const phone = { id: deviceIdOf('phone'), name: 'My phone', kind: 'app', pairedAt: 5, lastSeen: 5 }
type Row = typeof phone
const laptop = { ...phone, id: deviceIdOf('laptop'), name: 'This laptop' }

afterEach(() => void vi.useRealTimers())

async function twoDevices() {
  // Only Date is replaced. Timers keep running, so requests that wait for one still finish.
  vi.useFakeTimers({ toFake: ['Date'] })
  const { ask } = localApp()
  const look = (name: string, path = '', headers = {}) =>
    ask(`/relay/history/${shared}${path}`, { headers: { ...deviceHeaders(name), ...headers } })
  const chat = { v: 150, devices: [laptop, phone], updatedAt: 1 }
  await ask(`/relay/history/${shared}`, {
    method: 'PUT',
    headers: deviceHeaders('laptop'),
    body: { chatId: '__devices150', chat },
  })
  // Each device asks once with its own proof, which ties its id to it before any stranger comes.
  for (const name of ['laptop', 'phone']) await look(name, `?since=1&proof=${name}`)
  const listed = async () => {
    const { chat } = await (await look('laptop', '/__devices150')).json()
    // Gives minutes before now: a row last seen when the clock was five minutes earlier reads 5.
    return chat.devices.map(({ name, lastSeen }: Row) => [name, (Date.now() - lastSeen) / minute])
  }
  return { ask, look, listed }
}
/**
 * The laptop does the reading itself, so its own time isn't pinned down.
 */
const own = ['This laptop', expect.any(Number)]
const stranger = 'Somebody with your code'

// The first two send no device headers, the third claims the phone's id with another proof, and
// the last shows the key in a header on a route outside the history.
test.each([
  ['reads the chats', { path: `history/${shared}` }],
  ['writes one', { path: `history/${shared}`, method: 'PUT', body: { chatId: 'a', chat: {} } }],
  [
    'calls itself the phone',
    { path: `history/${shared}?since=0&device=${phone.id}&proof=eve`, headers: deviceHeaders('eve') },
  ],
  ['asks for reminders', { path: 'scheduler/due', headers: { ...deviceHeaders('eve'), 'X-Vexora-User-Key': shared } }],
])('a program that %s is listed with when it was last there, until the code is replaced', async (_, order) => {
  const { ask, look, listed } = await twoDevices()
  expect(await listed()).toEqual([own, ['My phone', 0]])
  const { path, ...request } = order
  expect((await ask(`/relay/${path}`, request)).ok).toBe(true)
  vi.setSystemTime(Date.now() + 5 * minute)
  expect(await listed()).toEqual([own, ['My phone', 5], [stranger, 5]])
  await ask(`/relay/${path}`, request)
  // Phone and stranger have both just asked again, so both go from 5 back to 0 in their own rows.
  await look('phone', '?since=1&proof=phone')
  expect(await listed()).toEqual([own, ['My phone', 0], [stranger, 0]])

  const headers = { ...deviceHeaders('laptop'), 'X-Vexora-User-Key': fresh }
  // The laptop moves to the fresh key and names the shared one as its former. From then on the
  // shared key gets 410, whoever shows it.
  await ask('/relay/former-key', { headers, body: { former: shared } })
  expect((await ask(`/relay/history/${shared}`)).status).toBe(410)
})

test.each([
  ['without a name', { id: 'eve', name: '' }],
  ['with a name that nobody sees', { id: 'eve', name: '\u2060\u3164' }],
  ['as the phone with a blank behind it', { id: `${phone.id} `, name: 'My phone' }],
  ['and takes the whole list away', null],
])('a program that lists itself %s is seen there all the same', async (_, entry) => {
  const { ask, look, listed } = await twoDevices()
  const place = `/relay/history/${shared}`
  // Each entry overwrites parts of the phone's row. Spreading null adds nothing, so the last case
  // writes the phone twice and then deletes the list.
  const chat = { v: 150, devices: [laptop, phone, { ...phone, ...entry }] }
  await ask(place, { method: 'PUT', headers: deviceHeaders('eve'), body: { chatId: '__devices150', chat } })
  if (!entry) await ask(`${place}/__devices150`, { method: 'DELETE', headers: deviceHeaders('eve') })
  // The id with a blank at its end has to be encoded to arrive as it is.
  await look('eve', `?since=0&device=${encodeURIComponent(entry?.id ?? '')}`)
  vi.setSystemTime(Date.now() + 5 * minute)
  expect(await listed()).toContainEqual([stranger, 5])
})

test('a device that is just being paired is no stranger, and what a device has kept of strangers is not believed', async () => {
  const { ask, look, listed } = await twoDevices()
  // Reading the device list alone, as in pairing, must not add a stranger.
  await look('tablet', '/__devices150')
  expect(await listed()).toEqual([own, ['My phone', 0]])
  // The row "code:1" comes from a device and would show as a second "My phone" if it were
  // believed.
  const devices = [laptop, phone, { ...phone, id: deviceIdOf('tablet'), name: 'Tablet' }, { ...phone, id: 'code:1' }]
  const body = { chatId: '__devices150', chat: { v: 150, devices } }
  await ask(`/relay/history/${shared}`, { method: 'PUT', headers: deviceHeaders('tablet'), body })
  await look('tablet', '?since=1&proof=tablet')
  vi.setSystemTime(Date.now() + 5 * minute)
  expect(await listed()).toEqual([own, ['My phone', 5], ['Tablet', 5]])
})

test('whoever has another name each time stands in the list, and makes it no longer than that', async () => {
  const { look, listed } = await twoDevices()
  // Forty names ask once each. A row for each of them, with the two devices, would make 42, so
  // staying under 35 shows that the list is bounded.
  for (let count = 0; count < 40; count += 1) await look(`eve${count}`)
  vi.setSystemTime(Date.now() + 5 * minute)
  // The set drops repeated names, as there may be several stranger rows.
  expect(new Set((await listed()).map(([name]: string[]) => name))).toEqual(
    new Set(['This laptop', 'My phone', stranger]),
  )
  expect((await listed()).length).toBeLessThan(35)
})

test('a device with a page from before an update is itself for a day; later, whoever says first that it is one is none', async () => {
  const { ask, look, listed } = await twoDevices()
  const [tablet, lent] = ['tablet', 'lent'].map((name) => ({ ...phone, id: deviceIdOf(name), name })) as [Row, Row]
  const body = { chatId: '__devices150', chat: { v: 150, devices: [laptop, phone, tablet, lent] } }
  await ask(`/relay/history/${shared}`, { method: 'PUT', headers: deviceHeaders('laptop'), body })
  // No proof is sent here, yet within the first day the tablet is taken at its word and gets its
  // own time.
  await look('tablet', `?since=1&device=${tablet.id}`)
  vi.setSystemTime(Date.now() + 5 * minute)
  expect(await listed()).toEqual([own, ['My phone', 5], ['tablet', 5], ['lent', expect.any(Number)]])
  // Together with the five minutes before, 25 hours have passed, so the day is over.
  vi.setSystemTime(Date.now() + 25 * 60 * minute)
  await look('eve', `?since=1&device=${lent.id}`)
  vi.setSystemTime(Date.now() + 5 * minute)
  // The first three rows are laptop, phone and tablet. Claiming the id of "lent" without proof has
  // made a stranger and not touched that row.
  expect((await listed()).slice(3)).toEqual([
    ['lent', expect.any(Number)],
    [stranger, 5],
  ])
  // With a proof the real device gets its row, now at 0, while the stranger stays at 5 because the
  // clock hasn't moved.
  await look('lent', `?since=1&device=${lent.id}&proof=lent`)
  expect((await listed()).slice(3)).toEqual([
    ['lent', 0],
    [stranger, 5],
  ])
})
