import { beforeEach, expect, test } from 'vitest'
import { state } from '#core/state'
import { createGoal104 } from '#memory/goals'
import { createIdea105 } from '#memory/ideas'
import { recordMeeting } from '#memory/meetings'
import { writeNote } from '#memory/notes'
import { noteToGrow, recordsCalled } from '#memory/record-kinds'
import { createTracked104 } from '#memory/to-dos'
import { wishes } from '#memory/wishes'
import { freshState } from '../../tests/support/fresh-state'

beforeEach(() => {
  freshState()
  createGoal104(state.goals104, { title: 'Run a marathon' }, 1)
  createGoal104(state.goals104, { title: 'Learn Swahili' }, 1)
  createTracked104(state.tracked104, { title: 'My visa application' }, 1)
  createTracked104(state.tracked104, { title: 'Tax return' }, 1)
  createIdea105(state.ideas105, { body: 'App that tells runners when it rains' }, 1)
  createIdea105(state.ideas105, { body: 'A shelf\nfor herbs and plants' }, 1)
  recordMeeting(state.meetings105, { title: 'Garden party', date: '2026-12-01', text: 'Ben brings the tent.' }, 1)
  const notes = [
    'Der Boiler wird von Huber gewartet',
    'Petersen 5 Stunden',
    'Petersen',
    'Swahili words',
    'Anna likes tulips',
  ]
  for (const [at, title] of notes.entries()) writeNote(state.notes74, { title, text: title }, at)
})

const called = (name: string) => recordsCalled(name, 'show').map(({ kind, title }) => `${kind.name} ${title}`)

test.each([
  ['marathon', ['goal Run a marathon']],
  ['the marathon goal', ['goal Run a marathon']],
  ['the visa application', ['task My visa application']],
  ['runner app idea', ['idea App that tells runners when it rains']],
  ['my idea about plants', ['idea A shelf']],
  ['die Boilernotiz', ['note Der Boiler wird von Huber gewartet']],
  ['Petersen', ['note Petersen']],
  ['the Petersen note', ['note Petersen']],
  ['the garden party', ['meeting Garden party']],
  ['Swahili', ['goal Learn Swahili', 'note Swahili words']],
  ['the Swahili note', ['note Swahili words']],
  ['my Swahili goal', ['goal Learn Swahili']],
  ['the car insurance', []],
  ['weather app', []],
  ['the taxi', []],
  ['note', []],
])('“%s” means %j', (name, titles) => expect(called(name).sort()).toEqual(titles.sort()))

test.each([
  ['Add to the boiler note: call Tom', 'Der Boiler wird von Huber gewartet'],
  ['Schreib in die Boilernotiz: Tom anrufen', 'Der Boiler wird von Huber gewartet'],
  ['Add to the note about Anna that her birthday is in May', 'Anna likes tulips'],
  ['Write in the Anna note that she moved', 'Anna likes tulips'],
  ['Add tulips to the Anna note', 'Anna likes tulips'],
  ['Change the Anna note: she likes roses', undefined],
  ['Note that Anna likes roses', undefined],
  ['Make a note about Anna', undefined],
  ['Add a note: Anna moved', undefined],
  ['Save a note about Anna: she moved', undefined],
])('“%s” adds to %s', (clause, title) => expect(noteToGrow(clause)?.title).toBe(title))

const order = (way: string, what: string, clause = what) =>
  wishes.find(({ name }) => name === 'records')!.order!({ way, what }, clause)

test('what is asked for by its name is read, all of a kind is listed, and what is late is reviewed', () => {
  expect(order('show', 'Anna note')).toMatchObject({ note105: { action: 'read' } })
  expect(order('show', 'my notes')).toMatchObject({ note105: { action: 'list' } })
  expect(order('show', 'notes from last week')).toMatchObject({ note105: { action: 'list' } })
  expect(order('show', 'tasks', 'Which of my tasks are overdue?')).toMatchObject({ tracked104: { action: 'review' } })
  expect(order('review', 'tasks', 'Review my workload')).toMatchObject({ tracked104: { action: 'review' } })
  expect(order('delete', 'visa application')).toMatchObject({ tracked104: { action: 'delete' } })
  expect(order('delete', 'Garden party')).toMatchObject({ meeting105: { action: 'delete' } })
  expect(order('delete', 'Swahili')).toMatchObject({ whichRecord: { name: 'Swahili' } })
  expect(order('delete', 'the car')).toMatchObject({ whichRecord: { name: 'the car' } })
})
