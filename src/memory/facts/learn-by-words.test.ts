/*
 * Checks what maybeLearn takes from a message on its wording alone, by calling it and reading the
 * shared state straight afterwards. A name ends up in state.longTerm.identity, a liking or wish in
 * state.longTerm.preferences, and other things to be remembered in state.facts. Many rows expect
 * nothing to be stored, so that a looser pattern fails here as surely as a stricter one. The last
 * test covers which chat decides whether anything may be learnt.
 */
import { beforeEach, expect, test } from 'vitest'
import { newChat } from '#chats/new-chat'
import { session, state } from '#core/state'
import { maybeLearn } from '#memory/facts/learn-by-words'
import { freshState } from '../../../tests/support/fresh-state'

// The tests write to the same state object, and most expect it to start empty: a name left over
// from one row would fail the next row that expects ''.
beforeEach(freshState)

test.each([
  ["I'm called Sam", 'Name: Sam'],
  ['Hi! My name is Zoë O’Brien, and yours?', "Name: Zoë O'Brien"],
  ['My name is Sam\nCan you help me?', 'Name: Sam'],
  ['I am Sam', 'Name: Sam'],
  ["I'm vegan", ''],
  ['I am Sam and I like tea', 'Name: Sam'],
  ['My name is Robert Lang and I live in Graz.', 'Name: Robert Lang'],
  ['No, I said my name is Bob', 'Name: Bob'],
  ['Hallo! Ich heiße Jörg Groß.', 'Name: Jörg Groß'],
  ['Hola, me llamo Ana y soy de Lugo', 'Name: Ana'],
  ['Have you seen My Name Is Earl? Great show.', ''],
  ['Correct this sentence for my pupil: My name is Pedro. I has two dogs.', ''],
  ['Translate my name is Karl into French', ''],
  ['The song goes: My Name Is Luka, I live upstairs', ''],
  ['My name is Mary Ann Lee Smith', ''],
  ['Call me tomorrow', ''],
  ['please call me al', 'Name: al'],
  ['Can you call me a taxi', ''],
  ['Call me back', ''],
  ["Don't call me Bob", ''],
  ['They call me Speedy', ''],
  ['Translate "my name is Juan" into French', ''],
  ["Let's pretend my name is Zorro", ''],
  ['my name is misspelled', ''],
  ['Pretend I am Napoleon', ''],
  ['Good morning, I am Zoë', 'Name: Zoë'],
  ["I'm French", ''],
  ["I'M FURIOUS", ''],
  ["I'm Pregnant", ''],
])('%s', (text, identity) => {
  maybeLearn(text)
  expect(state.longTerm.identity).toBe(identity)
})

test.each([
  ['Nurse; name: Ann; two cats', 'Call me Al.', 'Nurse; Name: Al; two cats'],
  ['Name: Nadia', 'call me Dracula lol', 'Name: Nadia'],
  ['Nurse\nCompany name: Foo', 'Call me Al', 'Name: Al; Nurse\nCompany name: Foo'],
  ['Nurse', 'I am Al', 'Nurse'],
])('what the user wrote about themselves stays: %j', (before, text, after) => {
  state.longTerm.identity = before
  maybeLearn(text)
  expect(state.longTerm.identity).toBe(after)
})

test.each([
  ['Please remember that my sister lives in Porto', ['my sister lives in Porto'], ''],
  ['Remember: my locker is 14\nThanks', ['my locker is 14'], ''],
  ['remember that I prefer short answers', [], 'short answers'],
  ['Remember that I hate coriander', [], 'hates coriander'],
  ['Remember: I prefer tea', [], ''],
  ['Remember that he can’t have nuts', [], ''],
  // What was pasted below it has another place.
  ['Remember my story of the bread:', [], ''],
  ['Remember that I want to cry', [], ''],
  ['Remember to book the dentist', [], ''],
  ['I remember that day in May', [], ''],
  ['Remember the Alamo?', [], ''],
  ['Remember something for me', [], ''],
  ['remember the number', [], ''],
  ['Remember her phone number.', [], ''],
  ['Remember Ann’s number', [], ''],
  ['Remember that my brother’s vegan', ["my brother's vegan"], ''],
  ['remember that for translations', [], ''],
  // Only who has read the file or the page can tell what that is.
  ['remember that for my taxes', [], ''],
  ['Remember the phone number in my cv.txt', [], ''],
  ['remember these rules for our project', [], ''],
  ['Merk dir, dass meine Kundennummer dort 7781 ist', [], ''],
  ['remember there is a key under the mat', ['there is a key under the mat'], ''],
  ['remember the boat is red', ['the boat is red'], ''],
  ['Remember when we went to Paris', [], ''],
  ["Remember, you're an expert in Python", [], ''],
  ['Do you remember that I like tea?', [], ''],
  ['Could you remember that I like tea?', [], 'tea'],
  ['Translate "remember that I hate you"', [], ''],
  ["Please don't remember that I like gin", [], ''],
  ['Merk dir bitte, dass ich keine Nüsse vertrage', ['ich keine Nüsse vertrage'], ''],
  // These order a note.
  ['Notier dir, dass der Maler am Freitag kommt', [], ''],
  ['Apunta que mañana viene el fontanero', [], ''],
  ['Recuerda que mi hermana se llama Ida', ['mi hermana se llama Ida'], ''],
  ['Remember my password is hunter2!', [], ''],
  ['Remember: my PIN is 4711', [], ''],
  [`Remember my key sk-${'a1'.repeat(12)}`, [], ''],
])('%s', (text, facts, preferences) => {
  maybeLearn(text, newChat('Any', { id: 'c' }))
  expect(state.facts).toEqual(facts)
  expect(state.longTerm.preferences).toBe(preferences)
  // The details of a fact are filed under its exact text. Other fields may stand beside these two,
  // as toMatchObject ignores them.
  for (const fact of facts) expect(state.factMeta72[fact]).toMatchObject({ s: 'user', c: 'c' })
})

test('a message that is sent again leaves its preference once', () => {
  for (const text of ['Remember that I like tea', 'Remember that I like tea', 'remember that i want a dog'])
    maybeLearn(text)
  // The preferences go from "tea" to "tea" again, then to "tea; a dog".
  expect(state.longTerm.preferences).toBe('tea; a dog')
})

test('nothing of a temporary chat is learnt, whichever chat is open', () => {
  const text = 'Remember that my name is Sam'
  const temporary = newChat('Temporary chat', { ephemeral: true })
  maybeLearn(text, temporary)
  session.isTemporary = true
  maybeLearn(text)
  expect([state.facts, state.longTerm.identity]).toEqual([[], ''])
  // The session is still temporary here, yet the ordinary chat that is passed decides. The session
  // counts only when no chat is given.
  maybeLearn(text, newChat('Answers in the background'))
  expect([state.facts, state.longTerm.identity]).toEqual([['my name is Sam'], 'Name: Sam'])
})
