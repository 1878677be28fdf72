/*
 * Checks when a delivery is spoken, and how failed speech is retried until it works or is given
 * up. Speech server, audio player and clock are replaced, so the outcome shows in `tries`,
 * `played` and the messages of chat `a`.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { newChat } from '#chats/new-chat'
import { late } from '#core/late'
import { state } from '#core/state'
import { speakDeliveryText117 } from '#schedule/speak-reminders'
import { processTtsRetries117, scheduleRetry117 } from '#schedule/speech-retries'
import { freshState } from '../../tests/support/fresh-state'
import { openPage } from '../../tests/support/page'

const minute = 60_000
const speak = vi.fn<typeof late.ttsServer20>()
const played: string[] = []

beforeEach(() => {
  // Only `Date` is faked: promises and real timers still run, so awaited code goes on while the
  // test sets the time. Starting at 0 lets minutes be compared directly.
  vi.useFakeTimers({ toFake: ['Date'], now: 0 })
  freshState()
  openPage()
  state.chats = { a: newChat('A', { id: 'a' }) }
  state.currentChatId = 'a'
  speak.mockReset().mockResolvedValue('blob:clip')
  late.ttsServer20 = speak
  played.length = 0
  vi.stubGlobal(
    'Audio',
    class {
      constructor(readonly url: string) {}
      play = async () => void played.push(this.url)
    },
  )
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

test('a delivery is read aloud where the user or the task wants it', async () => {
  expect(await speakDeliveryText117('Tea', { speak: false })).toEqual({ ok: false, skipped: true })
  expect(await speakDeliveryText117('Tea', { speak: true })).toMatchObject({ ok: true, url: 'blob:clip' })
  state.speakDeliveries117 = true
  speak.mockResolvedValue(null)
  expect(await speakDeliveryText117('Tea')).toEqual({ ok: false, error: 'tts-unavailable' })
  // The skipped delivery and the one without a clip played nothing, so a single clip is left.
  expect(played).toEqual(['blob:clip'])
})

test('what could not be spoken is tried four times within two hours, and the end is told once', async () => {
  speak.mockResolvedValue(null)
  scheduleRetry117({ text: 'Tea', chatId: 'a' })
  const tries: number[] = []
  // Goes on far beyond the last try at minute 105, which proves that no fifth one follows.
  for (let at = 0; at < 300; at += 1) {
    vi.setSystemTime(at * minute)
    const before = speak.mock.calls.length
    await processTtsRetries117()
    if (speak.mock.calls.length > before) tries.push(at)
  }
  // The waits of 5, 10, 30 and 60 minutes add up, as each starts when the try before it has
  // failed.
  expect(tries).toEqual([5, 15, 45, 105])
  expect(state.chats.a!.messages.map(({ content }) => content)).toEqual([
    'I tried reading that aloud four times over the hour and it still did not come through. It will not retry again on its own.',
  ])
  scheduleRetry117({ text: 'Tea', chatId: 'a' })
  speak.mockResolvedValue('blob:late')
  vi.setSystemTime(Date.now() + 6 * minute)
  await processTtsRetries117()
  // The second run finds the job gone, so neither the clip nor the message comes twice.
  await processTtsRetries117()
  expect(state.chats.a!.messages.at(-1)!.content).toBe('It worked on retry — reading that aloud came through. “Tea”')
  expect([state.chats.a!.messages.length, played]).toEqual([2, ['blob:late']])
})
