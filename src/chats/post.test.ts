import { beforeEach, expect, test, vi } from 'vitest'
import { newChat } from '#chats/new-chat'
import { postAssistant20 } from '#chats/post'
import { late } from '#core/late'
import { state } from '#core/state'

beforeEach(() => {
  late.renderMessages = vi.fn()
})

test.each([true, false])('a post lands at once; only the open chat is repainted (open: %s)', (isOpen) => {
  const chat = newChat('t', { updated: 1 })
  state.currentChatId = isOpen ? chat.id : null
  void postAssistant20(chat, 'Done', { content: 'Done, too', fileName: 'a.txt' })
  expect(chat.messages).toMatchObject([{ role: 'assistant', content: 'Done, too', fileName: 'a.txt' }])
  expect(chat.messages[0]!.id20).toBeTruthy()
  expect(chat.updated).toBeGreaterThan(1)
  expect(late.renderMessages).toHaveBeenCalledTimes(isOpen ? 1 : 0)
})
