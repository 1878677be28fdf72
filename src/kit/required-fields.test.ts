/*
 * Checks what `validateRequired177` answers for an empty and a filled field, and what it leaves in
 * the page: a line with the message, the mark on the field, the focus and a notice. One test runs
 * it with the real `notify20`, the others with a mock or with no notice at all.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { notify20 } from '#kit/notices'
import { validateRequired177 } from '#kit/required-fields'

beforeEach(() => {
  document.body.innerHTML = `
    <form><input id="project"></form>
    <div id="row" style="display: flex"><input id="goal"><button></button></div>
    <form><input class="nameless"></form>`
})

const find = <T extends HTMLElement>(selector: string) => document.querySelector<T>(selector)!

test('an empty field says what is missing, once, until it is filled', () => {
  const field = find<HTMLInputElement>('#project')
  // Answers null, as `notify20` does on a page without its stack.
  const notify = vi.fn(() => null)
  // Blanks alone count as empty, and a filled field gives its value without the blanks around it.
  field.value = '   '
  const asked = { label: 'project name', notify }
  // Asked twice on purpose: a second line would show up in the count of alerts below.
  validateRequired177(field, asked)
  expect(validateRequired177(field, asked)).toEqual({
    ok: false,
    code: 'required',
    message: 'Enter a project name first.',
  })
  const line = find('#vxa-required-project')
  expect(line.textContent).toBe('Enter a project name first.')
  expect(document.querySelectorAll('[role="alert"]')).toHaveLength(1)
  expect([field.getAttribute('aria-invalid'), document.activeElement]).toEqual(['true', field])
  expect(notify).toHaveBeenLastCalledWith('fail', 'Enter a project name first.')

  field.value = ' Kitchen '
  expect(validateRequired177(field)).toEqual({ ok: true, value: 'Kitchen' })
  // The line stays in the page and only loses its text.
  expect([line.textContent, field.hasAttribute('aria-invalid')]).toEqual(['', false])
})

// A field in a flex row has its line after the whole row, not inside it. One without an `id` gets
// "field" at the end of the line's `id`.
test.each([
  ['#project', '#project + #vxa-required-project'],
  ['#goal', '#row + #vxa-required-goal'],
  ['.nameless', '.nameless + #vxa-required-field'],
])('the line of %s stands at %s', (field, line) => {
  validateRequired177(find<HTMLInputElement>(field))
  expect(find(line).textContent).toBe('Enter a name first.')
})

test('the notice goes with what was missing, and nothing else does', () => {
  // Without the element `notify20` the function of that name returns null and shows nothing.
  document.body.insertAdjacentHTML('beforeend', '<div id="notices"><div id="notify20"></div></div>')
  // Reads only the span, as the row also holds the sign of its dismiss button.
  const notices = () => Array.from(document.querySelectorAll('.notice span'), ({ textContent }) => textContent)
  const asked = { label: 'project name', notify: notify20 }
  const [project, goal] = [find<HTMLInputElement>('#project'), find<HTMLInputElement>('#goal')]
  validateRequired177(project, asked)
  // The two texts differ and two are below the limit, so this notice doesn't push out the first.
  // Only filling in the project does.
  validateRequired177(goal, { label: 'goal', notify: notify20 })
  project.value = 'Kitchen'
  validateRequired177(project, asked)
  expect(notices()).toEqual(['Enter a goal first.'])
})

test('without a field the answer is the same', () => {
  // `toMatchObject` looks at the named properties alone, so anything else in the answer is left
  // open.
  expect(validateRequired177(null, { message: 'Nothing there.' })).toMatchObject({
    ok: false,
    message: 'Nothing there.',
  })
})
