/*
 * Checks what the chat says when a task ends. The first tests call replyOf on tasks made by hand,
 * and the later ones run lvReportResult14 on a message in a new chat. Those go through a helper
 * that reports the same message twice, so every list of expected texts also checks that the second
 * call adds nothing.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { goalOf, saying, taskOf } from '#browser/task/judging.fixture'
import { lvReportResult14 } from '#browser/task/report'
import { replyOf } from '#browser/task/report-words'
import type { BrowserTask } from '#chats/browser-cards'
import { createChat } from '#chats/chat'
import { appendChatMessage20 } from '#chats/message'
import { state } from '#core/state'
import { freshState } from '../../../tests/support/fresh-state'
import { openPage } from '../../../tests/support/page'

const nothing = { found: [] }

test.each<[Partial<BrowserTask>, string]>([
  [{ failReason: 'blocked' }, "Try a different address, or ask me to open the site's home page instead."],
  [{ failReason: 'browser budget spent' }, 'The browser budget resets at 03:00 — say "try again" after then.'],
  [{ failReason: 'crashed' }, 'Say "try again" and I\'ll open a fresh browser.'],
  [{ failReason: 'not verified' }, 'Say "try again" to retry, or tell me what to do differently.'],
])('a failure names the next step: %o', (more, step) => {
  // The line "Found: a failed state" contains a word that marks trouble, yet it quotes the page.
  // The expected reply therefore gives no reason between its first sentence and the one about the
  // card.
  const task = taskOf('open example.com', [], {
    status: 'failed',
    lines: ['Opened it', 'Found: a failed state'],
    ...more,
  })
  expect(replyOf(task, nothing)).toBe(
    `I couldn't finish "open example.com". The Browser card above shows how far I got. ${step}`,
  )
})

test('what a site has accepted is told where the rest is not done, so that nobody orders twice', () => {
  // Only the quoted label at the start may reach the reply; the rest of the question and the
  // fields below it stay out.
  const taken = ['“Order” sends this to shop.example. Shall I let it go out?\n- Name: Ann Lee']
  const task = taskOf('order the lamp', [], { status: 'failed', failReason: 'not verified', taken })
  // The reason 'not verified' would normally bring the advice to try again. It is absent here
  // because something was accepted.
  expect(replyOf(task, nothing)).toBe(
    `I couldn't finish "order the lamp". The Browser card above shows how far I got.\n\nThe site has accepted this, though: “Order”. Please look there before it is done again.`,
  )
})

test('a spent budget is told with its numbers', () => {
  // "Couldn't" is what makes this line count as the reason. It has to come through word for word,
  // with its numbers.
  const line = "Couldn't start: today's browser budget is almost used up (900 of 1000 actions). It resets at 03:00."
  const more: Partial<BrowserTask> = { status: 'failed', failReason: 'browser budget spent', lines: [line] }
  expect(replyOf(taskOf('open example.com', [], more), nothing)).toBe(
    `I couldn't finish "open example.com". ${line} The Browser card above shows how far I got. The browser budget resets at 03:00 — say "try again" after then.`,
  )
})

const navVerified20 = { ok: true, reason: '' }
const finalSnapUrl21 = 'https://shop.example/lamp'
const shown = goalOf('See the price', saying('39.90 euros'), 'done')

// Runs before each test of the file, those above included, since the state and the page are shared
// between tests.
beforeEach(() => {
  freshState()
  openPage()
})

/**
 * The first report sets resultPosted14 on the task, so the second has to return without posting.
 * slice(1) leaves out the empty message that carries the task, so that said holds only what the
 * reports have added.
 */
async function reported(task: BrowserTask, answer: string | null = null) {
  const chat = state.chats[createChat()]!
  const message = appendChatMessage20(chat, { role: 'assistant', content: '', ts: 1 })
  message.lvTask = task
  const ask = vi.fn(async () => answer)
  await lvReportResult14(message, ask)
  await lvReportResult14(message, ask)
  return { ask, said: chat.messages.slice(1).map(({ content }) => content), task: message.lvTask }
}

const source = '(Source: shop.example, via the browser - the card above keeps the full trail.)'

test('an answer is told once, with its source', async () => {
  const found14 = ['Only 39.90 euros [now](x)']
  const price = taskOf('what does the lamp cost', [shown], {
    ...{ status: 'completed', navVerified20, finalSnapUrl21, found14 },
  })
  // Each report gets its own copy of the task, because reporting marks the object itself; with a
  // shared one the later calls would return at once. The bracket is expected to be escaped, so
  // that words from a page can't turn into a link in the chat.
  expect((await reported({ ...price })).said).toEqual([
    `Here is what I found for "what does the lamp cost":\n\n- Only 39.90 euros \\[now](x)\n\n${source}`,
  ])
  expect((await reported({ ...price }, 'It costs 39.90 euros.')).said[0]).toContain(':\n\nIt costs 39.90 euros.\n\n')
  // This repeats the order and claims success without naming a price, so the line that was found
  // is expected in its place.
  const hollow = 'All done: what does the lamp cost? It has been looked up for you successfully.'
  expect((await reported({ ...price, answer: hollow })).said[0]).toContain('Only 39.90 euros')
  const told = await reported({ ...price, answer: 'Die Lampe kostet 39,90 Euro.' })
  // An answer in the user's language stands without the English heading; only the source follows
  // it.
  expect(told.said).toEqual([`Die Lampe kostet 39,90 Euro.\n\n${source}`])
  expect(told.ask).not.toHaveBeenCalled()
  expect(told.task?.result20).toMatchObject({ verified: true, summary: 'Only 39.90 euros [now](x)' })
})

test('a site that was only to be opened', async () => {
  const arrived = goalOf('Open it', { type: 'url', host: 'shop.example' }, 'done')
  const task = taskOf('open the shop', [arrived], { status: 'completed', navVerified20, finalSnapUrl21 })
  expect((await reported(task)).said).toEqual(['Done — "open the shop" was verified on shop.example/lamp.'])
})

test('what the last page does not bear out is only partly done', async () => {
  // Reaching the shop is the only goal that was met, and it proves no purchase. The task goes in
  // as completed and is expected to come out as partly done.
  const arrived = goalOf('Open it', { type: 'url', host: 'shop.example' }, 'done')
  const { said, task } = await reported(taskOf('buy the lamp', [arrived], { status: 'completed', navVerified20 }))
  const why =
    'The page did not provide evidence that the requested result happened. A click, typed value, or key press alone is not proof'
  expect(said).toEqual([
    `Partially complete — I could not finish everything for "buy the lamp". Done: Open it. Not confirmed: ${why}. The browser card above shows exactly where it stopped.`,
  ])
  expect(task).toMatchObject({ status: 'partly', result20: { verified: false } })
})

test('whatever has not ended is not reported', async () => {
  // 'needs-you' is not among the statuses that end a task, so the report returns before it marks
  // or posts anything.
  expect((await reported(taskOf('buy the lamp', [], { status: 'needs-you' }))).said).toEqual([])
})
