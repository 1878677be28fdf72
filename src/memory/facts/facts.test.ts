/*
 * Checks how facts are taken in, compared, replaced and dropped, and how they come back, by way of
 * the shared `state` that `freshState` sets anew before each test. The facts, their tags in
 * `factMeta72` and `formerFacts85` are read together because they must agree: a dropped fact takes
 * its tag along, while a retired one also leaves a former fact.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { state } from '#core/state'
import { load, save } from '#core/storage'
import { factTokens } from '#memory/facts/compare-facts'
import { addFact, factSource72, forgetFact, type Origin, retire } from '#memory/facts/facts'
import { freshState } from '../../../tests/support/fresh-state'

const user: Origin = { source: 'user', chatId: 'c' }
const background: Origin = { source: 'background', chatId: null }

beforeEach(freshState)

// The number is how many facts are left once both are told. Another name, thing or number keeps
// them apart; `my` for `The user's` and a full stop do not.
test.each([
  ['The user is allergic to peanuts and raw apples', 'The user is allergic to raw carrots and apples', 2],
  ["The user's sister Ida lives in Porto", "The user's sister Eva lives in Porto", 2],
  ['The user has 2 cats', 'The user has 3 cats', 2],
  ['my dog is called Rex', "The user's dog is called Rex.", 1],
])('what is alike is not the same: "%s" and "%s"', (one, other, count) => {
  addFact(one, user)
  addFact(other, user)
  expect(state.facts).toHaveLength(count)
})

test('what is forgotten leaves no trace, and comes back whole', () => {
  addFact('The user lives in Oslo', user)
  retire('The user lives in Oslo', 'The user lives in Bergen')
  addFact('The user lives in Bergen', user)
  // A copy is needed, because `forgetFact` deletes `by` from the former Oslo entry itself: a plain
  // reference would change along and prove nothing.
  const before = structuredClone([state.facts, state.factMeta72, state.formerFacts85])
  const goBack = forgetFact('The user lives in Bergen')
  expect(JSON.stringify(state)).not.toContain('Bergen')
  expect(state.formerFacts85).toMatchObject([{ t: 'The user lives in Oslo' }])
  goBack()
  expect([state.facts, state.factMeta72, state.formerFacts85]).toEqual(before)
})

test('a fact that is told again stays as it was, and its source can only become more trusted', () => {
  // Each step has its own time, so the tag tells what wrote it: `t` is 2, when the user outranked
  // the background, and `last` is 3, from the repeats. An equal source replaces nothing, so the
  // chat stays `c`.
  const clock = vi.spyOn(Date, 'now').mockReturnValue(1)
  expect(addFact('The user likes  green tea...', background)).toBe(true)
  clock.mockReturnValue(2)
  expect(addFact('the user likes green tea', user)).toBe(false)
  clock.mockReturnValue(3)
  addFact('The user likes green tea', { source: 'user', chatId: 'other' })
  addFact('The user likes green tea', background)
  expect(state.facts).toEqual(['The user likes green tea'])
  expect(state.factMeta72['The user likes green tea']).toEqual({ s: 'user', c: 'c', t: 2, last: 3 })
})

// Full stops at the end go before the count: `Tea hot.` is measured as 7 characters, `Tea, hot` as
// 8.
test.each([
  ['Tea, hot', true],
  ['Tea hot.', false],
  ['x'.repeat(200), true],
  ['x'.repeat(201), false],
])('a fact has 8 to 200 characters: %s', (text, isTaken) => {
  expect(addFact(text)).toBe(isTaken)
})

test('the oldest fact makes room, and counts as no former one; an allergy never does', () => {
  addFact('The user is allergic to nuts', user)
  // The last round makes 61 facts, and `Fact0` is the oldest that may go.
  for (let index = 0; index < 60; index += 1) addFact(`Fact${index} about${index}`, user)
  expect(state.facts).toHaveLength(60)
  expect(state.facts.slice(0, 2)).toEqual(['The user is allergic to nuts', 'Fact1 about1'])
  expect(Object.keys(state.factMeta72)).toHaveLength(60)
  expect(state.formerFacts85).toEqual([])
})

test('what the user wanted remembered stays, and what was noted in passing makes room first', () => {
  addFact('The spare key lies below the pot', { ...user, isWanted: true })
  addFact('Tea in the morning', background)
  for (let index = 0; index < 59; index += 1) addFact(`Fact${index} about${index}`, user)
  expect(state.facts.slice(0, 2)).toEqual(['The spare key lies below the pot', 'Fact0 about0'])
  // The newcomer is itself the least trusted of 61 facts, so it is dropped at once and the answer
  // is false.
  expect(addFact('Coffee in the evening', background)).toBe(false)
  expect(addFact('Another one of the user', user)).toBe(true)
  expect(state.facts.slice(0, 2)).toEqual(['The spare key lies below the pot', 'Fact1 about1'])
})

test('only the last 30 former facts are kept', () => {
  for (let index = 0; index < 33; index += 1) {
    addFact(`The garden has ${index + 100} apple trees`, user)
    retire(state.facts[0]!)
  }
  expect(state.formerFacts85).toHaveLength(30)
  expect(state.formerFacts85[0]?.t).toContain('103')
})

test('a fact may have any words, also those that every record knows', () => {
  expect(factSource72('constructor')).toBe('unknown')
  // On an ordinary object this key reaches the prototype instead of an entry of its own. The
  // source `user` has to outlast both the tagging and the way through storage.
  addFact('__proto__', user)
  addFact('hasOwnProperty')
  save()
  freshState()
  load()
  expect(state.facts.map(factSource72)).toEqual(['user', 'unknown'])
})

test('texts are compared by their telling words', () => {
  expect([...factTokens('Café-au-lait, 2024! And THE other lait')]).toEqual(['caf', 'lait', '2024'])
})
