/*
 * Checks the read-only views of memory against a fresh state: the block for prompts, the list of
 * facts and the open chat's summary. The last test covers the rules that sort out which
 * requirements still hold and which are to be built.
 */
import { beforeEach, expect, test } from 'vitest'
import { newChat } from '#chats/new-chat'
import { state } from '#core/state'
import { addFact } from '#memory/facts/facts'
import { retireFact } from '#memory/facts/forget'
import { coreMemory, getSummary67, listFacts76 } from '#memory/memory'
import { liveRequirements, type Requirement, specRequirements } from '#rules/builds/requirements'
import { freshState } from '../../tests/support/fresh-state'

beforeEach(freshState)

test('the prompt’s block gives each category its share, and ends on a whole word', () => {
  expect(coreMemory()).toBe('')
  state.longTerm.notes = 'Two cats'
  state.longTerm.identity = 'x'.repeat(300)
  // The identity is cut from 300 characters to its share of 190, and the two empty categories get
  // no line.
  expect(coreMemory()).toBe(`[MEMORY — use naturally]\nIdentity: ${'x'.repeat(190)}\nNotes: Two cats`)

  const long = 'seven77 '.repeat(40)
  Object.assign(state.longTerm, { identity: long, preferences: long, relationships: long, notes: long })
  expect(coreMemory().length).toBeGreaterThan(790)
  // Four full shares with their labels and the heading come to 833 characters. The cut at 800
  // falls inside a word, and going back to the last blank leaves 794.
  expect(coreMemory()).toMatch(/ seven77$/)
})

test('facts are listed with who said them and when, and one can be taken back', () => {
  addFact('The user sails', { source: 'background', chatId: null })
  addFact('The user skis')
  expect(listFacts76()).toEqual([
    { text: 'The user sails', source: 'background', date: expect.any(Number) },
    { text: 'The user skis', source: 'unknown', date: null },
  ])
  // Taking back a fact that isn't there gives false and changes nothing; the other one moves to
  // the former facts.
  expect([retireFact('The user rows'), retireFact('The user sails')]).toEqual([false, true])
  expect([state.facts, state.factMeta72, state.formerFacts85.length]).toEqual([['The user skis'], {}, 1])
})

test('a summary is clean only when it says so', () => {
  expect(getSummary67()).toEqual({ text: '', clean: true })
  state.chats.c = newChat('Any', { id: 'c', summary67: 'We sailed.' })
  state.currentChatId = 'c'
  // The chat has a summary but no mark that it is clean, and a missing mark counts as no. Only an
  // empty text is clean without one.
  expect(getSummary67()).toEqual({ text: 'We sailed.', clean: false })
})

test('what is replaced is no requirement, and what is unwanted is not built', () => {
  const entries = [
    { status20: 'SUPERSEDED', claim: 'red' },
    { polarity: 'NEGATIVE', claim: 'ads' },
    { polarity: 'POSITIVE', claim: '' },
    { polarity: 'POSITIVE', claim: 'blue' },
  ] as Requirement[]
  expect(liveRequirements({ requirements: entries })).toEqual(entries.slice(1))
  // Besides the replaced entry, this leaves out the negative one and the one with an empty claim.
  expect(specRequirements(entries)).toEqual(entries.slice(3))
  expect(specRequirements(null)).toEqual([])
})
