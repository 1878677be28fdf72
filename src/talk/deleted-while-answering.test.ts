/*
 * Two chats have an answer coming when the open one is deleted, and the bubble of the chat that
 * opens next must hold that chat's own words or be absent.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { deleteChat } from '#chats/lists/delete-chat'
import { newChat } from '#chats/new-chat'
import { late } from '#core/late'
import { genStart } from '#core/running'
import { state } from '#core/state'
import { hideTyping, showTyping, streamPainter } from '#talk/progress'
import { says, showChat } from '../../tests/support/conversation'
import { freshState } from '../../tests/support/fresh-state'

vi.mock('#kit/dialogs', () => ({ confirmDlg132: async () => true, toast132: vi.fn() }))

beforeEach(() => {
  freshState()
  // Code that reaches the bubble through `late` gets the real functions here, so the test sees
  // real elements on the page.
  Object.assign(late, { hideTyping, showTyping })
})

const written = () => document.querySelector('#typing .stream-text')?.textContent?.trim()

test('the words that came for a deleted chat don’t stay below the next one, which shows its own', async () => {
  const [mint, basil] = ['Mint', 'Basil'].map((name) => {
    const chat = newChat(name, { messages: [says('user', `${name}?`)] })
    state.chats[chat.id] = chat
    return chat
  })
  showChat([says('user', 'Which train?')])
  const write = streamPainter(genStart(state.currentChatId!))
  showTyping()
  write('From Lisbon')
  expect(written()).toBe('From Lisbon')
  // Set by hand, without a painter: after the switch these words can reach the page only when
  // `showTyping` reads `partial` from the newest generation.
  genStart(basil!.id).partial = 'It likes warmth'
  await deleteChat(state.currentChatId!)
  expect([state.currentChatId, written()]).toEqual([basil!.id, 'It likes warmth'])
  await deleteChat(basil!.id)
  // Mint has no generation running, so no bubble may be left.
  expect([state.currentChatId, document.querySelector('#typing')]).toEqual([mint!.id, null])
})
