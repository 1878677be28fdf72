/*
 * Tries real sentences in many languages on the two functions that decide how a message about kept
 * things is handled. maySpeakOfRecords only says whether a model should read the message at
 * length, while recordTurn returns a finished wish when the words alone are enough, and null when
 * they aren't. Both look at the shared state, so the same sentence can give another result once a
 * goal, note or meeting exists. Each test starts from a fresh state with one goal and one tracked
 * thing, and adds what else it needs.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { state } from '#core/state'
import { createGoal104 } from '#memory/goals'
import { createIdea105 } from '#memory/ideas'
import { createTracked104 } from '#memory/tracked'
import { emptyNote } from '#rules/records/life-records'
import { maySpeakOfRecords, recordTurn } from '#understand/record-words'
import { freshState } from '../../tests/support/fresh-state'

beforeEach(() => {
  freshState()
  // "Swahili" and "passport" in the sentences below lean on these two titles. "Mark the Swahili
  // one as done" counts only because an active goal has that word in its title.
  createGoal104(state.goals104, { title: 'Learn Swahili' }, 1)
  createTracked104(state.tracked104, { title: 'Passport renewal' }, 1)
})

test.each([
  'I ran 10 km today, log it',
  'Make learning French a goal: it is a goal of mine',
  'mark the Swahili one as done',
  'Make learning Spanish a goal',
  'I want to run a marathon by June, make it a goal',
  'The passport came, it is done',
  'Note that the plumber comes on Tuesday',
  'save this as an idea for later',
  'Trag das ein: 10 km gelaufen',
  'Ich möchte Spanisch lernen, mach das zu einem Ziel',
  'Zeig mir meine Ziele und die Fristen',
  'Anota que el fontanero viene el martes',
  'Apúntalo en mis notas',
  'Prends note : le plombier vient mardi',
  '把学西班牙语设为目标',
  '记一下,水管工周二来',
  'メモ: 火曜日に配管工',
  'Add a task: call mum',
  'New idea: a floating cafe',
  'Put that on my list',
])('"%s" may be about something that is kept', (text) => {
  // The sentences get here by different ways: "log it" is a fixed phrase, "Add a task: …" is an
  // order to create, and "The passport came" needs both a word of change and the title of
  // something open.
  expect(maySpeakOfRecords(text)).toBe(true)
})

test.each([
  'Give me ideas for dinner',
  'What is a good idea for a birthday?',
  'Any notes on how to play this chord?',
  'Which note comes after C sharp?',
  'Write an email to move the meeting to Monday',
  'Translate "hello" into Swahili',
  'How do I say thank you in Swahili?',
  'What does a passport cost?',
  'Who scored the goal in the final?',
  'What track is playing in that film?',
  'Explain the goal of photosynthesis',
  'I am done with this, thanks',
  'What did we decide on Friday?',
  'Write a task description for a cook',
  'Was ist das Ziel des Spiels?',
  'Gib mir Ideen für ein Abendessen',
  'Hast du eine Idee?',
  '¿Cuál es la idea principal del texto?',
  'Dame ideas para la cena',
  '给我一些晚餐的想法',
  'Le but du jeu est de gagner',
  'A recipe for pancakes',
  'Make a list of ideas for a party',
  'Create a task list for moving house',
  'New ideas for dinner',
  'Make the goal larger in this drawing',
  'Fix this code: const note = notes[0]',
])('"%s" is left to the answer', (text) => {
  // Both are checked, since recordTurn doesn't ask maySpeakOfRecords first and could act on a
  // sentence that the other one turns down.
  expect([maySpeakOfRecords(text), recordTurn(text)]).toEqual([false, null])
})

test('what is kept can only be deleted by whoever reads the message', () => {
  createIdea105(state.ideas105, { title: 'Sell kites online' }, 1)
  // "Kite" finds "kites" because one word may be the beginning of the other, from four letters on.
  // The last two sentences have a word for removing, but name nothing that is kept.
  expect(
    ['Forget the kite idea', 'Vergiss Swahili', 'Delete this paragraph', 'Forget it'].map(maySpeakOfRecords),
  ).toEqual([true, true, false, false])
})

test('what was decided is a question to the meetings, once there are some', () => {
  const list = [{ id: 'm', title: 'Sync', date: '', attendees: [], transcript: '', createdAt: 1 }]
  // The English question was turned down above, where no meeting was kept. One entry in the list
  // is enough to change that, whatever its title or date.
  Object.assign(state.meetings105, { list })
  for (const text of [
    'What did we decide on Friday?',
    'Was haben wir am Freitag beschlossen?',
    '我们周五决定了什么?',
  ]) {
    expect(maySpeakOfRecords(text)).toBe(true)
  }
})

// The third column is the text of a new note. It's undefined for a wish that only lists, also
// where that wish is one for notes.
test.each([
  ['my goals', 'goal_action', undefined],
  ['Show me all my notes.', 'note_action', undefined],
  ['Zeig mir meine Aufgaben', 'tracked_action', undefined],
  ['mis ideas', 'idea_action', undefined],
  ['我的目标', 'goal_action', undefined],
  ['Note: milk and eggs', 'note_action', 'milk and eggs'],
  ['make a note that the plumber comes', 'note_action', 'the plumber comes'],
  ['Note to self: milk', 'note_action', 'milk'],
  ['Notiere: Milch', 'note_action', 'Milch'],
  ['记下:牛奶', 'note_action', '牛奶'],
])('"%s" needs no model', (text, intent, note) => {
  const wish = recordTurn(text)
  // The lead and its "that" or colon are cut off, and only the rest is kept. At least two
  // characters must be left, which "牛奶" just fulfils.
  expect([wish?.intent, wish?.note105?.text]).toEqual([intent, note])
})

// Small differences decide here. "Note that …" may be said to whoever answers, while "make a note
// that …" above is plainly an order. "My goals for the essay" goes on after the noun, and "Make a
// note of that." only points back at something.
test.each([
  'Note that the answer must be JSON',
  'my goals for the essay',
  'Notes on Kant',
  'Note: 5 people are coming, what shall I cook?',
  'note',
  'my notes are wrong?',
  'Add that to my shopping list',
  'Make a note of that.',
  'Setz das auf die Einkaufsliste',
])('"%s" is in doubt', (text) => {
  expect(recordTurn(text)).toBeNull()
})

test('a list grows, is read and gets shorter without a model', () => {
  const wish = (text: string) => recordTurn(text)?.note105
  // No such note exists yet, so the wish carries the title for it along with the first line.
  expect(wish('Add milk to my shopping list')).toEqual({ action: 'create', note: 'Shopping list', text: '- milk' })
  // There is nothing to read until the note is there, so the same kind of question gets an answer
  // only further down.
  expect(wish('What is on my shopping list?')).toBeUndefined()
  state.notes74 = [{ ...emptyNote(), id: 'n', title: 'Shopping list', text: '- milk\n- Eggs' }]
  expect(wish('put bread on the shopping list, please')).toBeUndefined()
  expect(wish("What's on the shopping list?")).toEqual({ action: 'read', note: 'n' })
  // The entry is found although it's written "Eggs", and the wish holds the whole text that
  // remains, not just the line to take out. "The list" is enough of a name here, with a single
  // list among the notes.
  expect(wish('Take eggs off the list')).toEqual({ action: 'update', note: 'n', text: '- milk' })
  // What isn't on the list can't be taken off, so no update with unchanged text is made.
  expect(wish('Remove tea from the list')).toBeUndefined()
  // A list named in another language keeps that name as its title and isn't taken for the shopping
  // list that exists.
  expect(wish('Setz Milch auf die Einkaufsliste!')).toMatchObject({ note: 'Einkaufsliste', text: '- Milch' })
  expect(wish('Añade leche a la lista de la compra')).toMatchObject({ note: 'Lista de la compra', text: '- leche' })
  expect(wish('把牛奶加到购物清单')).toMatchObject({ note: '购物清单', text: '- 牛奶' })
  for (const text of ['Add 5 to the list', 'Add a column to the table', 'Put the names on a list of guests']) {
    // Of the three sentences only "Add 5 to the list" contains "the list" and goes to the known
    // one. A table or a list of guests must give no note at all.
    expect(wish(text)?.note).toBe(text.includes('the list') ? 'Shopping list' : undefined)
  }
})

test.each([
  ['Add call the dentist tomorrow to my to-do list', 'Call the dentist', '2026-03-11'],
  ['add buy 2 bottles of milk to my tasks', 'Buy 2 bottles of milk', undefined],
  ['Neue Aufgabe: Steuererklärung bis Freitag', 'Steuererklärung', '2026-03-13'],
  ['Setz Milch kaufen auf meine Aufgabenliste', 'Milch kaufen', undefined],
  ['Añade comprar pan para mañana a mi lista de tareas', 'Comprar pan', '2026-03-11'],
  ['把买牛奶加到我的任务', '买牛奶', undefined],
])('"%s" is a task', (text, item, due) => {
  // The clock stands at noon on Tuesday, 10 March 2026, as months count from zero. So "tomorrow"
  // is the 11th and "Freitag" the 13th. Only Date is replaced, and timers keep running.
  vi.useFakeTimers({ now: new Date(2026, 2, 10, 12), toFake: ['Date'] })
  // toEqual treats a missing field like an undefined one, so the rows without a day pass whether
  // or not the wish has a due field.
  expect(recordTurn(text)).toEqual({ intent: 'tracked_action', tracked104: { action: 'create', item, due } })
  vi.useRealTimers()
})

test('whoever has a note for what is to be done goes on with it', () => {
  // Without a note of that name, a to-do list means the tracked things. The note added below turns
  // the same sentence into a wish to read it.
  expect(recordTurn('Show my to-do list')?.intent).toBe('tracked_action')
  state.notes74 = [{ ...emptyNote(), id: 'n', title: 'To-do list', text: '- milk' }]
  expect(recordTurn('Add bread to my to-do list')?.note105).toMatchObject({ action: 'create', note: 'To-do list' })
  expect(recordTurn('Show my to-do list')?.note105).toEqual({ action: 'read', note: 'n' })
})

test('what is kept is deleted without a model where one thing alone can be meant', () => {
  const idOf = { note: '1', item: state.tracked104.list[0]!.id, goal: state.goals104.list[0]!.id }
  // Two titles share "Klempner", so that word can't tell which note is meant, while "boiler"
  // occurs in one alone.
  state.notes74 = [
    { ...emptyNote(), id: '1', title: 'The boiler code is 4711' },
    { ...emptyNote(), id: '2', title: 'Der Klempner kommt am Dienstag' },
    { ...emptyNote(), id: '3', title: 'Der Klempner war da' },
  ]
  // A note goes to the trash, whereas goals and tracked things get the action "delete".
  expect(recordTurn('Delete the note about the boiler')?.note105).toEqual({ action: 'trash', note: idOf.note })
  expect(recordTurn('Vergiss mein Ziel Swahili')?.goal104).toEqual({ action: 'delete', goal: idOf.goal })
  expect(recordTurn('forget my passport task, please')?.tracked104).toEqual({ action: 'delete', item: idOf.item })
  // In turn: two notes fit, no note is named, none fits, the note is only part of what a reminder
  // says, and nothing is named at all. A wrong guess would remove something, so each of them gives
  // null.
  for (const text of [
    'Lösch die Notiz über den Klempner',
    'Delete the note',
    'Delete the note about tea',
    'Delete my reminder to write a note about the boiler code',
    'Forget it',
  ]) {
    expect(recordTurn(text)).toBeNull()
  }
})
