import { expect, test, vi } from 'vitest'
import { whileUnderWay } from '#chats/lists/under-way'
import type { Chat } from '#core/records'
import { state } from '#core/state'

test('while a mail goes out behind a sign-in, which no turn holds, other tabs know that this one works for it', async () => {
  const chat = { id: 'c', title: '', updated: 1, messages: [{ id20: 'm1', role: 'user', content: 'Mail Ben', ts: 1 }] }
  state.chats = { c: chat as unknown as Chat }
  const signs = () => Object.keys(localStorage).filter((key) => key.endsWith('m1'))
  expect(await whileUnderWay(state.chats.c!, 'Nobody knows.', async () => signs())).toHaveLength(1)
  expect(chat).not.toHaveProperty('underWay')
  await vi.waitFor(() => expect(signs()).toEqual([]))
})
