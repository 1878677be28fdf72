import { expect, test } from 'vitest'
import { openChat, state } from '#core/state'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { isRouting, isUnderstanding } from '../../../tests/support/model-server'

const around = wholeTurns()

test('a vague order is asked back once, in its language and without a model', async () => {
  around.models.when(() => true, 'Wale schlafen mit halbem Gehirn.')
  const { content } = await around.say('Such irgendwas und schreib irgendwas darüber')
  expect(content).toMatch(/^Kurze Frage, bevor ich anfange: Was soll herauskommen/)
  expect(around.models.asked).toEqual([])
  // Just as vague as before, but the question has been put once in this chat, so now the model's
  // text comes through.
  const answer = await around.say('Such irgendwas und schreib irgendwas', openChat()!.id)
  expect(answer.content).toContain('Wale schlafen')
})

test('of an unclear order a quick model tells its reading, and a yes carries that out', async () => {
  await around.connect({ MODEL_KEY: 'secret' })
  around.models.when(() => true, 'Plain words.')
  around.models.when(isRouting, { json: { intent: 'unsure' } })
  const reading = 'Add milk to my shopping list'
  around.models.when(isUnderstanding, { json: { intent: 'clarify', what_user_wants: reading } })
  const question = await around.say('Put milk there but leave it off')
  expect(question.content).toBe(
    `I may have read that as: “${reading}”. Is that what you meant? If not, tell me what you wanted.`,
  )
  await around.say('yes', openChat()!.id)
  expect(state.notes74.map(({ text }) => text)).toEqual(['- milk'])
  // Counted over both turns: the yes carries out the reading already made and has no second one
  // made.
  expect(around.models.asked.filter(isUnderstanding)).toHaveLength(1)
})

test('what a quick model finds unclear without need is answered, by one that knows of the doubt', async () => {
  await around.connect({ MODEL_KEY: 'secret' })
  around.models.when(() => true, 'Waves roll in.')
  around.models.when(isRouting, { json: { intent: 'unsure' } })
  around.models.when(isUnderstanding, { json: { intent: 'clarify', what_user_wants: 'a poem' } })
  expect((await around.say('Write a poem about the sea')).content).toContain('Waves roll in.')
  const knowing = around.models.asked.filter(({ question }) => question.includes('took it for “a poem”'))
  expect(knowing).toHaveLength(1)
})
