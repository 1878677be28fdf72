/*
 * Checks how chats are listed, found by a reference, read and searched, on records built in
 * memory. `says` makes the content of a message its id as well, so the ids expected of a search
 * read as the words that were said. The references and the searches each have one fixed set of
 * chats that no test changes, so the tests can run in any order.
 */
import { expect, test } from 'vitest'
import { newChat } from '#chats/new-chat'
import { listChats103, memorySearch103, readChat103, resolveChat103 } from '#chats/told-of-other-chats'
import type { Chat, Message } from '#core/records'

/**
 * All have the time 1 unless told otherwise, so between equals the order in which they stand
 * decides.
 */
const says = (content: string, fields: Partial<Message> = {}): Message => ({
  role: 'user',
  content,
  ts: 1,
  id20: content,
  ...fields,
})
const byId = (...chats: Chat[]) => Object.fromEntries(chats.map((chat) => [chat.id, chat]))

test('the fifty chats changed last are listed, without a word of what was said', () => {
  const chats = byId(...Array.from({ length: 60 }, (_, n) => newChat(`t${n}`, { id: `c${n}`, updated: n })))
  // The newest chat gets an empty title, which has to come out as “New chat”, and a message that
  // may only be counted.
  Object.assign(chats.c59!, { title: '', archived: true, messages: [says('secret')] })
  const rows = listChats103(chats)
  expect(rows).toHaveLength(50)
  expect(rows[0]).toEqual({ id: 'c59', title: 'New chat', messages: 1, updated: 59, pinned: false, archived: true })
  // `updated` runs from 0 to 59, so the fifty newest go from c59 down to c10.
  expect(rows.at(-1)?.id).toBe('c10')
})

/**
 * The titles collide on purpose: “Plan” begins “Planning”, the title “a” is also the id of another
 * chat, and an empty title must not answer to a blank reference.
 */
const named = byId(
  newChat('Plan', { id: 'a' }),
  newChat('Planning', { id: 'b' }),
  newChat('Trip to Rome', { id: 'c' }),
  newChat('Trip to Oslo', { id: 'd' }),
  newChat('a', { id: 'e' }),
  newChat('', { id: 'f' }),
)

test.each([
  ['PLAN', 'a'],
  ['plann', 'b'],
  [' a ', 'a'],
  ['trip', ['c', 'd']],
  ['rome', []],
  ['  ', []],
])('the reference "%s" means %s', (reference, expected) => {
  const found = resolveChat103(named, reference)
  expect(found.error ? found.matches : found.id).toEqual(expected)
})

// 0 and “seven” give no usable number and fall back to 10, while -3 is a number and is raised to
// 1.
test.each([
  [undefined, 10],
  [50, 20],
  [0, 10],
  [-3, 1],
  [2.5, 2],
  ['seven', 10],
])('a count of %s reads %i messages', (count, read) => {
  const messages = Array.from({ length: 30 }, (_, n) => says(`m${n}`))
  const found = readChat103(byId(newChat('t', { id: 'c', messages })), 'c', { count })
  expect(!found.error && found.excerpts.map(({ text }) => text)).toEqual(
    messages.slice(-read).map(({ content }) => content),
  )
})

test('excerpts leave out hidden, system and blank messages, and cut long ones', () => {
  const messages = [
    says('hidden', { hidden71: true }),
    says('system', { role: 'system' }),
    says(' '),
    says('x'.repeat(800), { role: 'assistant', ts: 7 }),
    { ...says(''), content: undefined as never, text: 'an old record' },
  ]
  // The second excerpt has a time as well, which `toMatchObject` lets pass unmentioned.
  expect(readChat103(byId(newChat('t', { id: 'c', messages })), 'c')).toMatchObject({
    excerpts: [
      { role: 'assistant', text: `${'x'.repeat(500)}…`, at: 7 },
      { role: 'user', text: 'an old record' },
    ],
  })
})

const remembered = {
  facts: ['Lives in Rome', 'Has a cat called Milo'],
  factMeta: { 'Lives in Rome': { s: 'user', c: 'one', t: 1 } },
}
const talks = byId(
  newChat('One', { id: 'one', messages: [says('cat food'), says('a catalogue'), says('my cat’s toy')] }),
  newChat('Two', { id: 'two', messages: [says('The CAT sleeps'), says('यह हिन्दी है।')] }),
)
const search = (query: string, scope?: string) =>
  memorySearch103({ query, ...remembered, chats: talks, currentChatId: 'one', scope })

test('facts are found by parts of words, messages by whole words, and other chats only on demand', () => {
  // “cat” is too short to match by its beginning, so “catalogue” stays out, while “cat’s” is split
  // at the apostrophe and counts.
  const here = search('cat')
  expect(here.facts).toEqual([{ text: 'Has a cat called Milo', source: 'unknown', chat: null, hits: 1 }])
  expect(here.conversations.map(({ chatId, excerpts }) => [chatId, excerpts.map(({ msgId }) => msgId)])).toEqual([
    ['one', ['cat food', 'my cat’s toy']],
  ])
  expect(search('cat', 'all').conversations.map(({ chatId }) => chatId)).toEqual(['one', 'two'])
})

test('a long query needs two words of a fact, and nothing found says so', () => {
  // Four words need two hits: here only “rome” is in a fact, in the next query “lives” and “rome”
  // are.
  expect(search('where does she Rome').facts).toEqual([])
  expect(search('she lives near rome').facts).toHaveLength(1)
  expect(search('zebra').noMatch).toBe(true)
  expect(search('हिन्दी', 'all').conversations.map(({ chatId }) => chatId)).toEqual(['two'])
  expect(search(' ?!').noMatch).toBe(true)
})
