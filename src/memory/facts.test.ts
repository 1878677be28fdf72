import { beforeEach, expect, test, vi } from 'vitest'
import { state } from '#core/state'
import { load, save } from '#core/storage'
import { addFact, factSource72, mayPresentAsFact20, type Origin } from '#memory/facts'
import { factTokens } from '#memory/words'
import { freshState } from '../../tests/support/fresh-state'

const user: Origin = { source: 'user', chatId: 'c' }
const background: Origin = { source: 'background', chatId: null }

beforeEach(freshState)

test('a correction takes the place of the old fact, a guess does not', () => {
  vi.spyOn(Date, 'now').mockReturnValue(7)
  addFact('The user owns a red wooden rowing boat', user)
  addFact('The user owns a blue wooden rowing boat.', user)
  const blue = 'The user owns a blue wooden rowing boat'
  expect(state.facts).toEqual([blue])
  expect(state.formerFacts85).toEqual([{ t: 'The user owns a red wooden rowing boat', at: 7, s: 'user', by: blue }])
  expect(Object.keys(state.factMeta72)).toEqual([blue])

  const green = 'The user owns a green wooden rowing boat'
  addFact(green, background)
  expect(state.facts).toEqual([blue, green])
  expect(state.formerFacts85).toHaveLength(1)

  addFact('The user owns a black wooden rowing boat')
  expect(state.facts).toHaveLength(1)
  expect(state.formerFacts85.map(({ s }) => s)).toEqual(['user', 'background', 'user'])
})

test.each([
  ['river castle garden north south east', 1],
  ['river castle garden north south east west', 2],
])('three common words out of eight replace a fact, out of nine they do not: %s', (next, count) => {
  addFact('river castle garden bridge valley')
  addFact(next)
  expect(state.facts).toHaveLength(count)
})

test('a fact that is told again stays as it was, and its source can only become more trusted', () => {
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

test.each([
  ['Tea, hot', true],
  ['Tea hot.', false],
  ['x'.repeat(200), true],
  ['x'.repeat(201), false],
])('a fact has 8 to 200 characters: %s', (text, isTaken) => {
  expect(addFact(text)).toBe(isTaken)
})

test('the oldest fact makes room, and counts as no former one', () => {
  for (let index = 0; index <= 60; index += 1) addFact(`Fact${index} about${index}`, user)
  expect(state.facts).toHaveLength(60)
  expect(state.facts[0]).toBe('Fact1 about1')
  expect(Object.keys(state.factMeta72)).toHaveLength(60)
  expect(state.formerFacts85).toEqual([])
})

test('only the last 30 former facts are kept', () => {
  for (let index = 0; index < 33; index += 1) addFact(`The garden has ${index + 100} apple trees`, user)
  expect(state.formerFacts85).toHaveLength(30)
  expect(state.formerFacts85[0]?.t).toContain('102')
})

test('a fact may have any words, also those that every record knows', () => {
  expect(factSource72('constructor')).toBe('unknown')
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

test('a claim is a fact once somebody stands for it', () => {
  const claims = [{ status: 'TOOL_VERIFIED' }, { status: 'PROPOSED' }, {}, null]
  expect(claims.map(mayPresentAsFact20)).toEqual([true, false, false, false])
})
