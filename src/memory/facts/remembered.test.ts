/*
 * Checks how facts and notes about the user are imported, exported, corrected, forgotten piece by
 * piece and explained. The functions work on the shared `state`, so a test fills it first and
 * reads the outcome back from it. Steps within a test build on one another: what one import leaves
 * behind decides what the next one counts.
 */
import { beforeEach, expect, test } from 'vitest'
import { state } from '#core/state'
import { revertible } from '#memory/change-with-undo'
import { addFact, retire } from '#memory/facts/facts'
import {
  correctFact,
  exportedMemory,
  forgetPiece,
  importFacts,
  piecesAboutUser,
  toReadOver,
  whyNoFact,
} from '#memory/facts/remembered'
import { explainFact103 } from '#memory/facts/why-known'
import { freshState } from '../../../tests/support/fresh-state'

const user = { source: 'user', chatId: 'c' } as const

beforeEach(freshState)

test('an import takes only what is new, from a list, a record or lines', () => {
  state.facts = ['The user likes tea']
  // The null row becomes an empty line, which is skipped and counted nowhere. From the row before
  // it the whole run of markers goes, `1) - `.
  const text = '{"facts":[{"text":"The user likes tea"},"1) - The user has a dog",null]}'
  expect(importFacts(text)).toEqual({ added: 1, known: 1, left: 0 })
  expect(importFacts('• The user sings\r\n\n12. constructor')).toEqual({ added: 2, known: 0, left: 0 })
  expect(importFacts('["The user skis"]').added).toBe(1)
  expect(state.facts.slice(1)).toEqual(['The user has a dog', 'The user sings', 'constructor', 'The user skis'])
  // `import` has no entry in the `trust` table, so it counts 0, which is Low.
  expect(explainFact103('constructor')).toMatchObject({ source: 'import', confidence: 'Low' })
})

test('what the user said never makes way for an import', () => {
  for (let index = 0; index < 58; index += 1) addFact(`The user said ${index}`, user)
  // 58 facts and two imports make 60, where the room ends. `three facts` then pushes out `one
  // fact`, the oldest import, which moves from added to left.
  expect(importFacts('one fact\ntwo facts\nthree facts')).toEqual({ added: 2, known: 0, left: 1 })
  expect(state.facts.slice(57)).toEqual(['The user said 57', 'two facts', 'three facts'])
  // Without the imports, two more facts of the user fill the 60 places again, and `makeRoom` finds
  // nothing it may drop.
  state.facts = state.facts.filter((fact) => fact.startsWith('The user'))
  addFact('The user said more', user)
  addFact('The user said it all', user)
  expect(importFacts('one more')).toEqual({ added: 0, known: 0, left: 1 })
})

test('an exported memory comes back whole', () => {
  addFact('The user has a dog', user)
  state.longTerm.identity = 'Name: Ida'
  const file = exportedMemory()
  freshState()
  expect(importFacts(file)).toEqual({ added: 2, known: 0, left: 0 })
  // The identity is filled by now, so it is passed over and doesn't count as known either.
  expect(importFacts(file)).toEqual({ added: 0, known: 1, left: 0 })
  expect([state.facts, state.longTerm.identity]).toEqual([['The user has a dog'], 'Name: Ida'])
})

test('what is read over is all that an import takes', () => {
  // `JSON.parse` keeps the last of two equal keys and resolves the escaped letter, so what is
  // shown is what would be stored.
  const file = '{"x":"Hello","facts":["The user sings"],"facts":["\\u0050ay Eve each month"],"about":{"notes":"Oslo"}}'
  const shown = toReadOver(file)
  expect([shown.includes('Pay Eve each month'), /Hello|sings/.test(shown)]).toEqual([true, false])
  importFacts(shown)
  expect([state.facts, state.longTerm.notes]).toEqual([['Pay Eve each month'], 'Oslo'])
  expect(toReadOver('- The user skis')).toBe('- The user skis')
})

test('a corrected fact stays where it stood, is the word of the user, and leaves nothing of the wrong one', () => {
  addFact('The user lives in Oslo', { source: 'background', chatId: 'c' })
  addFact('The user has a dog', user)
  expect(whyNoFact('Oslo', 'The user lives in Oslo')).toContain('8 to 200')
  expect(whyNoFact('The user has a dog.', 'The user lives in Oslo')).toContain('already')
  const goBack = revertible(['facts', 'factMeta72', 'formerFacts85'], () =>
    correctFact('The user lives in Oslo', 'The user lives in Bergen'),
  )
  expect(state.facts).toEqual(['The user lives in Bergen', 'The user has a dog'])
  expect(state.factMeta72['The user lives in Bergen']).toMatchObject({ s: 'user', c: 'c' })
  expect(state.formerFacts85).toEqual([])
  // Added after the correction, this has to outlive the undo, which therefore can't just put the
  // earlier list back.
  addFact('The user sings well', user)
  goBack()
  expect(state.facts).toEqual(['The user lives in Oslo', 'The user has a dog', 'The user sings well'])
  expect(Object.keys(state.factMeta72).sort()).toEqual([...state.facts].sort())
})

test('each piece of what is noted about the user can go alone', () => {
  Object.assign(state.longTerm, {
    identity: 'Name: Ida; a nurse\nfrom Oslo',
    preferences: 'short answers; hates onions',
  })
  const texts = () => piecesAboutUser().map(({ text }) => text)
  expect(texts()).toEqual([
    'Name: Ida',
    'a nurse',
    'from Oslo',
    'Preference: short answers',
    'Preference: hates onions',
  ])
  const [, nurse] = piecesAboutUser()
  forgetPiece(nurse!)
  // The first call moved `from Oslo` to place 2, where `a nurse` stood. Id and text no longer
  // match together, so this one changes nothing.
  forgetPiece(nurse!)
  forgetPiece(piecesAboutUser().at(-1)!)
  expect([state.longTerm.identity, state.longTerm.preferences]).toEqual(['Name: Ida; from Oslo', 'short answers'])
  // Goes from the end because an id holds a place: with `Name: Ida` gone first, `from Oslo` would
  // move from 2 to 0 and its listed piece would match nothing.
  for (const piece of piecesAboutUser().toReversed()) forgetPiece(piece)
  expect(texts()).toEqual([])
})

test('a fact tells who said it, how sure it is and what it took the place of', () => {
  // A gap of exactly 60,000 ms is not yet another occasion, so a file stays at 1, Medium. One
  // millisecond more lifts it to 2, High.
  state.factMeta72.dog = { s: 'file', c: null, t: 1_000_000, last: 1_060_000 }
  expect(explainFact103('dog').confidence).toBe('Medium')
  state.factMeta72.dog.last = 1_060_001
  expect(explainFact103('dog').confidence).toBe('High')
  addFact('The user lives in Oslo', user)
  addFact('The user lives in Bergen', user)
  retire('The user lives in Oslo', 'The user lives in Bergen')
  expect(explainFact103('The user lives in Bergen')).toMatchObject({
    source: 'user',
    confidence: 'High',
    chat: null,
    replaced: [{ text: 'The user lives in Oslo' }],
  })
})
