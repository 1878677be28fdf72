/*
 * Sends one order through sayAsTask as the task t1, under a rule for its writes, and compares what
 * lands in state.notes74 with the last message of the chat. With allow the milk is noted at once,
 * with deny nothing is noted and the chat says so, and with ask the order waits until the text of
 * its first button is said in the same chat.
 */
import { expect, test } from 'vitest'
import '#schedule/offers'
import { newChat } from '#chats/new-chat'
import { isAnswering } from '#core/running'
import { state } from '#core/state'
import type { Level } from '#rules/records/item-rules'
import { setPerm105 } from '#rules/records/item-rules'
import { sayAsTask } from '#schedule/routine-turn'
import { wholeTurns } from '#turn/whole-turn.fixture'

// An open chat follows what comes, also a moment after the test.
Object.assign(globalThis, { CSS: { escape: (text: string) => text } })
const around = wholeTurns()
const order = 'Add milk to my shopping list'

/** What is noted once the task has said it, and its last word on it. */
async function run(rule: Level, text = order) {
  const chat = newChat('Shopping')
  state.chats[chat.id] = chat
  setPerm105(state.perms105, 't1', 'write', rule)
  expect(sayAsTask(text, chat, 't1')).toBe(true)
  // sayAsTask gives back its true without waiting for the turn, so the last message is read only
  // when the chat has stopped answering.
  await expect.poll(() => isAnswering(chat.id)).toBe(false)
  return { chat, last: chat.messages.at(-1)! }
}
const notes = () => state.notes74.map(({ text }) => text).join()

test.each<[Level, string, RegExp]>([
  ['allow', 'milk', /^Saved as “?"?Shopping list/],
  ['deny', '', /^“Add milk to my shopping list” was left undone/],
])('a routine with the rule “%s” for changes', async (rule, noted, told) => {
  const { last } = await run(rule)
  expect(notes()).toContain(noted)
  expect(notes() === '').toBe(noted === '')
  expect(last.content).toMatch(told)
})

test('what waits for a yes is done when its button is pressed', async () => {
  const { chat, last } = await run('ask')
  expect([notes(), last.content]).toEqual(['', '“Add milk to my shopping list” changes something. Shall I do it?'])
  state.currentChatId = chat.id
  await around.say(last.options104!.options[0]!.text, chat.id)
  expect(notes()).toContain('milk')
})
