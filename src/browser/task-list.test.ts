/*
 * Checks the device's list of browser tasks, that news is merged in place and temporary tasks stay
 * out of storage, and how long titles are cut.
 */
import { expect, test } from 'vitest'
import { lvRenameBrowserTask107, lvTaskRecord78, lvTasksLoad78 } from '#browser/task-list'
import { displayTitle107 } from '#rules/browser-titles'

test('news of a task leaves what they do not say, and its place', () => {
  lvTaskRecord78({ id: 'one', jobId107: 'job107-a-1', title: 'Find  boats', status: 'working', startedAt: 5 })
  lvTaskRecord78({ id: 'secret', title: 'A present' }, { ephemeral: true })
  lvTaskRecord78({ id: 'two', url: 'https://shop.example/' })
  lvTaskRecord78({ id: 'one', status: 'done' })
  expect(lvTasksLoad78().map(({ id }) => id)).toEqual(['secret', 'two', 'one'])
  expect(lvTasksLoad78()[2]).toMatchObject({ status: 'done', startedAt: 5, displayTitle107: 'Find boats' })
  expect(JSON.stringify(localStorage)).not.toContain('present')
  expect(lvRenameBrowserTask107('job107-a-1', ' Boats ')).toBe('Boats')
  expect(lvRenameBrowserTask107('job107-a-2', 'Boats')).toBe('')
  expect(lvTasksLoad78()[2]).toMatchObject({ title: 'Boats', jobId107: 'job107-a-1' })
})

// Up to 120 characters stay whole. 200 become 119 and the ellipsis, again 120; 60 letters, a space
// and 80 more are cut back to the space, leaving 60 and the ellipsis.
test.each([
  [' \n', 'Browse'],
  ['a'.repeat(120), 'a'.repeat(120)],
  ['a'.repeat(200), `${'a'.repeat(119)}…`],
  [`${'a'.repeat(60)} ${'b'.repeat(80)}`, `${'a'.repeat(60)}…`],
])('a title of a list', (instruction, title) => {
  expect(displayTitle107(instruction)).toBe(title)
})
