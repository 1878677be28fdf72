/*
 * Checks which lines a chat gets about its project, using two chats of one project and a third
 * that has none.
 */
import { expect, test } from 'vitest'
import { workspaceContext20 } from '#builder/plan/told-of-project'
import { newChat } from '#chats/new-chat'
import { state } from '#core/state'
import { freshState } from '../../../tests/support/fresh-state'

test('the chats of a project know its notes, and what was built in the others', () => {
  freshState()
  state.projects = { garden: { id: 'garden', name: 'Garden', projectNotes40: 'Clay soil' } as never }
  const [own, other, elsewhere] = ['garden', 'garden', undefined].map((projectId, place) =>
    newChat('Chat', { id: `c${place}`, ...(projectId && { projectId }) }),
  )
  // The shelf below holds a build for each chat: c0's is left out as its own, and c2's because
  // that chat has no project.
  state.chats = { c0: own!, c1: other!, c2: elsewhere! }
  const built = (chatId: string, name: string) => ({ chatId, name, files: ['index.html', 'app.js'] })
  state.jobShelf20 = [built('c0', 'Mine'), built('c1', 'Bed planner'), built('c2', 'Quiz')] as never
  // The text opens with an empty line and the label, so slice(2) leaves only the notes and the
  // builds.
  expect(workspaceContext20(own!).split('\n').slice(2)).toEqual([
    'Project notes: Clay soil',
    'Earlier builds: Bed planner (index.html, app.js)',
  ])
  expect(workspaceContext20(elsewhere!)).toBe('')
})
