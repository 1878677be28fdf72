/*
 * Runs whole turns, from the message to the answer, to check when the browser is used. A routine
 * starts a task only if something is to be done on the page.
 */
import { expect, test, vi } from 'vitest'
import { newChat } from '#chats/new-chat'
import { late } from '#core/late'
import { isAnswering } from '#core/running'
import { state } from '#core/state'
import { wholeTurns } from '#turn/whole-turn.fixture'

const around = wholeTurns()

// The last one names a page but nothing to do there, so doForRoutine starts nothing.
test.each<[string, number]>([
  ['Open https://lamps.example and look for the cheapest lamp', 1],
  ['Open https://lamps.example and order the red lamp, my name is Ann Lee', 1],
  ['Open https://lamps.example', 0],
])('a routine has something done in the browser, and opens no page that nobody sees: %s', async (text, times) => {
  const start = vi.fn(async () => undefined)
  late.lvStartTask5 = start
  const chat = newChat('Lamps', { id: 'c1' })
  state.chats.c1 = chat
  expect(late.sendBackground81!('c1', text, null, [], 'scheduled')).toBe(true)
  // An assistant message alone is too early a sign: doForRoutine posts an empty card before it
  // starts the task.
  const isAnswered = () => chat.messages.some(({ role }) => role === 'assistant') && !isAnswering('c1')
  await vi.waitUntil(isAnswered)
  expect(start.mock.calls).toEqual(
    times === 0
      ? []
      : [[['https://lamps.example'], expect.anything(), text, expect.objectContaining({ origin: 'scheduled' })]],
  )
})

test('whoever wants to see a page of their own computer hears why it stays closed', async () => {
  const { content } = await around.say('open http://localhost:8080')
  expect(content).toContain("That address can't be opened in the browser")
})
