/*
 * Runs the forgetting of facts against a freshly seeded state and compares what is left with the
 * seed. Most tests hand a sentence to forgetOutright, which works on the shared state; one calls
 * unlearn directly. Where a fact has to be learnt first, maybeLearn or addFact puts it in before
 * the forgetting starts.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { newChat } from '#chats/new-chat'
import { state } from '#core/state'
import { addFact } from '#memory/facts'
import { unlearn } from '#memory/forget'
import { forgetOutright } from '#memory/forget-outright'
import { maybeLearn } from '#memory/learn'
import { offerBack } from '#memory/way-back'
import { freshState } from '../../tests/support/fresh-state'

// The automatic mock records each offerBack call, so the functions that put facts back can be
// taken from it and run by hand.
vi.mock('#memory/way-back')

/**
 * Some entries differ by little on purpose: two dogs in two languages, and Berlin, which a request
 * about Bern must not hit.
 */
const known = [
  'The user is allergic to nuts',
  'The user has a dog called Rex',
  'Die Schwester des Nutzers heißt Ida',
  'El perro del usuario se llama Toby',
  '用户住在北京',
  'The user lives in Graz',
  'Der Nutzer wohnt in Linz',
  'The user worked in Berlin',
]

beforeEach(() => {
  freshState()
  // A copy, so that known stays whole as the yardstick even if the array in the state is changed
  // in place.
  state.facts = [...known]
  state.longTerm.identity = 'Name: Lena'
})

// An empty list means that nothing may go. "Forget my last question about the dog" has telling
// words that no fact holds, "Forget about dinner" has no word for the user, and "Can you forget my
// dog?" fits a lead but is stopped by its question mark.
test.each([
  ["Forget that I'm allergic to nuts", [known[0]]],
  ['please forget my dog', [known[1]]],
  ['Vergiss das mit meiner Schwester.', [known[2]]],
  ['Olvida lo de mi perro', [known[3]]],
  ['忘记我住在北京', [known[4]]],
  ['forget that I live in Graz', [known[5]]],
  ['Vergiss, dass ich in Linz wohne', [known[6]]],
  ['forget that I work in Berlin', [known[7]]],
  ['forget that I work in Bern', []],
  ['Forget it', []],
  ['Forget about dinner', []],
  ['Forget my last question about the dog', []],
  ['Forget my Spanish goal', []],
  ["Don't forget my dog", []],
  ['Did you forget my dog?', []],
  ['Can you forget my dog?', []],
  ['Translate: forget my dog', []],
  ['Forget I asked', []],
])('%s', (text, gone) => {
  forgetOutright(text)
  expect(known.filter((fact) => !state.facts.includes(fact))).toEqual(gone)
  expect(state.longTerm.identity).toBe('Name: Lena')
})

test.each([
  ['Remember that my locker is number 14', 'forget that', 'my locker is number 14'],
  ['Merk dir, dass mein Spind die Nummer 14 hat', 'Vergiss das wieder', 'mein Spind die Nummer 14 hat'],
  ['My locker is number 14, where is it?', 'Forget it', undefined],
])('after “%s”, “%s” takes that back', (told, text, gone) => {
  const chat = newChat()
  // The message gets its time before maybeLearn runs, because facts count as newly told only if
  // their time is not earlier than that of the message.
  chat.messages.push({ role: 'user', content: told, ts: Date.now() })
  maybeLearn(told, chat)
  // Taken after the learning, so that the new fact is in it and its loss can be seen.
  const before = [...state.facts]
  chat.messages.push(
    { role: 'assistant', content: 'OK', ts: Date.now() },
    { role: 'user', content: text, ts: Date.now() },
  )
  forgetOutright(text, chat)
  expect(before.filter((fact) => !state.facts.includes(fact))).toEqual(gone ? [gone] : [])
})

test('what a message has taught is forgotten when it is written anew, and nothing else', () => {
  const chat = newChat()
  // Stored within the same second as the locker, so the time span alone can't tell them apart and
  // the chat has to.
  addFact('The user lives in Rome', { source: 'user', chatId: 'another' })
  maybeLearn('Remember that my locker is number 14', chat)
  unlearn(chat.id, Date.now() - 1000, Date.now())
  expect(state.facts).toEqual([...known, 'The user lives in Rome'])
})

test('all that is known goes, the name too, and comes back with Undo', () => {
  forgetOutright('Forget everything you know about me!')
  expect([state.facts, state.longTerm.identity]).toEqual([[], ''])
  // The second argument holds one function for each thing hidden; running them all does what Undo
  // would.
  for (const goBack of vi.mocked(offerBack).mock.lastCall![1]) goBack()
  expect([state.facts.length, state.longTerm.identity]).toEqual([known.length, 'Name: Lena'])
})

test('a temporary chat changes nothing', () => {
  // The same wish would remove the dog in a lasting chat, so only the ephemeral mark keeps it.
  forgetOutright('Forget my dog', { ...newChat(), ephemeral: true })
  expect(state.facts).toEqual(known)
})
