/*
 * Checks the list of browser tasks: how news is merged, what of a temporary chat stays out of
 * storage and off the wire, and how tasks of other devices join in. The relay is mocked, so what
 * would be sent can be read from its calls.
 */
import { expect, test, vi } from 'vitest'
import { lvRenameBrowserTask107, lvTaskRecord78, lvTasksFetch78, lvTasksLoad78 } from '#browser/task-history'
import { tellTasks } from '#browser/tasks-told'
import { lvPost5 } from '#relay/live-view'
import { displayTitle107 } from '#rules/pages/browser-titles'
import { savedChat } from '../../tests/support/saved-state'

vi.mock('#relay/live-view', () => ({ lvPost5: vi.fn(async () => ({ ok: true })) }))

test('news of a task leaves what they do not say, and its place', () => {
  lvTaskRecord78({ id: 'one', jobId107: 'job107-a-1', title: 'Find  boats', status: 'working', startedAt: 5 })
  lvTaskRecord78({ id: 'secret', title: 'A present' }, { ephemeral: true })
  lvTaskRecord78({ id: 'two', url: 'https://shop.example/' })
  lvTaskRecord78({ id: 'one', status: 'done' })
  // Temporary tasks stand before the kept ones, and a new task before older ones. The news of
  // "one" changed it where it was, in the last place.
  expect(lvTasksLoad78().map(({ id }) => id)).toEqual(['secret', 'two', 'one'])
  expect(lvTasksLoad78()[2]).toMatchObject({ status: 'done', startedAt: 5, displayTitle107: 'Find boats' })
  expect(JSON.stringify(localStorage)).not.toContain('present')
  const told = [false, true].map((ephemeral) => tellTasks(savedChat('a', [], { ephemeral }), 'Show my browser tasks'))
  expect(told.map((list) => list.includes('A present'))).toEqual([false, true])
  expect(lvRenameBrowserTask107('job107-a-1', ' Boats ')).toBe('Boats')
  expect(lvRenameBrowserTask107('job107-a-2', 'Boats')).toBe('')
  expect(lvTasksLoad78()[2]).toMatchObject({ title: 'Boats', jobId107: 'job107-a-1' })
  expect(JSON.stringify(vi.mocked(lvPost5).mock.calls)).not.toContain('present')
})

test('tasks of the user’s other devices stand among those of this one, and can be renamed', async () => {
  lvTaskRecord78({ id: 'own', title: 'Boats', status: 'done', startedAt: 5 })
  const other = { id: 'other', title: 'Lamps', jobId107: 'job107-b-1', startedAt: 9 }
  const tasks = [other, { id: 'own', status: 'working', startedAt: 5 }, 'nothing']
  // Set only after the task above was recorded, because recording posts as well and would use up
  // this one answer.
  vi.mocked(lvPost5).mockResolvedValueOnce({ ok: true, tasks } as { ok: true })
  // The latest stand first, so the last two are those begun at 9 and 5. For "own" the device's
  // "done" wins over the server's "working", and the bare string is dropped.
  expect((await lvTasksFetch78()).slice(-2)).toMatchObject([other, { id: 'own', status: 'done' }])
  expect(lvRenameBrowserTask107('job107-b-1', 'Lights')).toBe('Lights')
  // Renaming has recorded the other device's task here, for this list doesn't hold what the server
  // told.
  expect(lvTasksLoad78()).toContainEqual(expect.objectContaining({ id: 'other', title: 'Lights' }))
})

test.each([
  [' \n', 'Browse'],
  ['a'.repeat(120), 'a'.repeat(120)],
  ['a'.repeat(200), `${'a'.repeat(119)}…`],
  [`${'a'.repeat(60)} ${'b'.repeat(80)}`, `${'a'.repeat(60)}…`],
])('a title of a list', (instruction, title) => {
  expect(displayTitle107(instruction)).toBe(title)
})
