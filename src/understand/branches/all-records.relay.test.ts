/*
 * Checks whole turns in which the user orders every record of one or more kinds to be deleted. Two
 * notes, ideas, tasks and goals each are made by chatting, the order is given and agreed to, and
 * the remaining counts are compared. The last test then says undo in the same chat and expects the
 * earlier counts.
 */
import { expect, test } from 'vitest'
import { openChat, state } from '#core/state'
import { liveNotes } from '#memory/notes/notes'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { isAnswering } from '../../../tests/support/model-server'

const around = wholeTurns()

const things = [
  ...['note: the boiler is dripping', 'note: the roof leaks', 'idea: a boat', 'idea: a bird feeder'],
  ...[
    'new task: file the taxes',
    'new task: renew the passport',
    'new goal: learn to sail',
    'new goal: run a marathon',
  ],
]

/** How many notes, ideas, tasks and goals there are. */
const counts = () =>
  [liveNotes(state.notes74), state.ideas105.list, state.tracked104.list, state.goals104.list].map((all) => all.length)

test.each([
  ['delete all my notes', [0, 2, 2, 2]],
  ['Lösche alle meine Ideen', [2, 0, 2, 2]],
  ['borra todas mis metas', [2, 2, 2, 0]],
  ['delete all my notes and ideas', [0, 0, 2, 2]],
  ['can you delete all the tasks?', [2, 2, 0, 2], 'all tasks | delete'],
  ['delete all done tasks', [2, 2, 2, 2], 'all tasks | delete'],
])('%s', async (order, left, ordered = '') => {
  for (const thing of things) await around.say(thing)
  expect(counts()).toEqual([2, 2, 2, 2])
  // Rows with a third value script the model's answer. For the done tasks that answer names all
  // tasks, and still all eight records must remain.
  if (ordered) around.models.when(isAnswering, `\`\`\`records\n${ordered}\n\`\`\``)
  await around.agree(() => around.say(order))
  expect(counts()).toEqual(left)
})

test('an undo brings them all back', async () => {
  for (const thing of things) await around.say(thing)
  await around.agree(() => around.say('delete all my goals and ideas'))
  expect(counts()).toEqual([2, 0, 2, 0])
  await around.say('undo', openChat()!.id)
  expect(counts()).toEqual([2, 2, 2, 2])
})
