/*
 * Checks how a wish voiced while a browser task is at work reaches that task. One test feeds
 * instructions directly and reads them back as the next step would; the other goes through the
 * chat's own branching. Both rely on the setup, which attaches a working task to an assistant
 * message and enters it with a new run.
 */
import { beforeEach, expect, test } from 'vitest'
import { lvBranch2 } from '#browser/carry-out'
import { lvFeedInstruction145, takeInstructions } from '#browser/task/further-wishes'
import { goalOf, taskOf } from '#browser/task/judging.fixture'
import { enterTask, newRun } from '#browser/task/task-record'
import { createChat } from '#chats/chat'
import { appendChatMessage20 } from '#chats/message'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { freshState } from '../../../tests/support/fresh-state'
import { openPage } from '../../../tests/support/page'

let chat: Chat
let message: Message

beforeEach(() => {
  freshState()
  openPage()
  chat = state.chats[createChat()]!
  message = appendChatMessage20(chat, { role: 'assistant', content: '', ts: 1 })
  const url = 'https://www.shop.example/'
  message.lvTask = taskOf('find a red lamp', [goalOf('Find it')], { url, status: 'working', jobId107: 'job107-a-b' })
  enterTask(message, newRun())
})

test('the next step hears what was added, and the task is not done without it', () => {
  const task = message.lvTask!
  expect(lvFeedInstruction145(message, '  ')).toBe(false)
  // The text is longer than 500 characters on purpose, to show that what is stored gets cut.
  expect(lvFeedInstruction145(message, `Take a blue one ${'x'.repeat(600)}`)).toBe(true)
  expect(task.instructions145?.[0]?.text).toHaveLength(500)
  expect(task.goals?.[1]).toMatchObject({ state: 'pending', desc: expect.stringMatching(/^Take a blue one/) })
  expect(task.lines?.at(-1)).toMatch(/^New instruction: Take a blue one/)
  // The order of these calls matters: the first one uses up the "new" notice, and later ones still
  // list the wish but no longer announce it.
  expect(takeInstructions(task)).toContain('New since the last step:\nTake a blue one')
  expect(takeInstructions(task)).toMatch(/- Take a blue one/)
  expect(takeInstructions(task)).not.toContain('New since')
  for (let count = 0; count < 12; count += 1) lvFeedInstruction145(message, `Wish ${count}`)
  // Thirteen wishes were fed in and ten are kept, so the first one, "Wish 0" and "Wish 1" have
  // dropped out.
  expect(task.instructions145?.map(({ text }) => text).slice(0, 1)).toEqual(['Wish 2'])
})

test('more that is wanted on its site goes to the task at work', async () => {
  const asked = 'go to shop.example and also add two bulbs'
  appendChatMessage20(chat, { role: 'user', content: asked, ts: 2 }, 'typed')
  await lvBranch2(
    { action: 'open', url: 'shop.example', urls: [], question: '', rest: 'also add two bulbs' } as never,
    chat,
  )
  expect(chat.messages.at(-1)?.content).toBe("Got it — I'll do that in the running task on shop.example.")
  // The task receives the user's whole message, not just the part split off as `rest`.
  expect(message.lvTask?.instructions145?.map(({ text }) => text)).toEqual([asked])
})
