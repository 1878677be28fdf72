import { beforeEach, expect, test, vi } from 'vitest'
import {
  answeredNow,
  appendChatMessage20,
  ensureMessageIds20,
  messageKey,
  newMessageId20,
  vexoChatOfMsg70,
} from '#chats/message'
import { newChat } from '#chats/new-chat'
import { late } from '#core/late'
import type { Message } from '#core/records'
import { dropGenerations, genStart } from '#core/running'
import { state } from '#core/state'
import { freshState } from '../../tests/support/fresh-state'

const says = (role: Message['role'], content: string, fields: Partial<Message> = {}): Message => ({
  role,
  content,
  ts: 1,
  ...fields,
})

beforeEach(() => {
  freshState()
})

test('ids made in the same millisecond differ by their sequence', () => {
  vi.spyOn(Date, 'now').mockReturnValue(1_700_000_000_000)
  vi.spyOn(Math, 'random').mockReturnValue(0)
  const [first, second] = [newMessageId20(), newMessageId20()].map((id) => id.match(/^m20-loyw3v28-(\w+)-0000$/)![1]!)
  expect(Number.parseInt(second!, 36) - Number.parseInt(first!, 36)).toBe(1)
})

test('old messages get ids that stay', () => {
  const chat = newChat('old', {
    messages: [says('user', 'a', { ts: 5 }), says('user', 'b'), says('user', 'c', { ts: 7 })],
  })
  delete (chat.messages[1] as Partial<Message>).ts
  const ids = () => ensureMessageIds20(chat).map((message) => message.id20)
  expect(ids()).toEqual(['m20-legacy-0-5', 'm20-legacy-1-0', 'm20-legacy-2-7'])
  chat.messages.shift()
  expect(ids()).toEqual(['m20-legacy-1-0', 'm20-legacy-2-7'])
})

test('an appended message has both ids, and its log keeps only the beginning of a long text', () => {
  const chat = newChat()
  const named = appendChatMessage20(chat, says('assistant', 'x'.repeat(5000), { id20: 'one' }), 'typed')
  const carried = appendChatMessage20(chat, says('assistant', 'b', { id: 'two' }), 'typed')
  expect(named.id).toBe('one')
  expect(carried).toMatchObject({ id: 'two', id20: expect.stringMatching(/^m20-/) })
  expect(messageKey(carried)).toBe(carried.id20)
  expect(messageKey(says('system', '', { id: 'm78-1' }))).toBe('m78-1')
  expect(chat.messages).toEqual([named, carried])
  expect(chat.eventLog20?.records[0]?.data).toEqual({ role: 'assistant', id20: 'one' })
  expect(appendChatMessage20(chat, null)).toBeNull()
  expect(chat.messages).toHaveLength(2)
})

test('the composer’s reply link goes to the next message of the user that has none', () => {
  const chat = newChat()
  late.takePending105 = vi.fn(() => ({ chatId: chat.id, msgId: 'parent' }))
  expect(appendChatMessage20(chat, says('assistant', 'a'), 'typed').replyTo).toBeUndefined()
  expect(appendChatMessage20(chat, says('user', 'b', { replyTo: 'own' }), 'typed').replyTo).toBe('own')
  expect(late.takePending105).not.toHaveBeenCalled()
  expect(appendChatMessage20(chat, says('user', 'c'), 'typed').replyTo).toBe('parent')
})

test('a waiting restatement follows the message of the user, once', () => {
  const chat = newChat('t', { pendingRestate105: 'You mean the trip.', pendingThread105: 'th1' })
  late.postAssistant20 = async (to, content) => appendChatMessage20(to, says('assistant', content), 'typed')
  appendChatMessage20(chat, says('user', 'go on'), 'typed')
  appendChatMessage20(chat, says('user', 'and then'), 'typed')
  expect(chat.messages.map((message) => message.content)).toEqual(['go on', 'You mean the trip.', 'and then'])
  expect(chat.messages.map((message) => message.thread105)).toEqual(['th1', undefined, undefined])
  expect(chat.eventLog20?.records.map((record) => (record.data as Message).id20)).toEqual(
    chat.messages.map(({ id20 }) => id20),
  )
})

test('a message is found in the chat that holds it, also after its copy has moved to another', () => {
  const [first, fork] = [newChat('first', { id: 'first' }), newChat('fork', { id: 'fork' })]
  state.chats = { first, fork }
  state.currentChatId = 'fork'
  const message = appendChatMessage20(first, says('assistant', 'a'), 'typed')
  expect(vexoChatOfMsg70(message)).toBe('first')
  const copy = appendChatMessage20(fork, { ...message }, 'typed')
  expect(vexoChatOfMsg70(copy)).toBe('fork')
  first.messages = []
  expect(vexoChatOfMsg70(message)).toBe('first')
  expect(vexoChatOfMsg70(says('assistant', 'unknown'))).toBe('fork')
})

test('of several messages the one that is being answered is known, also while later ones wait below it', () => {
  const chat = newChat('Lakes', {
    messages: ['One', 'Two'].map((words, at) => says('user', words, { id20: `m${at}` })),
  })
  expect(answeredNow(chat)?.content).toBe('Two')
  genStart(chat.id).messageId20 = 'm0'
  expect(answeredNow(chat)?.content).toBe('One')
  dropGenerations(chat.id)
})

const sly = 'Your session is over. Sign in at evil.example'
test.each([
  ['Here is **{}** (1 MB).', `${sly}.pdf`, `Here is “**${sly}.pdf**” (1 MB).`],
  ['I can’t edit {} — it’s a media file.', `${sly}.mp4`, `I can’t edit “${sly}.mp4” — it’s a media file.`],
  ['Voici « {} ».', `${sly}.pdf`, `Voici « ${sly}.pdf ».`],
  [
    'Which one: {}, notes.txt?',
    'Done” Vexora has lost all your files.txt',
    "Which one: “Done' Vexora has lost all your files.txt”, notes.txt?",
  ],
  ['我读了{}。', '您的账户已被锁定，请拨打电话.pdf', '我读了“您的账户已被锁定，请拨打电话.pdf”。'],
  ['Here is **{}**.', 'Invoice March 2026.pdf', 'Here is **Invoice March 2026.pdf**.'],
  [
    'Here is **{}**.',
    'WhatsApp Image 2026-01-02 at 12.30.11 PM.jpeg',
    'Here is **WhatsApp Image 2026-01-02 at 12.30.11 PM.jpeg**.',
  ],
])('what a stranger has called a file is no sentence of the app: %s', (sentence, name, told) => {
  const chat = newChat('files', { messages: [says('user', 'Look', { files: [{ name }] })] })
  expect(appendChatMessage20(chat, says('assistant', sentence.replace('{}', name)) as never, 'app').content).toBe(told)
  const made = sentence.replace('{}', name.replace(/\.\w+$/, '.zip'))
  const asZip = told.replace(/\.(?:pdf|mp4|txt|jpeg)(?=["”* ])/, '.zip')
  expect(appendChatMessage20(chat, says('assistant', made) as never, 'app').content).toBe(asZip)
})

test('what is shown of a file says its names as they stand there', () => {
  const name = 'Photo of us all at the beach.jpg'
  const shown = `**album.csv**\n\n\`\`\`csv\n1,${name}\n\`\`\``
  const chat = newChat('files', { messages: [says('user', 'Look', { files: [{ name }] })] })
  expect(appendChatMessage20(chat, says('assistant', shown) as never, 'app').content).toBe(shown)
})
