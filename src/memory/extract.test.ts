/*
 * Follows a message from the moment it is said to the facts kept from it: whether it is asked
 * about, who is asked and in what order, what is taken from the answer, and what stays owed. The
 * model is a mock put into `late`, so each case sets its own answers. Time is faked, since asking
 * may pause for seconds, and outcomes are read from `state`, which starts afresh for each case.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { newChat } from '#chats/new-chat'
import { late } from '#core/late'
import { session, state } from '#core/state'
import { drainExtract87, extractFacts, queueExtract87 } from '#memory/extract'
import { addFact } from '#memory/facts'
import { clearMemory } from '#memory/forget'
import { freshState } from '../../tests/support/fresh-state'

const chat = newChat('Any', { id: 'c' })
const model = vi.fn<NonNullable<typeof late.auxCall79>>()
/**
 * Replies are used up in order. After the last one the mock gives the empty text set in
 * `beforeEach`, which counts as no answer.
 */
const answers = (...replies: string[]) => {
  for (const reply of replies) model.mockResolvedValueOnce(reply)
}

beforeEach(() => {
  freshState()
  vi.useFakeTimers()
  model.mockReset().mockResolvedValue('')
  late.auxCall79 = model
  // Vitest runs a function returned from `beforeEach` once the test is over.
  return () => vi.useRealTimers()
})

/** With all the pauses that it takes. */
async function extract(text: string): Promise<void> {
  const done = extractFacts(text, chat)
  // A minute outlasts the 15 seconds before the first service is asked again, and the 50 ms after
  // which owed messages come up.
  await vi.advanceTimersByTimeAsync(60_000)
  await done
}

test('a model’s list becomes facts with their source, five at most and none with a key in it', async () => {
  const many = [
    'The user is a teacher.',
    7,
    `The user's key is sk-${'a1'.repeat(12)}`,
    'The user sails',
    'The user skis',
  ]
  // The first five items are taken before unfit ones are dropped: the number and the key use up
  // two places, so three facts remain and the sixth item never moves up.
  answers(`Sure! ${JSON.stringify([...many, 'The user is the sixth'])}`)
  await extract('I teach')
  expect(state.facts).toEqual(['The user is a teacher', 'The user sails', 'The user skis'])
  expect(state.factMeta72['The user sails']).toMatchObject({ s: 'user', c: 'c' })
  expect(model.mock.calls[0]?.slice(0, 3)).toEqual([
    expect.stringMatching(/\n\nMessage: I teach$/),
    'You extract facts. Reply with JSON only.',
    25_000,
  ])
})

test.each([
  ['What is the weather like?', 0],
  ['The boat is now called Lumen', 1],
  [`I ${'x'.repeat(1999)}`, 0],
  [`Dear Madam, I apply. ${'My work '.repeat(90)}`, 0],
  [`I wrote this. Dear Madam, I apply. ${'My work '.repeat(90)}`, 1],
])('only what may tell of the user is asked about: %.40s', async (text, calls) => {
  answers('[]')
  await extract(text)
  expect(model).toHaveBeenCalledTimes(calls)
})

test('services without a key are asked next, then the first one once more', async () => {
  const asked: string[] = []
  const leg = (name: string, answer: string) => async () => {
    asked.push(name)
    return answer
  }
  Object.assign(late, {
    auxCall79: leg('small', ''),
    providerOstrel: leg('ostrel', ''),
    providerBroken: leg('broken', ''),
  })
  await extract('I teach')
  expect(asked).toEqual(['small', 'ostrel', 'broken', 'small'])
  expect(state.pendingFacts87).toEqual([{ t: 'I teach', n: 1, c: 'c' }])
})

test('a message that comes while another is being learnt has its turn after it', async () => {
  answers('["The user is vegetarian"]', '["The user lives in Porto"]')
  // Not awaited, so that the second message finds the first still being learnt, becomes owed, and
  // is taken up by the timer that follows the first success.
  void extractFacts('I am vegetarian', chat)
  await extract('I live in Porto')
  expect(state.facts).toEqual(['The user is vegetarian', 'The user lives in Porto'])
  expect(state.pendingFacts87).toEqual([])
})

test('owed messages are tried again until one fails, three times each at most', async () => {
  for (const text of ['I ski', 'I sail', 'I ski ', 'I row']) queueExtract87(text)
  const drain = async () => {
    const done = drainExtract87()
    await vi.advanceTimersByTimeAsync(60_000)
    await done
    return state.pendingFacts87.map(({ t, n }) => `${t} ${n}`)
  }
  answers('["The user skis"]')
  expect(await drain()).toEqual(['I row 1', 'I sail 2'])
  expect(state.facts).toEqual(['The user skis'])
  state.pendingFacts87.shift()
  expect(await drain()).toEqual(['I sail 3'])
  expect(await drain()).toEqual([])
  for (let index = 0; index < 11; index += 1) queueExtract87(`I row ${index}`)
  expect(state.pendingFacts87.map(({ t }) => t)).toEqual(Array.from({ length: 10 }, (_, index) => `I row ${index + 1}`))
})

test('a correction takes out what it makes stale, and leaves what already says the new value', async () => {
  const telescope = 'The old telescope on the balcony is called'
  addFact(`${telescope} Orion`)
  // Pushed straight into the list, so that the old and the new name stand side by side before the
  // correction comes.
  state.facts.push(`${telescope} Mica`, 'The balcony faces a river')
  answers('[]')
  await extract('Correction: the old telescope on the balcony is now called Mica')
  expect(state.facts).toEqual([`${telescope} Mica`, 'The balcony faces a river'])
  expect(state.formerFacts85).toMatchObject([{ t: `${telescope} Orion` }])
})

test('what is learnt while the user clears the memory does not fill it again', async () => {
  model.mockImplementation(async () => {
    clearMemory()
    return '["The user is a teacher"]'
  })
  queueExtract87('I paint')
  await extract('I teach')
  expect([state.facts, state.pendingFacts87]).toEqual([[], []])
})

test('no model hears of a temporary chat', async () => {
  await extractFacts('I teach', newChat('Temporary chat', { ephemeral: true }))
  // The first call is held back by its chat, the later ones by the session.
  session.isTemporary = true
  await extractFacts('I teach')
  queueExtract87('I teach')
  await drainExtract87()
  expect(model).not.toHaveBeenCalled()
})

test.each([
  ['a record around the list', '{"facts": ["The user is a teacher"]}', ['The user is a teacher']],
  [
    'the examples that it was given',
    '["The user lives in Porto.", "The user is a teacher"]',
    ['The user is a teacher'],
  ],
])('a small model sends %s', async (_, answer, facts) => {
  answers(answer)
  await extract('I teach')
  expect(state.facts).toEqual(facts)
})

// Butter, which the first text replaces, isn't in the fact, and the second is a question. The
// third speaks of almond milk as replaced and shares more than three words with the fact, which
// therefore goes.
test.each([
  ['My recipe for the cake takes almond milk and honey instead of butter', true],
  ['Does my cake work with almond milk and honey, or is it now called bread?', true],
  ['I may have honey again instead of almond milk in my cake', false],
])('"%s" leaves a fact that it does not correct: %s', async (text, stays) => {
  const fact = 'The user gets no almond milk, honey or cake'
  addFact(fact)
  answers('[]')
  await extract(text)
  expect(state.facts.includes(fact)).toBe(stays)
})
