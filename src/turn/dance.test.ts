import { expect, test } from 'vitest'
import { newChat } from '#chats/new-chat'
import type { AnsweringTurn } from '#talk/turn-record'
import { answerDance } from '#turn/dance'

test.each([
  ['dance', 'ended', 1],
  ['chat', 'next', 0],
])('a message that means "%s" is %s', async (intent, outcome, posts) => {
  const chat = newChat()
  expect(await answerDance({ chat, understanding: { intent } } as AnsweringTurn)).toBe(outcome)
  expect(chat.messages).toHaveLength(posts)
})
