/*
 * Checks which lines keptFor finds among the user's notes, tasks, goals, log and reminders for a
 * question, and that it finds none where nothing kept is asked for. Each test starts from a fresh
 * state with five notes and one task, adds what it needs and reads the lines back as text.
 * Reminders don't come from that state but from a function hung on the shared object late, so the
 * tests that set it take it off again at the end.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { late } from '#core/late'
import { state } from '#core/state'
import { createGoal104, logEntry104 } from '#memory/goals/goals'
import { createTracked104 } from '#memory/lists/to-dos'
import { lifeLog98Add } from '#memory/log/life-log'
import { writeNote } from '#memory/notes/notes'
import { keptFor } from '#memory/records-for-question'
import { freshState } from '../../tests/support/fresh-state'

beforeEach(() => {
  freshState()
  const notes = [
    ['', 'the plumber comes on Tuesday'],
    ['Wifi', 'The wifi password is hunter22'],
    ['水管工', '水管工周二来'],
    ['', 'प्लंबर मंगलवार को आएगा'],
    [
      'Trip',
      `${'Packing, tickets and so on. '.repeat(40)}The hotel that we take is called Seeblick. ${'More. '.repeat(50)}`,
    ],
  ] as const
  // The last argument runs from 1 to 5, so that no two notes are written with the same one.
  for (const [place, [title, text]] of notes.entries()) writeNote(state.notes74, { title, text }, place + 1)
  createTracked104(state.tracked104, { title: 'Passport renewal', due: '2026-03-20' }, 1)
})

// The whole array is compared, so one line too many fails as well. The task is worded in two ways:
// asked for by its name it is told with “open”, in an answer to what there is to do without it.
test.each([
  ['When does the plumber come?', ['Note "Untitled": the plumber comes on Tuesday']],
  ['whats the plumbers day again?', ['Note "Untitled": the plumber comes on Tuesday']],
  ['Is my passport due soon?', ['Task "Passport renewal" (open, due Mar 20, 2026)']],
  ['प्लंबर कब आएगा?', ['Note "Untitled": प्लंबर मंगलवार को आएगा']],
  ['水管工什么时候来?', ['Note "水管工": 水管工周二来']],
  ['What is the wifi password?', [expect.stringContaining('holds a password')]],
  ['What do I have to do today?', ['Task "Passport renewal" (due Mar 20, 2026)']],
  ['what do i still have to do this week?', ['Task "Passport renewal" (due Mar 20, 2026)']],
  ['What are you tracking for me?', ['Task "Passport renewal" (due Mar 20, 2026)']],
  ['What is the capital of France?', []],
  ['Hi', []],
  ['Forget that I live on an island', []],
  ['Der Sommer kommt auch in diesem Jahr nicht', []],
])('"%s"', (question, lines) => {
  expect(keptFor(question)).toEqual(lines)
})

test('whoever asks for their goals gets an answer from how far they have come', () => {
  expect(keptFor('Eine Zusammenfassung meiner Ziele')).toEqual(['The user has saved no goals yet.'])
  const goal = createGoal104(state.goals104, { title: 'Marathon' }, 1)
  // createGoal104 may return a string in place of a goal. Throwing it shows the text in the test's
  // output and leaves TypeScript with the goal alone, whose id is needed next.
  if (typeof goal === 'string') throw new Error(goal)
  createGoal104(state.goals104, { title: 'Run 10 km', parentId: goal.id }, 2)
  // Months count from 0, so 2 is March. Noon in local time matches the “Mar 1, 2026” below.
  logEntry104(goal, 'Ran 8 km', new Date(2026, 2, 1, 12).getTime())
  const [line, ...others] = keptFor('Give me an overview of my goals')
  // The subgoal is only counted, as “0 of 1”, and gets no line of its own, which is why the others
  // have to be empty. The “.*” leaves open what stands between the date and the entry.
  expect(line).toMatch(/^Goal "Marathon" \(active, 0 of 1 subgoals\); Mar 1, 2026, .*: Ran 8 km$/)
  expect(others).toEqual([])
})

test.each([
  ['How is my reading goal going?', true],
  ['Tell me how my reading goal is going', true],
  ['Wie steht es um mein Leseziel?', true],
  ['¿Cómo va mi meta de lectura?', true],
  ['Où en est mon objectif de lecture ?', true],
  ['Come va il mio obiettivo di lettura?', true],
  ['Como vai a minha meta de leitura?', true],
  ['我的阅读目标怎么样了?', true],
  ['Did my son score a goal?', false],
  ['Welches Reiseziel passt zu mir?', false],
  ['I read 20 pages, add that to my reading goal', false],
])('“%s” asks for the goal, whatever that is called: %s', (question, isAsked) => {
  // Before there is a goal, even the questions about one get no line, so whatever is found further
  // down comes from the goal made next.
  expect(keptFor(question)).toEqual([])
  // The title shares no word with any of the questions, so it can't be what leads to the goal.
  const goal = createGoal104(state.goals104, { title: 'Sapiens, Ulysses, Dune' }, 1)
  if (typeof goal === 'string') throw new Error(goal)
  logEntry104(goal, 'The third is done', 2)
  expect(keptFor(question).join().includes('The third is done')).toBe(isAsked)
})

test.each([
  ['oh wait sum up my day first', true],
  ['fammi un riassunto della giornata', true],
  ['Wie war mein Tag?', true],
  ['Sum up my week', true],
  ["Give me a summary of today's news", false],
  ['Have a nice day', false],
])('“%s” is told what was counted: %s', (question, isTold) => {
  // Only the bare number is logged; the “kg” looked for below has to be added on the way out.
  lifeLog98Add({ kind: 'health', metric: 'weight', value: 84.2 })
  expect(keptFor(question).join().includes('84.2 kg')).toBe(isTold)
})

test.each([
  ['whats left to get', true],
  ['Cosa devo comprare?', true],
  ['Was muss ich noch einkaufen?', true],
  ['Was gibt es Neues?', false],
])('“%s” is answered from the shopping list: %s', (question, isTold) => {
  writeNote(state.notes74, { title: 'Shopping', text: '- yogurts\n- bin bags' }, 9)
  // The line breaks of the note come out as “ / ”, so that a list stays on one line.
  expect(keptFor(question).join().includes('- yogurts / - bin bags')).toBe(isTold)
})

test('of a long note only the place that matters is told', () => {
  const [line] = keptFor('What was our hotel called again?')
  // The name stands behind 40 × 28 = 1120 characters of filler, so a text merely cut off after its
  // first 500 would never reach it.
  expect(line).toContain('Seeblick')
  expect(line!.length).toBeLessThan(500)
})

test('what is left to do holds no reminder that was told, and no password', () => {
  createTracked104(state.tracked104, { title: 'Change the wifi password: Qx7!fjord29' }, 3)
  const reminder = { kind: 'reminder', rule: null }
  Object.assign(late, {
    schedulerMirrorRead20: () => [
      { ...reminder, localId: 'a', text: 'Tea', delivered: true },
      { ...reminder, localId: 'b', text: 'Call Ann' },
    ],
  })
  // The first line is left off, as the passport task from the set-up is told too. What remains
  // must be the one open reminder: neither the delivered one nor the task with the password may
  // show up.
  expect(keptFor('What do I have to do today?').slice(1)).toEqual(['Reminder "Call Ann"'])
  expect(keptFor('What do I have on Wednesday?').slice(1)).toEqual(['Reminder "Call Ann"'])
  expect(keptFor('When is Ann again?')).toEqual(['Reminder "Call Ann"'])
  Object.assign(late, { schedulerMirrorRead20: undefined })
})

test.each([
  ['10T12:00', 'what time is the doctor tomorrow and what do i need to bring?', true],
  ['10T12:00', '¿a qué hora es lo del médico mañana?', true],
  // After midnight, tomorrow is after the night's sleep.
  ['11T00:20', '¿a qué hora es lo del médico mañana?', true],
  ['10T00:20', 'what time is the doctor tomorrow?', false],
  ['10T12:00', 'what time is the doctor today?', false],
  ['10T12:00', 'I see the doctor tomorrow', false],
])('on the %s, “%s” is answered from what comes on that day: %s', (now, question, isTold) => {
  // Only Date is faked, so real timers go on running. The time has no zone and is read as local,
  // like the one of the reminders below.
  vi.useFakeTimers({ now: new Date(`2026-03-${now}`), toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  // Four reminders for the same moment come first, and their “Bring” is also a word of the first
  // question. The appointment shares no word with it and must be told all the same, by its day.
  const daily = Array.from({ length: 4 }, (_, at) => ({ localId: `${at}`, text: `Bring pill ${at}` }))
  const all = [...daily, { localId: 'a', text: 'Dra. Paz, 10:40' }]
  const nextTs = Date.parse('2026-03-11T10:40')
  Object.assign(late, { schedulerMirrorRead20: () => all.map((one) => ({ ...one, nextTs })) })
  // All reminders fall on March 11. At 00:20 on the 11th “mañana” still means that same day, so
  // the appointment is told; at 00:20 on the 10th “tomorrow” means the 10th, and it isn't.
  expect(keptFor(question).join().includes('Dra. Paz')).toBe(isTold)
  Object.assign(late, { schedulerMirrorRead20: undefined })
})
