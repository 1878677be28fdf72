/*
 * Checks that forkChat129 copies a chat up to a chosen message and leaves the source as it was.
 * Chats are put straight into `state.chats`, the fork is made, and then both chats are read back,
 * since sharing one object between them would be the likeliest mistake. The cases go from the
 * copied fields and renamed messages to the project that goes along, the numbering of titles, and
 * the chats that have no fork.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { agent129 } from '#agents/agent-of-chat'
import { effectiveEffort129 } from '#agents/built-in'
import { copiedProject } from '#builder/delivery/project-of-fork'
import { forkChat129 } from '#chats/sharing/fork'
import { forksOf129 } from '#chats/sharing/forks-of-chat'
import { late } from '#core/late'
import { openChat, state } from '#core/state'
import { freshState } from '../../../tests/support/fresh-state'
import { openPage } from '../../../tests/support/page'
import { savedChat } from '../../../tests/support/saved-state'

// forkChat129 reaches these three through `late` and does without any that is missing: with no
// copiedProject a fork would simply have no project. So they are registered anew once the state
// has been reset.
beforeEach(() => {
  freshState()
  openPage()
  Object.assign(late, { agent129, effectiveEffort129, copiedProject })
})

test('a fork holds what was said up to there, and goes its own way', async () => {
  const addRef = vi.fn(async () => 2)
  late.fileStore20 = { get: async () => null, addRef }
  const chat = savedChat('a', ['Hi', 'Hello', 'Why?', 'So.'], {
    effort129: 'high',
    agent129: 'gone',
    model76: 'm',
    projectId: 'p',
  })
  // A blob address lasts as long as the page, so copiesOf carries it over by itself, through
  // `pageLife`. The stored attachment is there for the count of references checked at the end.
  Object.assign(chat.messages[0]!, { files: [{ name: 'a.txt', attachmentId20: 'att_1' }], pdfBlobUrl: 'blob:1' })
  Object.assign(chat.messages[2]!, {
    replyTo: 'a-1',
    pendingGen57: true,
    lvTask: { sessionId: 's', status: 'working' },
  })
  state.chats.a = Object.assign(chat, { summary67: 'They greeted.', imported129: true, fileTainted: true })
  state.currentChatId = 'a'
  const composer = document.querySelector<HTMLTextAreaElement>('#promptInput')!
  composer.value = 'Half a thought'

  // The place counts from 0 and is included: 2 keeps the first three of four messages.
  const id = await forkChat129('a', 2)
  // The half-written words belong to the first chat, so the composer now shows the draft of the
  // fork, which has none.
  expect(composer.value).toBe('')
  const fork = openChat()!
  expect(fork).toMatchObject({
    id,
    title: 'Chat a (fork #1)',
    parentChatId: 'a',
    model76: 'm',
    agent129: null,
    effort129: 'high',
    projectId: 'p',
    imported129: true,
    fileTainted: true,
  })
  expect(fork).not.toHaveProperty('summary67')
  const [first, second, third] = fork.messages
  expect(fork.messages.map(({ content }) => content)).toEqual(['Hi', 'Hello', 'Why?'])
  // Copies get new names, and links follow them: `a-1` named the second message, so the third now
  // points to the new name of the second copy.
  expect([first!.id, first!.pdfBlobUrl, third!.replyTo]).toEqual([first!.id20, 'blob:1', second!.id20])
  expect(third).toMatchObject({ lvTask: { ended: true, status: 'cancelled' } })
  expect(third).not.toHaveProperty('pendingGen57')
  expect(addRef.mock.calls).toEqual([['att_1']])

  // Renaming a file in the fork would show in the source if the copy were shallow.
  first!.files![0]!.name = 'b.txt'
  expect([chat.messages[0]!.files, chat.messages[2]!.replyTo]).toEqual([
    [{ name: 'a.txt', attachmentId20: 'att_1' }],
    'a-1',
  ])
})

test('a fork has the project as it was handed over last, to be changed by itself', async () => {
  const built = (text: string) => ({
    ...{ buildDone: true as const, buildJobId20: 'j1' },
    delivered: { files: { 'index.html': text }, at: 1 },
  })
  const chat = savedChat('a', ['Build it', 'Your app is ready.', 'Make it red', 'Your app is updated.'])
  Object.assign(chat.messages[1]!, built('blue'))
  Object.assign(chat.messages[3]!, built('red'))
  const hosted75 = { workerUrl: 'https://vexora.example/pages/1' } as never
  const buildJob = { jobId20: 'j1', projectName: 'Quiz', files: { 'index.html': 'red' }, hosted75 }
  state.chats.a = Object.assign(chat, { buildJob, build: true })
  // Place 2 ends before the red delivery in message 3, so the fork gets the blue files of message
  // 1, although the job of the chat already holds the red ones.
  const fork = state.chats[(await forkChat129('a', 2))!]!
  expect(fork.buildJob).toMatchObject({ projectName: 'Quiz', files: { 'index.html': 'blue' }, status: 'done' })
  // settleCopy would keep `hosted75` in a copy, so it has to be gone from what copiedProject
  // returns.
  expect(fork.buildJob).not.toHaveProperty('hosted75')
  expect(fork.messages[1]!.buildJobId20).toBe(fork.buildJob!.jobId20)
  fork.buildJob!.files!['index.html'] = 'green'
  expect([chat.messages[1]!.delivered!.files, buildJob.files]).toEqual([
    { 'index.html': 'blue' },
    { 'index.html': 'red' },
  ])
  // Up to place 0 nothing was delivered yet, and the field is absent rather than empty.
  expect(state.chats[(await forkChat129('a', 0))!]).not.toHaveProperty('buildJob')
})

test('forks are numbered by how many there are, within the length of a title', async () => {
  // A title has room for 60 characters and ` (fork #1)` takes 10, so 50 of the 58 stay.
  state.chats.a = savedChat('a', ['Hi', 'Hello'], { title: 'x'.repeat(58) })
  const one = await forkChat129('a', 0)
  const two = await forkChat129('a')
  expect(state.chats[one!]!.title).toBe(`${'x'.repeat(50)} (fork #1)`)
  expect([state.chats[one!]!.messages.length, state.chats[two!]!.messages.length]).toEqual([1, 2])
  // The number is the count of forks there are, plus one. With one of two deleted, the next is #2
  // again; place 99 is brought down to the last message.
  delete state.chats[one!]
  expect(state.chats[(await forkChat129('a', 99))!]!.title).toMatch(/ \(fork #2\)$/)
  expect(forksOf129('a').length).toBe(2)
})

test('nothing of a temporary chat stays, and an empty one has no fork', async () => {
  state.chats.t = savedChat('t', ['Hi'], { ephemeral: true })
  state.chats.e = savedChat('e', [])
  expect([await forkChat129('t'), await forkChat129('e'), await forkChat129('gone')]).toEqual([null, null, null])
})
