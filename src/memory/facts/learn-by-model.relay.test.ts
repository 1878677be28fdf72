/*
 * Runs whole turns against a fake model server to show that learning gives way to the user's next
 * message and is made up for afterwards.
 */
import { expect, test, vi } from 'vitest'
import { state } from '#core/state'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { isLearning } from '../../../tests/support/model-server'

const around = wholeTurns()

test('whoever writes again at once has the only model to themselves, and what was said is learnt afterwards', async () => {
  // This learning request gets no answer, so it is still open when the next message comes.
  around.models.when(isLearning, { silent: 'before head' })
  await around.say('I have a dog called Bruno')
  const learning = await around.models.heard(isLearning)
  const fact = { fact: 'The user has a dog called Bruno', quote: 'a dog called Bruno', replaces: [] }
  around.models.when(isLearning, { json: [fact] })
  let wasFree = false
  around.models.when(
    ({ question }) => question.includes('do dogs eat'),
    () => {
      // Read while the answer is being made: learning has to have stopped by then, not just at
      // some later time.
      wasFree = learning.stopped
      return 'Meat.'
    },
  )
  await around.say('What do dogs eat?', state.currentChatId!)
  expect(wasFree).toBe(true)
  await vi.waitFor(() => expect(state.facts).toContain(fact.fact))
})
