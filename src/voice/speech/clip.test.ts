/*
 * Checks with a faked clock and server that the patience given to ttsServer20 decides whether a
 * slow clip still counts.
 */
import { expect, test, vi } from 'vitest'
import { PATIENCE } from '#rules/wire/patience'
import { ttsServer20 } from '#voice/speech/clip'

test('a small computer may take a minute for a recording, but not for what is said in a conversation', async () => {
  vi.useFakeTimers()
  URL.createObjectURL = () => 'blob:clip'
  const clip = () => Response.json({ ok: true, audio: 'UklGRg==', mime: 'audio/wav' })
  vi.stubGlobal('fetch', () => new Promise((resolve) => setTimeout(() => resolve(clip()), 60_000)))
  // The two texts differ on purpose: with the same key, the second call would share the first
  // one's request and its shorter patience.
  const inTalk = ttsServer20('Hello.', 'Kore', 'en')
  const inFile = ttsServer20('Hello to all who listen.', 'Kore', 'en', PATIENCE.page.recording)
  await vi.advanceTimersByTimeAsync(61_000)
  vi.useRealTimers()
  expect(await Promise.all([inTalk, inFile])).toEqual([null, 'blob:clip'])
})
