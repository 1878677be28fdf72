/*
 * Checks when the page that is open beside a chat is taken up for a question, and what is
 * remembered of it afterwards. Reading the browser is replaced by a function that returns the
 * shared `page`, and every chat here gets an earlier answer with a card for that page.
 * `lookBeside` then decides on a small hand-made turn and fills it, and `nameBeside` works on what
 * was filled in. Later tests change `page` in place, so their order matters.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { OpenPage } from '#browser/read-open'
import { createChat } from '#chats/chat'
import { appendChatMessage20 } from '#chats/message'
import type { Message } from '#core/records'
import { state } from '#core/state'
import type { AnsweringTurn } from '#talk/turn-record'
import { pagesFromBefore } from '#tools/pages-before'
import { lookBeside, nameBeside } from '#turn/orders/page-beside'
import { freshState } from '../../../tests/support/fresh-state'

const page: OpenPage = { url: 'https://www.lamps.example/red', title: 'Lamps', text: 'The red lamp costs 39 euros.' }
// Vitest moves this call above the imports. That works because `page` is read when the function is
// called, not when the mock is set up.
vi.mock('#browser/read-open', () => ({ readCurrentBrowserPage20: async () => page }))

// This can't bring back `page`, which belongs to this module: what one test assigns to it stays
// for the next.
beforeEach(freshState)

test.each([
  [true, 'What does the lamp cost?'],
  [true, 'What does the lamp cost on lamps.example?'],
  [false, 'Which films are new on streamly.example this week?'],
  [false, 'was kostet der Eintritt im museum.example?'],
])('the page that is open is taken up (%s) for “%s”', async (isTaken, text) => {
  const chat = state.chats[createChat()]!
  appendChatMessage20(chat, { role: 'assistant', content: '', ts: 1, lvCard2: { url: page.url } })
  appendChatMessage20(chat, { role: 'user', content: text, ts: 2 }, 'typed')
  // Just the parts that `lookBeside` reads. It sets `beside`, `toolContext` and `dispatch` itself,
  // and spreading a missing `dispatch` does no harm.
  const turn = { chat, text, question: text, generation: { controller: new AbortController() } }
  expect(await lookBeside(turn as unknown as AnsweringTurn)).toBe(isTaken)
})

test.each([
  [true, 'When does the pool open?'],
  [true, 'What time do they close on Saturday?'],
  [true, 'Wann macht das Bad auf?'],
  [false, 'Who won the marathon in Boston?'],
  [false, 'What is the latest news about the elections?'],
  [false, 'When does the museum.example open?'],
])('instead of a search on the web, the page answers (%s) “%s”', async (isTaken, text) => {
  const chat = state.chats[createChat()]!
  // The address remains the one of the lamps, so "museum.example" is still another site although
  // title and text now tell of a pool.
  Object.assign(page, { title: 'Riverside Pool', text: 'Opening hours: Monday to Friday 7:00 – 21:00' })
  appendChatMessage20(chat, { role: 'assistant', content: '', ts: 1, lvCard2: { url: page.url } })
  appendChatMessage20(chat, { role: 'user', content: text, ts: 2 }, 'typed')
  const turn = { chat, text, question: text, generation: { controller: new AbortController() } }
  // The third argument makes it stricter: the page has to bear on the question. Opening hours do
  // for a pool that opens or closes, but not for a marathon or the elections.
  expect(await lookBeside(turn as unknown as AnsweringTurn, text, 'of a search')).toBe(isTaken)
})

test('what was read in the open page is fetched for no message that follows: its address may book once more', async () => {
  // Would answer like a real page, so a request made by mistake shows up as a call and not as an
  // error that somebody might swallow.
  const fetched = vi.fn(async () => new Response('Your table is booked'))
  vi.stubGlobal('fetch', fetched)
  Object.assign(page, { url: 'https://inn.example/book?p=4', title: 'Booked', text: 'Your table is booked for Friday' })
  const chat = state.chats[createChat()]!
  appendChatMessage20(chat, { role: 'assistant', content: '', ts: 1, lvCard2: { url: page.url } })
  appendChatMessage20(chat, { role: 'user', content: 'Did it work?', ts: 2 }, 'typed')
  const answer: Message = { role: 'assistant', content: 'Your table is booked for Friday', ts: 3 }
  const [text, generation] = ['Did it work?', { controller: new AbortController() }]
  const turn = { chat, text, question: text, generation, answer } as unknown as AnsweringTurn
  expect(await lookBeside(turn)).toBe(true)
  // Needs `turn.beside`, which `lookBeside` has just set. Of the answer, "table", "booked" and
  // "friday" are long enough to count and new to the question. All three stand in the page, and
  // one would do, so the page becomes a source.
  nameBeside(turn)
  expect(answer.pagesRead).toBe(1)
  // Once that page is closed, its words are still known.
  const asked = [answer, { role: 'user', content: 'Thanks', ts: 4 } as const]
  expect((await pagesFromBefore(asked, 'For which day is the table?'))?.told).toContain(page.text)
  expect(fetched).not.toHaveBeenCalled()
})
