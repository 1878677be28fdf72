/*
 * Holds orders such as “Make it smaller” against chats with and without a photo, to tell when
 * ordersPhotoChange may take them as meant for a picture.
 */
import { expect, test } from 'vitest'
import { newChat } from '#chats/new-chat'
import { ordersPhotoChange } from '#understand/photo-orders'
import { says } from '../../tests/support/conversation'

const picture = { name: 'a.jpg', type: 'image/jpeg', dataUrl: 'data:image/jpeg;base64,AA' }
const photo = says('user', 'What is this?', { files: [picture] })
const poem = [says('user', 'Write a poem'), says('assistant', 'Ice, ice.')]

// “It” needs a photo that is still at hand, and the two messages about a poem end that. A photo
// that is named is enough even in an empty chat, as long as no file comes along.
test.each([
  ['Make it smaller', [photo, says('assistant', 'A lake.')], true],
  ['Make it smaller', [photo, says('assistant', 'A lake.'), ...poem], false],
  ['Make the photo smaller', [photo, says('assistant', 'A lake.'), ...poem], true],
  ['Make it smaller', poem, false],
  ['Make the photo smaller', [], true],
  ['Make the poem smaller', [photo], false],
])('“%s” after %j changes a picture: %s', (text, messages, expected) => {
  const chat = newChat('Chat', { messages: [...messages, says('user', text)] })
  expect(ordersPhotoChange(text, { chat, files: [] })).toBe(expected)
})

test('“it” is the picture that comes along, and no other file', () => {
  const chat = newChat('Chat', { messages: [says('user', 'Make it smaller')] })
  expect(ordersPhotoChange('Make it smaller', { chat, files: [picture] })).toBe(true)
  // Once a file is sent along, only a picture at hand counts, and a text is none.
  expect(ordersPhotoChange('Make it smaller', { chat, files: [{ name: 'a.txt', text: 'Ice' }] })).toBe(false)
})
