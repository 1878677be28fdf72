/*
 * Checks which remembered facts a question brings up, what services with little context get, and
 * when former values return. Tests either fill state.facts directly, where sources don't matter,
 * or go through addFact and retireFact, where source and history do. freshState runs before each
 * test, so none sees another's facts.
 */
import { beforeEach, expect, test } from 'vitest'
import { state } from '#core/state'
import { addFact } from '#memory/facts/facts'
import { formerForQuestion85, recallFacts, recallFactsGET72 } from '#memory/facts/facts-for-question'
import { deleteFact, retireFact } from '#memory/facts/forget'
import { freshState } from '../../../tests/support/fresh-state'
import { expectLittleWork } from '../../../tests/support/hostile'

/**
 * Facts added without this don't count as said by the user.
 */
const user = { source: 'user', chatId: null } as const

beforeEach(freshState)

// "Which green tea?" keeps two telling words and needs one match; "Buy green tea in Porto" keeps
// four and needs two, so the noon fact with only "tea" drops out.
test('a short question needs one word of a fact, a long one two, and the newest comes first among equals', () => {
  state.facts = ['Likes green tea', 'Drinks tea at noon', 'Has a cat']
  expect(recallFacts('tea?')).toEqual(['Drinks tea at noon', 'Likes green tea'])
  expect(recallFacts('Which green tea?')).toEqual(['Likes green tea', 'Drinks tea at noon'])
  expect(recallFacts('Buy green tea in Porto')).toEqual(['Likes green tea'])
  expect(recallFacts('What about it?')).toEqual([])
})

// No words are shared here: a meal word in the question lifts facts about diets or health.
test.each([
  ['Suggest a dinner', 'The user is vegetarian'],
  ['¿Qué hago de cena?', 'El usuario es alérgico a las nueces'],
  ['Was soll ich kochen?', 'Der Nutzer verträgt keine Laktose'],
])('"%s" recalls what may not be eaten', (question, fact) => {
  state.facts = [fact, 'The user has a cat']
  expect(recallFacts(question)).toEqual([fact])
})

test('services that get little get what the user said, always in the same order', () => {
  for (const hour of ['noon', 'dusk', 'dawn', 'night', 'lunch']) addFact(`Tea at ${hour}`, user)
  // Has no user source, so it is neither listed nor counted: five matches less three shown leave
  // two.
  addFact('Tea for two')
  const found = recallFactsGET72('tea')
  expect([...found]).toEqual(['Tea at dawn', 'Tea at dusk', 'Tea at lunch'])
  expect(found.more247).toBe(2)
})

test('former values answer questions about the past, until the user deletes them', () => {
  const [mica, orion] = ["The user's telescope is called Mica", "The user's telescope is called Orion"]
  addFact(mica!, user)
  retireFact(mica!)
  const past = 'What was the telescope originally called?'
  expect(formerForQuestion85(past)).toEqual([mica])
  expect(formerForQuestion85('What is the telescope called?')).toEqual([])

  // A value that is held again is no longer a former one.
  addFact(mica!)
  expect(formerForQuestion85(past)).toEqual([])
  addFact(orion!)
  retireFact(orion!)
  // With userOnly set, Orion stays out because it was added without a source.
  expect(formerForQuestion85(past, true)).not.toContain(orion)

  expect(deleteFact(mica!)).toBe(true)
  expect(deleteFact(mica!)).toBe(false)
  expect(formerForQuestion85(past)).toEqual([orion])
})

// "live" and "lives" don't match, so the fact comes through the fallback for questions about
// oneself. "Who lived here before?" is about the past but names no such person.
test.each([
  ['Where did I live before?', true],
  ['Where did I live before I moved to Porto?', true],
  ['What was my old address?', true],
  ['Wo habe ich früher gewohnt?', true],
  ['¿Dónde vivía antes?', true],
  ['我以前住在哪里？', true],
  ['What should I pack before my flight?', false],
  ['Who lived here before?', false],
])('"%s" asks where the user has lived: %s', (question, isOfPast) => {
  addFact('The user lives in Leeds', user)
  retireFact('The user lives in Leeds')
  expect(formerForQuestion85(question, true)).toEqual(isOfPast ? ['The user lives in Leeds'] : [])
})

test('recall holds up no turn, even with a full memory and a long message', () => {
  const words = Array.from({ length: 3000 }, (_, index) => `word${index.toString(36)}`)
  const text = (length: number, from: number) =>
    Array.from({ length: length / 8 }, (_, index) => words[(from + index * 7) % words.length]).join(' ')
  // Steps of 7 through 3000 words reach every word, so the question shares all words of all 60
  // facts.
  state.facts = Array.from({ length: 60 }, (_, index) => text(500, index))
  const question = text(50_000, 0)
  const once = () => expect(recallFacts(question)).toHaveLength(3)
  // A hundred times, since the clock of a thread ticks only now and then.
  expectLittleWork(() => Array.from({ length: 100 }, once))
})

// "user" is dropped before comparing, which leaves only "agent" or "porto" to match.
test('a question about users in general brings up nothing about this one', () => {
  for (const fact of ['The user takes medication', 'The user lives in Porto']) addFact(fact, user)
  expect(recallFacts('What is a user agent?')).toEqual([])
  expect([...recallFactsGET72('Write a user story')]).toEqual([])
  expect(recallFacts('What can a user see in Porto?')).toEqual(['The user lives in Porto'])
})

test('what the user cannot eat counts for every meal, and only there', () => {
  state.facts = ['The user is vegetarian', 'The user has an allergy to nuts', 'The user plays chess']
  // Six telling words need two matches; the meal bonus equals that need. Equal scores put the
  // newer fact first.
  expect(recallFacts('Suggest a quick dinner for six hungry friends')).toEqual(state.facts.slice(0, 2).reverse())
  expect(recallFacts('Suggest a quick game for six bored friends')).toEqual([])
})
