/*
 * Runs a local app and checks what becomes of logins, pages, keys, reminders and browser folders
 * when a device exchanges one pairing key for another. The helper `as` makes up a device with its
 * key, and a request to the relay under the shared key lets the server note who has it. A post to
 * /relay/former-key then carries the new key in the header and the old one in the body, and later
 * requests show who still reaches what. twoApart sets up the disputed case on a faked date, which
 * afterEach takes back.
 */
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { deviceHeaders, localApp } from '../../../tests/support/local-app'
import { proofOf } from '../../../tests/support/vault'
import { openStore } from '../../store'
import { keepNotification } from '../notify/push'

afterEach(() => void vi.useRealTimers())

/** All but the browsers on this machine ask from elsewhere. */
const as = (name: string, key: string) => {
  // Only the prefix counts: 'own' and 'own other browser' both send no forwarding header and pass
  // for browsers on this machine. The move treats these differently: a device from elsewhere can
  // take nothing from them, and their claim wins without a password.
  const from = name.startsWith('own') ? undefined : { 'X-Forwarded-For': '203.0.113.9' }
  return { headers: { ...deviceHeaders(name), 'X-Vexora-User-Key': key, ...from } }
}

test('a device that was unpaired has neither the sign-ins of the browser, nor the pages, nor the keys of its former user', async () => {
  const { ask, dataDir } = localApp()
  // The route accepts exactly 32 lowercase hex digits as a key, so the repeated sign has to lie
  // between a and f, or be a digit.
  const [shared, fresh] = ['a'.repeat(32), 'b'.repeat(32)]
  // Has to name the folder as the server does, by the first 24 hex digits of the key's SHA-256.
  // With any other cut the checks below would look where nothing is ever moved.
  const folderOf = (key: string) =>
    join(dataDir, 'browser', createHash('sha256').update(key).digest('hex').slice(0, 24), 'shared')
  mkdirSync(folderOf(shared), { recursive: true })
  writeFileSync(join(folderOf(shared), 'Cookies'), 'signed in')
  const page = { name: 'Garden', title: 'Garden', html: '<h1>Beans</h1>' }
  const putOnline = async (name: string) =>
    (await (await ask('/relay/api/hosted-builds', { ...as(name, shared), body: page })).json()).id
  const pages = [await putOnline('own'), await putOnline('lost')]
  // The order returns in the lists of keys further down: lost, tablet, own.
  for (const name of ['lost', 'tablet', 'own']) {
    await ask('/relay/v1/keys', { ...as(name, shared), body: { name } })
    await ask('/relay/api/connectors/key', { ...as(name, shared), body: { service: 'asana', key: 'key-of-asana' } })
    await ask('/relay/scheduler/due', as(name, shared))
  }
  // The request to the scheduler comes first for a reason: when a device shows up with a key it
  // didn't have before, the relay hands back what was laid aside for it under that key. Without
  // this, the tablet would still seem unconnected after the move.
  const isConnected = async (name: string, key: string) => {
    await ask('/relay/scheduler/due', as(name, key))
    return !(await (await ask('/relay/api/connectors/status?service=asana', as(name, key))).text()).includes(
      'not_connected',
    )
  }
  expect(await isConnected('lost', shared)).toBe(true)
  const rule = { kind: 'weekly', time: '09:00', days: [1] }
  await ask('/relay/scheduler/tasks', { ...as('own', shared), body: { rule, text: 'Water the beans' } })
  const tasksOf = async (name: string, key: string) =>
    (await (await ask('/relay/scheduler/tasks', as(name, key))).json()).tasks.length
  expect(await tasksOf('lost', shared)).toBe(1)

  const move = (key: string, former: string) => ask('/relay/former-key', { ...as('own', key), body: { former } })
  // Fails the pattern for keys, so the answer is 400 before anything moves. The valid call after
  // it therefore still counts as the first time that this key is left.
  expect((await move(fresh, 'no key')).status).toBe(400)
  expect((await move(fresh, shared)).status).toBe(200)

  expect([shared, fresh].map((key) => existsSync(join(folderOf(key), 'Cookies')))).toEqual([false, true])
  const change = { method: 'PUT', body: { ...page, html: 'Your password, please' } }
  // The second page was made on the lost device itself and is out of its reach all the same: the
  // move gives the new user all pages of the former one, whoever made them.
  for (const id of pages)
    expect((await ask(`/relay/api/hosted-builds/${id}`, { ...as('lost', shared), ...change })).status).toBe(404)
  // A mailbox would go on to be answered in the user's name.
  expect([
    await isConnected('lost', shared),
    await isConnected('tablet', fresh),
    await isConnected('own', fresh),
  ]).toEqual([false, true, true])
  expect([await tasksOf('lost', shared), await tasksOf('own', fresh)]).toEqual([0, 1])
  const keysOf = async (key: string) =>
    (await (await ask('/relay/v1/keys', as('own', key))).json()).keys?.map((one: { revoked: boolean }) => one.revoked)
  // All three keys now belong to the new code, but only the one made on the device that moved goes
  // on working. Those of lost and tablet are set to 2, which rests them and shows as revoked;
  // under the former code the answer holds no list at all.
  expect([await keysOf(shared), await keysOf(fresh)]).toEqual([undefined, [true, true, false]])
  // The tablet gets the new code as well.
  await ask('/relay/former-key', { ...as('tablet', fresh), body: { former: shared } })
  // The tablet's own leave finds its resting key under the new code and sets it from 2 back to 0.
  // The key of the lost device stays at 2, since that device never brings the new code.
  expect(await keysOf(fresh)).toEqual([true, false, false])
})

// The second case is a browser on this machine. It can lose its things as well, because the one
// that leaves is on this machine too; a device from elsewhere couldn't do that to it.
test.each(['tablet', 'own other browser'])(
  'what a device has saved itself is out of its reach while it is unpaired, and there again once it has the new code: %s',
  async (device) => {
    const { ask } = localApp()
    const [shared, fresh] = ['a'.repeat(32), 'b'.repeat(32)]
    const vault = (path: string, body: object) => ask(`/live-view${path}`, { body, ...as(device, shared) })
    const proof = await proofOf(vault)
    await vault('/vault/add', { ...proof, host: 'shop.example', username: 'ann', password: 'one' })
    // Asks with the shared key throughout, even after the device has the new one. Logins and
    // podcasts hang on the install, not on the key, so a change in the result shows that they were
    // laid aside or given back.
    const found = async () => {
      const feed = await ask('/relay/api/podcast/feed/series-1', { ...as(device, shared), method: 'PUT', body: 'Feed' })
      return [(await (await vault('/vault/list', proof)).json()).entries.length, feed.status]
    }
    await ask('/relay/scheduler/due', as('own', shared))
    await ask('/relay/scheduler/due', as(device, shared))
    expect(await found()).toEqual([1, 200])
    await ask('/relay/former-key', { ...as('own', fresh), body: { former: shared } })
    expect(await found()).toEqual([0, 403])
    // One request with the new key is enough: the relay sees that the device's user has changed
    // and gives back what lies under the name made of this install and this user.
    await ask('/relay/scheduler/due', as(device, fresh))
    expect(await found()).toEqual([1, 200])
  },
)

test('whoever finds the former pairing code reads no chat, and who has left with it first gives page and sign-ins back to the browser of this machine', async () => {
  const { ask, dataDir } = localApp()
  const [shared, fresh, taken] = ['a', 'b', 'c'].map((sign) => sign.repeat(32)) as [string, string, string]
  const page = { name: 'Garden', title: 'Garden', html: '<h1>Beans</h1>' }
  const { id } = await (await ask('/relay/api/hosted-builds', { ...as('own', shared), body: page })).json()
  const folderOf = (key: string) =>
    join(dataDir, 'browser', createHash('sha256').update(key).digest('hex').slice(0, 24))
  mkdirSync(folderOf(shared), { recursive: true })
  await ask('/relay/scheduler/due', as('own', shared))
  // The phone comes first, so for now the sign-ins go with it. The browser of this machine isn't
  // moved by that; it is only noted as one who had the key and has yet to leave.
  await ask('/relay/former-key', { ...as('lost', taken), body: { former: shared } })
  expect(existsSync(folderOf(taken))).toBe(true)
  // Being on this machine, the second to leave wins outright. What the phone's code holds is
  // handed on to the new one, and the page, marked as taken along from its maker, is freed of that
  // mark.
  await ask('/relay/former-key', { ...as('own', fresh), body: { former: shared } })
  expect((await ask(`/relay/history/${shared}`)).status).toBe(410)
  const change = (name: string, key: string) =>
    ask(`/relay/api/hosted-builds/${id}`, { ...as(name, key), method: 'PUT', body: page })
  expect([(await change('lost', taken)).status, (await change('own', fresh)).status]).toEqual([404, 200])
  expect([taken, fresh].map((key) => existsSync(folderOf(key)))).toEqual([false, true])
})

test('until a tablet has the new code as well, the phone that was lost sees nothing of it', async () => {
  const { ask } = localApp()
  const [shared, fresh] = ['a'.repeat(32), 'b'.repeat(32)]
  const rule = { kind: 'weekly', time: '09:00', days: [1] }
  const keep = (text: string) => ask('/relay/scheduler/tasks', { ...as('tablet', shared), body: { rule, text } })
  const tasksOf = async (name: string, key: string) =>
    (await (await ask('/relay/scheduler/tasks', as(name, key))).json()).tasks.length
  for (const name of ['own', 'tablet', 'lost']) await ask('/relay/scheduler/due', as(name, shared))
  await keep('Clinic, room 4')
  expect(await tasksOf('lost', shared)).toBe(1)
  const store = (chatId: string) =>
    ask(`/relay/history/${shared}`, { method: 'PUT', body: { chatId, chat: { v: 76, chatId } } })
  // The third is the list of paired devices. It stays behind, as the check of the new key's chats
  // shows, while chats and plans go along.
  for (const chatId of ['diary', '__plans:paired', '__devices150']) await store(chatId)
  await ask('/relay/former-key', { ...as('own', fresh), body: { former: shared } })
  const { chats } = await (await ask(`/relay/history/${fresh}`)).json()
  expect(Object.keys(chats)).toEqual(['__plans:paired', 'diary'])
  await keep('The key lies below the pot')
  expect([(await store('diary')).status, (await ask('/relay/v1/keys', as('lost', shared))).status]).toEqual([410, 410])
  // The reminders were cut loose from the former user, so each device sees just its own: none for
  // the phone, and two for the tablet, one of which it added after the move.
  expect([await tasksOf('lost', shared), await tasksOf('tablet', shared)]).toEqual([0, 2])
  await ask('/relay/scheduler/due', as('tablet', fresh))
  expect(await tasksOf('own', fresh)).toBe(2)
})

// Each row rests on another rule. In the first, the phone did have the key, but can't take from a
// browser on this machine. In the second and third, it wasn't noted when the key was first left,
// so its leave changes no row and the move ends there. The third shows that this holds without a
// browser here.
test.each([
  ['a lost phone, after it was unpaired', true, true],
  ['somebody who finds the former code', false, true],
  ['the same, where the user has no browser on this machine', false, false],
])('%s takes no login, no account and no sign-in from the user', async (_, hadKey, isHere) => {
  const { ask, dataDir } = localApp()
  const [shared, fresh, taken] = ['a', 'b', 'c'].map((sign) => sign.repeat(32)) as [string, string, string]
  const name = isHere ? 'own' : 'laptop'
  const vault = (path: string, body: object) => ask(`/live-view${path}`, { body, ...as(name, fresh) })
  const proof = await proofOf(vault)
  await vault('/vault/add', { ...proof, host: 'shop.example', username: 'ann', password: 'one' })
  const folder = join(dataDir, 'browser', createHash('sha256').update(fresh).digest('hex').slice(0, 24))
  await ask('/relay/scheduler/due', as(name, shared))
  if (hadKey) await ask('/relay/scheduler/due', as('lost', shared))
  await ask('/relay/former-key', { ...as(name, fresh), body: { former: shared } })
  // Made only after the user's move, so it stands for sign-ins that came under the new key.
  mkdirSync(folder, { recursive: true })

  // Asking with the former key now comes too late: the list of those who had it is written once,
  // at the first leave, and isn't added to.
  for (const other of ['lost', 'made up']) {
    await ask('/relay/scheduler/due', as(other, shared))
    await ask('/relay/former-key', { ...as(other, taken), body: { former: shared } })
  }
  const { entries } = await (await vault('/vault/list', proof)).json()
  expect([entries.length, existsSync(folder)]).toEqual([1, true])
})

/** Two devices elsewhere, of which nobody can say which was lost. */
async function twoApart() {
  // Only Date is faked, so timers and requests run as usual while the clock stands still until it
  // is set.
  vi.useFakeTimers({ toFake: ['Date'] })
  const { ask, dataDir } = localApp()
  const keys = ['a', 'b', 'c'].map((sign) => sign.repeat(32)) as [string, string, string]
  const [shared, ofLaptop, ofPhone] = keys
  const vaultOf = (name: string) => {
    const post = (path: string, body: object) => ask(`/live-view${path}`, { body, ...as(name, shared) })
    return async (host: string, password: string) =>
      post('/vault/add', { ...(await proofOf(post)), host, username: 'ann', password })
  }
  const saveOn = { laptop: vaultOf('laptop'), phone: vaultOf('phone') }
  await saveOn.laptop('shop.example', 'one')
  // The second login makes the later count telling: a new save for the shop alone leaves one
  // entry, so more than one means that the old ones are back.
  await saveOn.laptop('bank.example', 'two')
  await ask('/relay/api/connectors/key', { ...as('laptop', shared), body: { service: 'asana', key: 'key-of-asana' } })
  const page = { name: 'Garden', title: 'Garden', html: '<h1>Beans</h1>' }
  const { id } = await (await ask('/relay/api/hosted-builds', { ...as('laptop', shared), body: page })).json()
  const folderOf = (key: string) =>
    join(dataDir, 'browser', createHash('sha256').update(key).digest('hex').slice(0, 24))
  mkdirSync(folderOf(shared), { recursive: true })
  // A phone is missed within days. Whoever has found it saves a login there, to know one.
  vi.setSystemTime(Date.now() + 30 * 24 * 3_600_000)
  await saveOn.phone('evil.example', 'planted')
  const come = (name: string, key: string) => ask('/relay/scheduler/due', as(name, key))
  for (const name of ['laptop', 'phone']) await come(name, shared)
  const leave = (name: string, key: string, former = shared) =>
    ask('/relay/former-key', { ...as(name, key), body: { former } })
  // Lets the laptop ask first, since things are given back on a request, then tells in this order
  // whether the logins, the service, the browser's folder and the public page are there.
  const isBackAt = async (key: string) => {
    await come('laptop', key)
    const post = (path: string, body: object) => ask(`/live-view${path}`, { body, ...as('laptop', key) })
    const { entries } = await (await post('/vault/list', await proofOf(post))).json()
    const service = await (await ask('/relay/api/connectors/status?service=asana', as('laptop', key))).text()
    const { status } = await ask(`/relay/pages/${id}`)
    return [entries.length > 1, !service.includes('not_connected'), existsSync(folderOf(key)), status === 200]
  }
  return { saveOn, come, leave, isBackAt, folderOf, ofLaptop, ofPhone }
}
const [all, none] = [Array(4).fill(true), Array(4).fill(false)]

test.each([
  ['the laptop', 'the phone'],
  ['the phone', 'the laptop'],
])(
  'where %s has left the pairing code before %s, whoever knows an old password gets all back, and no thief',
  async (first) => {
    const { saveOn, come, leave, isBackAt, folderOf, ofLaptop, ofPhone } = await twoApart()
    const further = 'd'.repeat(32)
    const ways = [
      () => leave('laptop', ofLaptop),
      // And hands all of it on to yet another code.
      () => leave('phone', ofPhone).then(() => leave('made up', further, ofPhone)),
    ]
    for (const way of first === 'the laptop' ? ways : ways.reverse()) await way()
    // The page is left out because it depends on the order. If the laptop leaves first, its page
    // goes along and stays online; if the phone does, the page is marked as taken and rests once
    // the laptop leaves.
    expect((await isBackAt(ofLaptop)).slice(0, 3)).toEqual([false, false, false])
    await saveOn.phone('evil.example', 'planted')
    await come('phone', ofPhone)
    // The further code got nothing to keep either: whenever a holding is handed on, the entry for
    // the first key is changed to the latest holder, so the second leave still finds where
    // everything went.
    expect([ofPhone, further].some((key) => existsSync(folderOf(key)))).toBe(false)
    await saveOn.laptop('shop.example', 'guessed')
    expect((await isBackAt(ofLaptop)).slice(0, 3)).toEqual([false, false, false])
    await saveOn.laptop('shop.example', 'one')
    expect(await isBackAt(ofLaptop)).toEqual(all)
  },
)

test.each(['laptop', 'phone'])(
  'who has made a new code on both devices, and then pairs them again on the %s, has lost nothing',
  async (device) => {
    const { come, leave, isBackAt, ofLaptop, ofPhone } = await twoApart()
    await leave('phone', ofPhone)
    await leave('laptop', ofLaptop)
    expect(await isBackAt(ofLaptop)).toEqual(none)
    // Takes the code that the other device made, so that both have the same one again. This ends
    // the dispute without any password.
    const key = device === 'laptop' ? ofPhone : ofLaptop
    await come(device, key)
    expect(await isBackAt(key)).toEqual(all)
  },
)

test('said twice, also at once, a new code takes no sign-in away, and none of a phone that was shut out comes in its place', async () => {
  const { leave, folderOf, ofLaptop } = await twoApart()
  const signedIn = join(folderOf(ofLaptop), 'Cookies')
  // Just one of the two finds the laptop's row still without a new user. The other changes nothing
  // and moves no folder, in whichever order they run.
  await Promise.all([leave('laptop', ofLaptop), leave('laptop', ofLaptop)])
  expect(existsSync(folderOf(ofLaptop))).toBe(true)
  writeFileSync(signedIn, 'of the user')
  // Puts a folder under the former key again, as a phone that still uses it might. Were the third
  // call to move profiles, this empty one could replace the user's.
  mkdirSync(folderOf('a'.repeat(32)), { recursive: true })
  await leave('laptop', ofLaptop)
  expect(existsSync(signedIn)).toBe(true)
})

test('a phone that was unpaired has no key any more with which it could ask models at its former user’s cost', async () => {
  const { ask } = localApp()
  const [shared, fresh] = ['a'.repeat(32), 'b'.repeat(32)]
  const post = (path: string, body: object) => ask(`/live-view${path}`, { body, ...as('lost', shared) })
  const proof = await proofOf(post)
  await post('/custom/key/save', { ...proof, key: 'sk-1' })
  for (const name of ['own', 'lost']) await ask('/relay/scheduler/due', as(name, shared))
  await ask('/relay/former-key', { ...as('own', fresh), body: { former: shared } })
  const request = { endpoint: 'http://127.0.0.1:9/v1', model: 'mine', messages: [{ role: 'user', content: 'Hi' }] }
  const chat = async () => (await (await post('/custom/chat', { ...proof, ...request })).json()).code
  expect(await chat()).toBe('CUSTOM_KEY_MISSING')
  await ask('/relay/scheduler/due', as('lost', fresh))
  // Nothing has to answer at the endpoint: any other outcome shows that the key was found again.
  expect(await chat()).not.toBe('CUSTOM_KEY_MISSING')
})

test('a question that is open when a phone is unpaired can no longer be answered in its notification there', async () => {
  const { ask, dataDir } = localApp()
  const [shared, fresh] = ['a'.repeat(32), 'b'.repeat(32)]
  await ask('/relay/scheduler/due', as('own', shared))
  await ask('/relay/push/approval', {
    ...as('own', shared),
    body: { approvalId: 'mail', detail: 'Send it?', isSeen: true },
  })
  const store = openStore(dataDir)
  const notify = () => keepNotification(store, { title: 'Send it?', body: '', approvalId: 'mail' })
  const answer = async (token: string) => {
    await ask(`/relay/push/fetch?t=${token}`)
    return (await ask('/relay/push/action', { body: { token, approvalId: 'mail', action: 'allow' } })).status
  }
  // Both tokens exist before the move. The first proves that such a notification can be answered;
  // the second is deleted with the former user's approvals.
  const [early, late] = [notify(), notify()]
  const before = await answer(early)
  await ask('/relay/former-key', { ...as('own', fresh), body: { former: shared } })
  expect([before, await answer(late)]).toEqual([200, 403])
  store.close()
})

test('a page and a key that were made on a lost phone stay with the user, whatever the phone says after it was unpaired', async () => {
  const { ask } = localApp()
  const [shared, fresh, taken] = ['a', 'b', 'c'].map((sign) => sign.repeat(32)) as [string, string, string]
  const body = { name: 'Garden', title: 'Garden', html: '<h1>Beans</h1>' }
  const { id } = await (await ask('/relay/api/hosted-builds', { ...as('lost', shared), body })).json()
  await ask('/relay/v1/keys', { ...as('lost', shared), body: { name: 'lost' } })
  await ask('/relay/scheduler/due', as('own', shared))
  await ask('/relay/former-key', { ...as('own', fresh), body: { former: shared } })
  // The phone was noted as a sharer, so this leave does count. Yet its page already bears the mark
  // of the first move, and its key belongs to the new code, so neither matches what a leaver may
  // take along.
  await ask('/relay/former-key', { ...as('lost', taken), body: { former: shared } })
  expect((await ask(`/relay/pages/${id}`)).status).toBe(200)
  const change = (name: string, key: string) =>
    ask(`/relay/api/hosted-builds/${id}`, { ...as(name, key), method: 'PUT', body })
  expect([(await change('lost', taken)).status, (await change('own', fresh)).status]).toEqual([404, 200])
  const keysOf = async (key: string) =>
    (await (await ask('/relay/v1/keys', as('own', key))).json()).keys.map((one: { revoked: boolean }) => one.revoked)
  expect([await keysOf(taken), await keysOf(fresh)]).toEqual([[], [true]])
})

test.each([
  ['brings along its sign-ins and its keys for other programs', false, [true, 1]],
  ['leaves both with the tablet that shares them, too', true, [false, 0]],
])('a device that takes the code of another one %s', async (_, hasTablet, expected) => {
  const { ask, dataDir } = localApp()
  const [own, shared] = ['a'.repeat(32), 'b'.repeat(32)]
  const folderOf = (key: string) =>
    join(dataDir, 'browser', createHash('sha256').update(key).digest('hex').slice(0, 24))
  mkdirSync(folderOf(own), { recursive: true })
  await ask('/relay/v1/keys', { ...as('laptop', own), body: { name: 'mine' } })
  for (const name of hasTablet ? ['laptop', 'tablet'] : ['laptop']) await ask('/relay/scheduler/due', as(name, own))
  // With `joins` the device enters another's code instead of shutting anyone out. Everything goes
  // along only if no other install still shares the old key; with the tablet there, the call
  // answers as usual but moves nothing.
  await ask('/relay/former-key', { ...as('laptop', shared), body: { former: own, joins: true } })
  const { keys } = await (await ask('/relay/v1/keys', as('laptop', shared))).json()
  expect([existsSync(folderOf(shared)), keys.length]).toEqual(expected)
})

test('who has made a new code on each of three devices has all of it again once they have one', async () => {
  const { ask } = localApp()
  const [shared, ...fresh] = ['a', 'b', 'c', 'd'].map((sign) => sign.repeat(32)) as [string, string, string, string]
  const devices = ['phone', 'tablet', 'laptop']
  const post = (name: string, key: string) => (path: string, body: object) =>
    ask(`/live-view${path}`, { body, ...as(name, key) })
  for (const name of devices) {
    const proof = await proofOf(post(name, shared))
    await post(name, shared)('/vault/add', { ...proof, host: `${name}.example`, username: 'ann', password: 'one' })
    await ask('/relay/scheduler/due', as(name, shared))
  }
  for (const [at, name] of devices.entries())
    await ask('/relay/former-key', { ...as(name, fresh[at]!), body: { former: shared } })
  // This is the code that the laptop made, the fourth sign. The phone asks first, while the tablet
  // still has a code of its own, so what rests between those two may only come free in the second
  // round.
  const last = fresh.at(-1)!
  // Each page comes by again and again.
  for (const name of [...devices, ...devices]) await ask('/relay/scheduler/due', as(name, last))
  const found = devices.map(async (name) => {
    const { entries } = await (await post(name, last)('/vault/list', await proofOf(post(name, last)))).json()
    return entries.length
  })
  expect(await Promise.all(found)).toEqual([1, 1, 1])
})
