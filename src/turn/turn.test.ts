import { beforeEach, expect, test, vi } from 'vitest'
import { newChat } from '#chats/new-chat'
import { isAnswering } from '#core/running'
import { openChat, state } from '#core/state'
import { chatWithFallbacksFor } from '#models/ask'
import { start } from '#turn/send'
import { freshState } from '../../tests/support/fresh-state'
import { openPage } from '../../tests/support/page'

vi.mock('#models/ask', () => ({ chatWithFallbacksFor: vi.fn() }))
const model = vi.mocked(chatWithFallbacksFor)

beforeEach(() => {
  freshState()
  openPage()
  vi.stubGlobal('matchMedia', () => ({ matches: false, addEventListener() {} }))
  model.mockReset()
  model.mockResolvedValue('Because it scatters.')
})

const order = { text: 'Why is the sky blue?', files: [], fresh: true, chatId: null }
const lines = () => openChat()?.messages.map(({ role, content, sendState20 }) => [role, content, sendState20])

test('the first message makes a chat, is registered at once, and ends as a saved exchange', async () => {
  const turn = start(order)
  expect([openChat()?.title, isAnswering(state.currentChatId)]).toEqual(['Why is the sky blue?', true])
  await turn
  expect(lines()).toEqual([
    ['user', 'Why is the sky blue?', undefined],
    ['assistant', 'Because it scatters.', undefined],
  ])
  expect(isAnswering(state.currentChatId)).toBe(false)
  expect(openChat()).not.toHaveProperty('pendingGen57')
  expect(localStorage.getItem('vexora_v6')).toContain('Because it scatters.')
})

test('a failure line marks the message, and trying again answers the same one', async () => {
  model.mockResolvedValue('That answer could not come through. Tap "Try again" and I\'ll have another go.')
  await start(order)
  expect(lines()?.[0]).toEqual(['user', 'Why is the sky blue?', 'failed'])
  model.mockResolvedValue('Because it scatters.')
  const chat = openChat()!
  await start({ chatId: chat.id, text: order.text, files: [], fresh: false, messageId: chat.messages[0]!.id20! })
  expect(chat.messages.filter(({ role }) => role === 'user')).toHaveLength(1)
  expect([chat.messages[0]?.sendState20, chat.messages.at(-1)?.content]).toEqual([undefined, 'Because it scatters.'])
})

test('a lost line leaves the turn to be taken up later', async () => {
  model.mockRejectedValue(new TypeError('Failed to fetch'))
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  await start(order)
  expect(lines()).toEqual([['user', 'Why is the sky blue?', 'sending']])
  expect(openChat()?.pendingGen57?.msgId20).toBe(openChat()?.messages[0]?.id20)
})

test('two chats answer at once, each into its own', async () => {
  const chats = ['a', 'b'].map((id) => newChat(id, { id }))
  for (const chat of chats) state.chats[chat.id] = chat
  state.currentChatId = 'a'
  let answer = (_: string) => {}
  const slowAnswer = new Promise<string>((resolve) => {
    answer = resolve
  })
  model.mockReturnValueOnce(slowAnswer)
  const slow = start({ ...order, chatId: 'a' })
  await vi.waitFor(() => expect(model).toHaveBeenCalledOnce())
  model.mockResolvedValueOnce('for b')
  await start({ ...order, chatId: 'b' })
  expect([isAnswering('a'), isAnswering('b')]).toEqual([true, false])
  answer('for a')
  await slow
  expect(chats.map((chat) => chat.messages.at(-1)?.content)).toEqual(['for a', 'for b'])
})
