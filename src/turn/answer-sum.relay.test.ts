/*
 * Sends messages through whole turns: sums and unit conversions must be answered without a model,
 * while figures that reply to the chat's last question or reminder must reach it. The model's
 * replies are set up before each message that may use them.
 */
import { expect, test } from 'vitest'
import { openChat } from '#core/state'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { isLearning, isSuggesting } from '../../tests/support/model-server'

const around = wholeTurns()

// 6 × 0.3048 is exactly 1.8288, hence “=”, but 180 × 0.45359237 = 81.6466 is rounded, hence “≈”.
// The German and Spanish rows expect a decimal comma.
test.each([
  ['180 lbs in kg', '180 lb ≈ **81.65 kg**'],
  ['30 km in miles', '30 km ≈ **18.64 mi**'],
  ['2 Tassen in ml', '2 Tassen = **500 ml**'],
  ['wie viel sind 180 lbs in kg', '180 lb ≈ **81,65 kg**'],
  ['6 pies en metros', '6 ft = **1,8288 m**'],
  ['whats 15% of 240', '15% × 240 = **36**'],
  ['240 / 7', '240 ÷ 7 ≈ **34.2857142857**'],
  ['sqrt(2)', '√(2) ≈ **1.4142135624**'],
])('“%s” is worked out at once, whatever a model would make of it', async (text, told) => {
  const { models, say, connect } = around
  // A quick one would be asked first what the message means.
  await connect({ MODEL_KEY: 'key' })
  // Matches no row, so an answer taken from the model fails on its content.
  models.when((one) => !isLearning(one) && !isSuggesting(one), '```log\n180 lbs\n```')
  expect((await say(text)).content).toBe(told)
  expect(models.asked.filter((one) => !isLearning(one) && !isSuggesting(one))).toEqual([])
})

test('an answer to a question is no sum', async () => {
  const { models, say } = around
  models.reply('For how many people?', 'A table for three, then.')
  await say('which table should i take')
  expect((await say('2 + 1', openChat()!.id)).content).toBe('A table for three, then.')
  models.reply('Better than this morning.')
  const due = {
    role: 'assistant' as const,
    content: '⏰ Reminder: Blood pressure',
    id20: 'due-pressure-1',
    ts: Date.now(),
  }
  // Makes the reminder the last message, so “13.1 / 8” is a reading and no division.
  openChat()!.messages.push(due)
  expect((await say('13.1 / 8', openChat()!.id)).content).toBe('Better than this morning.')
})
