/*
 * Asks twice about a day for which nothing is set. The model's answer has to come through
 * unchanged, with tomorrow's reminder in what it was sent; after the second connect the app has to
 * answer in its own words.
 */
import { expect, test } from 'vitest'
import '#schedule/offers'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { isAnswering } from '../../../tests/support/model-server'

const around = wholeTurns()

test('a day without reminders is answered by the model, which has them all before it, or by the app alone', async () => {
  await around.say('Remind me tomorrow at 10 about the vet')
  const asked: string[] = []
  around.models.when(isAnswering, ({ messages }) => {
    asked.push(JSON.stringify(messages.at(-1)))
    return 'You have told me of an interview.'
  })
  const question = 'What do I have in three days?'
  expect((await around.say(question)).content).toBe('You have told me of an interview.')
  // The message was kept as JSON, hence the backslashes before the quotes.
  expect(asked[0]).toMatch(/Reminder \\"The vet\\" \(.*10:00.*No reminder or task of the app is for that day/)
  await around.connect({ MODEL_URL: '' })
  expect((await around.say(question)).content).toMatch(/^No reminder comes then\./)
})
