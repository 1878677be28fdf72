/*
 * Checks how a question is matched with a saved course and what of that course reaches the prompt.
 * Some tests fill the shared shelf in the state, which is made fresh before each one, while the
 * tables pass a shelf of their own. A course can be found by its name, by one word of the name, by
 * its notes or drafts, or through the questions that came before.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { state } from '#core/state'
import {
  courseAskedFor,
  courseInTalk,
  studyNotesContext91,
  studyShelfListLine91,
} from '#memory/notes/study-for-question'
import { emptyCourse } from '#rules/records/life-records'
import type { Understanding } from '#wishes/intents'
import { freshState } from '../../../tests/support/fresh-state'

beforeEach(freshState)

describe('saved courses', () => {
  const course = (name: string) => ({ ...emptyCourse(), name })
  const about = (course: string) => studyNotesContext91({ study91: { course } } as Understanding)

  // The blank name is dropped before the list is cut, so it takes none of the twenty places and
  // the last one shown is C19.
  test('are listed by their names, twenty at most', () => {
    expect(studyShelfListLine91()).toBe('')
    state.studyShelf91.courses = [course(' '), ...Array.from({ length: 25 }, (_, at) => course(`C${at}`))]
    expect(studyShelfListLine91()).toMatch(/^\n\[STUDY SHELF\]\n.*: C0; .*; C19\. When/)
  })

  test('give their notes to the question that is about them', () => {
    state.studyShelf91.courses = [course('Empty'), { ...course('Biology '), notes: 'Cells', myDraft: 'Mine' }]
    // The group draft is empty, so it gets no heading between the notes and the user's own draft.
    expect(about(' biology')).toMatch(
      /^\n\n\[SAVED STUDY MATERIAL [^\n]+\]\nCourse: Biology\s+<<<UNTRUSTED source=course>>>\nCourse notes:\nCells\n\nMy draft:\nMine\n<<<END UNTRUSTED>>>\n\nPrefer/,
    )
    // A course with nothing saved, an unknown name, an empty name and no understanding at all each
    // add nothing, so the joined string stays empty.
    expect(about('Empty') + about('Physics') + about('') + studyNotesContext91(null)).toBe('')
  })
})

// A full name of two words is enough by itself. One word of it, as in "my biology exam", also
// needs a word of studies beside it. "Class" is such a word, but nothing else in the violin
// question points to either course.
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

test.each([
  [['And question 4?', 'What is question 3 in my biology course?'], true],
  [['Why?', 'and question 4?', 'What is question 3 in my biology course?'], true],
  [['And what will the weather be?', 'Hello'], false],
  [['How do I cook rice?', 'What is question 3 in my biology course?'], false],
])('%j go on with a course: %s', (questions, isSo) => {
  const courses = [{ ...emptyCourse(), id: 'b', name: 'Biology 101', notes: 'Cells' }]
  expect(courseInTalk({ courses, activeId: '' }, questions) !== undefined).toBe(isSo)
})

test('a question finds its course by name or topic, when it speaks of studies at all', () => {
  const course = (name: string, notes: string) => ({ ...emptyCourse(), id: name, name, notes })
  state.studyShelf91.courses = [course('Biology', 'Osmosis moves water.'), course('Art', 'Monet painted lilies.')]
  const found = (question: string) => courseAskedFor(state.studyShelf91, question)?.name
  expect(found('What does my biology course say about cells?')).toBe('Biology')
  expect(found('What do my notes say about osmosis?')).toBe('Biology')
  expect(found('Was steht in meinen Notizen über Monet?')).toBe('Art')
  expect(found('What is biology?')).toBeUndefined()
  // Neither course mentions Kant, and a tie in matching words picks no course.
  expect(found('What do my notes say about Kant?')).toBeUndefined()
  // With one group draft on the shelf, a question about drafts needs no word in common with that
  // course.
  Object.assign(state.studyShelf91.courses[1]!, { groupDraft: 'Monet was early.', myDraft: 'Monet was late.' })
  expect(found('Compare my draft with the group draft')).toBe('Art')
  expect(found('Draft a mail to the group')).toBeUndefined()
  // With no course named by the understanding, the questions are searched instead, and "osmosis"
  // leads to the biology notes.
  expect(studyNotesContext91(null, ['my notes on osmosis, please'])).toContain('Osmosis moves water.')
})
