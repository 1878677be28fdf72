/*
 * Runs the restoring of chats, facts, notes and goals against a local relay. A test puts envelopes
 * there, or pushes its own state, then pulls and looks at what was offered and what `state` holds.
 * The offer to restore is only recorded, never answered, so a test says yes itself by
 * `restoreChats76` or `endOffer`. State, relay and `offered` are set up anew before each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { syncPush76 } from '#core/backup'
import { late } from '#core/late'
import { claimMainTab } from '#core/main-tab'
import { pairFromCode150 } from '#core/pairing'
import { pullHistory76, restoreChats76, restoreLostBrowser } from '#core/restore'
import { endOffer, isUnanswered, noteAsked } from '#core/restore-answer'
import { state } from '#core/state'
import { save, stored } from '#core/storage'
import { syncKey150 } from '#core/sync-key'
import { loadNodes76 } from '#relay/nodes'
import { emptyGoal, emptyNote, type Note } from '#rules/records/life-records'
import { dueTasks } from '#schedule/ask-relay'
import { freshState } from '../../tests/support/fresh-state'
import type { LocalApp } from '../../tests/support/local-app'
import { reachLocalRelay } from '../../tests/support/local-relay'
import { savedChat } from '../../tests/support/saved-state'

let app: LocalApp
let offered: Record<string, unknown>[]

beforeEach(async () => {
  freshState()
  app = reachLocalRelay({})
  await loadNodes76()
  offered = []
  late.offerRestore76 = async (chats) => void offered.push(chats)
})

afterEach(() => vi.unstubAllGlobals())

/**
 * The key is read at each call, so a test that pairs has to do so before it puts.
 */
const put = (chatId: string, chat: object) =>
  app.ask(`/relay/history/${syncKey150()}`, { method: 'PUT', body: { chatId, chat } })
/**
 * The 7 among the facts is no string: restoring has to drop it and keep the other.
 */
const envelope = (id: string, ...said: string[]) => ({
  v: 76,
  chat: savedChat(id, said),
  facts: ['Lives in Lisbon', 7],
})

// Of the three entries only `a` counts: ids that begin with `__` are no chats, and `begun` has no
// messages. The first pull notes "asked", which is not yet an answer, so the second offers again.
// After "done" the third returns at once, which makes two offers.
test('the chats of the copy are offered until the user has answered', async () => {
  await put('a', envelope('a', 'Hello'))
  await put('__meta170', { v: 170 })
  await put('begun', envelope('begun'))
  await pullHistory76()
  await pullHistory76()
  endOffer()
  await pullHistory76()
  expect(offered.map(Object.keys)).toEqual([['a'], ['a']])
})

test('a chat of which the copy holds more is offered, and gets what it lacks', async () => {
  state.chats.a = savedChat('a', ['Hello'])
  // Here the device is ahead, two messages against one, so `b` must be missing from the offer.
  state.chats.b = savedChat('b', ['Bye', 'See you'])
  await put('a', envelope('a', 'Hello', 'Hi'))
  await put('b', envelope('b', 'Bye'))
  await pullHistory76()
  expect(offered.map(Object.keys)).toEqual([['a']])
  await restoreChats76(offered[0]!)
  expect(state.chats.a.messages.map(({ content }) => content)).toEqual(['Hello', 'Hi'])
})

test('after an older backup, newer messages wait for a yes as newer notes do, and the copy keeps them', async () => {
  const said = () => state.chats.a!.messages.map(({ content }) => content)
  const copied = async () => {
    const { chats } = await (await app.ask(`/relay/history/${syncKey150()}`)).json()
    return chats.a.chat.messages.map(({ content }: { content: string }) => content)
  }
  await claimMainTab()
  await put('a', envelope('a', 'Hello', 'Newer'))
  state.chats.a = savedChat('a', ['Hello'])
  // Sets the state in which an offer is open, without a pull. While it lasts, a push may neither
  // bring "Newer" here nor drop it from the copy.
  noteAsked()
  await syncPush76()
  expect([said(), await copied()]).toEqual([['Hello'], ['Hello', 'Newer']])
  state.chats.a.messages.push({ ...savedChat('b', ['Later']).messages[0]!, id: 'later' })
  save(state.chats.a)
  await syncPush76()
  // The copy is sorted since only its content matters: the new message has gone up, and "Newer"
  // has still not come down.
  expect([said(), (await copied()).toSorted()]).toEqual([
    ['Hello', 'Later'],
    ['Hello', 'Later', 'Newer'],
  ])
  await pullHistory76()
  await restoreChats76(offered[0]!)
  expect(said().toSorted()).toEqual(['Hello', 'Later', 'Newer'])
})

test('a copy that can’t be read is asked for again, an empty one is not', async () => {
  const relay = fetch
  // With `chats` null no copy can be read, so the pull ends before it notes anything and the
  // question stays open.
  vi.stubGlobal('fetch', () => Promise.resolve(Response.json({ ok: true, chats: null })))
  await pullHistory76()
  expect(localStorage.getItem('vexora_pull76')).toBe(null)
  vi.stubGlobal('fetch', relay)
  // Now the copy is readable but empty, and no lost browser with chats is found either, so there
  // is nothing to ask and "done" is noted.
  await pullHistory76()
  expect(localStorage.getItem('vexora_pull76')).toBe('done')
})

test('pairing is the yes: nobody is asked whether the chats of the other device may come', async () => {
  await claimMainTab()
  pairFromCode150('ABCDEFGH23')
  await put('a', envelope('a', 'Hello'))
  await pullHistory76()
  await syncPush76()
  expect([offered, Object.keys(state.chats)]).toEqual([[], ['a']])
  // Whoever was still asked by an earlier version of the app is asked no more.
  noteAsked()
  // Being paired is checked before any copy is read, so the old "asked" turns into "done" without
  // an offer.
  await pullHistory76()
  expect([offered, isUnanswered()]).toEqual([[], false])
})

// `empty` counts as not here because it has no messages, so the copy takes its place. `odd` holds
// no readable chat and is passed over.
test('restoring adds what is missing and replaces nothing that the device has', async () => {
  state.chats.a = savedChat('a', ['Newer'])
  state.chats.empty = savedChat('empty', [])
  await restoreChats76({
    a: envelope('a', 'Older'),
    empty: envelope('empty', 'Back'),
    b: envelope('b', 'Hi'),
    odd: { chat: 7 },
  })
  expect(Object.entries(state.chats).map(([id, { messages }]) => [id, messages[0]?.content])).toEqual([
    ['a', 'Newer'],
    ['empty', 'Back'],
    ['b', 'Hi'],
  ])
  expect(state.facts).toEqual(['Lives in Lisbon'])
  // `c` is new and gets added, but its facts are taken only where the device has none.
  await restoreChats76({ c: { ...envelope('c', 'Hi'), facts: ['Lives in Rome'] } })
  expect(state.facts).toEqual(['Lives in Lisbon'])
  expect(localStorage.getItem('vexora_v6')).toContain('Back')
})

const note = (id: string, text = id) => ({ ...emptyNote(), id, text })

test('what was planned and written down comes with the chats to a device that is paired later', async () => {
  await claimMainTab()
  pairFromCode150('ABCDEFGH23')
  state.chats.a = savedChat('a', ['Hello'])
  state.notes74 = [note('one'), note('two')]
  state.goals104.list = [{ ...emptyGoal(), id: 'g', title: 'Run' }]
  state.longTerm.identity = 'A baker'
  state.projects.p = { id: 'p', name: 'Garden' }
  await stored()
  await syncPush76()
  // From here on this is the second device: nothing stored, one note of its own, and the same
  // pairing code. The push alone has to bring the rest, as nothing is pulled or restored by hand.
  localStorage.clear()
  freshState()
  state.notes74 = [note('three')]
  pairFromCode150('ABCDEFGH23')
  await syncPush76()
  expect(state.notes74.map(({ text }) => text).sort()).toEqual(['one', 'three', 'two'])
  expect(state.goals104.list).toMatchObject([{ id: 'g', title: 'Run' }])
  expect([state.longTerm.identity, Object.keys(state.projects)]).toEqual(['A baker', ['p']])
})

test('a browser that has lost its data gets back what the server on its machine still has', async () => {
  await claimMainTab()
  state.chats.a = savedChat('a', ['Hello'])
  state.notes74 = [note('one')]
  await stored()
  await syncPush76()
  await dueTasks()
  const lostKey = syncKey150()
  localStorage.clear()
  freshState()
  const found: number[] = []
  late.offerLostBrowser = async ({ chats }) => void found.push(chats)
  // Under the new key there is no chat, so the pull goes on to look for a lost browser and offers
  // its one chat.
  await pullHistory76()
  // Nobody has answered yet, and something new is written meanwhile.
  state.notes74 = [note('new')]
  await stored()
  await syncPush76()
  expect([found, isUnanswered(), syncKey150() === lostKey]).toEqual([[1], true, false])
  expect(await restoreLostBrowser()).toEqual({ wasPaired: false })
  expect([Object.keys(state.chats), state.notes74.map(({ id }) => id)]).toEqual([['a'], ['new', 'one']])
  endOffer()
  // One place is enough for both from now on, or what is deleted later would come back.
  await syncPush76()
  const copy = await (await app.ask(`/relay/history/${syncKey150()}`)).json()
  const places = Object.entries(copy.chats).filter(([id]) => id.startsWith('__plans:'))
  // Exactly one place may be left, and it holds the notes of both.
  expect(places.map(([, plans]) => (plans as { notes74: Note[] }).notes74.map(({ id }) => id))).toEqual([
    ['new', 'one'],
  ])
})
