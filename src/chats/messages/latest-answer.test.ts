/*
 * Checks the functions that look back through a chat for what was said last, for the latest answer
 * and for the question that a "yes" replies to. The messages are shared by the tests and differ
 * from a plain answer only in the fields given to them. The last test follows how much of an
 * answer could be read when the user's reply was sent.
 */
import { expect, test } from 'vitest'
import { askedLast, lastRealAnswer177, lastSaid, latestAnswer, readableNow } from '#chats/messages/latest-answer'
import type { Message } from '#core/records'

/**
 * The content serves as the id as well, so messages with different words are told apart.
 */
const says = (content: string, fields: Partial<Message> = {}): Message => ({
  ...{ role: 'assistant', ts: 1, content, id20: content },
  ...fields,
})
const progress = says('Looking it up', { narration76: true })
const corrected = says('Sorry, 42', { hidden71: true })
const failed = says('Nobody answered', { failure: { kind: 'unanswered' } })
const card = says('', { imageUrl: 'blob:fox' })
const notice = says('That came back as a repeat of my last reply, so I have not shown it twice')
const question = says('And now?', { role: 'user' })

// After the messages come the contents expected from `lastSaid`, `latestAnswer` and
// `lastRealAnswer177`, in this order.
test.each([
  ['nothing', [question, progress], undefined, undefined, undefined],
  ['an answer, whatever is told beside it', [says('Robin'), question, progress, corrected], 'Robin', 'Robin', 'Robin'],
  ['what has failed since', [says('Robin'), question, failed], 'Nobody answered', 'Robin', 'Robin'],
  ['a picture without a word', [says('Robin'), card], '', '', 'Robin'],
  ['the notice of a service', [says('Robin'), notice], notice.content, 'Robin', 'Robin'],
])('the latest of %s', (_, messages, said, answer, real) => {
  // `undefined` means that no message was found, whereas an empty string is a message without
  // words, such as the picture.
  const found = [lastSaid, latestAnswer, lastRealAnswer177].map((find) => find({ messages })?.content)
  expect(found).toEqual([said, answer, real])
})

test('a message speaks of the answer that stood above it', () => {
  const messages = [says('Owl'), question, says('Robin')]
  // The search begins above the given question, so it finds "Owl" although "Robin" is the later
  // answer.
  expect(lastRealAnswer177({ messages }, question)?.content).toBe('Owl')
  expect(lastRealAnswer177(null)).toBeNull()
})

test('a yes that was sent while the answer was being written is said to no question that came later', () => {
  const asks = says('She writes of the **fence**. Shall I pay her?')
  // `partial` is what had been written of the answer when the "yes" was sent; without it, the
  // message carries no `readByThen`.
  const yesAt = (partial?: string) => {
    const readByThen = partial === undefined ? undefined : readableNow({ messages: [says('Hi')] }, partial)
    return askedLast({ messages: [says('Hi'), question, asks, says('Yes', { role: 'user', readByThen })] })?.content
  }
  // Only the beginning could be read by then, and the question wasn't part of it yet.
  expect(yesAt('She writes of')).toBeUndefined()
  // The asterisks are missing here and a space is doubled, yet the text counts as the same.
  expect(yesAt('She writes of the fence.  Shall I pay her?')).toBe(asks.content)
  expect(yesAt()).toBe(asks.content)
})
