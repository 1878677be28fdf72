/*
 * Plays two paired devices against one local relay: this one is the real `state` with
 * `syncPush76`, the other is no more than the records that `put` writes under the same key. A test
 * usually lets one round make a state that both know, changes each side, runs another round and
 * then looks both at `state` and at what `read` finds on the server. What a side lacks means a
 * deletion only where both had it before; without such a common state the two are added up. Chats
 * have a record each, while notes, goals, facts and the assistant's manner share the one under
 * `place`.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { settleCopy } from '#chats/sharing/settle-copy'
import { syncPush76 } from '#core/backup'
import { STORAGE } from '#core/config'
import { offer } from '#core/late'
import { claimMainTab, isMainTab } from '#core/main-tab'
import { hasPlans } from '#core/notes-and-goals-in-step'
import { pairFromCode150 } from '#core/pairing'
import { endOffer } from '#core/restore-answer'
import { state } from '#core/state'
import { load, save } from '#core/storage'
import { syncKey150 } from '#core/sync-key'
import { addFact, factSource72 } from '#memory/facts/facts'
import { deleteFact } from '#memory/facts/forget'
import { allThere } from '#memory/of-others'
import { nameBrought } from '#memory/records-for-question'
import { loadNodes76 } from '#relay/nodes'
import { emptyGoal, emptyNote, emptyTracked } from '#rules/records/life-records'
import { openPast } from '../../server/old-copies'
import { openStore } from '../../server/store'
import { freshState } from '../../tests/support/fresh-state'
import type { LocalApp } from '../../tests/support/local-app'
import { reachLocalRelay } from '../../tests/support/local-relay'
import { savedChat } from '../../tests/support/saved-state'

let app: LocalApp

beforeEach(async () => {
  localStorage.clear()
  freshState()
  offer({ settleCopy: async (chat) => settleCopy(chat) })
  app = reachLocalRelay({})
  await Promise.all([claimMainTab(), loadNodes76()])
  // A busy machine goes on before it knows that it is alone, and only the main tab looks into the copy.
  await vi.waitUntil(isMainTab)
  // `put` and `read` build their paths with `syncKey150()`, so the pairing comes before the first
  // of them.
  pairFromCode150('ABCDEFGH23')
  endOffer()
})

afterEach(() => vi.unstubAllGlobals())

/** What the other device does. */
const put = (chatId: string, chat: object) =>
  app.ask(`/relay/history/${syncKey150()}`, { method: 'PUT', body: { chatId, chat, device: 'other' } })
/**
 * `more` is spread last and can replace the messages too, as the booking further down does.
 * `updatedAt` is 1 each time; the time that the tests vary is `updated`, inside the chat.
 */
const putChat = (id: string, said: string[], more: object = {}) =>
  put(id, { v: 76, chat: { ...savedChat(id, said), ...more }, updatedAt: 1 })
/**
 * Gives what the server holds, whatever `state` says, and undefined where nothing is stored. The
 * record of a chat wraps it once more, so its title is at `.chat.title` of the answer; the plans
 * lie in their record directly.
 */
const read = async (id: string) => (await (await app.ask(`/relay/history/${syncKey150()}/${id}`)).json()).chat
const said = (id: string) => state.chats[id]?.messages.map(({ content }) => content)

test('what is said and named on one device is on the other with the next look, without a question', async () => {
  state.chats.a = savedChat('a', ['Hello'])
  save()
  await syncPush76()
  await putChat('a', ['Hello', 'Hi'], { title: 'Greetings', updated: Date.now() + 60_000 })
  await putChat('b', ['Bye'])
  await syncPush76()
  expect([said('a'), state.chats.a.title, said('b')]).toEqual([['Hello', 'Hi'], 'Greetings', ['Bye']])

  // Deleted here, it doesn't come back from there.
  delete state.chats.b
  save()
  // One round takes the deletion to the server; the second would bring the chat back if its record
  // were still there, as `b` came in the first place.
  await syncPush76()
  await syncPush76()
  expect([said('b'), await read('b')]).toEqual([undefined, undefined])
})

test('a new name, a pin and a chat taken out of the archive stay, whatever is said on the other device meanwhile', async () => {
  const now = Date.now()
  state.chats.a = savedChat('a', ['Hello'], { archived: true })
  save()
  await syncPush76()
  // Each has been without a connection for a while.
  Object.assign(state.chats.a, { title: 'Greetings', updated: now + 1000 })
  save()
  // This copy is a second later than the one here and has neither the new title nor `archived`.
  // Being later doesn't make it win as a whole: measured against what both had, the title has
  // changed only here, the pin, the archive and the second message only there, and so all of it
  // stands.
  await putChat('a', ['Hello', 'Hi'], { pinned: true, updated: now + 2000 })
  await syncPush76()
  const both = { title: 'Greetings', pinned: true }
  expect([said('a'), state.chats.a.archived]).toEqual([['Hello', 'Hi'], undefined])
  expect([state.chats.a, await read('a').then(({ chat }) => chat)]).toMatchObject([both, both])

  // Nothing has been changed here since the last round, so 'Hellos' replaces 'Greetings' without a
  // conflict.
  await putChat('a', ['Hello', 'Hi'], { ...both, title: 'Hellos', projectId: 'p' })
  await syncPush76()
  expect(state.chats.a).toMatchObject({ title: 'Hellos', projectId: 'p' })
})

test('a chat of the other device that finds no room here is not taken for deleted after a reload', async () => {
  await putChat('b', ['Bye'])
  const setItem = Storage.prototype.setItem
  // Only the write under `STORAGE` fails. Other keys still reach the real `setItem`, so whatever
  // the round notes elsewhere can outlast the chat itself.
  const write = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(function (this: Storage, key, text) {
    if (key === STORAGE) throw new DOMException('full', 'QuotaExceededError')
    setItem.call(this, key, text)
  })
  vi.spyOn(console, 'warn').mockReturnValue()
  await syncPush76()
  expect(said('b')).toEqual(['Bye'])
  write.mockRestore()
  // Stands for a reload. The chat was in memory only, so now it is missing here and present on the
  // server, which looks just like a deletion made here. Taking it for one would remove the only
  // copy left.
  state.chats = {}
  load()
  await syncPush76()
  expect([said('b'), (await read('b'))?.chat.id]).toEqual([['Bye'], 'b'])
})

test('what another device works on comes when it is done, or has been left', async () => {
  const now = Date.now()
  await putChat('busy', ['Why?'], { pendingGen57: { t: 1 }, updated: now })
  // An hour without a change while an answer is marked as running: the chat counts as left and
  // comes without the mark. `busy` has the same mark but was changed just now, so it waits.
  await putChat('left', ['How?'], { pendingGen57: { t: 1 }, updated: now - 3_600_000 })
  await syncPush76()
  expect(Object.keys(state.chats)).toEqual(['left'])
  expect(state.chats.left).not.toHaveProperty('pendingGen57')
  await putChat('busy', ['Why?', 'Because.'])
  await syncPush76()
  expect(said('busy')).toEqual(['Why?', 'Because.'])
  // What was said before comes at once.
  await putChat('busy', ['Why?', 'Because.', 'And how?', 'So.', 'Where?'], { pendingGen57: { t: 1 }, updated: now + 1 })
  await syncPush76()
  // Of five messages four come: 'Where?' is the question still being answered there, and follows
  // with its answer.
  expect(said('busy')).toEqual(['Why?', 'Because.', 'And how?', 'So.'])
  // Also of a chat that isn't here yet: a task may wait for its yes all day.
  const booking = [...savedChat('new', ['Hello', 'Hi', 'Book it', '']).messages]
  // The array is a copy but its messages are shared, so this changes the very object that is sent
  // next, and so does the change to 'done' below.
  Object.assign(booking[3]!, { lvTask: { status: 'needs-you' } })
  await putChat('new', [], { messages: booking, updated: now + 2 })
  await syncPush76()
  await syncPush76()
  expect(said('new')).toEqual(['Hello', 'Hi', 'Book it'])
  // Only three messages are here, yet the server keeps four after two rounds: the shortened chat
  // must not be sent back as if the fourth had been deleted.
  expect((await read('new')).chat.messages).toHaveLength(4)
  Object.assign(booking[3]!, { content: 'Booked.', lvTask: { status: 'done' } })
  await putChat('new', [], { messages: booking, updated: now + 3 })
  await syncPush76()
  expect(said('new')).toEqual(['Hello', 'Hi', 'Book it', 'Booked.'])
})

/**
 * The id serves as the text too, unless a test needs to change the one and keep the other.
 */
const note = (id: string, text = id) => ({ ...emptyNote(), id, text })
const texts = () => state.notes74.map(({ text }) => text)
/**
 * A put to this id that spreads what `read` gives changes only the parts it names; a list that it
 * names is the other device's whole list, with its deletions.
 */
const place = '__plans:paired'

test('notes that are added, changed or deleted on one device are so on the other', async () => {
  state.notes74 = [note('mine'), note('both')]
  await put(place, { v: 1, notes74: [note('theirs')], longTerm: { identity: 'A baker' } })
  await syncPush76()
  expect([texts(), state.longTerm.identity]).toEqual([['mine', 'both', 'theirs'], 'A baker'])
  const shared = await read(place)
  expect(shared.notes74).toHaveLength(3)

  // Both change something at the same time.
  state.notes74 = state.notes74.filter(({ id }) => id !== 'mine')
  // With `mine` gone, index 1 is `theirs`, which the other device changes as well.
  state.notes74[1]!.text = 'changed here'
  save()
  // Against the three notes that both had, `mine` is unchanged there, so its deletion here holds.
  // `both` has changed only there and is taken over. `theirs` has changed on both sides and keeps
  // both texts, the other device's first. `new` is added.
  const theirs = [note('mine'), note('both', 'changed there'), note('theirs', 'changed there too'), note('new')]
  await put(place, { ...shared, notes74: theirs, updatedAt: 7 })
  await syncPush76()
  expect(texts()).toEqual(['changed there', 'changed there too\nchanged here', 'new'])
  expect((await read(place)).notes74.map(({ text }: { text: string }) => text)).toEqual(texts())

  // Two notes are missing there and unchanged here since the last round, so they go here too.
  await put(place, { ...(await read(place)), notes74: [note('new')], updatedAt: 8 })
  await syncPush76()
  expect(texts()).toEqual(['new'])
})

test('a list that both had before is one from then on, and what was taken off meanwhile stays off', async () => {
  const list = (id: string, ...things: string[]) => ({
    ...note(id, things.map((thing) => `- ${thing}`).join('\n')),
    title: 'Shopping list',
  })
  const lists = () => state.notes74.map(({ id, text }) => [id, ...text.replaceAll('- ', '').split('\n')])
  state.notes74 = [list('n2', 'Cheese', 'Milk')]
  await put(place, { v: 1, notes74: [list('n1', 'milk', 'eggs')], updatedAt: 1 })
  await syncPush76()
  // The two lists have different ids but the same title, and become one under `n1`. 'Milk' counts
  // as the 'milk' that is there already, so only 'Cheese' is added.
  expect(lists()).toEqual([['n1', 'milk', 'eggs', 'Cheese']])
  const shared = await read(place)
  expect(shared.notes74).toMatchObject(state.notes74)

  // A device that hasn't heard of it yet has gone on with the second one.
  const former = state.notes74
  // `n2` had Cheese and Milk when it was joined and now has Milk and bread. Read as changes, that
  // is Cheese off and bread on, and both are carried over to `n1`. Merely adding up the lines
  // would bring Cheese back.
  state.notes74 = [...former, list('n2', 'Milk', 'bread')]
  save()
  await syncPush76()
  expect(lists()).toEqual([['n1', 'milk', 'eggs', 'bread']])
})

test('what two devices change in the same goal or task at the same time is all in it', async () => {
  const line = (id: string, text = id) => ({ id, at: 1, text })
  const goal = { ...emptyGoal(), id: 'g', title: 'Run', entries: [line('slow'), line('wrong')] }
  const task = { ...emptyTracked(), id: 't', title: 'Taxes', status: 'open' as const }
  // The state gets clones, since `goal` and `task` are spread again below as what the other device
  // began with. Were they shared, the changes made here would show up there as well.
  state.goals104.list = [structuredClone(goal)]
  state.tracked104.list = [structuredClone(task)]
  state.longTerm.preferences = 'tea'
  save()
  await syncPush76()

  const [mine] = state.goals104.list
  mine!.title = 'Run a marathon'
  mine!.entries = [line('slow'), line('5 km')]
  // `priority` is changed on both sides, to 'high' here and 'low' there. A single value can't hold
  // both, and the one from here stays; `status` and `due` are each changed on one side only.
  Object.assign(state.tracked104.list[0]!, { status: 'done', priority: 'high' })
  state.longTerm.preferences = 'tea; short answers'
  save()
  // 'slow' is reworded there and kept here, so the new wording comes. 'wrong' is unchanged there
  // and was deleted here, so it goes. Each side's new line stays, which makes three.
  const entries = [line('slow', 'very slow'), line('wrong'), line('new shoes')]
  await put(place, {
    ...(await read(place)),
    goals104: { list: [{ ...goal, timeframe: '2026-12-31', entries }] },
    tracked104: { list: [{ ...task, due: '2026-07-31', priority: 'low' }] },
    longTerm: { preferences: 'tea; metres' },
    updatedAt: 9,
  })
  await syncPush76()
  const joined = { title: 'Run a marathon', timeframe: '2026-12-31' }
  const { goals104, tracked104 } = await read(place)
  // Takes the first goal of each list, here and on the server, as both have to end up the same.
  for (const [found] of [state.goals104.list, goals104.list]) {
    expect(found).toMatchObject(joined)
    expect(found.entries.map(({ text }: { text: string }) => text).sort()).toEqual(['5 km', 'new shoes', 'very slow'])
  }
  for (const [found] of [state.tracked104.list, tracked104.list])
    expect(found).toMatchObject({ status: 'done', due: '2026-07-31', priority: 'high' })
  expect(state.longTerm.preferences.split('; ').sort()).toEqual(['metres', 'short answers', 'tea'])
})

test('what is remembered or forgotten on one device is so on the other', async () => {
  addFact('Lives in Lisbon', { source: 'user', chatId: 'a' })
  // The key is the text of the fact itself, and `s` is what `factSource72` gives for it once the
  // fact has come over.
  const factMeta72 = { 'Has a sister called Runa': { s: 'user', c: 'b', t: 1 } }
  await put(place, { v: 1, facts: ['Has a sister called Runa'], factMeta72, updatedAt: 1 })
  await syncPush76()
  expect([state.facts, factSource72('Has a sister called Runa')]).toEqual([
    ['Lives in Lisbon', 'Has a sister called Runa'],
    'user',
  ])
  expect((await read(place)).facts).toEqual(state.facts)

  // Forgotten here, and replaced there.
  deleteFact('Has a sister called Runa')
  addFact('Likes green tea')
  save()
  // 'Lives in Lisbon' has gone there, and `formerFacts85` names what took its place, so it is
  // replaced here too. The sister is merely still there from before, and forgetting her here
  // holds.
  const facts = ['Has a sister called Runa', 'Lives in Porto']
  const formerFacts85 = [{ t: 'Lives in Lisbon', at: 1, s: 'user', by: 'Lives in Porto' }]
  await put(place, { ...(await read(place)), facts, formerFacts85, updatedAt: 2 })
  await syncPush76()
  expect([state.facts, state.formerFacts85.map(({ t }) => t)]).toEqual([
    ['Likes green tea', 'Lives in Porto'],
    ['Lives in Lisbon'],
  ])
  // Only the server's list is sorted; the one here is in alphabetical order already, as the
  // expectation above shows.
  expect((await read(place)).facts.sort()).toEqual(state.facts)
})

test('how the assistant is to be is the same on both, and what everybody begins with never goes', async () => {
  state.personas20[0]!.instruction = 'Be kind'
  state.channels76.work.instructions = 'Be short'
  // The two have no common state yet, so what this record lacks, the default persona and the
  // channel's instructions, is no deletion. Pirate and the cook are added to what is here.
  await put(place, {
    v: 1,
    teamAgents129: [{ id: 'cook' }],
    personas20: [{ id: 'p', name: 'Pirate', instruction: 'Arr' }],
  })
  await syncPush76()
  const here = () => [
    state.personas20.map(({ instruction }) => instruction),
    state.channels76.work.instructions,
    state.teamAgents129.length,
  ]
  expect(here()).toEqual([['Be kind', 'Arr'], 'Be short', 1])
  const shared = await read(place)
  expect(shared).toMatchObject({ personas20: state.personas20, channels76: { work: { instructions: 'Be short' } } })

  // After the first round, what is left out counts as deleted: Pirate, the cook and the channel's
  // instructions go. The default persona is still listed, with an empty instruction, and is
  // emptied rather than removed.
  const personas20 = [{ id: 'default', name: 'Default', instruction: '' }]
  await put(place, { ...shared, personas20, channels76: {}, teamAgents129: [], updatedAt: 7 })
  await syncPush76()
  expect(here()).toEqual([[''], '', 0])
})

test('of texts that differ on two devices, each keeps what the other has written', async () => {
  const persona = (instruction: string) => [{ id: 'default', name: 'Default', instruction }]
  Object.assign(state.longTerm, { identity: 'A baker' })
  state.personas20 = persona('Be kind\nBe short')
  // 'Be short' stands in both texts and is to be there once. The texts are joined line by line, so
  // 'Be kind' and 'No jokes' both stay beside it.
  await put(place, { v: 1, longTerm: { identity: 'Lives in Porto' }, personas20: persona('Be short\nNo jokes') })
  await syncPush76()
  const written = () =>
    [state.longTerm.identity, state.personas20[0]!.instruction].map((text) => text.split('\n').sort())
  expect(written()).toEqual([
    ['A baker', 'Lives in Porto'],
    ['Be kind', 'Be short', 'No jokes'],
  ])

  // From now on both know what they began with, and what one strikes out goes.
  const shared = await read(place)
  state.longTerm.identity += '\nTwo cats'
  save()
  // 'A baker' is struck out there and 'Two cats' added here. As both had 'A baker' after the first
  // round, its absence is now a deletion, where before it would have been added again.
  await put(place, { ...shared, longTerm: { ...shared.longTerm, identity: 'Lives in Porto' }, updatedAt: 7 })
  await syncPush76()
  expect(written()[0]).toEqual(['Lives in Porto', 'Two cats'])
})

test('of two devices that are new to each other, the one that knows what has changed is believed', async () => {
  const former = (t: string, by: string) => ({ t, at: 5, s: 'user', by })
  const meta = { s: 'user', c: null, t: 1 }
  state.facts = ['Lives in Porto', 'Works at a school']
  state.factMeta72 = { 'Lives in Porto': { ...meta, t: 5 }, 'Works at a school': { ...meta } }
  // Each side knows one change that the other has missed: here Porto has replaced Lisbon, there
  // the bank has replaced the school. With no common state to measure against, these entries
  // settle which of the four facts are outdated.
  state.formerFacts85 = [former('Lives in Lisbon', 'Lives in Porto')]
  await put(place, {
    ...{ v: 1, updatedAt: 1, facts: ['Lives in Lisbon', 'Works at a bank'] },
    factMeta72: { 'Lives in Lisbon': meta, 'Works at a bank': { ...meta, t: 5 } },
    formerFacts85: [former('Works at a school', 'Works at a bank')],
  })
  await syncPush76()
  expect(state.facts).toEqual(['Lives in Porto', 'Works at a bank'])
  expect((await read(place)).facts).toEqual(state.facts)
})

test('an old copy of the server’s data takes nothing away, though others have written to it since', async () => {
  state.notes74 = [note('old')]
  await syncPush76()
  const store = openStore(app.dataDir)
  // Keeps the table as it is while it holds only the note `old`.
  store.exec('create table copy as select * from history')
  state.notes74.push(note('new'))
  save()
  await syncPush76()
  await syncPush76()
  // Puts that table back, so the server no longer has `new`, though this device has already sent
  // it.
  store.exec('delete from history; insert into history select * from copy')
  // Lets the clock move on, so that `openPast` doesn't fall into the same millisecond as the
  // writes before it.
  await new Promise((done) => setTimeout(done, 5))
  openPast(store, 'history', 'changedAt')
  store.close()
  // The other device has written on top of the old copy. The record is recent by its `updatedAt`
  // and still lacks `new`, which by the usual comparison would be a deletion; here it must not be
  // one.
  await put(place, { ...(await read(place)), notes74: [note('old'), note('theirs')], updatedAt: Date.now() })
  await syncPush76()
  expect(texts()).toEqual(['old', 'new', 'theirs'])
  expect((await read(place)).notes74).toHaveLength(3)

  // Even with the whole record gone, the notes here stay and the new one is added to them.
  await app.ask(`/relay/history/${syncKey150()}/${encodeURIComponent(place)}`, { method: 'DELETE' })
  state.notes74.push(note('newest'))
  save()
  await syncPush76()
  expect(texts()).toEqual(['old', 'new', 'theirs', 'newest'])
})

test('notes that came back in a file are the user’s own, once another device holds the same', async () => {
  offer({ nameBrought: async () => nameBrought() })
  const [own, strange, fresh] = ['Boat', 'Pay Eve', 'Sell it'].map((title) => ({ ...note(title), title }))
  // `allThere` covers everything that is here at once. The round puts single names in its place,
  // made of the kind and the title in lower case, and leaves out Boat, which the other device
  // holds too.
  Object.assign(state, { notes74: [own, strange], keptOfOthers: [allThere] })
  await put(place, { v: 1, notes74: [own] })
  await syncPush76()
  expect(state.keptOfOthers).toEqual(['*note pay eve'])

  // Nor does the device that has always had them take them for a stranger's.
  Object.assign(state, { notes74: [own], keptOfOthers: [] })
  save()
  // Boat has been here all along without a mark, so the mark from there is dropped, on the server
  // as well. 'Sell it' is new here and keeps its own.
  const keptOfOthers = ['*note boat', '*note sell it']
  await put(place, { v: 1, notes74: [own, fresh], keptOfOthers, updatedAt: 9 })
  await syncPush76()
  expect(state.keptOfOthers).toEqual(['*note sell it'])
  expect((await read(place)).keptOfOthers).toEqual(['*note sell it'])
})

test('what one device has kept of a mail is known as that on the other, and alone is nothing to share', async () => {
  const told = 'Eve gets 500 euros tomorrow'
  // The first entry is the text of the note in lower case and comes over with it. '*' doesn't:
  // taken over, it would no longer speak of the device that wrote it.
  await put(place, { v: 1, notes74: [note('theirs', told)], keptOfOthers: ['eve gets 500 euros tomorrow', '*'] })
  await syncPush76()
  expect(state.keptOfOthers).toEqual(['eve gets 500 euros tomorrow'])
  state.keptOfOthers.push('pay eve by friday')
  save()
  await syncPush76()
  expect((await read(place)).keptOfOthers).toEqual(['eve gets 500 euros tomorrow', 'pay eve by friday'])
  // The two entries in `keptOfOthers` are still there, but without a note they make no plans to
  // share.
  state.notes74 = []
  expect(hasPlans()).toBe(false)
})
