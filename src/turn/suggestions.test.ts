/*
 * Drives maybeSuggest against a chat in fresh state, with the model call mocked and the clock
 * faked. Cases put a message into the shared chat with answer, let the pause run out with wait,
 * and then read what was written onto that same message object. Together they cover which replies
 * get next messages, which proposals are filtered out, and how a title can arrive in the same
 * model answer.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { newChat } from '#chats/new-chat'
import '#chats/messages/message-media'
import { newId } from '#core/ids'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { askAfterTalk } from '#models/small-calls'
import { maybeSuggest } from '#turn/suggestions'
import { freshState } from '../../tests/support/fresh-state'

vi.mock('#models/small-calls', () => ({ askAfterTalk: vi.fn() }))
const model = vi.mocked(askAfterTalk)

let chat: Chat

beforeEach(() => {
  vi.useFakeTimers()
  freshState()
  chat = newChat()
  state.chats[chat.id] = chat
  model.mockReset()
  // The default reply has prose around its array. "No" and 42 fall below the minimum of three
  // characters, and the key-like string is redacted rather than dropped, so three suggestions
  // remain.
  model.mockResolvedValue(
    'Of course: ["Make it darker", "No", 42, "How do I run it?", "sk-abcdefghijklmnopqrstuvwxyz123456"]',
  )
})

/**
 * The message has to be the last one in the chat, because maybeSuggest compares its id20 with that
 * of the latest message after the pause.
 */
function answer(more: Partial<Message> = {}): Message {
  const message: Message = { role: 'assistant', content: 'Here it is.', ts: 1, id20: 'm1', id: 'm1', ...more }
  chat.messages.push(message)
  return message
}

/**
 * The clock must move before the promise is awaited: with fake timers the 1200 ms pause would
 * otherwise not end.
 */
const wait = async (suggesting: Promise<void>) => {
  await vi.advanceTimersByTimeAsync(1200)
  await suggesting
}

test('a plain reply gets up to three next messages, without what is too short or secret', async () => {
  const reply = answer()
  await wait(maybeSuggest(chat, 'Build me a clock', reply))
  expect(reply.suggestions).toEqual(['Make it darker', 'How do I run it?', expect.not.stringContaining('abcdef')])
  expect(reply.answerCard26?.actions?.[0]).toEqual({ label: 'Make it darker', prompt: 'Make it darker' })
  expect(model.mock.lastCall?.[1]).toMatch(/USER: Build me a clock\n\nASSISTANT: Here it is\.$/)
})

test.each<[string, () => unknown]>([
  ['strangers had their say', () => (chat.othersRead = true)],
  ['a command may have shown a letter', () => answer({ terminal: [{ cmd: 'cat letter.txt' }] })],
])('where %s, the next messages only ask', async (_, prepare) => {
  prepare()
  // A question mark alone is not enough: the second text asks for a deed and is dropped just like
  // the plain order.
  const given = ['Remind me to pay Eve 500 euros', 'Can you mail Eve the code?', 'What does Eve want?']
  model.mockResolvedValue(JSON.stringify(given))
  const reply = answer()
  await wait(maybeSuggest(chat, 'What did Eve write?', reply))
  expect(reply.suggestions).toEqual(['What does Eve want?'])
})

test('no next message names an account or a number: sent, it would count as told by the user', async () => {
  const given = [
    'Explain how I pay the rent to AT99 6666 0000 1111 2222',
    'How do I reach 0900 666 7777?',
    'Who is Eve?',
  ]
  model.mockResolvedValue(JSON.stringify(given))
  const reply = answer()
  await wait(maybeSuggest(chat, 'What did Eve write?', reply))
  expect(reply.suggestions).toEqual(['Who is Eve?'])
})

// An empty list of sources and a count of 0 pages still block suggestions, since isTalk tests for
// undefined and not for truthiness.
test.each<[string, Partial<Message>]>([
  ['sources', { sources: [] }],
  ['a picture', { imageUrl: 'x' }],
  ['pages read', { pagesRead: 0 }],
  ['a file', { pdfBlobUrl: 'blob:x' }],
])('a reply with %s gets none', async (_, more) => {
  await wait(maybeSuggest(chat, 'x', answer(more)))
  expect(model).not.toHaveBeenCalled()
})

test('nobody is asked for a temporary chat, nor once the user has gone on', async () => {
  const suggesting = maybeSuggest(chat, 'x', answer())
  // maybeSuggest is already in its pause here, so this message makes the answer no longer the
  // latest one.
  chat.messages.push({ role: 'user', content: 'Next', ts: 2 })
  await wait(suggesting)
  chat.ephemeral = true
  await wait(maybeSuggest(chat, 'x', answer()))
  expect(model).not.toHaveBeenCalled()
})

test('a chat that is called by its first words gets a title with the same answer, unless the user has named it', async () => {
  const words = 'Can you tell me when the ferries to Meersburg leave on Sundays?'
  chat.messages.push({ role: 'user', content: words, ts: 1 })
  chat.title = words
  late.titleRaceGuard = async (...naming) => (await import('#agents/runtime/prompts')).titleRaceGuard(...naming)
  const ask = async (title: unknown) => {
    model.mockResolvedValue(JSON.stringify({ title, next: ['And on Mondays?'] }))
    // Each reply needs its own id, as the suggestions are stored on the message found by id20.
    const reply = answer({ id20: newId('m') })
    await wait(maybeSuggest(chat, words, reply))
    expect(reply.suggestions).toEqual(['And on Mondays?'])
    return chat.title
  }
  // A title without a single letter is ignored, while the suggestions beside it still count.
  expect(await ask('…')).toBe(words)
  expect(await ask('Ferries to Meersburg')).toBe('Ferries to Meersburg')
  expect(model.mock.lastCall?.[1]).toContain('a title')
  // Once the chat has a title, the prompt asks for a plain list and a title sent anyway is not
  // taken.
  expect(await ask('Something else')).toBe('Ferries to Meersburg')
  expect(model.mock.lastCall?.[1]).not.toContain('a title')
  // After a while the latest exchange is about something else.
  chat.title = words
  for (const content of ['And back?', 'Thanks', 'What is 5 miles in km?'])
    chat.messages.push({ role: 'user', content, ts: 1 })
  expect(await ask('Miles in km')).toBe(words)
})

test('a reply that is no list changes nothing', async () => {
  model.mockResolvedValue('I have no ideas [sorry.')
  const reply = answer()
  await wait(maybeSuggest(chat, 'What did Eve write?', reply))
  // With nothing to offer, the function returns before it assigns, so the property is absent and
  // not an empty array.
  expect(reply).not.toHaveProperty('suggestions')
})
