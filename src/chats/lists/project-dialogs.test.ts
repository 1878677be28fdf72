/*
 * Checks that the mode alone decides the heading, the button label and the mode that is returned,
 * that an unknown word means creating, and that missing elements do no harm.
 */
import { expect, test } from 'vitest'
import { setProjectDialogMode } from '#chats/lists/project-dialogs'

test.each([
  ['Rename', 'rename', 'Rename Project', 'Save changes'],
  ['anything', 'create', 'Create Project', 'Create'],
])('the project dialog for "%s"', (mode, answer, heading, label) => {
  const [title, button] = [document.createElement('h2'), document.createElement('button')]
  expect(setProjectDialogMode(mode, title, button)).toBe(answer)
  expect([title.textContent, button.textContent]).toEqual([heading, label])
  expect(setProjectDialogMode(mode, null, null)).toBe(answer)
})
