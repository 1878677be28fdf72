/*
 * Runs canvas commands through runGesture against a replaced opener in late, then reads the chat
 * back as role and text to see what was written.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { newChat } from '#chats/new-chat'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { runGesture } from '#turn/sending/slash'
import { freshState } from '../../../tests/support/fresh-state'

let chat: Chat
beforeEach(() => {
  freshState()
  chat = newChat('Dice', { id: 'c1' })
})

const said = () => chat.messages.map(({ role, content }) => `${role}: ${content}`)

test('"/canvas" opens the files of an app, and says so where there is none', async () => {
  const open = vi.fn(async () => true)
  late.openCanvas20 = open
  expect(await runGesture(chat, '/canvas index.html', 'typed')).toBe(true)
  expect([open.mock.lastCall, said()]).toEqual([[chat, 'index.html'], ['user: /canvas index.html']])
  open.mockResolvedValue(false)
  // Run again, the message stands in the chat already.
  await runGesture(chat, '/canvas', chat.messages[0]!)
  expect(said()).toEqual([
    'user: /canvas index.html',
    expect.stringMatching(/^assistant: Canvas edits the files of an app/),
  ])
  // canvasCall takes one word at most, and the skill lookup knows no canvas, so null comes back
  // before anything is written to the chat.
  expect(runGesture(chat, '/canvas two words', 'typed')).toBeNull()
  // Both patterns want lower case, so the name stays empty.
  expect(runGesture(chat, '/Canvas', 'typed')).toBeNull()
})
