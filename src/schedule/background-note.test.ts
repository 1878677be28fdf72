/*
 * Checks that the background note names a denied connector, whether the task holds its service
 * directly or under a watch, and is otherwise empty.
 */
import { expect, test } from 'vitest'
import { changeConnector } from '#connectors/records'
import { schedulerBgNote74 } from '#schedule/background-note'
import { freshState } from '../../tests/support/fresh-state'

/**
 * Holds no service, so only the extra of each row can name one.
 */
const rule = { kind: 'daily' } as never

test.each([
  [{ service: 'outlook-calendar' }, 'Outlook'],
  [{ watch: { service: 'github' } }, 'GitHub'],
  [{ service: 'gmail' }, ''],
  [{}, ''],
])('a task with %j says when its service is kept from the background', async (extra, name) => {
  freshState()
  for (const id of ['outlook', 'github']) changeConnector(id, { bgSync: 'deny' })
  const note = ` (Background sync is off for ${name}, so I did not check it in the background.)`
  // An empty name makes this expect the empty string, not a note with a gap.
  expect(await schedulerBgNote74({ rule, extra })).toBe(name && note)
})
