/*
 * A turn whose message could not be understood is ended here in each possible way: waiting for the
 * line, answering in words, telling of a failure, or being stopped. The model call is mocked, and
 * every test starts with one user message `m1` that is still being sent. Results are read from the
 * chat itself: the messages after the first, its pending mark and the send state of `m1`.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { newChat } from '#chats/new-chat'
import type { Generation } from '#core/generation'
import type { Chat } from '#core/records'
import { genEnd81, genStart, genStop } from '#core/running'
import { state } from '#core/state'
import { chatWithFallbacksFor } from '#models/ask'
import type { Attempt } from '#models/types'
import { notDone } from '#rules/answers/deed-claims'
import { captureFailureState120, type FailureState, understandingTerminal724 } from '#talk/honest-failure'
import type { UnderstandAttempt } from '#talk/reading'
import { freshState } from '../../tests/support/fresh-state'

vi.mock('#models/ask')

let chat: Chat
let generation: Generation
const online: FailureState = { offline: false, session: 'connecting', netFailed: false }
const noAnswer = 'That answer could not come through. Tap "Try again" and I\'ll answer it again.'

beforeEach(() => {
  // Drops the answers and the call count of the test before, which the counts below rely on.
  vi.mocked(chatWithFallbacksFor).mockReset()
  freshState()
  chat = newChat()
  chat.messages = [{ role: 'user', content: 'Why?', ts: 1, id20: 'm1', sendState20: 'sending' }]
  state.chats[chat.id] = chat
  generation = genStart(chat.id)
})
afterEach(() => {
  // The generation would otherwise still count as running when the next test starts.
  genEnd81(generation)
  vi.useRealTimers()
})

const failingWith = (outcome: Attempt['outcome']) =>
  vi.mocked(chatWithFallbacksFor).mockImplementation(async () => {
    // The reply is the same for both outcomes, so what tells a passing failure from a final one is
    // the attempt noted on the generation.
    generation.attempts72 = [{ provider: 'unified', level: 0, outcome, durationMs: 1 }]
    return { text: noAnswer, failure: { kind: 'unanswered' } }
  })
const end = (failure = online) => understandingTerminal724('Why?', chat, generation, failure)
/**
 * The first message is the user's own, so an empty list means that nothing was said.
 */
const said = () => chat.messages.slice(1).map(({ content }) => content)

// A net failure needs at least one attempt and no attempt that failed otherwise: with a timeout
// that has `net20` false beside an error that has it true, the result is false. No attempts at all
// prove nothing.
test.each([
  [[], false],
  [[['ROUTER_ERROR', true]], true],
  [
    [
      ['PROVIDER_TIMEOUT', false],
      ['PROVIDER_ERROR', true],
    ],
    false,
  ],
  [[['PROVIDER_ERROR', false]], false],
])('attempts that ended with %j failed on the way: %s', (ends, netFailed) => {
  const attempts32 = ends.map(([outcome, net20]) => ({ outcome, net20 }) as UnderstandAttempt)
  expect(captureFailureState120({ attempts32 })).toMatchObject({ offline: false, netFailed })
})

test.each([{ offline: true }, { netFailed: true }, { session: 'interrupted' as const }])(
  'a cut line (%j) is waited for, and nothing is said',
  async (cut) => {
    expect(await end({ ...online, ...cut })).toEqual({ handled: true, waiting81: true })
    // The mark names `m1` and the message stays `sending`, so the turn can be taken up later
    // without a failure shown in between.
    expect([said(), chat.pendingGen57?.msgId20, chat.messages[0]?.sendState20]).toEqual([[], 'm1', 'sending'])
  },
)

test('words of a model are better than a failure', async () => {
  vi.mocked(chatWithFallbacksFor).mockResolvedValue({ text: ' Because. ' })
  expect(await end()).toEqual({ handled: true })
  // The spaces around the reply are gone, and the send state is cleared because the message has
  // its answer.
  expect([said(), chat.messages[0]?.sendState20]).toEqual([['Because.'], undefined])
})

// No tool ran, so a claim to have sent an email is replaced as a whole by `notDone`.
test('words that claim a deed are none', async () => {
  vi.mocked(chatWithFallbacksFor).mockResolvedValue({ text: 'Done, I have emailed Tom.' })
  await understandingTerminal724('Email Tom that I am late', chat, generation, online)
  expect(said()).toEqual([notDone])
})

test('a failure is told once, and the message can be sent again', async () => {
  failingWith('terminal')
  await end()
  // The second end finds the failure already told: it neither asks the model again nor adds a
  // second message.
  await end()
  expect(chatWithFallbacksFor).toHaveBeenCalledOnce()
  expect([said(), chat.messages[0]?.sendState20]).toEqual([[noAnswer], 'failed'])
})

test('what may pass is tried again, until the user has had enough', async () => {
  vi.useFakeTimers()
  failingWith('transient')
  // Not awaited yet, because the pause before the next try runs on the fake clock and would never
  // end by itself.
  const ended = end()
  await vi.advanceTimersByTimeAsync(2000)
  expect(chatWithFallbacksFor).toHaveBeenCalledTimes(2)
  // Stopping ends the retries without a word, though the last try had failed.
  genStop(chat.id)
  expect([await ended, said()]).toEqual([{ handled: true }, []])
})
