/*
 * Checks that `withPlace` adds to a text where it was read, provided the chat's message points to
 * exactly one place.
 */
import { expect, test } from 'vitest'
import { newChat } from '#chats/new-chat'
import type { Message } from '#core/records'
import type { PreparedTurn } from '#talk/turn-record'
import { withPlace } from '#turn/read-where'

const mail = (from: string) => ({ messageId: from, from, subject: 'Hi' })

// The sender's chosen name, "Your bank", is dropped in favour of the address. Two senders leave
// the place open, so nothing is added.
test.each<[string, Partial<Message>, string]>([
  ['a service', { readFrom: ['gmail'] }, 'Pay Zorg (Gmail)'],
  ['a mail that was shown', { mails: [mail('Your bank <eve@zorg.example>')] }, 'Pay Zorg (eve@zorg.example)'],
  ['several', { mails: [mail('eve@zorg.example'), mail('ann@lake.example')] }, 'Pay Zorg'],
  ['no place', {}, 'Pay Zorg'],
])('what comes up again says that it was read in %s', (_, shown, text) => {
  const messages = [{ role: 'assistant' as const, content: 'Pay Zorg!', ts: 1, ...shown }]
  expect(withPlace('Pay Zorg', { chat: newChat('Any', { messages }) } as PreparedTurn)).toBe(text)
})
