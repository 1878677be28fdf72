/*
 * Checks that deleting a chat happens in two steps: it leaves the lists and stops its work at
 * once, but what it held goes only when the time for taking it back is over. The tests run on a
 * fake clock, so that `isOver` can end this time, and read the outcome from `state`, the storage
 * and the page. Later ones follow the files and words waiting in the composer, which belong to a
 * chat and must neither leak into another nor be lost on the way.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createBeside, startImagineChat, switchChat } from '#chats/chat'
import { deleteChat, finishDeletions } from '#chats/lists/delete-chat'
import { newChatInProject } from '#chats/lists/projects'
import { findHits } from '#chats/lists/search'
import { presses } from '#chats/lists/space-screen'
import { newChat } from '#chats/new-chat'
import { forkChat129 } from '#chats/sharing/fork'
import { draftOf, keepDraft, keepUnsent, writeDrafts } from '#chats/writing/composer-draft'
import { DRAFT_KEY103 } from '#chats/writing/stored-drafts'
import { late } from '#core/late'
import { genStart } from '#core/running'
import { state } from '#core/state'
import { savedChats } from '#core/temporary'
import { attachedFiles, clearAttachments, isFileWaiting } from '#files/attachment'
import { confirmDlg132, toast132 } from '#kit/dialogs'
import { latestUndo } from '#kit/undo'
import { isQueued, queueMessage } from '#relay/offline-queue'
import { freshState } from '../../../tests/support/fresh-state'

// The dialogs are replaced because nobody can press a button here: a test sets the answer through
// `confirm`.
vi.mock('#kit/dialogs', () => ({ confirmDlg132: vi.fn(), toast132: vi.fn() }))
const confirm = vi.mocked(confirmDlg132)

beforeEach(() => {
  freshState()
  document.body.innerHTML = '<textarea id="promptInput">typed for A</textarea><div id="notify20"></div>'
  // Title and id are the same letter, so "Delete 'A'?" and the keys of `state.chats` can be
  // compared directly.
  state.chats = Object.fromEntries(['A', 'B', 'C'].map((id) => [id, newChat(id, { id })]))
  state.currentChatId = 'A'
  confirm.mockResolvedValue(true)
  vi.mocked(toast132).mockClear()
  // Only these three are faked. Promises settle as usual, so `await deleteChat(…)` needs no push
  // of the clock.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
})
afterEach(() => vi.useRealTimers())

/** Nobody wants it back. */
const isOver = () => vi.advanceTimersByTime(10_000)

// The first check covers what happens at once, the second what waits for the end of the ten
// seconds.
test('a deleted chat takes all it held with it, and the last chat opens with its own text', async () => {
  const held = vi.fn()
  Object.assign(late, {
    buildStop: (id: string) => held('build', id),
    releaseImageObjectUrl76: (source: string) => held('picture', source),
    seenReply: (id: string) => held('notice', id),
    // The last value tells whether the chat is still in `state` at this moment. The expected
    // `true` means that its files are released before it is removed.
    releaseChatFiles76: (chat: { id: string }) => held('files', chat.id, chat.id in state.chats),
  })
  const a = state.chats.A!
  a.messages = [{ role: 'assistant', content: '', ts: 1, imageUrl: 'new', imageSourceUrl: 'source' }]
  keepDraft(a, 'typed for A')
  keepUnsent(a, ['sent next'])
  keepDraft(state.chats.C!, 'typed for C')
  writeDrafts()
  const reply = genStart('A')
  // B's message is the counterpart: after the deletion the queue must give `[false, true]`, with
  // only A's message gone.
  const queued = ['A', 'B'].map((id) => queueMessage('hello', id)!.id)
  await deleteChat('A')
  // Pictures, files and A's own notice are still missing here, since the chat may yet come back.
  // C's notice has gone because C was opened.
  expect([reply.stopped, held.mock.calls]).toEqual([
    true,
    [
      ['build', 'A'],
      ['notice', 'C'],
    ],
  ])
  // Emptied so that the next list holds just the calls made as the time runs out.
  held.mockClear()
  isOver()
  expect([queued.map(isQueued), reply.stopped]).toEqual([[false, true], true])
  expect(confirm).toHaveBeenLastCalledWith('Delete chat?', "Delete 'A'?", 'Delete')
  expect(held.mock.calls).toEqual([
    ['build', 'A'],
    ['picture', 'source'],
    ['files', 'A', true],
    ['notice', 'A'],
  ])
  expect([Object.keys(state.chats), state.currentChatId, draftOf(a)]).toEqual([['B', 'C'], 'C', ''])
  expect(document.querySelector('textarea')?.value).toBe('typed for C')
  expect(localStorage.getItem('vexora_v6')).not.toContain('"A"')
  // Written once more to show that no draft of A is left in memory that would return to the
  // storage.
  writeDrafts()
  expect(JSON.parse(localStorage.getItem(DRAFT_KEY103)!)).toEqual({ C: 'typed for C' })
})

test('the chat that opens in its place has been seen', async () => {
  const seen = vi.fn()
  late.seenReply = seen
  state.chats.C!.hasNew76 = true
  await deleteChat('A')
  expect([state.currentChatId, Boolean(state.chats.C!.hasNew76), seen.mock.calls]).toEqual(['C', false, [['C']]])
})

// B is archived and C is the main chat, so neither may step in and no chat is open.
test('no chat that is in no list opens in the place of the deleted one', async () => {
  state.chats.B!.archived = true
  state.chats.C!.mainChat78 = true
  await deleteChat('A')
  expect(state.currentChatId).toBeNull()
})

// The first attempt fails at the question, the second at the copy: the answer `false` holds for
// one call, after which `true` applies again.
test('nothing is deleted without a yes, or while the copy in the user’s folder stays', async () => {
  confirm.mockResolvedValueOnce(false)
  await deleteChat('A')
  state.chats.A!.selfChat160 = { backend: 'dropbox' }
  late.deleteSelfChat160 = async () => ({ ok: false, error: 'Not now.' })
  await deleteChat('A')
  expect(confirm.mock.lastCall?.[1]).toBe("Delete 'A' from Dropbox? It's recoverable there for 30 days.")
  expect(toast132).toHaveBeenCalledExactlyOnceWith({ message: 'Not now.', variant: 'error' })
  expect(Object.keys(state.chats)).toEqual(['A', 'B', 'C'])

  late.deleteSelfChat160 = async () => ({ ok: true })
  await deleteChat('A')
  // No `isOver` is needed: once the copy in the folder is deleted, the chat leaves `state` without
  // the ten seconds.
  expect(Object.keys(state.chats)).toEqual(['B', 'C'])
})

test('links to a deleted chat end with it', async () => {
  const asked = vi.spyOn(globalThis, 'fetch').mockImplementation(async () => new Response())
  // The first request fails with 503 and later ones succeed, so a failed link must not keep the
  // next from being ended.
  asked.mockResolvedValueOnce(new Response('', { status: 503 }))
  const [first, second] = ['a', 'b'].map((letter) => ({ id: letter.repeat(12), url: 'https://x.example', at: 1 }))
  state.chats.A!.shareLinks76 = [first!, second!]
  // The second link stands in both fields, yet only one request for it is expected.
  state.chats.A!.sharedLink76 = { ...second!, createdAt: 1, count: 1, digest: '' }
  await deleteChat('A')
  isOver()
  // The real clock returns only after `isOver` has moved the fake one, on which the deletion was
  // waiting.
  vi.useRealTimers()
  expect(confirm.mock.lastCall?.[1]).toBe("Delete 'A'? The links to it that you have shared stop working.")
  // Fourteen characters are the twelve of the id with "e/" before them, enough to tell the links
  // apart.
  const ended = () => asked.mock.calls.map(([address, request]) => [String(address).slice(-14), request?.method])
  await vi.waitFor(() =>
    expect(ended()).toEqual([
      ['e/aaaaaaaaaaaa', 'DELETE'],
      ['e/bbbbbbbbbbbb', 'DELETE'],
    ]),
  )
  await vi.waitFor(() => expect(document.body.textContent).toContain('could not be ended'))
})

test('a chat that was deleted by mistake comes back as it was, and open', async () => {
  state.chats.A!.messages = [{ role: 'user', content: 'My thesis', ts: 1 }]
  await deleteChat('A')
  // `savedChats` already leaves out a chat that waits for its end, though `state.chats` still has
  // it.
  const listed = () => savedChats().map(({ id }) => id)
  expect([listed(), state.currentChatId]).toEqual([['B', 'C'], 'C'])
  expect(findHits('thesis').messageCount).toBe(0)
  latestUndo()!.goBack()
  // Letting the time pass after the way back shows that the deletion was really called off.
  isOver()
  expect([listed(), state.currentChatId, state.chats.A!.archived]).toEqual([['A', 'B', 'C'], 'A', false])
  expect(findHits('thesis').messageCount).toBe(1)
})

test('what was deleted right before the page was closed is gone after the next start', async () => {
  await deleteChat('A')
  // Dropping the timers imitates a closed page: the deletion is noted, but nothing is left to
  // carry it out.
  vi.clearAllTimers()
  await finishDeletions()
  // Right after the deletion it is too early to finish it; two minutes later, the same call
  // removes the chat.
  expect(Object.keys(state.chats)).toContain('A')
  vi.setSystemTime(Date.now() + 120_000)
  await finishDeletions()
  expect(Object.keys(state.chats)).toEqual(['B', 'C'])
})

test('closing the page ends the time in which it can come back, and what was said there since keeps it', async () => {
  await deleteChat('A')
  window.dispatchEvent(new Event('pagehide'))
  expect(Object.keys(state.chats)).toEqual(['B', 'C'])
  await deleteChat('B')
  // One millisecond later than the deletion is enough: a newer message from the user keeps the
  // chat.
  state.chats.B!.messages.push({ role: 'user', content: 'From another tab', ts: Date.now() + 1 })
  isOver()
  expect(savedChats().map(({ id }) => id)).toEqual(['B', 'C'])
  // What was still running there, or a reminder, is nobody who wants it to stay.
  await deleteChat('B')
  state.chats.B!.messages.push({ role: 'assistant', content: 'Call Ann', ts: Date.now() + 1 })
  isOver()
  expect(savedChats().map(({ id }) => id)).toEqual(['C'])
})

test('files wait beside the words that they were added to, also when another chat is begun or the own one deleted', async () => {
  const names = () => attachedFiles.map(({ name }) => name)
  const [lease, trip] = ['Lease', 'Trip'].map((title) => {
    const chat = newChat(title, { messages: [{ role: 'user', content: title, ts: 1 }] })
    state.chats[chat.id] = chat
    return chat.id
  }) as [string, string]
  switchChat(lease)
  attachedFiles.push({ name: 'lease.pdf' })
  const begun = createBeside()
  expect(names()).toEqual([])
  attachedFiles.push({ name: 'paint.txt' })
  switchChat(trip)
  expect(names()).toEqual([])
  switchChat(lease)
  // Switching to the chat that is already open must neither drop nor double its files.
  switchChat(lease)
  expect(names()).toEqual(['lease.pdf'])
  await deleteChat(lease)
  expect(names()).not.toContain('lease.pdf')
  // The way back returns the files along with the chat, as it is opened again.
  latestUndo()!.goBack()
  expect(names()).toEqual(['lease.pdf'])
  switchChat(begun)
  expect(names()).toEqual(['paint.txt'])
  clearAttachments()
  switchChat(lease)
  clearAttachments()
  // Nothing leads back to a temporary chat.
  const hidden = newChat('Temporary chat', { ephemeral: true, messages: [{ role: 'user', content: 'Hi', ts: 1 }] })
  // Its file must not be kept waiting once the chat is left, so `isFileWaiting` has to be false.
  state.chats[hidden.id] = hidden
  switchChat(hidden.id)
  attachedFiles.push({ name: 'secret.pdf' })
  switchChat(trip)
  expect(isFileWaiting()).toBe(false)
})

test.each<[string, (id: string) => unknown]>([
  ['a fork', (id) => forkChat129(id)],
  ['a new chat in a project', () => newChatInProject('p')],
  ['a new chat in a space', () => presses.newChat()],
  ['a chat for pictures', () => startImagineChat()],
])('%s takes neither the files nor the words that wait in the composer along', async (_, begin) => {
  // Each way of beginning a chat starts from the same state: a file, and words both in the field
  // and in the kept draft.
  const composer = document.querySelector<HTMLTextAreaElement>('#promptInput')!
  const chat = newChat('Lease', { messages: [{ role: 'user', content: 'Lease', ts: 1 }] })
  state.chats[chat.id] = chat
  switchChat(chat.id)
  attachedFiles.push({ name: 'lease.pdf' })
  composer.value = 'And the deposit?'
  keepDraft(chat, composer.value)
  await begin(chat.id)
  expect([state.currentChatId === chat.id, composer.value, attachedFiles]).toEqual([false, '', []])
  // Going back proves that the words and the file were put aside for their own chat and not merely
  // cleared.
  switchChat(chat.id)
  expect([composer.value, attachedFiles]).toEqual(['And the deposit?', [{ name: 'lease.pdf' }]])
  clearAttachments()
})
