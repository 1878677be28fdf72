/*
 * Checks how long a piece is reckoned to sound, and what a page without speech answers.
 */
import { expect, test, vi } from 'vitest'
import { ttsBridge20, ttsChunkEstimate20, ttsGetVoices20, ttsPageSession20 } from '#voice/read-aloud/device-voices'

// 27 words at 2.7 a second make 10,000 ms; one word would take about 370 ms and is raised to the
// least, 900, as are empty and null.
test.each([
  ['', 900],
  [null, 900],
  [' One ', 900],
  [`${'word \n'.repeat(27)}`, 10_000],
])('%j takes its time', (text, ms) => {
  expect(ttsChunkEstimate20(text)).toBeCloseTo(ms)
})

test('a page without any speech has no voices and no bridge, and each page has an id of its own', async () => {
  expect([ttsGetVoices20(), ttsBridge20()]).toEqual([[], null])
  vi.resetModules()
  const next = await import('#voice/read-aloud/device-voices')
  expect(next.ttsPageSession20).not.toBe(ttsPageSession20)
})
