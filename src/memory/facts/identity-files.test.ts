/*
 * Checks the way from edited texts to saved state: read what is shown, compare it with what was
 * written, apply the difference. The rest covers the limits on length and the trip through an
 * exported file, where missing parts must fall back on the present ones.
 */
import { beforeEach, expect, test } from 'vitest'
import { state } from '#core/state'
import {
  applyIdentity,
  diffIdentityFiles103,
  exportedIdentity,
  importedIdentity,
  readIdentityFiles103,
  refusedFiles,
} from '#memory/facts/identity-files'
import { freshState } from '../../../tests/support/fresh-state'

beforeEach(() => {
  freshState()
  state.facts = ['The user likes tea', 'The user has a dog']
  state.longTerm.identity = 'Name: Ida'
})

const save = (change: Partial<ReturnType<typeof readIdentityFiles103>>, shown = readIdentityFiles103()) =>
  applyIdentity(diffIdentityFiles103(shown, { ...shown, ...change }), null)

test('only the difference is saved: what was learnt meanwhile stays', () => {
  const shown = readIdentityFiles103()
  state.facts.push('The user moved to Graz')
  // The tea line matches whatever its capitals, the dog line is missing and so forgotten, chess is
  // new, and `tiny` is below 8 characters. Graz was never in `shown`, so its absence strikes out
  // nothing.
  expect(save({ memory: 'the user likes TEA\nThe user plays chess\ntiny' }, shown)).toBe(
    'Saved — 1 remembered, 1 forgotten, 1 line known already, too short or too long to keep.',
  )
  expect(state.facts).toEqual(['The user likes tea', 'The user moved to Graz', 'The user plays chess'])
  expect(save({})).toBe('')
})

test('with a full memory, a changed line pushes nothing else out', () => {
  state.facts = Array.from({ length: 60 }, (_, place) => `The user knows number ${place}`)
  const lines = [...state.facts]
  lines[30] = 'The user knows another number'
  // The old line goes first, which makes 59, and the new one fills the place. The other way round
  // there would be 61, and number 0 would have to go.
  save({ memory: lines.join('\n') })
  expect(state.facts).toHaveLength(60)
  expect(state.facts[0]).toBe('The user knows number 0')
})

test('the soul belongs to the active persona, and nothing is cut without a word', () => {
  state.personas20 = [
    { id: 'default', name: 'Default', instruction: 'Be brief' },
    { id: 'p2', name: 'Pirate', instruction: 'Say arr' },
  ]
  state.activePersona20 = 'p2'
  expect(save({ soul: 'Say ahoy', identity: 'Name: Bo' })).toBe('Saved — instructions changed, “About you” changed.')
  expect(state.personas20.map(({ instruction }) => instruction)).toEqual(['Be brief', 'Say ahoy'])
  expect(refusedFiles({ memory: '', soul: 'x'.repeat(4001), identity: '' })).toContain('4,000')
})

test('an exported file is put back as it was, and another one is none', () => {
  const files = { memory: 'One fact\nAnother fact', soul: '# MEMORY\n{"a": 1}', identity: 'Name: Ida' }
  const empty = { memory: '', soul: '', identity: 'kept' }
  expect(importedIdentity(exportedIdentity(files), empty)).toEqual(files)
  expect(importedIdentity('{"soul":"x"}', empty)).toEqual({ ...empty, soul: 'x' })
  // The first two can't be parsed; the others can, but hold none of the three parts.
  for (const text of ['', 'no JSON', '[]', '{"chats":[]}']) expect(importedIdentity(text, empty)).toBeNull()
})
