/*
 * Drives the voice screen by its press handlers and reads the markup it draws. One test follows a
 * voice from listening to choosing; the other checks which transcription routes are offered as the
 * relay's health changes.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { state } from '#core/state'
import { state as fleet } from '#relay/nodes'
import { closed, draw, presses } from '#voice/voices-screen'
import { freshState } from '../../tests/support/fresh-state'
import { openPage } from '../../tests/support/page'

// The screen keeps its running preview in a module variable, which would otherwise last into the
// next test.
afterEach(() => {
  closed()
  delete window.__vexoraTts
  vi.restoreAllMocks()
})

test('a voice is heard before it is chosen, and speaks as soon as it is', async () => {
  freshState()
  openPage()
  const said: string[] = []
  vi.spyOn(HTMLMediaElement.prototype, 'play').mockResolvedValue()
  window.__vexoraTts = {
    speakFull: (text, id) => void said.push(`${id.slice(0, 16)} ${text.slice(0, 11)}`),
    stop: () => {},
  }
  presses.hear('eve')
  // The cuts at 16 and 11 characters leave just the prefix of the id and the start of the
  // introduction.
  await vi.waitFor(() => expect(said).toEqual(["voice-preview76- Hi, I'm Eve"]))
  // Listening alone leaves the saved voice as it was.
  expect([state.voice76, String(draw()).includes('Stop Eve')]).toEqual(['vexo', true])
  presses.choose('leo')
  await vi.waitFor(() => expect(said).toHaveLength(2))
  expect(state.voice76).toBe('leo')
  expect(String(draw())).toContain('✓ Leo')
})

test('speech is only left to somebody who is there, and a choice of before stays in view', () => {
  freshState()
  const offered = () =>
    [...String(draw()).matchAll(/<option value="(auto|local|groq|gemini)"/g)].map(([, route]) => route)
  expect(offered()).toEqual(['auto'])
  fleet.health = { relay: { providers: { transcribe: true } } } as never
  expect(offered()).toEqual(['auto', 'groq'])
  fleet.health = { relay: { providers: { transcribe: true, ownTranscribe: true, gemini: true } } } as never
  // With `ownTranscribe` set, 'groq' is no longer offered, although `transcribe` is still true.
  expect(offered()).toEqual(['auto', 'gemini'])
  state.transcribeRoute117 = 'groq'
  fleet.health = {}
  // Nobody is there to listen now, and 'groq' is listed only because it is the saved choice.
  expect(offered()).toEqual(['auto', 'groq'])
})
