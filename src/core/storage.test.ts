/*
 * Runs the saved state as several browser tabs would, all in one test process. Each tab is a fresh
 * set of module instances, so `state`, `session` and the storage module's own variables are
 * separate, while IndexedDB, `localStorage` and `window` are shared. A test changes a tab's
 * `state` directly, awaits `stored` to write and `followOtherTabs` to take up what others wrote,
 * then opens one more tab to see what really reached the store. Spies on IndexedDB stand in for a
 * page that is ending and a full disk.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Message } from '#core/records'
import { savedChat } from '../../tests/support/saved-state'

const STORAGE = 'vexora_v6'

/** Each is a page of its own, with what its module keeps. */
async function openTab() {
  // Has to come before the imports: they would otherwise return the modules of the tab before, and
  // two tabs would share one `state`. The imports below then share one new set among themselves,
  // so `storage` works on the very `state` that is returned here.
  vi.resetModules()
  const { state, session } = await import('#core/state')
  const storage = await import('#core/storage')
  const whole = await import('#core/whole-chats')
  const { late } = await import('#core/late')
  // `reload` is replaced before the state is opened, so that a test can count the calls without
  // anything being loaded anew.
  storage.page.reload = vi.fn()
  // The order matters: `load` reads the text in `localStorage` only if `openState` has found no
  // store of records to work with.
  await storage.openState()
  storage.load()
  const said = (id: string) => state.chats[id]?.messages.map(({ content }) => content)
  return { state, session, late, said, ...storage, ...whole }
}

/**
 * The content serves as the id too, so messages with equal content have equal ids. A test that
 * needs two different messages has to give them different words.
 */
const message = (content: string, more: Partial<Message> = {}): Message => ({
  role: 'user',
  content,
  ts: 1,
  id20: content,
  ...more,
})

/** What a page would find that opens now. */
async function found() {
  // Opening reads the heads of all chats but the messages of only some, so `allChats` has to
  // finish before `said` can be compared for every chat.
  const tab = await openTab()
  await tab.allChats()
  return tab
}

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})

/** As when the browser clears the site's data. */
function clearStore() {
  return new Promise((gone, failed) => {
    const request = indexedDB.deleteDatabase('vexora-state')
    request.onsuccess = gone
    request.onerror = failed
  })
}

// The promise is passed on, so the next test waits until the database is gone and does not open
// the old one.
afterEach(clearStore)

test('what is saved comes back, without what ends with the page', async () => {
  const tab = await openTab()
  const card = message('here', { pdfBlobUrl: 'blob:x' })
  const temporary = savedChat('t', ['secret'], { ephemeral: true })
  tab.state.chats = { a: savedChat('a', ['Hello', 'Hi']), t: temporary }
  tab.state.chats.a!.messages.push(card)
  // The open chat is the temporary one. It is not stored, so its id would point to nothing on the
  // next page, and `currentChatId` comes back as null.
  Object.assign(tab.state, { currentChatId: 't', tone20: 'warm' })
  tab.state.r6OutboxRows20 = Array.from({ length: 150 }, (_, index) => ({ id: String(index + 1) }))
  expect(await tab.stored()).toBe(true)

  const { state, said } = await found()
  expect(state).toMatchObject({ currentChatId: null, tone20: 'warm', voice76: 'vexo' })
  expect([Object.keys(state.chats), said('a')]).toEqual([['a'], ['Hello', 'Hi', 'here']])
  // The messages are left out of this comparison because they differ on purpose: `pdfBlobUrl` is
  // missing from the stored card. The last check of this test makes sure that it was dropped from
  // the stored copy alone and not from the message on the page.
  expect(state.chats.a).toEqual({ ...tab.state.chats.a, messages: expect.anything() })
  expect([state.r6OutboxRows20.length, state.chats.a!.messages[2]]).toEqual([100, message('here')])
  expect(card).toHaveProperty('pdfBlobUrl')
})

test('two tabs: neither undoes the other, however late they hear of each other', async () => {
  const first = await openTab()
  first.state.chats = Object.fromEntries(['a', 'b', 'c'].map((id) => [id, savedChat(id, ['Hello', 'Hi'])]))
  await first.stored()
  const second = await openTab()

  second.state.chats.a!.messages.push(message('from the second'))
  second.state.chats.a!.messages[1]!.content = 'Hi there'
  second.state.chats.c!.messages.splice(0, 1)
  second.state.assistantName76 = 'Nova'
  second.state.facts.push('The second has learnt this')
  Object.assign(second.state, { tone20: 'warm', projects: { q: { id: 'q', name: 'Q' } } })
  delete second.state.chats.b
  first.state.chats.a!.messages.push(message('from the first'))
  first.state.chats.a!.pinned = true
  first.state.chats.d = savedChat('d', ['New'])
  first.state.facts.push('The first has learnt that')
  Object.assign(first.state, { tone20: 'concise', projects: { r: { id: 'r', name: 'R' } } })
  // Kept to check at the end that the other tab's edit is written into this same object. Code that
  // holds on to a message would otherwise go on with the old words.
  const held = first.state.chats.a!.messages[1]!
  // The second tab is asked first, and this decides `tone20`: both have set it, and the later
  // write, 'concise', stays. Lists and records such as `facts` and `projects` are joined instead,
  // so there nothing is lost.
  await Promise.all([second.stored(), first.stored()])
  for (const tab of [first, second]) await tab.followOtherTabs()

  for (const { state, said } of [first, second, await found()]) {
    expect(said('a')!.slice(0, 2)).toEqual(['Hello', 'Hi there'])
    // Sorted, since either order of the two new messages will do. That both tabs settle on the
    // same order is checked at the end.
    expect(said('a')!.slice(2).sort()).toEqual(['from the first', 'from the second'])
    expect([said('c'), said('d'), Object.keys(state.chats)]).toEqual([['Hi'], ['New'], ['a', 'c', 'd']])
    expect(state).toMatchObject({ assistantName76: 'Nova', tone20: 'concise', chats: { a: { pinned: true } } })
    expect(Object.keys(state.projects).sort()).toEqual(['q', 'r'])
    expect([...state.facts].sort()).toEqual(['The first has learnt that', 'The second has learnt this'])
  }
  expect(held.content).toBe('Hi there')
  expect(second.said('a')).toEqual(first.said('a'))
})

test.each([
  ['before', 0],
  ['after', 1],
])('a chat that is deleted elsewhere goes with its turn, unless something was said in it just %s', async (_, order) => {
  const first = await openTab()
  first.state.chats = { a: savedChat('a', ['Hello']), b: savedChat('b', ['Hello']) }
  await first.stored()
  const second = await openTab()
  // Imported after the second tab was opened, so this is the second tab's module: the turn runs in
  // the tab that does not delete the chat.
  const generation = (await import('#core/running')).genStart('b')
  first.state.chats = {}
  second.state.chats.a!.messages.push(message('And now?'))
  // A pin is a change too, but unlike a new message it does not keep a deleted chat: `a` stays and
  // `b` goes.
  second.state.chats.b!.pinned = true
  // With order 0 the second tab writes its message before the deletion is stored, with order 1
  // after it. Both must end the same way.
  for (const tab of order ? [first, second] : [second, first]) await tab.stored()
  await first.followOtherTabs()
  await second.followOtherTabs()
  for (const { state, said, wholeChat } of [first, second, await found()]) {
    await wholeChat('a')
    expect([Object.keys(state.chats), said('a')]).toEqual([['a'], ['Hello', 'And now?']])
  }
  expect(generation.controller.signal.aborted).toBe(true)
})

test('the last words of a page reach the next one and those that are open, once', async () => {
  const first = await openTab()
  first.state.chats = { a: savedChat('a', ['Hello']), b: savedChat('b', ['Bye']) }
  await first.stored()
  const second = await openTab()
  // The listeners go on the shared `window`, but only the first tab adds them, so the `pagehide`
  // below ends that tab alone.
  first.saveOnLeaving()
  first.state.chats.a!.messages.push(message('Wait'))
  // What is on its way when the page is left counts as well.
  first.save()
  // Lets the save that was just asked for get under way, so that the deletion of `b` comes after
  // it and both have to be in the last words.
  await Promise.resolve()
  delete first.state.chats.b
  // No transaction can be opened while the page is left, so the direct write to the records fails
  // and only the entry in `localStorage` can carry the last words.
  const transaction = vi.spyOn(IDBDatabase.prototype, 'transaction').mockImplementation(() => {
    throw new DOMException('too late', 'InvalidStateError')
  })
  dispatchEvent(new Event('pagehide'))
  transaction.mockRestore()
  expect(first.save()).toBe(false)
  const [key, value] = Object.entries({ ...localStorage }).find(([key]) => key.startsWith('vexora-last:'))!
  expect((await found()).said('a')).toEqual(['Hello', 'Wait'])
  await second.followOtherTabs()
  expect([second.said('a'), Object.keys(second.state.chats)]).toEqual([['Hello', 'Wait'], ['a']])

  // A browser that was killed may bring them back.
  second.state.chats.a!.messages[1]!.content = 'Wait for me'
  await second.stored()
  // Puts back the entry that was already heard. It carries the point in the store's history up to
  // which its page knew the changes, so the later edit 'Wait for me' must win over the old 'Wait'.
  localStorage.setItem(key, value)
  expect((await found()).said('a')).toEqual(['Hello', 'Wait for me'])
  expect(localStorage.getItem(key)).toBeNull()
  dispatchEvent(new Event('pageshow'))
})

test('messages keep their order, wherever one is added or taken out', async () => {
  const tab = await openTab()
  const chat = savedChat('a', [])
  tab.state.chats = { a: chat }
  const steps: ((messages: Message[]) => unknown)[] = [
    (messages) => messages.push(...['1', '2', '3'].map((content) => message(content))),
    (messages) => messages.splice(1, 0, message('1a'), message('1b')),
    (messages) => messages.splice(2, 0, message('1aa')),
    (messages) => messages.splice(0, 1),
    (messages) => messages.reverse(),
    // Before there were ids, and twice the same.
    (messages) => messages.unshift({ role: 'user', content: 'old', ts: 1 }, message('3'), message('3')),
  ]
  // Each step is stored and read by a new page before the next one, so every step starts from
  // places that were already saved. After the third step the order is 1, 1a, 1aa, 1b, 2, 3; after
  // the last it is old, 3, 3, 3, 2, 1b, 1aa, 1a, with three messages of the same id.
  for (const step of steps) {
    step(chat.messages)
    await tab.stored()
    expect((await found()).said('a')).toEqual(tab.said('a'))
  }
})

test('of many chats those that were not read yet are never taken for empty ones', async () => {
  const tab = await openTab()
  // Forty chats of this length are four million characters, enough that a page does not read them
  // all when it opens.
  const long = 'x'.repeat(100_000)
  const ids = Array.from({ length: 40 }, (_, index) => `c${index}`)
  tab.state.chats = Object.fromEntries(ids.map((id, updated) => [id, savedChat(id, [long, id], { updated })]))
  tab.state.currentChatId = 'c0'
  await tab.stored()

  const next = await openTab()
  const read = () => ids.filter((id) => next.said(id)?.length === 2)
  expect(read()).toEqual(['c0'])
  // A chat that is not read yet shows one message without words in place of its own. Storing it as
  // it stands would wipe out what was said there.
  expect(next.said('c1')).toEqual([''])
  next.state.chats.c1!.messages.push(message('meanwhile'))
  next.state.chats.c2!.title = 'Renamed'
  delete next.state.chats.c3
  await next.stored()
  // One message in place of the unread ones, and the new one. Saving has added 'meanwhile' to the
  // store without reading the chat and without taking the absent messages for deleted; `wholeChat`
  // then brings all three together.
  expect(next.state.chats.c1!.messages).toHaveLength(2)
  expect((await next.wholeChat('c1'))!.messages.map(({ content }) => content)).toEqual([long, 'c1', 'meanwhile'])

  const last = await found()
  expect([last.said('c1'), last.said('c2'), last.said('c4')]).toEqual([
    [long, 'c1', 'meanwhile'],
    [long, 'c2'],
    [long, 'c4'],
  ])
  expect([last.state.chats.c2!.title, 'c3' in last.state.chats]).toEqual(['Renamed', false])
})

test('a state of an earlier version is taken over once, and a way back is kept', async () => {
  const text = JSON.stringify({ chats: { a: savedChat('a', ['Hello', 'Hi']) }, currentChatId: 'a', textSize76: 'l' })
  localStorage.setItem(STORAGE, text)
  const tab = await openTab()
  expect([tab.said('a'), tab.state.textSize76, tab.state.currentChatId]).toEqual([['Hello', 'Hi'], 56, 'a'])
  // Awaited by polling, because the text is moved only when the records are completely written,
  // and `openState` does not wait for that.
  await vi.waitFor(() => expect(localStorage.getItem(tab.MIGRATION_COPY)).toBe(text))
  expect(JSON.parse(localStorage.getItem(STORAGE)!)).toMatchObject({ formatVersion: 5 })
  tab.state.chats.a!.title = 'Greetings'
  await tab.stored()

  // A tab with the earlier version goes on for a while.
  const later = savedChat('a', ['Hello', 'Hi', 'And now?'], { updated: Date.now() + 5 })
  // Only a chat with an `updated` later than the store's own beginning is taken over, hence the
  // few milliseconds ahead for `a`. The older `b` is skipped and does not come back. In `a` the
  // new message is added, while the title given since then stays.
  localStorage.setItem(STORAGE, JSON.stringify({ chats: { a: later, b: savedChat('b', ['Deleted since']) } }))
  const next = await openTab()
  await vi.waitFor(() => expect(next.said('a')).toEqual(['Hello', 'Hi', 'And now?']))
  expect([next.state.chats.a!.title, Object.keys(next.state.chats)]).toEqual(['Greetings', ['a']])
})

test.each([
  ['{"chats":{"a":', 'unreadable'],
  ['null', 'unreadable'],
  ['{"formatVersion":5,"chats":{}}', 'newer'],
  ['{"formatVersion":0}', 'unreadable'],
])('a state that this app cannot use stays as it is: %s', async (text, reason) => {
  localStorage.setItem(STORAGE, text)
  const tab = await openTab()
  tab.state.chats = { b: savedChat('b', ['Hello']) }
  expect([tab.savingHeld(), await tab.stored(), tab.save()]).toEqual([reason, false, false])
  // While saving is held, `wholeText` hands out the very text that could not be used, so the user
  // can still keep a copy of it.
  expect([localStorage.getItem(STORAGE), await tab.wholeText()]).toEqual([text, text])
  const former = JSON.stringify({ formatVersion: 4, chats: { a: savedChat('a', ['Hello']) } })
  // Replacing works although saving is held, since it is the way out of that state. The next page
  // then starts from the new text.
  expect(await tab.replaceStored(former)).toBe(true)
  expect(Object.keys((await found()).state.chats)).toEqual(['a'])
})

test('a reset or an import in one tab is no loss that another one makes good', async () => {
  const first = await openTab()
  first.state.chats = { a: savedChat('a', ['Hello']) }
  await first.stored()
  const second = await openTab()
  // The new store is marked as chosen by the user. A tab that meets it has to begin anew rather
  // than add what it holds, so the title 'Mine' is lost on purpose.
  await first.replaceStored(JSON.stringify({ formatVersion: 3, chats: { b: savedChat('b', ['Imported']) } }))
  second.state.chats.a!.title = 'Mine'
  await second.stored()
  expect(second.page.reload).toHaveBeenCalledOnce()
  expect([second.session.resetting76, second.save()]).toEqual([true, false])
  expect((await found()).said('b')).toEqual(['Imported'])
  expect(Object.keys((await found()).state.chats)).toEqual(['b'])
})

test('what the browser clears under open pages is put back, by all of them together', async () => {
  // Set before the tabs open, so that `load` can take hold of it and put it back later.
  localStorage.setItem('vexora_nodekey76', 'mine')
  const first = await openTab()
  first.state.chats = { a: savedChat('a', ['Hello']) }
  await first.stored()
  const second = await openTab()
  second.state.chats.b = savedChat('b', ['Only here'])
  await clearStore()
  localStorage.clear()
  // The first tab finds no store, starts a new one and writes `a`. The second then meets a store
  // with another id that nobody has chosen, and adds `b` to it. The first has to follow once more
  // to hear of `b`.
  await first.followOtherTabs()
  await second.stored()
  await first.followOtherTabs()
  const { said } = await found()
  expect([said('a'), said('b'), first.said('b')]).toEqual([['Hello'], ['Only here'], ['Only here']])
  expect(localStorage.getItem('vexora_nodekey76')).toBe('mine')
  for (const { page } of [first, second]) expect(page.reload).not.toHaveBeenCalled()
  // The browser clears its stores one after the other.
  localStorage.clear()
  // Nothing is saved here by the test: the value has to return without any call.
  await vi.waitFor(() => expect(localStorage.getItem('vexora_nodekey76')).toBe('mine'))
})

test('a device is known by the same names, whoever asks for them first after the browser has cleared them', async () => {
  const tab = await openTab()
  const { userKey76 } = await import('#core/sync-key')
  const { installCreds } = await import('#relay/device-secret')
  const names = () => [userKey76(), installCreds().secret]
  const before = names()
  // Written straight into `localStorage` after `load`, so the app can learn of it only by looking
  // there again, which the successful save below gives it occasion to do.
  localStorage.setItem('vexora_theme', 'dark')
  tab.state.chats = { a: savedChat('a', ['Hello']) }
  await tab.stored()
  localStorage.clear()
  expect(names()).toEqual(before)
  // What is saved before the other store is cleared, too, must not pass for all that there was.
  localStorage.clear()
  await tab.stored()
  await clearStore()
  await tab.stored()
  expect([localStorage.getItem('vexora_theme'), ...names()]).toEqual(['dark', ...before])
})

test('reminders, the life log and what waits for a connection outlive the clearing, but for what was removed before', async () => {
  const tab = await openTab()
  const { removeLasting, writeLasting } = await import('#core/late-writes')
  const keys = ['vexora-reminder:tea', 'vexora_life_notes_v1:sleep', 'vexora-queued:hello'] as const
  for (const key of keys) writeLasting(key, '{}')
  tab.state.chats = { a: savedChat('a', ['Hello']) }
  await tab.stored()
  // The removal lies between two saves. The first could take note of all three keys, so the second
  // has to forget this one, or the clearing would bring back a reminder that is over.
  removeLasting('vexora-reminder:tea')
  tab.state.chats.a!.title = 'Tea is over'
  await tab.stored()
  localStorage.clear()
  await clearStore()
  await tab.stored()
  expect(keys.map((key) => localStorage.getItem(key))).toEqual([null, '{}', '{}'])
})

test('whoever is about to say “Saved” hears what the store refuses, once for each change', async () => {
  const tab = await openTab()
  tab.state.chats = { a: savedChat('a', ['Hello']) }
  expect(await tab.isKeptSince(Date.now())).toBe(true)
  const full = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError')
  })
  const from = async (change: () => unknown) => {
    // `isKeptSince` counts a refusal as old only if its time is strictly before `start`. Without
    // the pause both could fall into the same millisecond, and an earlier refusal would be blamed
    // on this change.
    await new Promise((next) => setTimeout(next, 5))
    const start = Date.now()
    change()
    // The room has saved by itself before it answers.
    await tab.stored()
    // It tries to save once more and is refused again, but the same value keeps the time of its
    // first refusal. That is why the dog answers false once and no longer stands in the way of the
    // next question.
    return tab.isKeptSince(start)
  }
  // What was only said is on the screen, and the banner tells of it.
  expect(await from(() => tab.state.chats.a!.messages.push(message('What is on my list?')))).toBe(true)
  expect(await from(() => tab.state.facts.push('The user has a dog'))).toBe(false)
  expect(await from(() => tab.state.chats.a!.messages.push(message('Which one?')))).toBe(true)
  // The app has done that by itself.
  expect(await from(() => tab.state.r6OutboxRows20.push({ id: '1' }))).toBe(true)
  // The list now holds the dog and the cat, which differs from the value refused before, so it
  // gets a new time and the answer is false again.
  expect(await from(() => tab.state.facts.push('The user has a cat'))).toBe(false)
  full.mockRestore()
  // With 0 as the start any refusal on record would count, so true means that this save has
  // brought in everything that had been waiting.
  expect(await tab.isKeptSince(0)).toBe(true)
  expect((await found()).state.facts).toEqual(['The user has a dog', 'The user has a cat'])
})
