/*
 * Runs the queue of unanswered photo questions against a mocked model and a clock moved by hand.
 * Each test puts questions in with `enqueueVision61`, sets the time past their due moment and
 * awaits `tickVisionQueue61`, then reads what landed in chat A and what is still queued. The last
 * one checks separately which failed results are worth waiting for.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { claimMainTab } from '#core/main-tab'
import { state } from '#core/state'
import { answerWithVision, type VisionResult } from '#photos/ask-a-model'
import {
  enqueueVision61,
  readVisionQueue61,
  tickVisionQueue61,
  visionQueueHasOnlineFail61,
} from '#photos/ask-again-later'
import { freshState } from '../../tests/support/fresh-state'
import { savedChat } from '../../tests/support/saved-state'

vi.mock('#photos/ask-a-model', () => ({ answerWithVision: vi.fn() }))

const down: VisionResult = { ok: false, failed52: [{ route: 'gemini', why: 'is down just now' }] }
const look = vi.mocked(answerWithVision)
const photo = { url: 'data:image/png;base64,aGk=' }
const start = Date.parse('2026-12-23T10:00:00Z')
const minute = 60_000

beforeEach(async () => {
  freshState()
  // Only `Date` is faked, so promises still settle by themselves while due times follow
  // `vi.setSystemTime`.
  vi.useFakeTimers({ toFake: ['Date'], now: start })
  look.mockReset().mockResolvedValue(down)
  for (const id of ['A', 'B']) state.chats[id] = savedChat(id, ['What is it?'])
  state.currentChatId = 'B'
  // A tick returns without looking at the queue in any tab but the main one.
  await claimMainTab()
  return () => vi.useRealTimers()
})

const said = () => state.chats.A!.messages.slice(1).map(({ content }) => content)

test('a question that nobody ever answers is asked again less and less often, and let go after a day', async () => {
  expect(enqueueVision61([photo], 'What is it?', 'A')).toBe(true)
  const tries: number[] = []
  look.mockImplementation(async () => {
    tries.push((Date.now() - start) / minute)
    return down
  })
  for (let now = 0; now < 27 * 60; now += 1) {
    vi.setSystemTime(start + now * minute)
    await tickVisionQueue61()
  }
  // Waits of 5, 5, 15 and 60 minutes, then 240 each time. The try at 1285 is still within the
  // day's 1440 minutes; the one at 1525 is past it, so it ends the question before the limit of 12
  // tries.
  expect(tries).toEqual([5, 10, 25, 85, 325, 565, 805, 1045, 1285, 1525])
  expect(said()).toEqual([expect.stringContaining('so I have let this one go')])
  expect([state.chats.A!.hasNew76, readVisionQueue61()]).toEqual([true, []])
})

test('its answer lands once, where it was asked, though two look at the same time', async () => {
  enqueueVision61([photo], 'What is it?', 'A')
  vi.setSystemTime(start + 5 * minute)
  look.mockImplementation(async () => {
    // Asked meanwhile, and not lost.
    enqueueVision61([photo], 'And this?', 'B')
    return { ok: true, via: 'gemini', text: 'A cat.' }
  })
  // The second call gets the promise of the first, so the model is asked once.
  await Promise.all([tickVisionQueue61(), tickVisionQueue61()])
  expect(said()).toEqual(['Here is what I can see in that photo now:\n\nA cat.'])
  expect(readVisionQueue61()).toMatchObject([{ question: 'And this?' }])
})

test('nobody looks for a chat that is gone, or for a question that was answered meanwhile', async () => {
  enqueueVision61([photo], '', 'A', 'm1')
  enqueueVision61([photo], '', 'B')
  // `turnId177` matches the kept message id, which settles the question without a look.
  state.chats.A!.messages.push({ role: 'assistant', content: 'A cat.', ts: 1, turnId177: 'm1' })
  delete state.chats.B
  vi.setSystemTime(start + 5 * minute)
  await tickVisionQueue61()
  expect([look.mock.calls, readVisionQueue61(), said()]).toEqual([[], [], ['A cat.']])
})

test('what would fill the store is not kept, nor anything of a temporary chat', () => {
  const large = { url: 'x'.repeat(400_000) }
  // Two make about 800,000 characters, under the 900,000 for all; a third would pass it.
  expect([1, 2, 3].map(() => enqueueVision61([large], '', 'A'))).toEqual([true, true, false])
  // Together they exceed the 450,000 for one question.
  expect(enqueueVision61([large, large], '', 'A')).toBe(false)
  state.chats.A!.ephemeral = true
  expect(enqueueVision61([photo], '', 'A')).toBe(false)
})

// Failures of the offline model alone don't count.
test.each<[VisionResult, boolean]>([
  [down, true],
  [{ ...down, visionUnsupported: true }, false],
  [{ ok: false, failed52: [{ route: 'offline model', why: 'could not read it' }] }, false],
])('of %o waiting helps: %s', (result, helps) => {
  expect(visionQueueHasOnlineFail61(result)).toBe(helps)
})
