/*
 * Checks what cleaning up stored files deletes and what it leaves, with chats and goals set up in
 * the shared `state` and texts put into the file store itself. One path prunes whatever nothing
 * points at any more, the other releases the files of a single deleted chat. Both are judged by
 * what is left in the store or in `zipBlobs`, so each test has to begin with these as it needs
 * them.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import * as wholeChats from '#core/whole-chats'
import { zipBlobs } from '#files/archives/zip'
import { pruneFileStore76, releaseChatFiles76 } from '#files/drop-unused-texts'
import { fileStore20 } from '#files/store'
import { emptyGoal } from '#rules/records/life-records'
import { freshState } from '../../tests/support/fresh-state'
import { savedChat } from '../../tests/support/saved-state'

beforeEach(async () => {
  freshState()
  await fileStore20.clearAll()
})

function chatWith(id: string, more: Partial<Message>): Chat {
  const chat = savedChat(id, ['Here'])
  Object.assign(chat.messages[0]!, more)
  return chat
}

const file = (attachmentId20: string) => ({ name: 'a.txt', attachmentId20 })

test('only what no message of any chat points at is deleted, be the chat read yet or not', async () => {
  // Only the date is faked: real timers go on, so that waiting for the store still ends.
  vi.useFakeTimers({ toFake: ['Date'] })
  const kept = ['sent', 'version', 'tail', 'pdf76:a:1', 'unread', 'photo', 'drawn']
  for (const id of [...kept, 'orphan']) await fileStore20.put(id, { text: 'a' })
  // The clock moves on between storing and pruning, so that the texts are no longer new.
  vi.setSystemTime(Date.now() + 3_600_001)
  const version = { content: '', files: [file('version')], tail: [{ role: 'user', files: [file('tail')] } as Message] }
  const variants58 = [{ ...version, buildJob: null }]
  const [photo, madePicture] = ['photo', 'drawn'].map((originalId) => ({ name: 'a.png', originalId }))
  const files = [file('sent'), photo!]
  state.chats.a = chatWith('a', { files, madePicture: madePicture!, variants58, pdfStoreId76: 'pdf76:a:1' })
  // This chat shows no files; "unread" is found only through `chatToRead`, which gives the whole
  // chat.
  state.chats.b = savedChat('b', ['Stands in for what is not read yet'])
  const whole: Record<string, Chat> = { a: state.chats.a, b: chatWith('b', { files: [file('unread')] }) }
  vi.spyOn(wholeChats, 'chatToRead').mockImplementation(async (id) => whole[id])
  expect(await pruneFileStore76()).toBe(1)
  expect((await fileStore20.listAll()).map(({ id }) => id).sort()).toEqual([...kept].sort())
  vi.useRealTimers()
})

test('a deleted chat gives up its files, but an archive that another chat has too stays at hand', async () => {
  const files = [
    { ...file('one'), zipKey: 'own' },
    { name: 'b.zip', zipKey: 'shared' },
  ]
  await fileStore20.put('one', { text: 'a' })
  for (const key of ['own', 'shared']) zipBlobs.set(key, new Blob())
  state.chats.a = chatWith('a', { files })
  // Without its first entry the list holds the shared archive alone.
  state.chats.b = chatWith('b', { files: files.slice(1) })
  await releaseChatFiles76(state.chats.a)
  expect([await fileStore20.get('one'), [...zipBlobs.keys()]]).toEqual([null, ['shared']])
})

test('a file that belongs to a goal outlives its chat, and goes once the goal gives it up', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  await fileStore20.put('plan', { text: 'a' })
  const goal = { ...emptyGoal(), id: 'g', files: [{ attachmentId20: 'plan', name: 'plan.txt' }] }
  state.goals104.list = [goal]
  // The chat never enters `state`, so the goal alone keeps "plan".
  await releaseChatFiles76(chatWith('a', { files: [file('plan')] }))
  vi.setSystemTime(Date.now() + 3_600_001)
  expect(await pruneFileStore76()).toBe(0)
  expect(await fileStore20.get('plan')).toMatchObject({ text: 'a' })
  goal.files = []
  expect(await pruneFileStore76()).toBe(1)
  vi.useRealTimers()
})
