/*
 * Logs events on new chats and reads the outcome from the chat's own `eventLog20`, from the calls
 * of a mocked `postEventBus132`, and from localStorage. The log is changed at once, but an
 * announcement goes out only after `whenShown`, so a test that looks at the calls has to wait
 * first.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { checkpointStep20, logChatEvent20 } from '#chats/event-log'
import { newChat } from '#chats/new-chat'
import { session, state } from '#core/state'
import { whenShown } from '#kit/page'
import { postEventBus132 } from '#relay/events'
import { freshState } from '../../tests/support/fresh-state'

// Vitest lifts this above the imports, so the event log already gets the mock when it loads.
vi.mock('#relay/events', () => ({ postEventBus132: vi.fn() }))

const step = { file: 'notes.md', kind: 'skill-write' }

beforeEach(async () => {
  freshState()
  // What the last test has logged is still on its way.
  await whenShown()
  // Clearing before the wait would let late calls of the last test be counted in the next one.
  vi.mocked(postEventBus132).mockClear()
})

test('records count on past the cap, and what it removes is counted', () => {
  const chat = newChat()
  expect(logChatEvent20(chat, 'message', {})).toMatchObject({ seq: 1, type: 'message.part.delta' })
  expect(chat.eventLog20).toMatchObject({ dropped: 0, total: 1 })
  // With the first record these make 201. The last one is over the cap of 200, so one goes from
  // the front: `dropped` is 1 and 200 remain, while `total` and the newest `seq` stand at 201.
  for (let count = 2; count <= 201; count += 1) logChatEvent20(chat, 'memory')
  expect(chat.eventLog20).toMatchObject({ kind: 'event-log', dropped: 1, total: 201 })
  expect(chat.eventLog20?.records).toHaveLength(200)
  expect(chat.eventLog20?.records.at(-1)?.seq).toBe(201)
})

test('a stored value that is no log is replaced by a fresh one', () => {
  const chat = newChat('t', { eventLog20: { kind: 'other', records: [1] } as never })
  expect(logChatEvent20(chat, 'understanding')?.seq).toBe(1)
})

test('a prompt loses its text when the next one replaces it', () => {
  const chat = newChat()
  const first = logChatEvent20(chat, 'system', { text: 'long prompt', replacesSeq: null })
  // The first record has `seq` 1, and `replacesSeq` points at it. Only its text is emptied; the
  // record and its other data stay, so the numbering has no gap.
  logChatEvent20(chat, 'system', { text: 'next prompt', replacesSeq: first?.seq })
  expect(chat.eventLog20?.records.map((record) => record.data)).toEqual([
    { text: '', replacesSeq: null },
    { text: 'next prompt', replacesSeq: 1 },
  ])
})

test('other devices learn a short title and nothing of a temporary chat', async () => {
  const chat = newChat('t', { id: 'c1' })
  logChatEvent20(chat, 'tool-result', { title: 'x'.repeat(250), input: 'secret' })
  logChatEvent20(chat, 'message', { content: 'secret' })
  // It is logged like the others but never announced, which is why three records make only two
  // calls.
  logChatEvent20(newChat('t', { ephemeral: true }), 'tool-result', { title: 'Searched' })
  await whenShown()
  expect(vi.mocked(postEventBus132).mock.calls.map(([row]) => row)).toEqual([
    { type: 'message.part.delta', chatId: 'c1', title: 'x'.repeat(200), at: expect.any(Number) },
    { type: 'message.part.delta', chatId: 'c1', title: null, at: expect.any(Number) },
  ])
})

test('a file may be written only when the intent is stored', () => {
  const chat = newChat('t', { id: 'c1' })
  state.chats = { c1: chat }
  expect(checkpointStep20(chat, { id: 'job1' }, step)).toBe(true)
  expect(localStorage.getItem('vexora_v6')).toContain('"jobId":"job1","outcome":"started"')

  // The record is still logged, but `save` now fails, and so does the checkpoint. A temporary chat
  // doesn't ask `save` at all and may go on.
  session.resetting76 = true
  expect(checkpointStep20(chat, null, step)).toBe(false)
  expect(checkpointStep20(newChat('t', { ephemeral: true }), null, step)).toBe(true)
})

test('the words of a message that an earlier version has copied go with the next record', () => {
  // An `id20` beside the content marks a copy of a message. The record logged below has content
  // but no `id20`, so its 'Found' stays.
  const data = { role: 'user', content: 'My secret', id20: 'm1' }
  const records = [{ seq: 1, at: 1, type: 'message', data }]
  const chat = newChat('t', { eventLog20: { kind: 'event-log', records, dropped: 0, total: 1 } })
  logChatEvent20(chat, 'tool-result', { title: 'Searched', content: 'Found' })
  expect(chat.eventLog20?.records.map((record) => record.data)).toEqual([
    { role: 'user', id20: 'm1' },
    { title: 'Searched', content: 'Found' },
  ])
})
