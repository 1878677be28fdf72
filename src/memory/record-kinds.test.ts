/*
 * Checks how names in everyday words lead to records of five kinds, and what is then ordered of
 * them. The same goals, tasks, ideas, meeting and notes are set up anew before each test, with
 * names that overlap on purpose. Some tests call the lookups directly, while others go through the
 * wishes "records" and "meeting", as a clause would. The later ones check which clauses grow a
 * note, count as progress of a goal or belong to a meeting.
 */
import { beforeEach, expect, test } from 'vitest'
import { newChat } from '#chats/new-chat'
import { state } from '#core/state'
import { progressIn } from '#memory/goals/goal-progress'
import { createGoal104 } from '#memory/goals/goals'
import { createIdea105 } from '#memory/goals/ideas'
import { createTracked104 } from '#memory/lists/to-dos'
import { recordMeeting } from '#memory/notes/meetings'
import { writeNote } from '#memory/notes/notes'
import { addCourse } from '#memory/notes/study'
import { noteToGrow, recordsCalled } from '#memory/record-kinds'
import { wishes } from '#memory/wishes'
import { freshState } from '../../tests/support/fresh-state'

// Tests below empty a note, add a course and cut down the goals in the shared state, so none may
// see what another left.
beforeEach(() => {
  freshState()
  createGoal104(state.goals104, { title: 'Run a marathon' }, 1)
  createGoal104(state.goals104, { title: 'Learn Swahili' }, 1)
  createTracked104(state.tracked104, { title: 'My visa application' }, 1)
  createTracked104(state.tracked104, { title: 'Tax return' }, 1)
  createIdea105(state.ideas105, { body: 'App that tells runners when it rains' }, 1)
  // The title is only the first line, "A shelf". "My idea about plants" can therefore be found
  // only through the body, which `textOf` gives to the lookup.
  createIdea105(state.ideas105, { body: 'A shelf\nfor herbs and plants' }, 1)
  recordMeeting(state.meetings105, { title: 'Garden party', date: '2026-12-01', text: 'Ben brings the tent.' }, 1)
  // "Petersen" is also the start of "Petersen 5 Stunden", and "Swahili words" shares its word with
  // a goal. The first must find the exact title alone, the second both kinds.
  const notes = [
    'Der Boiler wird von Huber gewartet',
    'Petersen 5 Stunden',
    'Petersen',
    'Swahili words',
    'Anna likes tulips',
  ]
  for (const [at, title] of notes.entries()) writeNote(state.notes74, { title, text: title }, at)
})

/**
 * All five kinds have the way "show", so no kind is left out of the search. This asks
 * `recordsCalled` itself, without the nearest match that `orderOf` falls back on for "show", so an
 * unknown name gives an empty list.
 */
const called = (name: string) => recordsCalled(name, 'show').map(({ kind, title }) => `${kind.name} ${title}`)

// Naming the kind narrows the hits: "Swahili" finds a goal and a note, "the Swahili note" just the
// note. The bare word "note" names no record. Both sides are sorted, as the order of hits doesn't
// matter here.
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
  ['what is the plumber’s number?', 'Plumber: Ray, 0161 496 0000'],
  ['what did I want to ask the plumber?', 'Plumber'],
])('of a list and a note that are called so, “%s” shows “%s”', (text, title) => {
  writeNote(state.notes74, { title: 'Plumber', text: '- what a boiler costs' }, 7)
  writeNote(state.notes74, { title: 'Plumber: Ray, 0161 496 0000', text: 'Plumber: Ray, 0161 496 0000' }, 8)
  const { order } = wishes.find(({ name }) => name === 'records')!
  // Both rows order the same `what` and `way`, so only the question passed as the clause can make
  // the difference between the list and the note with the number.
  const { note105 } = order!({ what: 'plumber', way: 'show' }, text)!
  expect(state.notes74.find(({ id }) => id === note105?.note)?.title).toBe(title)
})

test('of an emptied list and a note of that name, the note has something to show', () => {
  writeNote(state.notes74, { title: 'Fence paint', text: '- brush' }, 7)
  // The text is cleared in the state itself, which leaves a note that has a title and nothing to
  // show.
  state.notes74.find(({ title }) => title === 'Fence paint')!.text = ''
  // With no other note of that name, the empty one is still found rather than nothing.
  expect(called('fence paint')).toEqual(['note Fence paint'])
  writeNote(state.notes74, { title: 'Fence paint: Meadow 12', text: 'Fence paint: Meadow 12' }, 8)
  // The exact title is empty now, so the lookup goes once more through the records that have text
  // and finds the longer title.
  expect(called('fence paint')).toEqual(['note Fence paint: Meadow 12'])
  // Saying "list" turns that second search off, and the empty list is what is meant again.
  expect(called('fence paint list')).toEqual(['note Fence paint'])
})

// There is no chat here, so the clause must name the note itself. In "Add to the boiler note: call
// Tom" the name runs from after "to" up to the colon. "That note" has nothing to point to, and
// "Add a note" makes a new one.
test.each([
  ['Add to the boiler note: call Tom', 'Der Boiler wird von Huber gewartet'],
  ['Schreib in die Boilernotiz: Tom anrufen', 'Der Boiler wird von Huber gewartet'],
  ['Add to the note about Anna that her birthday is in May', 'Anna likes tulips'],
  ['Write in the Anna note that she moved', 'Anna likes tulips'],
  ['Add tulips to the Anna note', 'Anna likes tulips'],
  ['Ergänze in der Notiz zu Anna: Rosen auch', 'Anna likes tulips'],
  ['Ergänze die Notiz zu Anna: Rosen auch', 'Anna likes tulips'],
  ['Schreib zur Boilernotiz: Tom anrufen', 'Der Boiler wird von Huber gewartet'],
  ['Add to that note that she moved', undefined],
  ['Change the Anna note: she likes roses', undefined],
  ['Note that Anna likes roses', undefined],
  ['Make a note about Anna', undefined],
  ['Add a note: Anna moved', undefined],
  ['Save a note about Anna: she moved', undefined],
])('“%s” adds to %s', (clause, title) => expect(noteToGrow(clause)?.title).toBe(title))

test.each([
  ['Add to that note that she moved', 'Anna likes tulips'],
  ['Schreib in die Notiz noch dazu, dass sie umgezogen ist', 'Anna likes tulips'],
  ['Ergänze in der Notiz: sie ist umgezogen', 'Anna likes tulips'],
  ['Añade a esa nota que se ha mudado', 'Anna likes tulips'],
  ['Ajoute à cette note qu’elle a déménagé', 'Anna likes tulips'],
  ['Aggiungi a quella nota che ha traslocato', 'Anna likes tulips'],
  ['Adiciona a essa nota que ela se mudou', 'Anna likes tulips'],
  ['Add to my notes that she moved', undefined],
  ['Add a note that she moved', undefined],
])('right after an answer out of a note, “%s” adds to %s', (clause, title) => {
  // The clause has to be the last message of the user: `notesAtHand` looks only at what came
  // before it, and there finds the question about Anna, which leads to her note.
  const messages = ['What does Anna like?', 'Tulips.', clause].map((content, at) => ({
    ...{ role: at === 1 ? ('assistant' as const) : ('user' as const) },
    ...{ content, ts: at },
  }))
  expect(noteToGrow(clause, { ...newChat(), messages })?.title).toBe(title)
})

/**
 * Without a clause of its own, the name serves as the clause too.
 */
const order = (way: string, what: string, clause = what) =>
  wishes.find(({ name }) => name === 'records')!.order!({ way, what }, clause)

test('what is asked for by its name is read, all of a kind is listed, and what is late is reviewed', () => {
  expect(order('show', 'Anna note')).toMatchObject({ note105: { action: 'read' } })
  expect(order('show', 'my notes')).toMatchObject({ note105: { action: 'list' } })
  expect(order('show', 'notes from last week')).toMatchObject({ note105: { action: 'list' } })
  // Name and way are those of a plain listing. It is the word "overdue" in the clause that makes
  // it a review.
  expect(order('show', 'tasks', 'Which of my tasks are overdue?')).toMatchObject({ tracked104: { action: 'review' } })
  expect(order('review', 'tasks', 'Review my workload')).toMatchObject({ tracked104: { action: 'review' } })
  addCourse(state.studyShelf91, 'Biology', 1)
  // For a course, the order carries the name as it was said, where a note found by its title would
  // give its id.
  expect(order('show', 'my Biology notes')).toMatchObject({ note105: { action: 'read', note: 'my Biology notes' } })
  expect(order('delete', 'visa application')).toMatchObject({ tracked104: { action: 'delete' } })
  expect(order('delete', 'Garden party')).toMatchObject({ meeting105: { action: 'delete' } })
  // Deleting never guesses. A goal and a note share this name, so the order asks which one, and a
  // name that nothing has, as below, ends in the same `whichRecord`.
  expect(order('delete', 'Swahili')).toMatchObject({ whichRecord: { name: 'Swahili' } })
  expect(order('delete', 'the car')).toMatchObject({ whichRecord: { name: 'the car' } })
})

/** One goal is open. */
test.each([
  ['Add a goal: read 12 books', false],
  ['Add a new goal: save 2000 euros', false],
  ['Füge ein neues Ziel hinzu: 5 Kilo abnehmen', false],
  ['Añade una meta: leer 12 libros', false],
  ['Ajoute un objectif : lire 12 livres', false],
  ['Can you add 5 ideas for my Swahili goal?', false],
  ['I ran 5 km, add it to my running goal', false],
  ['I learnt 20 words, add it to the goal', true],
  ['Log 20 words for the Swahili goal', true],
  ['20 Wörter gelernt, schreib das zu meinem Ziel', true],
])('“%s” is progress of the goal to learn Swahili: %s', (clause, isProgress) => {
  // Takes "Run a marathon" away again, so "add it to the goal" has just one goal it can mean.
  state.goals104.list = state.goals104.list.filter(({ title }) => title === 'Learn Swahili')
  expect(progressIn(clause) !== null).toBe(isProgress)
})

test.each([
  ['Record a reminder: call Ben tomorrow at five', false],
  ['Record this idea: a clock for cats and dogs', false],
  ['Record this recipe: flour, eggs and milk', false],
  ['Record my dream: I could fly over the sea', false],
  ['Protokolliere die Idee: eine Uhr für Katzen', false],
  ['Record the garden party: Ben brings the tent too', true],
  ['Record the meeting Project: we ship on Friday', true],
])('“%s” is a meeting: %s', (clause, isMeeting) => {
  const meeting = wishes.find(({ name }) => name === 'meeting')!
  // Nothing was found beforehand, so the clause alone decides. "The garden party" counts without
  // the word "meeting", as one of that title is kept, while "the meeting Project" counts though
  // none is.
  expect(meeting.isSure!({}, clause)).toBe(isMeeting)
})
