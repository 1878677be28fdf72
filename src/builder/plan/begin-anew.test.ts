/*
 * Checks what is left of a build when the chat is cut back to an earlier message: the messages
 * that remain decide whether the job stays and which stage the chat returns to.
 */
import { expect, test } from 'vitest'
import { ensureConversationState20, transitionConversationState20 } from '#builder/conversation'
import { resetBuildJob } from '#builder/plan/begin-anew'
import type { Message } from '#core/records'
import { says } from '../../../tests/support/conversation'
import { savedChat } from '../../../tests/support/saved-state'

const plan = says('assistant', 'Shall I build it?', { planDropped54: [] })
const told = says('assistant', 'Done', { buildDone: true, buildJobId20: 'j1' })

test.each<[string, Message[], string, boolean]>([
  ['the order', [], 'LISTENING', false],
  ['the yes to its plan', [plan], 'AWAITING_PLAN_APPROVAL', false],
  ['a question after it', [plan, told], 'BUILDING', true],
])('a build whose chat goes on from %s', (_, messages, stage, isThere) => {
  const chat = savedChat('c', [])
  Object.assign(chat, { messages, buildJob: { jobId20: 'j1', status: 'done' } })
  // A plan is staged in each row, so only the messages make the difference: without the one that
  // showed the plan, the chat goes back to LISTENING.
  transitionConversationState20(chat, { stage: 'BUILDING', stagedPlan20: { files: [] } })
  resetBuildJob(chat)
  expect([ensureConversationState20(chat).stage, Boolean(chat.buildJob)]).toEqual([stage, isThere])
})
