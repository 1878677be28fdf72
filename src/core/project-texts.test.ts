/*
 * Checks that the long texts of a chat's build are stored once and come back whole in whatever
 * record held them. The tabs of a test are separate loads of the same modules over one shared
 * IndexedDB, so they learn of each other's changes only through what was stored. Expectations look
 * at both sides: the chats as a tab holds them, and the raw records, where names stand in for
 * texts. Deleting the database after each test keeps the next one from finding old records.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Message } from '#core/records'
import { savedChat } from '../../tests/support/saved-state'

/** Each is a page of its own, with what its module keeps. */
async function openTab() {
  // Without this the imports below would give the modules of the former tab, with its state, its
  // connection and its tab name.
  vi.resetModules()
  const { state } = await import('#core/state')
  const storage = await import('#core/storage')
  const whole = await import('#core/whole-chats')
  storage.page.reload = vi.fn()
  await storage.openState()
  storage.load()
  return { state, ...storage, ...whole }
}

async function found() {
  const tab = await openTab()
  await tab.allChats()
  return tab
}

/** What lies in the store, by the first word of its key. */
async function lyingThere(kind: string): Promise<unknown[]> {
  // Goes past the app's own reading, which would have put the texts back in the place of their
  // names.
  const { openDB } = await import('idb')
  const database = await openDB('vexora-state')
  // In IndexedDB an array sorts after strings and numbers, so the upper bound takes in each key
  // that begins with this kind.
  const range = IDBKeyRange.bound([kind], [kind, []])
  const values = await database.getAll('records', range)
  database.close()
  return values
}

beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(() => {}))
afterEach(async () => {
  vi.restoreAllMocks()
  await new Promise((gone) => {
    // Tabs of the test may still be connected. The store's `blocking` handler closes such a
    // connection, which lets the deletion go through.
    const request = indexedDB.deleteDatabase('vexora-state')
    request.onsuccess = gone
  })
})

/**
 * 400 characters each, above the 200 from which a text is stored apart; 'short' stays where it
 * stands.
 */
const [one, two] = ['one '.repeat(100), 'two '.repeat(100)]

function withBuild(id = 'a') {
  const chat = savedChat(id, ['Build it', 'Done'])
  const files = { 'a.js': one, 'b.js': 'short' }
  chat.buildJob = {
    files: { ...files },
    versions116: [{ v: 1, at: 1, label: '', files: { ...files } }],
    undo20: { kind: 'job', files: { 'a.js': two, 'b.js': null } },
    seedFiles: { 'a.js': one },
    fileHistory20: { 'a.js': [{ id: 'v1', content: one, at: 1, reason: '' }] },
  }
  const last: Message = chat.messages[1]!
  Object.assign(last, { delivered: { files: { ...files }, at: 1 }, buildRedo131: { files: { ...files } } })
  return chat
}

test('the copies of a project are stored once, and each record has them again', async () => {
  const tab = await openTab()
  tab.state.chats = { a: withBuild(), b: savedChat('b', ['Hello', 'Hi']) }
  await tab.stored()
  expect((await lyingThere('text')).sort()).toEqual([one, two])
  // Two pieces mean one occurrence: the build's current `files`, which keep their text. The copies
  // in versions, seeds and history are names by now.
  expect(JSON.stringify(await lyingThere('chat')).split(one)).toHaveLength(2)
  expect(JSON.stringify(await lyingThere('said'))).not.toContain(one)

  const later = await found()
  expect(later.state.chats.a).toEqual(withBuild())
  expect(await tab.chatToRead('a')).toEqual(withBuild())
  // What nothing names any more goes.
  delete later.state.chats.a!.buildJob!.undo20
  // `undo20` was the only holder of `two`, while `one` is still named by the other copies.
  await later.stored()
  expect(await lyingThere('text')).toEqual([one])
  delete later.state.chats.a
  await later.stored()
  expect(await lyingThere('text')).toEqual([])
})

test('two tabs: what one stores is whole in the other, and neither takes a text from the other', async () => {
  const first = await openTab()
  first.state.chats = { a: withBuild() }
  await first.stored()
  const second = await found()
  second.state.chats.a!.buildJob!.versions116!.push({ v: 2, at: 2, label: '', files: { 'a.js': 'three '.repeat(100) } })
  delete second.state.chats.a!.buildJob!.undo20
  await second.stored()
  await first.followOtherTabs()
  expect(first.state.chats.a!.buildJob).toEqual(second.state.chats.a!.buildJob)
  // The second tab has let go of `two`, so the first must store it again, though it had done so
  // once before.
  first.state.chats.a!.buildJob!.undo20 = withBuild().buildJob!.undo20!
  await first.stored()
  await second.followOtherTabs()
  expect(second.state.chats.a!.buildJob!.undo20).toEqual(withBuild().buildJob!.undo20)
  expect((await found()).state.chats.a!.buildJob).toEqual(second.state.chats.a!.buildJob)
})

test('a build that goes on in a chat that has not been read yet stays the same build', async () => {
  const tab = await openTab()
  tab.state.chats = Object.fromEntries(Array.from({ length: 60 }, (_, place) => [`c${place}`, withBuild(`c${place}`)]))
  await tab.stored()
  const later = await openTab()
  const job = later.state.chats.c0!.buildJob!
  job.projectName = 'Garden'
  await later.stored()
  await later.wholeChat('c0')
  // The very same object, not an equal one: code that holds the job from before the reading goes
  // on changing what the state has.
  expect(later.state.chats.c0!.buildJob).toBe(job)
  expect(job).toEqual({ ...withBuild().buildJob, projectName: 'Garden' })
})

test('a page that is killed leaves no record without its texts', async () => {
  const first = await openTab()
  first.state.chats = { a: withBuild() }
  await first.stored()
  const second = await found()
  first.saveOnLeaving()
  const job = first.state.chats.a!.buildJob!
  job.preIterate99 = { 'a.js': 'three '.repeat(100) }
  delete job.undo20
  // With each transaction throwing, the last changes can't reach IndexedDB as the page goes, and
  // have to come back by another way.
  vi.spyOn(IDBDatabase.prototype, 'transaction').mockImplementation(() => {
    throw new DOMException('too late', 'InvalidStateError')
  })
  dispatchEvent(new Event('pagehide'))
  vi.mocked(IDBDatabase.prototype.transaction).mockRestore()
  expect((await found()).state.chats.a!.buildJob).toEqual(job)
  await second.followOtherTabs()
  expect(second.state.chats.a!.buildJob).toEqual(job)
})

test('while the store is full, nothing that it holds loses its texts, and later all of it is there', async () => {
  const tab = await openTab()
  tab.state.chats = { a: withBuild() }
  await tab.stored()
  const job = tab.state.chats.a!.buildJob!
  // Only `put` fails, deletions still work. The text of the dropped `undo20` survives because the
  // failure aborts the whole transaction.
  const full = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
    throw new DOMException('no room', 'QuotaExceededError')
  })
  delete job.undo20
  job.preIterate99 = { 'a.js': 'three '.repeat(100) }
  Object.assign(tab.state.chats.a!.messages[1]!, { delivered: { files: { 'a.js': 'four '.repeat(100) }, at: 2 } })
  expect(await tab.stored()).toBe(false)
  full.mockRestore()
  expect((await found()).state.chats.a).toEqual(withBuild())
  // Names `two` again after a failed round that would have removed it.
  job.undo20 = withBuild().buildJob!.undo20!
  expect(await tab.stored()).toBe(true)
  expect((await found()).state.chats.a).toEqual(tab.state.chats.a)
  // One, two, three and four: `one` has lost its place in `delivered`, but other copies still name
  // it.
  expect(await lyingThere('text')).toHaveLength(4)
})
