import { expect, test } from 'vitest'
import type { SentFile } from '#chats/message-fields'
import { newChat } from '#chats/new-chat'
import type { Chat } from '#core/records'
import { read } from '#wishes/read'
import { says } from '../../tests/support/conversation'

const picture = { name: 'a.jpg', type: 'image/jpeg', dataUrl: 'data:image/jpeg;base64,AA' }
const photo = says('user', 'What is this?', { files: [picture] })
const poem = [says('user', 'Write a poem'), says('assistant', 'Ice, ice.')]

const changesPhoto = (text: string, chat: Chat) => read(text, chat).sure.some(({ wish }) => wish.name === 'photo')

test.each([
  ['Make it smaller', [photo, says('assistant', 'A lake.')], true],
  ['Make it smaller', [photo, says('assistant', 'A lake.'), ...poem], false],
  ['Make the photo smaller', [photo, says('assistant', 'A lake.'), ...poem], true],
  ['Make it smaller', poem, false],
  ['Make the photo smaller', [], true],
  ['Make the poem smaller', [photo], false],
])('“%s” after %j changes a picture: %s', (text, messages, expected) => {
  const chat = newChat('Chat', { messages: [...messages, says('user', text)] })
  expect(changesPhoto(text, chat)).toBe(expected)
})

test('“it” is the picture that comes along, and no other file', () => {
  const sent = (file: SentFile) => newChat('Chat', { messages: [says('user', 'Make it smaller', { files: [file] })] })
  expect(changesPhoto('Make it smaller', sent(picture))).toBe(true)
  expect(changesPhoto('Make it smaller', sent({ name: 'a.txt', type: 'text/plain' }))).toBe(false)
})
