/*
 * Checks when a question is answered from the page open in the browser: one that names no site or
 * that page's own is, one that names another site isn't.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { OpenPage } from '#browser/read-open'
import { createChat } from '#chats/chat'
import { appendChatMessage20 } from '#chats/message'
import { state } from '#core/state'
import type { AnsweringTurn } from '#talk/turn-record'
import { lookBeside } from '#turn/page-beside'
import { freshState } from '../../tests/support/fresh-state'

const page: OpenPage = { url: 'https://www.lamps.example/red', title: 'Lamps', text: 'The red lamp costs 39 euros.' }
// Vitest lifts this above the imports, so `page` may only be read inside the inner function, which
// runs later.
vi.mock('#browser/read-open', () => ({ readCurrentBrowserPage20: async () => page }))

beforeEach(freshState)

test.each([
  [true, 'What does the lamp cost?'],
  [true, 'What does the lamp cost on lamps.example?'],
  [false, 'Which films are new on streamly.example this week?'],
  [false, 'was kostet der Eintritt im museum.example?'],
])('the page that is open is taken up (%s) for “%s”', async (isTaken, text) => {
  const chat = state.chats[createChat()]!
  appendChatMessage20(chat, { role: 'assistant', content: '', ts: 1, lvCard2: { url: page.url } })
  appendChatMessage20(chat, { role: 'user', content: text, ts: 2 })
  const turn = { chat, text, question: text, generation: { controller: new AbortController() } }
  expect(await lookBeside(turn as unknown as AnsweringTurn)).toBe(isTaken)
})
