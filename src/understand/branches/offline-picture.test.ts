import { expect, test } from 'vitest'
import { newChat } from '#chats/new-chat'
import { late } from '#core/late'
import type { Message } from '#core/records'
import type { Asked } from '#talk/given-to-branches'
import { branches } from '#understand/branches'
import { freshState } from '../../../tests/support/fresh-state'

const waiting = (): Message => ({
  ...{ role: 'assistant', content: 'Nobody could look at it.', ts: 1 },
  smolvlm: { images: ['data:x'], question: 'What is it?' },
})

test.each<[messages: Message[], seen: object, said: string[]]>([
  [[waiting()], { ok: true, text: 'A cat.' }, ['A cat.']],
  [[waiting()], { ok: false }, ['Nobody could look at it.', 'The offline model could not run on this device.']],
  [[], { ok: true, text: 'A cat.' }, ['No picture is waiting for the offline model']],
])('"look at it offline" with %o and %o', async (messages, seen, said) => {
  freshState()
  Object.assign(late, { visionOnDevice: async () => seen })
  const chat = newChat('A', { id: 'a', messages })
  const asked = { chat, said: '', fromUser: true, understanding: { intent: 'offline_vision' } } as unknown as Asked
  const branch = branches.find(({ name }) => name === 'a picture that nobody could see')!
  expect([branch.when(asked), await branch.act(asked)]).toEqual([true, { handled: true }])
  expect(chat.messages.map(({ content }) => content)).toEqual(said.map((line) => expect.stringContaining(line)))
})
