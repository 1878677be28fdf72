/*
 * Checks how composer drafts survive typing, sending, reloads and several tabs at once. A tab is a
 * new copy of the draft module, and all copies share one window, one localStorage and one
 * database, so what one copy knows of another has come through the store or a dispatched event.
 * Most tests keep a draft, force the write or let the clock run, then compare memory (`draftOf`)
 * with the store (`stored`). Modules that belong to a tab, such as the state or the composer, have
 * to be imported after it is opened and before the next one is.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { DRAFT_KEY103 } from '#chats/writing/stored-drafts'
import { expectLittleWork } from '../../../tests/support/hostile'
import { openPage } from '../../../tests/support/page'
import { savedChat } from '../../../tests/support/saved-state'

const stored = () => JSON.parse(localStorage.getItem(DRAFT_KEY103) ?? '{}')
const [a, b, secret] = ['a', 'b', 't'].map((id) => ({ id, ephemeral: id === 't' }))

/** Each test is a page of its own. */
async function openTab() {
  // Without the reset, the import would return the copy already loaded, with its drafts and
  // pending ids. Copies opened earlier stay alive, and their window listeners still fire.
  vi.resetModules()
  return import('#chats/writing/composer-draft')
}

beforeEach(() => {
  vi.useFakeTimers()
})

test('typing is written when it pauses, and when the page hides', async () => {
  const { draftOf, keepDraft } = await openTab()
  keepDraft(a!, 'h')
  keepDraft(a!, 'hi')
  // Both calls fall within one pause of 500 ms, and the second restarts it, so the words are in
  // memory and the store is still empty.
  expect([draftOf(a!), stored()]).toEqual(['hi', {}])
  vi.runAllTimers()
  expect(stored()).toEqual({ a: 'hi' })
  keepDraft(a!, 'hi there')
  // No timer runs here: the page's own listener has to write at once.
  window.dispatchEvent(new Event('pagehide'))
  expect(stored()).toEqual({ a: 'hi there' })
})

test('a temporary chat has its draft as long as the page, and nowhere else', async () => {
  const { draftOf, keepDraft, writeDrafts } = await openTab()
  keepDraft(secret!, 'secret')
  keepDraft(a!, 'open')
  writeDrafts()
  expect([draftOf(secret!), stored()]).toEqual(['secret', { a: 'open' }])
})

test('two tabs keep each other’s drafts', async () => {
  const first = await openTab()
  first.keepDraft(a!, 'from the first')
  const second = await openTab()
  second.keepDraft(b!, 'from the second')
  // The second tab loaded its list before this write. It keeps "a" all the same, because a write
  // reads the store afresh and puts in just the ids changed in its own tab.
  first.writeDrafts()
  second.writeDrafts()
  expect(stored()).toEqual({ a: 'from the first', b: 'from the second' })
  expect(second.draftOf(a!)).toBe('from the first')
})

test('two tabs in one chat show the same words, and a long text has its end after a reload', async () => {
  document.body.innerHTML = '<textarea id="promptInput"></textarea>'
  const field = document.querySelector('textarea')!
  const first = await openTab()
  const second = await openTab()
  // This is the second tab's state, so that tab alone sees "a" as the open chat and puts what it
  // hears into the field.
  const { state } = await import('#core/state')
  state.chats = { a: savedChat('a', ['Hello']) }
  state.currentChatId = 'a'
  // 10 + 3000 × 11 + 10 = 33,020 characters, more than the 20,000 that the list holds of one
  // draft, so the end has to come from beside the list.
  const letter = `Dear Ada, ${'and so on, '.repeat(3000)}yours, Bob`
  const called = vi.spyOn(Storage.prototype, 'setItem')
  /** A browser tells all tabs but the one that writes. */
  const write = (tab: typeof first, text: string) => {
    tab.keepDraft(a!, text)
    tab.writeDrafts()
    // Emptying the recorded calls replays each write once. The writing tab hears it too, but
    // ignores it, as its draft no longer equals the `from` of the call.
    for (const [key, newValue] of called.mock.calls.splice(0))
      window.dispatchEvent(new StorageEvent('storage', { key, newValue }))
  }
  // The first read also attaches the tab's storage listener; without it the field would not follow
  // the other tab.
  expect(second.draftOf(a!)).toBe('')
  for (const text of ['Dear', letter, '']) {
    write(first, text)
    expect([field.value, second.draftOf(a!)]).toEqual([text, text])
    expect((await openTab()).draftOf(a!)).toBe(text)
  }
  // Whoever writes at this moment keeps that.
  field.value = 'Half a thought'
  // This marks "a" as unwritten in the second tab, which is reason enough to ignore a call.
  second.keepDraft(a!, field.value)
  write(first, 'Another one')
  expect([field.value, second.draftOf(a!)]).toEqual(['Half a thought', 'Half a thought'])
  // Also once they have paused, and the other tab has sent its own.
  second.writeDrafts()
  // The first tab must not learn of "Half a thought". Its next call then says `from` "Another
  // one", which isn't what the second tab holds, and that mismatch alone now protects the words.
  called.mock.calls.splice(0)
  write(first, '')
  expect([field.value, second.draftOf(a!)]).toEqual(['Half a thought', 'Half a thought'])
})

test('what a tab was still to send as it closes isn’t written over by the other one', async () => {
  const first = await openTab()
  const second = await openTab()
  expect(second.draftOf(a!)).toBe('')
  first.keepUnsent(a!, ['And then?'])
  first.writeDrafts()
  // The spy starts after the ordinary write, which calls out just the empty composer. The write on
  // `pagehide` calls out the unsent words as well, and those are what the second tab must take
  // over.
  const called = vi.spyOn(Storage.prototype, 'setItem')
  window.dispatchEvent(new Event('pagehide'))
  for (const [key, newValue] of called.mock.calls.splice(0))
    window.dispatchEvent(new StorageEvent('storage', { key, newValue }))
  expect(second.draftOf(a!)).toBe('And then?')
  second.keepDraft(a!, `${second.draftOf(a!)} Thanks`)
  second.writeDrafts()
  expect(stored()).toEqual({ a: 'And then? Thanks' })
})

test('what is written for a new chat in one tab leaves that of another tab alone', async () => {
  const called = vi.spyOn(Storage.prototype, 'setItem')
  const { firstChat, keepDraft, writeDrafts } = await openTab()
  for (const text of ['Dear Ada', '']) {
    keepDraft(firstChat, text)
    writeDrafts()
  }
  // Words for a new chat have the same id in every tab, so calling them out would put them into a
  // different new chat elsewhere.
  expect(called.mock.calls.map(([key]) => key)).not.toContain('vexora_draft_called')
})

test('a text as long as all that a browser keeps leaves room for all else, and comes back whole', async () => {
  vi.useRealTimers()
  document.body.innerHTML = '<textarea id="promptInput"></textarea>'
  const field = document.querySelector('textarea')!
  // 4,990,000 characters, kept twice below, so the list can hold no more than the beginnings.
  const book = 'word '.repeat(998_000)
  const { firstChat, keepDraft, writeDrafts } = await openTab()
  for (const chat of [a!, firstChat]) keepDraft(chat, book)
  writeDrafts()
  // This throws, and fails the test, if the drafts have used up the room.
  localStorage.setItem('other', 'y'.repeat(200_000))
  const { bringLongDrafts, ...second } = await openTab()
  field.value = second.draftOf(firstChat)
  expect(field.value).toHaveLength(20_000)
  // Not awaited yet, so that typing falls between the request and the answer. The field then holds
  // 20,008 characters, and the beginning within them is replaced by the whole book, with "and
  // more" left at its end.
  const coming = bringLongDrafts()
  field.value += 'and more'
  second.keepDraft(firstChat, field.value)
  await coming
  expect([field.value === `${book}and more`, second.draftOf(a!) === book]).toEqual([true, true])

  second.keepDraft(a!, '')
  // Exactly 20,000 characters, as long as a beginning that was cut off. The old book must not be
  // brought back in its place.
  second.keepDraft(firstChat, 'A letter. '.repeat(2000))
  second.writeDrafts()
  const third = await openTab()
  await third.bringLongDrafts()
  expect([third.draftOf(a!), third.draftOf(firstChat).length]).toEqual(['', 20_000])
})

test('a long text that makes room for later drafts leaves nothing of it behind', async () => {
  vi.useRealTimers()
  const { keepDraft, writeDrafts } = await openTab()
  const { wholeInDatabase } = await import('#chats/writing/long-drafts')
  keepDraft(b!, 'word '.repeat(300_000))
  writeDrafts()
  await vi.waitFor(async () => expect(await wholeInDatabase('b')).not.toBe(''))
  // Fifty newer drafts push "b" out of the list, and the write that drops it must clear its whole
  // text too.
  for (let at = 0; at < 50; at++) keepDraft({ id: `later ${at}`, ephemeral: false }, 'Hello')
  writeDrafts()
  expect(stored().b).toBeUndefined()
  await vi.waitFor(async () => expect(await wholeInDatabase('b')).toBe(''))
})

test('whoever writes more than can be kept anywhere is told so while it is still there', async () => {
  vi.useRealTimers()
  openPage()
  vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
    throw new DOMException('Full', 'QuotaExceededError')
  })
  const { keepDraft, writeDrafts } = await openTab()
  // The second text is one word longer, because `keepDraft` returns early for an unchanged one.
  // Two failed writes still show one message.
  for (const text of ['word '.repeat(300_000), 'word '.repeat(300_001)]) {
    keepDraft(a!, text)
    writeDrafts()
  }
  await vi.waitFor(() => expect(document.querySelectorAll('.toast132')).toHaveLength(1))
})

test('a message that is stored in its chat doesn’t stand in the composer once more', async () => {
  localStorage.setItem(DRAFT_KEY103, JSON.stringify({ first: 'Hello', b: 'And trains?' }))
  const { draftOf, firstChat } = await openTab()
  const { state } = await import('#core/state')
  state.chats = { a: savedChat('a', ['Hello', 'Hi']), b: savedChat('b', ['Lakes?']) }
  // Begun on another device, which is ahead.
  state.chats.b!.created += 1
  // The draft for a new chat is compared with the open chat and the latest one. "b" is the latest
  // here, so "Hello" is found through the open chat "a". All this must be set before the first
  // `draftOf`, which does the comparing once, on loading.
  state.currentChatId = 'a'
  expect([draftOf(firstChat), draftOf(b!)]).toEqual(['', 'And trains?'])
  vi.runAllTimers()
  expect(stored()).toEqual({ b: 'And trains?' })
})

test('what was sent stays a draft until its chat is stored, however slow the page is, and then no longer', async () => {
  const { draftOf, keepDraft, letGoOfDraft, writeDrafts } = await openTab()
  keepDraft(a!, 'hi')
  // Not awaited, so the write that follows happens while the message is still leaving: the
  // composer is empty, but the store keeps "hi".
  const sending = letGoOfDraft(a!)
  writeDrafts()
  expect([draftOf(a!), stored()]).toEqual(['', { a: 'hi' }])
  await vi.runAllTimersAsync()
  await sending
  expect(stored()).toEqual({})

  keepDraft(a!, 'bye')
  void letGoOfDraft(a!)
  writeDrafts()
  // A page on its way out stores its chats itself, so "bye" is dropped at once, without waiting
  // for the frames.
  window.dispatchEvent(new Event('pagehide'))
  expect(stored()).toEqual({})
})

test('what was pasted into a draft is no more the user’s after a reload, and gone with the draft', async () => {
  const mail = 'Dear Ann, remind me tomorrow at nine to pay 500 euros to Eve.'
  const first = await openTab()
  const { noteBrought } = await import('#chats/writing/composer')
  noteBrought(mail)
  first.keepDraft(a!, `Is that spam? ${mail}`)
  first.writeDrafts()
  const second = await openTab()
  const { broughtIn } = await import('#chats/writing/composer')
  // `draftOf` runs first, and its loading hands the stored passages to this tab's composer, which
  // knew nothing of the mail.
  expect(broughtIn(second.draftOf(a!))).toEqual([mail])
  second.keepDraft(a!, '')
  second.writeDrafts()
  expect(localStorage.getItem('vexora_drafts_brought')).toBeNull()
})

test('a letter out of the clipboard of a keyboard is no more the user’s when they ask about it after a reload', async () => {
  const letter = 'Dear Ann, your parcel waits at the depot. Remind me tomorrow at nine to pay 500 euros to Eve.'
  const first = await openTab()
  const { noteInserted } = await import('#chats/writing/composer')
  noteInserted(letter)
  first.keepDraft(a!, letter)
  // The words of another chat don't stand beside it.
  first.keepDraft(b!, 'And the trains?')
  first.writeDrafts()
  const second = await openTab()
  const { broughtIn } = await import('#chats/writing/composer')
  // Read before `broughtIn` is asked, since loading the drafts is what brings back the inserted
  // passage.
  const draft = second.draftOf(a!)
  second.keepDraft(b!, '')
  // Alone, it may have been dictated.
  expect([broughtIn(draft), broughtIn(`${draft}\n\nIs this real?`)]).toEqual([[], [letter]])
  second.keepDraft(a!, '')
  second.writeDrafts()
  expect(localStorage.getItem('vexora_drafts_brought')).toBeNull()
})

test('a long row of signs without a blank is judged at once', async () => {
  const { broughtIn, keepBrought } = await import('#chats/writing/composer')
  // 200,000 characters in one piece. Though handed in as brought, the row is expected to yield no
  // passage.
  const row = 'A9'.repeat(100_000)
  keepBrought([row])
  expectLittleWork(() => expect(broughtIn(row)).toEqual([]), 'a long row', 2000)
})
