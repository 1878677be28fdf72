/*
 * Checks how numbers are read and clamped, when a step budget counts as used up, and how the
 * context of a step survives a source that throws.
 */
import { expect, test, vi } from 'vitest'
import { resolveStepContext, stepBudget, windDownInstruction } from '#agents/runtime/steps'
import { failureLog } from '#core/guard'
import { clampInt } from '#rules/whole-number'

// A number out of range moves to the nearest bound, so -3 becomes 1, but infinity and the array
// take the fallback 5.
test.each([
  [12.9, 12],
  [' 12 steps', 12],
  ['many', 5],
  [[7], 5],
  [-3, 1],
  [Number.POSITIVE_INFINITY, 5],
])('%j is read as %j', (value, number) => {
  expect(clampInt(value, 1, 100, 5)).toBe(number)
})

test('a budget is used up at its last step', () => {
  expect(stepBudget(12, 12)).toEqual({ cap: 12, used: 12, remaining: 0, hit: true })
  // No cap is passed, so one step remaining after 11 means a default of 12.
  expect(stepBudget(11)).toMatchObject({ remaining: 1, hit: false })
  expect(windDownInstruction([], null, ['', 'Try it']).summary.text).toBe(
    'Reached the step limit. Done: nothing yet. Still left: nothing known. Next: Try it.',
  )
})

test('what a step works with is read anew, and one that fails takes nothing else along', () => {
  vi.spyOn(failureLog, 'report').mockImplementation(() => undefined)
  const model = () => {
    throw new Error('no list of models')
  }
  expect(resolveStepContext({ model, teamFiles: (step) => [`team-${step}.md`] }, 3)).toMatchObject({
    step: 3,
    model: null,
    teamFiles: ['team-3.md'],
  })
})
