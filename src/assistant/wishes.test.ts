/*
 * Runs the “agent” wish against saved chats, once with a task and once with a name alone. With a
 * task it returns a note for the model, and without one a finished sentence.
 */
import { expect, test } from 'vitest'
import { agent129 } from '#agents/agent-of-chat'
import { orderAgent } from '#agents/order-agent'
import { wishes } from '#assistant/wishes'
import { state } from '#core/state'
import { freshState } from '../../tests/support/fresh-state'
import { savedChat } from '../../tests/support/saved-state'

const { act } = wishes.find(({ name }) => name === 'agent')!

test('an agent that is asked something answers it, and one that is only picked is there from then on', async () => {
  freshState()
  orderAgent(savedChat('a', ['Hi']), 'Chef', 'gives vegetarian recipes')
  const asks = savedChat('b', ['Ask Chef what to cook'])
  // “chef” finds “Chef”: the case of the name does not matter.
  expect(await act!({ name: 'chef', what: 'what to cook' }, asks)).toEqual({ note: expect.stringContaining('“Chef”') })
  const picks = savedChat('c', ['Use Chef here'])
  expect(await act!({ name: 'Chef' }, picks)).toContain('“Chef” answers in this chat now')
  const { id } = state.teamAgents129[0]!
  // Both chats point to the agent ordered at the start.
  expect([asks, picks].map(agent129)).toEqual([id, id])
})
