/*
 * Checks how a change to a record named in plain words is judged possible and turned into an
 * order. Each row is run against fresh state with one goal, one task and one note, and null stands
 * for a change that must be refused.
 */
import { expect, test } from 'vitest'
import { state } from '#core/state'
import { createGoal104 } from '#memory/goals/goals'
import { createTracked104 } from '#memory/lists/to-dos'
import { writeNote } from '#memory/notes/notes'
import { recordChange } from '#memory/record-changes'
import { freshState } from '../../tests/support/fresh-state'

test.each([
  ['the boiler note', 'rename', 'Heating', { intent: 'note_action', note105: { action: 'rename', text: 'Heating' } }],
  [
    'Swim',
    'step',
    'Buy goggles',
    { intent: 'goal_action', goal104: { action: 'add_subgoal', subgoal: 'Buy goggles' } },
  ],
  [
    'tax',
    'postpone',
    '2027-05-01',
    { intent: 'tracked_action', tracked104: { action: 'reschedule', due: '2027-05-01' } },
  ],
  ['Swim', 'brief', '', { intent: 'goal_action', goal104: { action: 'brief' } }],
  ['tax', 'publish', '', null],
  ['the car', 'rename', 'Bus', null],
])('of “%s”, “%s” with %j is %j', (what, way, text, order) => {
  freshState()
  createGoal104(state.goals104, { title: 'Swim twice a week' }, 1)
  createTracked104(state.tracked104, { title: 'Tax return' }, 1)
  writeNote(state.notes74, { title: 'Boiler', text: '4471' }, 1)
  const found = { what, way, text }
  expect(recordChange.isPossible?.(found, '')).toBe(order !== null)
  // The match is partial, so the id that the order also carries isn't compared. Where the row has
  // null, `order` isn't called at all.
  if (order) expect(recordChange.order?.(found, '')).toMatchObject(order)
})
