/*
 * Plays whole turns to check that an order about all routines or all reminders touches that kind
 * alone. Both tests first set up one daily reminder and one weekday routine by message, then send
 * the order and compare the titles that are left or paused.
 */
import { expect, test } from 'vitest'
import '#schedule/offers'
import { openTasks } from '#schedule/tasks'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { isAnswering } from '../../../tests/support/model-server'

const around = wholeTurns()

const [reminder, routine] = ['Water the plants', 'Tell me the news']

// The third entry is what the stubbed model plans; where it is missing, no such answer is set up.
// With “get rid of my routines” the plan “all | delete” still leaves the reminder, so the words of
// the message narrow a plan that is too wide.
test.each([
  ['delete all my routines', [reminder]],
  ['cancel all routines', [reminder]],
  ['Lösch alle meine Routinen', [reminder]],
  ['borra todas mis rutinas', [reminder]],
  ['delete all my reminders', [routine]],
  ['Lösch alle Erinnerungen', [routine]],
  ['delete all my scheduled tasks', []],
  ['Verwijder al mijn herinneringen', [routine], 'all | delete'],
  ['delete all my alarms', [routine], 'all | delete'],
  ['delete all', [], 'all | delete'],
  ['delete all my reminders and routines', [], 'all | delete'],
  ['get rid of my routines', [reminder], 'routines | delete'],
  ['get rid of my routines', [reminder], 'all | delete'],
])('%s', async (order, left, ordered = '') => {
  await around.say('remind me every day at 7pm to water the plants')
  await around.say('every weekday at 8 tell me the news')
  const titles = async () => (await openTasks()).tasks.map(({ title }) => title).sort()
  expect(await titles()).toEqual([routine, reminder])
  if (ordered) around.models.when(isAnswering, `\`\`\`planned\n${ordered}\n\`\`\``)
  await around.agree(() => around.say(order))
  expect(await titles()).toEqual(left)
})

// The model plans “all | pause” in all three cases, so a difference in the result can come only
// from the message.
test.each([
  ['pause all my routines', [routine]],
  ['pause all my reminders', [reminder]],
  ['pause everything while I am away', [routine, reminder]],
])('%s', async (order, paused) => {
  await around.say('remind me every day at 7pm to water the plants')
  await around.say('every weekday at 8 tell me the news')
  around.models.when(isAnswering, '```planned\nall | pause\n```')
  await around.say(order)
  const there = (await openTasks()).tasks.filter(({ isPaused }) => isPaused)
  expect(there.map(({ title }) => title).sort()).toEqual(paused)
})
