import { expect, test } from 'vitest'
import { planSteps } from '#browser/run/planner'
import { pageOf, taskOf } from '#browser/task/judging.fixture'
import { late } from '#core/late'
import type { Chat } from '#core/records'

test('a plan knows what the user has said in the chat, and no password of theirs', async () => {
  const content = 'Sign in as ann with password Lark-7-ferries'
  const chat = { messages: [{ role: 'user', content }] } as unknown as Chat
  let asked = ''
  late.auxCall79 = async (prompt) => {
    asked = prompt
    return '{"steps":[{"action":"scroll"}]}'
  }
  const steps = await planSteps(taskOf('Sign in'), chat, pageOf('Welcome'), '', new AbortController().signal)
  expect(steps).toEqual([{ action: 'scroll' }])
  expect(asked).toContain('- Sign in as ann with password ••••••')
  expect(asked).not.toContain('ferries')
})
