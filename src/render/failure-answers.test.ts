/*
 * Tests how a reply's text is sorted into real answers and kinds of failure, and how a chat's mark
 * of a pending turn finds its user message.
 */
import { expect, test } from 'vitest'
import { newChat } from '#chats/new-chat'
import type { Message } from '#core/records'
import { classifyLimitText177, isFailureAnswer177, pendingTurn177, stampPendingTurn177 } from '#render/failure-answers'

const says = (role: Message['role'], content: string, fields: Partial<Message> = {}): Message => ({
  role,
  content,
  ts: 1,
  ...fields,
})
const repeat = 'That came back as a repeat of my last reply, so I have not shown it twice — ask me again.'

// A notice must open the answer; quoted further in, it is an answer. The limit for anonymous users
// is still found after 630 characters, while a provider's code after 600 isn't.
test.each([
  ['empty', ' \n'],
  ['empty', undefined],
  ['anonymous-limit', `${'Sorry. '.repeat(90)}Anonymous users have reached the limit.`],
  ['failure-notice', ' Temporary issue. Send again — Vexora rotates providers and tools.'],
  ['failure-notice', 'Im temporarily unable to reach my AI services.'],
  ['failure-notice', 'I’m temporarily unable to reach my AI services.'],
  ['answer', 'The page said: "Temporary issue. Send again".'],
  ['repeat-warning', repeat],
  ['provider-notice', 'error: free_limit'],
  ['provider-notice', 'Top up at https://enter.pollinations.ai/ to go on.'],
  ['answer', `${'x'.repeat(600)} insufficient_quota`],
])('%s: %s', (kind, text) => {
  expect(classifyLimitText177(text).kind).toBe(kind)
  expect(isFailureAnswer177(text)).toBe(kind !== 'answer')
})

test('a stamped mark leads to its own message, also when others followed, and to none when it is gone', () => {
  const [first, second] = [says('user', 'a', { id20: 'm1' }), says('user', 'b', { id20: 'm2' })]
  const chat = newChat('t', { messages: [first, second, says('assistant', '…', { id20: 'm3', narration76: true })] })
  // Without a mark on the chat there is nothing to find or to stamp.
  expect(pendingTurn177(chat)).toBeNull()
  expect(stampPendingTurn177(chat, first)).toBe(false)

  // A mark without an id leads to the latest user message, past the narration.
  chat.pendingGen57 = { t: 1 }
  expect(pendingTurn177(chat)).toBe(second)
  // A message without an id can't be stamped.
  expect(stampPendingTurn177(chat, says('user', 'unnamed'))).toBe(false)
  expect(stampPendingTurn177(chat, first)).toBe(true)
  expect(chat.pendingGen57).toEqual({ t: 1, msgId20: 'm1', turnId177: 'm1' })
  expect(pendingTurn177(chat)).toBe(first)

  // A stamped mark doesn't fall back to another message once its own is gone.
  chat.messages.shift()
  expect(pendingTurn177(chat)).toBeNull()
  // This id exists but belongs to the assistant, so it leads nowhere.
  chat.pendingGen57 = { t: 1, turnId177: 'm3' }
  expect(pendingTurn177(chat)).toBeNull()
})
