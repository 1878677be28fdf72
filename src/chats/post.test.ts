import { expect, test } from 'vitest'
import { newChat } from '#chats/new-chat'
import { postAssistant20 } from '#chats/post'

test('a post lands at once, with what belongs to it', () => {
  const chat = newChat('t', { updated: 1 })
  void postAssistant20(chat, 'Done', { content: 'Done, too', fileName: 'a.txt' })
  expect(chat.messages).toMatchObject([{ role: 'assistant', content: 'Done, too', fileName: 'a.txt' }])
  expect(chat.messages[0]!.id20).toBeTruthy()
  expect(chat.updated).toBeGreaterThan(1)
})
