/*
 * Runs the backup against a local relay and compares the copy there with the chats here. A test
 * fills state.chats, saves, lets syncPush76 make a pass and reads the copy back under the sync
 * key. Requests go through a stub of fetch, where trouble can answer in place of the relay and
 * asked keeps a list. Between passes syncState76().pushed remembers what the copy holds, and a
 * chat that is missing here is told from a deleted one with its help. Several tests rewrite the
 * stored state to play a reload or a second device.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { syncPush76, syncState76 } from '#core/backup'
import { STORAGE } from '#core/config'
import { claimMainTab } from '#core/main-tab'
import { pairFromCode150, pairNewCode150 } from '#core/pairing'
import type { Chat } from '#core/records'
import { readState } from '#core/seen-replies'
import { session, state } from '#core/state'
import { load, save } from '#core/storage'
import { deviceId150, syncKey150, userKey76 } from '#core/sync-key'
import { state as fleet, loadNodes76 } from '#relay/nodes'
import { freshState } from '../../tests/support/fresh-state'
import type { LocalApp } from '../../tests/support/local-app'
import { reachLocalRelay } from '../../tests/support/local-relay'
import { savedChat } from '../../tests/support/saved-state'

let app: LocalApp
/** What a node does instead of answering: by method and path. */
let trouble: (request: string) => Promise<Response> | Response | undefined
/**
 * Holds requests for the history alone, with the sync key written as KEY and the page's own origin
 * cut off, so that they can be compared with fixed strings.
 */
let asked: string[]

beforeEach(async () => {
  freshState()
  Object.assign(readState, { cleared: {}, dirty: false })
  app = reachLocalRelay({})
  // Has to be taken before the stub is set, which would otherwise call itself without end.
  const relay = fetch
  asked = []
  trouble = () => undefined
  vi.stubGlobal('fetch', async (address: string, options: RequestInit = {}) => {
    const request = `${options.method ?? 'GET'} ${address}`
    if (address.includes('/history/')) asked.push(request.replace(syncKey150(), 'KEY').replace(location.origin, ''))
    // To let a request through, trouble must return undefined itself. A promise, even one that
    // gives undefined later, already counts as the answer.
    return trouble(request) ?? relay(address, options)
  })
  await Promise.all([claimMainTab(), loadNodes76()])
})

afterEach(() => vi.unstubAllGlobals())

/**
 * Puts in the very objects it is given, so a later change to them changes the state. Tests that
 * need the originals again hand over clones.
 */
function addChats(...chats: Chat[]): void {
  for (const chat of chats) state.chats[chat.id] = chat
  save()
}

async function copyUnder(key: string): Promise<Record<string, { chat: Chat; updatedAt: number; facts: string[] }>> {
  return (await (await app.ask(`/relay/history/${key}`)).json()).chats
}

/**
 * Beside the chats the copy holds records of its own, such as __read150, whose names begin with
 * two underscores.
 */
const chatsIn = (copy: object) => Object.keys(copy).filter((id) => !id.startsWith('__'))

test('only what has changed travels, and what was deleted here goes from the copy', async () => {
  // Chat t is ephemeral and must not reach the copy.
  addChats(savedChat('a', ['Hello', 'Hi']), savedChat('b', ['Bye']), savedChat('t', ['secret'], { ephemeral: true }))
  state.facts = ['The user lives in Lisbon']
  await syncPush76()
  const copy = await copyUnder(syncKey150())
  expect(chatsIn(copy)).toEqual(['a', 'b'])
  expect(copy.a).toMatchObject({ chat: state.chats.a, facts: state.facts, updatedAt: state.chats.a!.updated })

  asked = []
  await syncPush76()
  expect(asked).toEqual([])

  state.chats.a!.title = 'Greetings'
  delete state.chats.b
  save()
  trouble = (request) => (request.startsWith('DELETE') ? new Response('', { status: 500 }) : undefined)
  await syncPush76()
  // The refused deletion of b doesn't keep the change to a from being sent.
  expect(asked).toEqual(['DELETE /relay/history/KEY/b', 'PUT /relay/history/KEY'])
  // As its deletion failed, b stays among what the copy is known to hold. Were it dropped here, no
  // later pass would know that it still has to go.
  expect(chatsIn(syncState76().pushed!)).toEqual(['a', 'b'])
  await vi.waitFor(() => expect(fleet.live).toHaveLength(1))
  trouble = () => undefined
  await syncPush76()
  expect(chatsIn(await copyUnder(syncKey150()))).toEqual(['a'])
  expect(chatsIn(syncState76().pushed!)).toEqual(['a'])
})

test('a chat that found no room here stays in the copy after a reload', async () => {
  addChats(savedChat('a', ['Hello']))
  // Storage is full just while b is added, so a is stored and b lives in memory alone.
  const write = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError')
  })
  vi.spyOn(console, 'warn').mockReturnValue()
  addChats(savedChat('b', ['The last words']))
  write.mockRestore()
  await syncPush76()
  expect(chatsIn(await copyUnder(syncKey150()))).toEqual(['a', 'b'])
  // Plays a reload: a comes back from storage and b doesn't. That b was sent before must not make
  // its absence a deletion, as the copy has the last words of it.
  state.chats = {}
  load()
  await syncPush76()
  expect(chatsIn(await copyUnder(syncKey150()))).toEqual(['a', 'b'])
})

test('a copy that refuses for a while gets all that has been said since', async () => {
  addChats(savedChat('a', ['Hello']))
  trouble = (request) => (request.startsWith('PUT') ? new Response('', { status: 500 }) : undefined)
  await syncPush76()
  addChats(savedChat('b', ['Hi']))
  await syncPush76()
  // A refused chat must not count as sent, or a later pass would leave it out.
  expect(syncState76().pushed ?? {}).toEqual({})
  trouble = () => undefined
  await vi.waitFor(async () => {
    await syncPush76()
    expect(chatsIn(await copyUnder(syncKey150()))).toEqual(['a', 'b'])
  })
})

test('what was said right before the page was closed is backed up by the next one, though the clock was ahead once', async () => {
  // Ten days ahead is 864,000,000 ms. A pass that trusted these times would hold the chat back
  // until the clock had caught up.
  const ahead = Date.now() + 10 * 24 * 3_600_000
  localStorage.setItem(
    'vexora_sync76',
    JSON.stringify({ pushed: { z: 'before' }, passedAt: ahead, fullSnapshot170: ahead }),
  )
  localStorage.setItem(STORAGE, JSON.stringify({ chats: { z: savedChat('z', ['Hello', 'Hi']) } }))
  load()
  await syncPush76()
  expect(chatsIn(await copyUnder(syncKey150()))).toEqual(['z'])
})

test('a silent node is passed over, and is asked once in each pass', async () => {
  const other = 'http://127.0.0.1:9/relay'
  trouble = (request) => {
    if (!request.includes(other)) return undefined
    // The node calls itself healthy and so stays in the list, but fails on everything else.
    return request.endsWith('/health') ? Response.json({ ok: true }) : Promise.reject(new TypeError('no answer'))
  }
  // The silent node stands first, so that the pass meets it before the one that answers.
  fleet.live = [other, ...fleet.live]
  fleet.cfg.nodes = [...fleet.live]
  addChats(savedChat('a', ['Hello']), savedChat('b', ['Hi']))
  await syncPush76()
  expect(chatsIn(await copyUnder(syncKey150()))).toEqual(['a', 'b'])
  // Two chats are waiting, and the node that failed for one must not be tried again for the other.
  expect(asked.filter((request) => request.includes(other))).toHaveLength(1)
})

test('no other device learns the sync key, and a new pairing code moves the whole backup', async () => {
  addChats(savedChat('a', ['Hello']))
  await syncPush76()
  const own = userKey76()
  expect(own).toMatch(/^[0-9a-f]{32}$/)
  expect(own).not.toContain(deviceId150())

  // Ten characters without I, L, O, 0 and 1, which are easily mistaken for one another.
  expect(pairNewCode150()).toMatch(/^[A-HJKMNP-Z2-9]{10}$/)
  expect(syncKey150()).not.toBe(own)
  await syncPush76()
  // Chat a hasn't changed since the last pass, so it is sent again just because the key is new.
  expect(chatsIn(await copyUnder(syncKey150()))).toEqual(['a'])
})

test.each([
  ['by itself', false, 9],
  ['by itself, its clock set back', false, -9],
  ['paired', true, 9],
  ['paired, its clock set back', true, -9],
])('a device %s adds to what the copy holds, and replaces none of it', async (_, isPaired, later) => {
  // Pairing changes the sync key, so it has to come before the copy is filled under that key.
  if (isPaired) pairFromCode150('abcd-efgh 23')
  const id = `joined${isPaired}${later}`
  const said = async () => (await copyUnder(syncKey150()))[id]!.chat.messages.map(({ content }) => content)
  const chat = savedChat(id, ['Hello', 'Hi', 'Lakes?', 'Many'])
  const body = { chatId: id, chat: { v: 76, chat, updatedAt: chat.updated } }
  await app.ask(`/relay/history/${syncKey150()}`, { method: 'PUT', body })
  // This device lacks two messages of the copy and has one that the copy lacks. Its chat is 9 ms
  // newer or older, and in neither case may the later one simply win.
  const mine = savedChat(id, ['Hello', 'Hi'], { updated: chat.updated + later })
  mine.messages.push({ role: 'user', content: 'Trains?', ts: chat.updated, id20: 'trains' })
  addChats(mine)
  await syncPush76()
  const all = ['Hello', 'Hi', 'Lakes?', 'Many', 'Trains?']
  expect([await said(), state.chats[id]!.messages.map(({ content }) => content)]).toEqual([all, all])
  expect(localStorage.getItem('vexora_v6')).toContain('Many')

  // After the joining, messages that are missing here were removed here, so the first two go from
  // the copy and three remain. This reaches the state because the pass has added to the array of
  // mine and not put another in its place.
  mine.messages.splice(0, 2)
  save()
  await syncPush76()
  expect(await said()).toEqual(all.slice(2))
})

test('a chat that was deleted on the paired device goes from here too, unless something was said in it since', async () => {
  pairFromCode150('PRRD-EFGH 23')
  const chats = ['kept', 'gone', 'mine'].map((id) => savedChat(id, ['Hello', 'Hi']))
  addChats(...chats.map((chat) => structuredClone(chat)))
  await syncPush76()
  // Kept from when all three chats were in the copy, to serve as the memory of the second device.
  const known = localStorage.getItem('vexora_sync76')!
  delete state.chats.gone
  delete state.chats.kept
  save()
  await syncPush76()
  expect(chatsIn(await copyUnder(syncKey150()))).toEqual(['mine'])

  // The other device still holds them, and has heard of nothing.
  localStorage.setItem('vexora_nodekey76', 'dev-other')
  // By this memory kept and gone were in the copy, where they no longer are, so they must have
  // been deleted elsewhere.
  localStorage.setItem('vexora_sync76', known)
  addChats(...chats.slice(0, 2).map((chat) => structuredClone(chat)))
  // The new message makes kept differ from what was last sent, which saves it and brings it back
  // into the copy; gone is unchanged and goes.
  state.chats.kept!.messages.push({ role: 'user', content: 'And now?', ts: Date.now(), id20: 'now' })
  save()
  await syncPush76()
  expect(Object.keys(state.chats).sort()).toEqual(['kept', 'mine'])
  expect(chatsIn(await copyUnder(syncKey150())).sort()).toEqual(['kept', 'mine'])
  // The old deletion must not be taken up again by a further pass.
  await syncPush76()
  expect(state.chats).toHaveProperty('kept')
})

test('what was read here joins what was read elsewhere, and waits when that can’t be seen', async () => {
  const path = `/relay/history/${syncKey150()}`
  const seen = Date.now() - 1000
  const old = Date.now() - 31 * 86_400_000
  const pending = { x: { deviceId: 'd', outcome: 'success', at: seen } }
  const body = { chatId: '__read150', chat: { v: 150, cleared: { b: seen, c: old }, pending } }
  await app.ask(path, { method: 'PUT', body })
  Object.assign(readState, { cleared: { a: seen }, dirty: true })

  // Refuses the reading of this record alone. A PUT goes to the address of the key and would get
  // through, so the copy stays whole only if the pass doesn't write what it couldn't read first: a
  // blind write would lose b.
  trouble = (request) => (request.endsWith('__read150') ? new Response('', { status: 502 }) : undefined)
  await syncPush76()
  expect(readState.dirty).toBe(true)
  expect((await copyUnder(syncKey150())).__read150).toEqual(body.chat)

  trouble = () => undefined
  await vi.waitFor(() => expect(fleet.live).toHaveLength(1))
  await syncPush76()
  // Once handed over, the marks are emptied here, and nothing is left to send.
  expect(readState).toEqual({ cleared: {}, dirty: false })
  expect((await copyUnder(syncKey150())).__read150).toMatchObject({ cleared: { a: seen, b: seen }, pending })
})

// Last, since a page saves nothing any more once it has met such a state.
test('chats that this device can’t read are not taken for deleted ones', async () => {
  addChats(savedChat('a', ['Hello']))
  await syncPush76()
  const stored = localStorage.getItem('vexora_v6')!
  // Without its last nine characters the stored text is no valid JSON, so loading finds no chats
  // although they were never deleted.
  localStorage.setItem('vexora_v6', stored.slice(0, -9))
  state.chats = {}
  load()
  await syncPush76()
  // During a reset the empty list of chats is no order to delete either.
  session.resetting76 = true
  await syncPush76()
  expect(chatsIn(await copyUnder(syncKey150()))).toEqual(['a'])
})
