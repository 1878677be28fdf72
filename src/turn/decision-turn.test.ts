/*
 * Runs whole sorting turns against a scripted model server and looks at what they leave in the
 * chat. Setup makes one chat, puts it into the shared state, starts a generation for it and points
 * the relay at the server, so a test has just to script a reply or a failure before it runs the
 * turn. Results are read from the chat's messages, since the turn itself returns nothing.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { newChat } from '#chats/new-chat'
import type { Generation } from '#core/generation'
import type { Chat } from '#core/records'
import { genStart, genStop } from '#core/running'
import { state } from '#core/state'
import { runDecisionTurn158 } from '#turn/decision-turn'
import { freshState } from '../../tests/support/fresh-state'
import { reachLocalRelay } from '../../tests/support/local-relay'
import { type ScriptedModels, startModels } from '../../tests/support/model-server'

const judged = {
  reply: { yes: 0.9, no: 0.1 },
  kind: { question: 1, instruction: 0, statement: 0, greeting: 0 },
  urgency: { low: 0.2, medium: 0.6, high: 0.2 },
  private: { yes: 0, no: 1 },
}

let models: ScriptedModels
let chat: Chat
let generation: Generation

beforeEach(async () => {
  freshState()
  chat = newChat('Sorting', { id: 'a' })
  state.chats = { a: chat }
  generation = genStart('a')
  models = await startModels()
  reachLocalRelay({ MODEL_URL: models.url })
})
// Two of the failures replace fetch, which would otherwise stay replaced for the tests after them.
afterEach(async () => {
  vi.unstubAllGlobals()
  await models.close()
})

/**
 * A failed turn deletes the decision from its card, so its text shows here instead.
 */
const landed = () => chat.messages.map(({ content, decision158 }) => decision158 ?? content)

test('a message is judged on one card, which stands there while it is read', async () => {
  models.reply({ json: judged })
  // From a page that went in the middle of it.
  chat.messages.push({ role: 'assistant', content: '', ts: 1, decision158: { pending: true } })
  // Not awaited yet: the turn runs up to its first wait at once, so the pending card can be seen
  // before the reply is in.
  const sorting = runDecisionTurn158(chat, ' Are you coming? ', generation)
  expect(landed()).toEqual([{ pending: true }])
  await sorting
  expect(landed()).toEqual([{ questions: judged, elapsedMs: expect.any(Number) }])
  expect(models.asked[0]?.question).toBe('Are you coming?')
})

/**
 * A relay's own words are shown below 200 characters, so exactly 200 are already too many.
 */
const failures: [string, () => unknown, string][] = [
  [
    'no model answers',
    () => models.reply({ status: 429 }),
    'No model could judge this message just now. Please try again.',
  ],
  ['the reply is no decision', () => models.reply('Hello!'), 'Messages can’t be sorted right now.'],
  ['the relay says too much', () => refuseWith('x'.repeat(200)), 'Messages can’t be sorted right now.'],
  ['the device is offline', goOffline, 'You appear to be offline. Check your connection and try again.'],
  ['the turn is stopped', () => genStop('a'), 'Stopped before it answered.'],
]

test.each(failures)('when %s, the card’s place says so', async (_, provoke, line) => {
  provoke()
  await runDecisionTurn158(chat, 'Are you coming?', generation)
  expect(landed()).toEqual([line])
})

test('files alone can’t be sorted', async () => {
  await runDecisionTurn158(chat, ' ', generation)
  expect(landed()).toEqual(['Paste the message you want sorted — only text can be, not files.'])
  expect(models.asked).toEqual([])
})

function refuseWith(userMessage: string): void {
  vi.stubGlobal('fetch', async () => Response.json({ userMessage }, { status: 503 }))
}

function goOffline(): void {
  vi.stubGlobal('fetch', async () => {
    throw new TypeError('Failed to fetch')
  })
  // The offline check comes before the error is read. Unstubbing globals does not undo this spy,
  // hence its own clean-up.
  const line = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
  onTestFinished(() => line.mockRestore())
}
