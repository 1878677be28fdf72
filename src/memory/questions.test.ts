/*
 * Checks the phrase rules that sort questions: about memory, about everything stored, answerable
 * without a search, or without any known answer. The last kind depends on more than the text,
 * since it also looks at recalled facts, long-term memory, former values and the chat. That state
 * is shared, so it is reset before each test.
 */
import { beforeEach, expect, test } from 'vitest'
import { newChat } from '#chats/new-chat'
import type { Message } from '#core/records'
import { state } from '#core/state'
import { addFact } from '#memory/facts'
import { retireFact } from '#memory/forget'
import { knowAboutMe76, memoryShape80, memoryUnknown80, noRetrieval81, researchBypass80 } from '#memory/questions'
import { freshState } from '../../tests/support/fresh-state'

beforeEach(freshState)

/**
 * The question has to come last: the code leaves out the last message when it looks for what was
 * said before.
 */
const chatOf = (...texts: string[]) =>
  newChat('Any', { messages: texts.map((content): Message => ({ role: 'user', content, ts: 1 })) })

test.each([
  ['What do you know about me?', true, true],
  ['What’s in your memory', true, true],
  ['As in our previous  conversations', true, false],
  ['Did I mention a boat?', true, false],
  ['What did it say?', false, false],
  ['Show other chatter', false, false],
  ['Tell me what you know', true, true],
  ['Was weißt du über mich?', true, true],
  ['Qué sabes de mí', true, true],
  ['你知道我什么？', true, true],
  ['Was weißt du über Michael?', false, false],
  ['Tell me what you know about black holes', false, false],
])('%s', (text, isOfMemory, isOfAll) => {
  expect([memoryShape80(text), knowAboutMe76(text)]).toEqual([isOfMemory, isOfAll])
})

// "Boat" and "harbour" are two words shared with the earlier message, which is enough; "ship"
// leaves one. "Now" asks for something current, so the chat can't settle it.
test.each([
  ["Please don't look it up: who wrote Faust?", true],
  ['Who wrote Faust? Answer from your own knowledge', true],
  ['What is 12 times 7?', true],
  ['What is 5 times the price of a ticket?', false],
  ['Which harbour is the boat in?', true],
  ['Which harbour is the boat in now?', false],
  ['Which harbour is the ship in?', false],
])('nothing has to be searched for "%s": %s', (text, isTrue) => {
  expect(noRetrieval81(text, chatOf('The boat lies in the harbour', text))).toBe(isTrue)
})

test.each([
  ['Do you remember the harbour?', true],
  ['Compare boats, but do not use the web', true],
  ['Compare boats', false],
])('"%s" is not researched: %s', (text, isTrue) => {
  expect(researchBypass80(text)).toBe(isTrue)
})

const asks = 'Did I mention the name of my sister?'

test('a question about what was never said is known to have no answer', () => {
  const isUnknown = (text: string, chat = chatOf(text), recalled: string[] = []) =>
    memoryUnknown80(text, chat, recalled)
  expect(isUnknown(asks)).toBe(true)
  // One character over the limit of 400.
  expect(isUnknown(asks.padEnd(401, '?'))).toBe(false)
  // Without the question mark, and with no question word in front, it doesn't count as asking for
  // an answer.
  expect(isUnknown('Did I mention the name of my sister')).toBe(false)
  expect(isUnknown('Who is my sister?')).toBe(false)
  expect(isUnknown(asks, chatOf(asks), ['The user has a sister'])).toBe(false)
  expect(isUnknown(asks, chatOf('The name of my sister is Ann', asks))).toBe(false)

  expect(isUnknown("What's my name?")).toBe(true)
  state.longTerm.identity = 'Name: Sam'
  expect(isUnknown("What's my name?")).toBe(false)
  // "Name" alone is shared with the identity. That settles the short question above, but this
  // longer one needs two words in common.
  expect(isUnknown(asks)).toBe(true)

  addFact('The name of the sister is Ann')
  retireFact('The name of the sister is Ann')
  expect(isUnknown(asks)).toBe(true)
  // The retired fact counts once the question asks for a former value; the plain question above
  // still finds nothing.
  expect(isUnknown('Did I mention the former name of my sister?')).toBe(false)
})

test.each([
  'What did I do wrong?',
  'Did I say that right?',
  'What did I just say?',
  'What is the middle name of John F. Kennedy?',
  'Do you remember the plot of Titanic?',
  'Which other chat apps are good?',
])('"%s" is left to whoever reads the chat', (text) => {
  expect(memoryUnknown80(text, chatOf('How do I sort a list?', text), [])).toBe(false)
})

test('what was said in other words is not called unknown', () => {
  const asks = "What's my name?"
  expect(memoryUnknown80(asks, chatOf("Hi, I'm Ann", asks), [])).toBe(false)
  expect(memoryUnknown80(asks, chatOf('How do magnets work?', asks), [])).toBe(true)
})
