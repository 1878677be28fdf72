/*
 * Checks the rules for names and texts directly, then the saving of half-written notes through the
 * screen itself. The screen tests draw into a `main` element, type by setting field values and
 * call the handlers as a page would. The id of the open course lives in the screen's module and
 * not in the state, so both of them end with a `closed` that succeeds and leaves none open.
 */
import { beforeEach, expect, test } from 'vitest'
import { state } from '#core/state'
import { renew } from '#kit/renew'
import { addCourse, refusedTexts } from '#memory/notes/study'
import { closed, draw, presses, showCourse } from '#memory/notes/study-screen'
import { freshState } from '../../../tests/support/fresh-state'
import { openPage } from '../../../tests/support/page'

beforeEach(() => {
  freshState()
  openPage()
})

const texts = { platform: '', notes: '', groupDraft: '', myDraft: '' }

// The first row makes exactly 15,000, as two blanks trim to nothing; the second is one over. The
// “ftp:” address does parse and is refused for its protocol.
test.each([
  [{ notes: 'x'.repeat(15_000), myDraft: '  ' }, ''],
  [{ notes: 'x'.repeat(15_000), myDraft: 'y' }, 'over the 15,000 character limit'],
  [{ platform: 'university.example' }, 'Enter a full web address'],
  [{ platform: 'ftp://university.example' }, 'Enter a full web address'],
  [{ platform: ' https://university.example ' }, ''],
])('%o', (given, refusal) => {
  expect(refusedTexts({ ...texts, ...given })).toContain(refusal)
  // Every string contains the empty one, so `toContain` alone would prove nothing for the accepted
  // rows.
  if (!refusal) expect(refusedTexts({ ...texts, ...given })).toBe('')
})

test('a course has one name, and there are twenty at most', () => {
  const shelf = state.studyShelf91
  expect(addCourse(shelf, ' ', 1)).toBe('Type a course name first.')
  expect(addCourse(shelf, 'Biology', 1)).toMatchObject({ name: 'Biology' })
  expect(addCourse(shelf, 'biology ', 1)).toBe('That course is already saved.')
  // C1 to C19 join Biology and make twenty.
  for (let count = 1; count < 20; count += 1) addCourse(shelf, `C${count}`, 1)
  expect(addCourse(shelf, 'One more', 1)).toBe('You can save up to 20 courses on this device.')
})

test('what was written is kept when one goes on to another course or leaves, and stays where it cannot be saved', () => {
  const main = document.createElement('main')
  document.body.append(main)
  const show = () => renew(main, draw())
  const write = (name: string, text: string) => {
    main.querySelector<HTMLTextAreaElement>(`#studyForm91 [name="${name}"]`)!.value = text
  }
  // Draws first to have a form to fill, and again so that the new course's own form is there for
  // `write`.
  const add = (name: string) => {
    show()
    const form = main.querySelector<HTMLElement>('[data-submit="addCourse"]')!
    form.querySelector('input')!.value = name
    presses.addCourse('', form)
    show()
  }
  add('Biology')
  write('notes', 'Osmosis moves water')
  // Adding History saves Biology on the way, without a press on Save.
  add('History')
  const [biology, history] = state.studyShelf91.courses
  expect(biology!.notes).toBe('Osmosis moves water')
  // One letter over the limit, so neither opening Biology nor leaving may let go of History.
  write('notes', 'x'.repeat(15_001))
  presses.openCourse(biology!.id)
  closed()
  show()
  expect(main.querySelector<HTMLElement>('#studyForm91')!.dataset.id).toBe(history!.id)
  expect(history!.notes).toBe('')
  write('notes', 'Rome')
  closed()
  expect(history!.notes).toBe('Rome')
  main.remove()
})

test('what a chat adds while one writes is in the notes as well, and no letter is lost', () => {
  const main = document.createElement('main')
  document.body.append(main)
  const course = addCourse(state.studyShelf91, 'Biology', 1) as { id: string; notes: string }
  course.notes = 'Cells'
  showCourse(course.id)
  renew(main, draw())
  const field = main.querySelector<HTMLTextAreaElement>('[name="notes"]')!
  field.value = 'Cells divide'
  // Put straight into the record, joined as `addToCourse` would join it.
  course.notes = 'Cells\nOsmosis'
  renew(main, draw())
  expect(field.value).toBe('Cells divide')
  presses.saveCourse()
  renew(main, draw())
  expect([course.notes, field.value]).toEqual(['Cells divide\nOsmosis', 'Cells divide\nOsmosis'])
  // Leaving after the save must not add “Osmosis” a second time.
  closed()
  expect(course.notes).toBe('Cells divide\nOsmosis')
  main.remove()
})
