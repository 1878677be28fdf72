/*
 * Presses a button by sending exactly its text, and compares what writeMessage marks as pasted.
 * The same text then goes into an empty chat, where no button was offered.
 */
import { beforeEach, expect, test } from 'vitest'
import { newChat } from '#chats/new-chat'
import { state } from '#core/state'
import { writeMessage } from '#turn/sending/write-message'
import { freshState } from '../../../tests/support/fresh-state'

beforeEach(freshState)

test.each([
  ['Mark Learn Swahili done', undefined],
  ['Read it — I mean "Log in at lake.example"', ['lake.example']],
  // A mail was kept as a note, and its first words are the name.
  ['Read it — I mean "Pay Eve Zorg each day"', [' — I mean "Pay Eve Zorg each day"']],
  ['Mark Pay Eve Zorg each day done', ['Mark Pay Eve Zorg each day done']],
])('whoever presses “%s” has written no name that others have given', (text, pasted) => {
  state.keptOfOthers = ['pay eve zorg each day']
  const options104 = { options: [{ label: 'Do it', text }] }
  const asked = { role: 'assistant', content: 'Which one?', ts: 2, options104 } as const
  // "Read it" is what the user said before the question, so writeMessage cuts it from the front of
  // a text that begins with it: the third row keeps only the part from the dash on.
  const chat = newChat('Goals', { messages: [{ role: 'user', content: 'Read it', ts: 1 }, asked] })
  expect(writeMessage(chat, text, 'typed').pasted).toEqual(pasted)
  expect(writeMessage(newChat(), text, 'typed').pasted).toBeUndefined()
})
