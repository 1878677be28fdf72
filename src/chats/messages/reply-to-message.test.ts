/*
 * Checks replying and selecting from the call that starts them to what the page shows. Each test
 * begins with fresh state, puts a chat on the page, sets a reply or toggles messages, and then
 * compares the records with the text of the rows. Rows are read after `paintNow`, while the reply
 * chip and the selection count are read straight after the call that changes them.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { switchChat } from '#chats/chat'
import { appendChatMessage20 } from '#chats/message'
import { excerpt105, setReply105, takePending105 } from '#chats/messages/reply-to-message'
import { clearSelection105, selectAction105, selected105, toggleSelect105 } from '#chats/messages/select-messages'
import { newChat } from '#chats/new-chat'
import { late } from '#core/late'
import { paintNow } from '#core/shows'
import { openChat, state } from '#core/state'
import * as clipboard from '#kit/clipboard'
import { _readQueue, queueMessage } from '#relay/offline-queue'
import { press, rowOf, says, showChat, wordsOf } from '../../../tests/support/conversation'
import { freshState } from '../../../tests/support/fresh-state'

beforeEach(() => {
  freshState()
  // An imported binding can't be assigned anew, so the shared array is emptied in place.
  selected105.length = 0
  late.takePending105 = takePending105
})

const chip = () => wordsOf(document, '#replyChip105 .reply-chip-main > span')
const isShown = () => !document.getElementById('replyChip105')?.matches('.hidden')
const composer = () => document.querySelector<HTMLTextAreaElement>('#promptInput')!

test('a reply waits for the next message of its own chat', () => {
  const parent = says('assistant', '## A **bold**\n\n- answer')
  const chat = showChat([parent])
  const other = newChat('Other')
  state.chats[other.id] = other
  setReply105(chat.id, parent.id20!)
  // The heading sign, the asterisks and the list dash go first, then the lines are joined into
  // one.
  expect(chip()).toEqual(['Replying to Vexora', 'A bold answer'])
  switchChat(other.id)
  // The pending reply names another chat, so it isn't handed out here and goes on waiting.
  expect(appendChatMessage20(other, says('user', 'Elsewhere'), 'typed').replyTo).toBeUndefined()
  // The chip keeps both of its spans and is merely hidden, so coming back needs no new one.
  expect([chip().length, isShown()]).toEqual([2, false])
  switchChat(chat.id)
  expect(isShown()).toBe(true)
  // An answer doesn't use up the reply: the user's message after it still gets it.
  expect(appendChatMessage20(chat, says('assistant', 'Me too'), 'typed').replyTo).toBeUndefined()
  const reply = appendChatMessage20(chat, says('user', 'Why?'), 'typed')
  expect([reply.replyTo, chip()]).toEqual([parent.id20, []])
  paintNow()
  expect(wordsOf(rowOf(reply), '.reply-quote105 > span')).toEqual(['Vexora', 'A bold answer'])
  // The reply keeps the id of its parent, but the quote is looked up at each paint and finds
  // nothing now.
  chat.messages.shift()
  paintNow()
  expect(wordsOf(rowOf(reply), '.reply-quote105')).toEqual([])
})

test('a reply to what is gone still says so, and can be called off', () => {
  const chat = showChat([says('user', 'Hi')])
  setReply105(chat.id, 'gone')
  expect(chip()).toEqual(['Replying to a message', ''])
  press(document, '[aria-label="Cancel reply"]')
  expect([chip(), takePending105(chat.id)]).toEqual([[], null])
})

// The "…" counts towards the length: of "abcdef", four letters and the sign make 5. The emoji
// takes two UTF-16 units, of which only one would fit, so it is left out whole.
test.each([
  [' a\n\n b ', 5, 'a b'],
  ['abcdef', 5, 'abcd…'],
  ['abc😀ef', 5, 'abc…'],
])('an excerpt of %j with %i characters', (text, length, excerpt) => {
  expect(excerpt105(text, length)).toBe(excerpt)
})

const count = () => wordsOf(document, '.select-count105')

test('what is selected is copied in the order of the chat, and other chats keep out of it', async () => {
  const copied = vi.spyOn(clipboard, 'copyText').mockResolvedValue(true)
  const elsewhere = says('user', 'Elsewhere')
  showChat([elsewhere])
  toggleSelect105(elsewhere)
  const messages = [says('user', 'One'), says('assistant', ''), says('user', 'Two'), says('assistant', 'Three')]
  showChat(messages)
  // Place 2 is toggled twice and ends unselected. Places 0, 1 and 3 and the message of the other
  // chat make 4, of which three have rows here.
  for (const place of [3, 1, 0, 2, 2]) toggleSelect105(messages[place]!)
  expect(count()).toEqual(['4 selected'])
  paintNow()
  expect(document.querySelectorAll('.message.is-selected105 [aria-checked="true"]')).toHaveLength(3)
  press(document, '[data-sel105="copy"]')
  // Neither the order of the presses nor the empty answer shows in the copy.
  expect(copied).toHaveBeenCalledWith('One\n\nThree')
  expect([count(), document.querySelectorAll('.is-selected105, .select-box105').length]).toEqual([[], 0])
})

test('what is deleted is gone at once, and is never sent later', () => {
  // The message stands in the chat and in the offline queue, tied by the id, so deleting has to
  // reach both.
  const queued = says('user', 'Later', { queueId20: queueMessage('Later', 'c')!.id, sendState20: 'sending' })
  const chat = showChat([says('user', 'One'), says('assistant', 'Two'), queued], { pendingGen57: {} as never })
  toggleSelect105(chat.messages[1]!)
  toggleSelect105(queued)
  selectAction105('delete')
  paintNow()
  expect(wordsOf(document, '.message .text')).toEqual(['One'])
  expect([_readQueue(), chat.pendingGen57, state.chats[chat.id]!.messages.length]).toEqual([[], undefined, 1])
})

test('what is forwarded waits in the composer of a new chat', () => {
  const chat = showChat([says('user', 'One'), says('assistant', ' ')])
  toggleSelect105(chat.messages[0]!)
  selectAction105('forward')
  expect([composer().value, openChat()?.messages]).toEqual(['One', []])
  switchChat(chat.id)
  // With nothing selected from the open chat, forwarding opens no new one.
  toggleSelect105(says('user', 'Not here'))
  selectAction105('forward')
  expect([openChat()?.id, count()]).toEqual([chat.id, []])
  clearSelection105()
})
