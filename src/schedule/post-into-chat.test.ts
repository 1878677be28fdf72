/*
 * Posts deliveries into a new chat and checks, form by form, both the message that comes back and
 * the one that then stands in the chat. A row of the table adds its own fields to the shared body
 * and names what the message must hold. The chat is made anew and entered in the shared state
 * before each test, so a single message is expected after a single post.
 */
import { beforeEach, expect, test } from 'vitest'
import { newChat } from '#chats/new-chat'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { type Delivery, postDelivery149, postedDelivery149 } from '#schedule/post-into-chat'
import { freshState } from '../../tests/support/fresh-state'
import { openPage } from '../../tests/support/page'

let chat: Chat
beforeEach(() => {
  freshState()
  openPage()
  chat = newChat()
  state.chats[chat.id] = chat
})

const body = 'Is it <done>?'
/**
 * The row with buttons gives one option. Fewer than two are replaced by these usual three, so
 * "One" must not appear.
 */
const three = { options: ['Yes, done', 'Not yet', 'Drop it'].map((text) => ({ label: text, text })) }

test.each<[string, Partial<Delivery>, object]>([
  ['as text', {}, { content: body }],
  [
    'with buttons',
    { format: 'options', options: [{ label: 'One', text: 'One' }] },
    { content: body, options104: three },
  ],
  [
    'as a letter',
    { format: 'letter', title: 'Rent' },
    { content: 'Rent', letter104: { title: 'Rent', body, signoff: '' } },
  ],
  [
    'as a widget',
    { format: 'widget', title: 'Rent', link: 'https://rent.example' },
    { content: 'Rent\n\n[Open the page](<https://rent.example>)', widget104: { kind: 'html', fallback: 'Rent' } },
  ],
])('%s', async (_, given, message) => {
  expect(await postDelivery149(chat, { body, ...given })).toMatchObject(message)
  expect(chat.messages).toMatchObject([message])
  // As a letter or a widget, the content is only "Rent", so the body has to be found in the letter
  // or in the widget's html.
  expect([postedDelivery149(chat, body), postedDelivery149(chat, 'Another')]).toEqual([true, false])
  if (chat.messages[0]?.widget104) expect(chat.messages[0].widget104.html).toContain('Is it &lt;done&gt;?')
})

test('what is too long for a widget comes as text', async () => {
  // These 1,048,576 characters get no widget, and the delivery falls through to plain content at
  // its full length.
  const long = 'x'.repeat(2 ** 20)
  const { content, widget104 } = (await postDelivery149(chat, { body: long, format: 'widget' }))!
  expect([content.length, widget104]).toEqual([long.length, undefined])
})

test('without a chat nothing is posted', async () => {
  expect(await postDelivery149(null, { body })).toBeNull()
})
