/*
 * Checks the study shelf from three sides: what a course may hold, how the screen keeps typed
 * text, and which course a question is about. The screen tests draw into an element attached to
 * the document, change the fields as a user would, and then act through `presses` and `closed`.
 * What they compare afterwards is the stored course against the text in the form. The tests on
 * questions need no screen and work on shelves with made-up courses.
 */
import { beforeEach, expect, test } from 'vitest'
import { state } from '#core/state'
import { renew } from '#kit/renew'
import { addCourse, courseAskedFor, courseInTalk, refusedTexts } from '#memory/study'
import { closed, draw, presses, showCourse } from '#memory/study-screen'
import { studyNotesContext91 } from '#models/told-of-surroundings'
import { emptyCourse } from '#rules/records/life-records'
import { freshState } from '../../tests/support/fresh-state'
import { openPage } from '../../tests/support/page'

// The shelf lives in state shared by the whole module, so courses left by one test would otherwise
// count towards the twenty of the next.
beforeEach(() => {
  freshState()
  openPage()
})

const texts = { platform: '', notes: '', groupDraft: '', myDraft: '' }

// The limit is for the texts together: 15,000 characters of notes pass beside a blank draft, and a
// single letter in the draft goes over. An address needs its scheme, `ftp` is refused, and spaces
// around a good one do no harm.
test.each([
  [{ notes: 'x'.repeat(15_000), myDraft: '  ' }, ''],
  [{ notes: 'x'.repeat(15_000), myDraft: 'y' }, 'over the 15,000 character limit'],
  [{ platform: 'university.example' }, 'Enter a full web address'],
  [{ platform: 'ftp://university.example' }, 'Enter a full web address'],
  [{ platform: ' https://university.example ' }, ''],
])('%o', (given, refusal) => {
  expect(refusedTexts({ ...texts, ...given })).toContain(refusal)
  // Every string contains the empty one, so the check above proves nothing for accepted texts and
  // they need this exact comparison.
  if (!refusal) expect(refusedTexts({ ...texts, ...given })).toBe('')
})

// `addCourse` returns either the new course or the sentence that refuses it. Names are compared
// without regard to case or outer spaces, so 'biology ' meets 'Biology'.
test('a course has one name, and there are twenty at most', () => {
  const shelf = state.studyShelf91
  expect(addCourse(shelf, ' ', 1)).toBe('Type a course name first.')
  expect(addCourse(shelf, 'Biology', 1)).toMatchObject({ name: 'Biology' })
  expect(addCourse(shelf, 'biology ', 1)).toBe('That course is already saved.')
  // Biology holds one place already, so C1 to C19 fill the shelf to exactly twenty.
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
  // Draws first so that the form exists, and again after the press so that the next `write` meets
  // the form of the course just added.
  const add = (name: string) => {
    show()
    const form = main.querySelector<HTMLElement>('[data-submit="addCourse"]')!
    form.querySelector('input')!.value = name
    presses.addCourse('', form)
    show()
  }
  add('Biology')
  write('notes', 'Osmosis moves water')
  // No save is pressed here: adding the second course has to store what was typed for the first.
  add('History')
  const [biology, history] = state.studyShelf91.courses
  expect(biology!.notes).toBe('Osmosis moves water')
  // One character over the limit can't be saved. Neither opening Biology nor closing may then
  // leave History, whose stored notes stay empty while the form remains on it.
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

// Both sides start from 'Cells'. The user types 'Cells divide' while the stored notes become
// 'Cells\nOsmosis', and saving must join the two into 'Cells divide\nOsmosis'.
test('what a chat adds while one writes is in the notes as well, and no letter is lost', () => {
  const main = document.createElement('main')
  document.body.append(main)
  const course = addCourse(state.studyShelf91, 'Biology', 1) as { id: string; notes: string }
  course.notes = 'Cells'
  showCourse(course.id)
  renew(main, draw())
  const field = main.querySelector<HTMLTextAreaElement>('[name="notes"]')!
  field.value = 'Cells divide'
  course.notes = 'Cells\nOsmosis'
  // A redraw before saving must not put the stored notes over what is being typed.
  renew(main, draw())
  expect(field.value).toBe('Cells divide')
  presses.saveCourse()
  renew(main, draw())
  expect([course.notes, field.value]).toEqual(['Cells divide\nOsmosis', 'Cells divide\nOsmosis'])
  // Closing saves once more, and the line added by the chat must not be appended a second time.
  closed()
  expect(course.notes).toBe('Cells divide\nOsmosis')
  main.remove()
})

// The full name is enough by itself, also within a German question. Part of a name counts beside a
// word of study such as course, exam or quiz, so 'What is biology?' finds nothing, and neither
// does a history that is about tea.
test.each([
  ['What does Biology 101 say about osmosis?', 'Biology 101'],
  ['Explain mitosis for Biology 101', 'Biology 101'],
  ['Merge both drafts of Biology 101', 'Biology 101'],
  ['What is question 3 about in my biology course?', 'Biology 101'],
  ['when is my biology exam?', 'Biology 101'],
  ['quiz me on biology', 'Biology 101'],
  ['Wann ist die Klausur in Roman history?', 'Roman history'],
  ['What is biology?', undefined],
  ['Tell me about the history of tea', undefined],
  ['Which class does a violin concert need?', undefined],
])('“%s” is about %s', (question, name) => {
  const courses = ['Biology 101', 'Roman history'].map((name) => ({ ...emptyCourse(), id: name, name, notes: 'Cells' }))
  expect(courseAskedFor({ courses, activeId: '' }, question)?.name).toBe(name)
})

// Questions come latest first. A short follow-up leans on the ones before it, even across another
// follow-up like 'Why?', whereas a question with a subject of its own ends the talk about the
// course.
test.each([
  [['And question 4?', 'What is question 3 in my biology course?'], true],
  [['Why?', 'and question 4?', 'What is question 3 in my biology course?'], true],
  [['And what will the weather be?', 'Hello'], false],
  [['How do I cook rice?', 'What is question 3 in my biology course?'], false],
])('%j go on with a course: %s', (questions, isSo) => {
  const courses = [{ ...emptyCourse(), id: 'b', name: 'Biology 101', notes: 'Cells' }]
  expect(courseInTalk({ courses, activeId: '' }, questions) !== undefined).toBe(isSo)
})

// Here the notes count as well as the name: osmosis leads to Biology and Monet to Art, while Kant
// is in neither.
test('a question finds its course by name or topic, when it speaks of studies at all', () => {
  const course = (name: string, notes: string) => ({ ...emptyCourse(), id: name, name, notes })
  state.studyShelf91.courses = [course('Biology', 'Osmosis moves water.'), course('Art', 'Monet painted lilies.')]
  const found = (question: string) => courseAskedFor(state.studyShelf91, question)?.name
  expect(found('What does my biology course say about cells?')).toBe('Biology')
  expect(found('What do my notes say about osmosis?')).toBe('Biology')
  expect(found('Was steht in meinen Notizen über Monet?')).toBe('Art')
  expect(found('What is biology?')).toBeUndefined()
  expect(found('What do my notes say about Kant?')).toBeUndefined()
  // Art alone now has both drafts, so a question comparing them finds it without a name or topic.
  // The mail to the group uses similar words and must still find no course.
  Object.assign(state.studyShelf91.courses[1]!, { groupDraft: 'Monet was early.', myDraft: 'Monet was late.' })
  expect(found('Compare my draft with the group draft')).toBe('Art')
  expect(found('Draft a mail to the group')).toBeUndefined()
  expect(studyNotesContext91(null, ['my notes on osmosis, please'])).toContain('Osmosis moves water.')
})
