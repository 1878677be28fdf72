/*
 * Checks how a chat gets its agent by request, whether newly made or picked by name, and what an
 * undo takes back in either case.
 */
import { expect, test } from 'vitest'
import { agent129, agentPosture129 } from '#agents/agent-of-chat'
import { orderAgent, pickAgent } from '#agents/order-agent'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { latestUndo } from '#kit/undo'
import { freshState } from '../../tests/support/fresh-state'
import { savedChat } from '../../tests/support/saved-state'

test('an agent that was ordered answers in its chat, and goes with an undo', () => {
  freshState()
  const chat = savedChat('a', ['Make an agent that helps me with cooking'])
  state.chats.a = chat
  // Without a name the task serves as one, with a capital first letter.
  expect(orderAgent(chat, '', 'helps me with cooking')).toBe('Helps me with cooking')
  expect(agentPosture129(chat)).toContain('Your task: helps me with cooking')
  latestUndo()!.goBack()
  expect([agent129(chat), state.teamAgents129]).toEqual(['general', []])
  // A task with something that looks like a key gives null instead of an agent.
  expect(orderAgent(chat, 'Mail', 'signs in with sk-proj-4f9a8b7c6d5e4f3a2b1c0d9e8f7a6b5c')).toBeNull()
})

test('an agent that is there answers in another chat, too, and stays after an undo', () => {
  freshState()
  const [first, other] = ['a', 'b'].map((id) => savedChat(id, ['Hi'])) as [Chat, Chat]
  orderAgent(first, 'Coach', 'helps me with running')
  // Names must match as a whole but not in case: 'coach' finds 'Coach'.
  expect([pickAgent(other, 'Trainer'), pickAgent(other, 'coach')]).toEqual([null, 'Coach'])
  expect(agentPosture129(other)).toContain('Your task: helps me with running')
  // This takes back the pick alone; removing the agent belongs to the undo of the order.
  latestUndo()!.goBack()
  expect([agent129(other), state.teamAgents129.length]).toEqual(['general', 1])
})
