/*
 * Plays whole turns with a scripted model that writes only dots where a code was told, and checks
 * that the code is back in what the user keeps. The turns of a test build on each other, since a
 * code may have been told in an earlier one.
 */
import { expect, test } from 'vitest'
import '#schedule/offers'
import { openChat, state } from '#core/state'
import { schedulerMirrorRead20 } from '#schedule/reminders-here'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { isAnswering } from '../../tests/support/model-server'

const around = wholeTurns()
const texts = () => schedulerMirrorRead20().map(({ text }) => text)

/**
 * Each order becomes a fenced block of the scripted answer. Yes-or-no questions get "Yes.",
 * whatever the orders.
 */
function say(text: string, ...orders: string[]) {
  const blocks = orders.map((order) => `\`\`\`${order}\n\`\`\``).join('\n')
  around.models.when(isAnswering, ({ question }) => (/yes or no/.test(question) ? 'Yes.' : blocks || 'All right.'))
  return around.say(text, openChat()?.id)
}

test('a reminder tells the user the code that was struck out, and no model ever reads it', async () => {
  await say('Mrs Hall on Friday at 10, door code 4821B')
  await say('keep that with the appointment', 'reminder\nFriday 10:00 | Mrs Hall, door code ••••')
  expect(texts()).toEqual(['Mrs Hall, door code 4821B'])
  await say('the door code is 5533 now', 'planned\nMrs Hall | reword | Mrs Hall, door code ••••')
  // No code is told in this turn, so the dots must get the latest, 5533, and not 4821B.
  await say(
    'she is on the 2nd floor',
    'planned\nMrs Hall, door code •••••• | reword | Mrs Hall, 2nd floor, door code ••••••',
  )
  expect(texts()).toEqual(['Mrs Hall, 2nd floor, door code 5533'])
  await say('how do I get to her?')
  expect(JSON.stringify(around.models.asked)).not.toMatch(/4821B|5533/)
})

test('of two codes, each comes to its own thing', async () => {
  await say('the cabin: gate code 5512, alarm code 9087')
  // Told as gate, alarm and ordered as alarm, gate: filling in by position would swap the codes.
  // The words before the dots decide.
  await say('remind me of both on Friday at 5', 'reminder\nFriday 17:00 | Cabin: alarm code ••••, gate code ••••')
  expect(texts()).toEqual(['Cabin: alarm code 9087, gate code 5512'])
})

test('on a list, it is kept beside the list, which models may change', async () => {
  await say('put the gate code on my packing list, 4821B', 'list\npacking | add | torch; gate code ••••')
  const notes = state.notes74.map(({ title, text }) => [title, text])
  expect(notes.toSorted()).toEqual([
    ['Gate code', '4821B'],
    ['Packing', '- torch\n- gate code'],
  ])
})
