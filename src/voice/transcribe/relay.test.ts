/*
 * Runs the relay transcription through a table of answers and checks the text and the reason that
 * come out. Each row sets which providers the relay's health reports and what each service says. A
 * fake `fetch` picks the answer by address, so no request leaves the test.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { RELAY65 } from '#relay/deployment'
import { state as fleet, setNodeOverride129 } from '#relay/nodes'
import { transcribeAudioRelay65 } from '#voice/transcribe/relay'
import { freshState } from '../../../tests/support/fresh-state'

beforeEach(() => {
  freshState()
  setNodeOverride129('worker')
  // Vitest runs a function returned from `beforeEach` after the test, so neither the health entry
  // nor the fake `fetch` reaches the next row.
  return () => {
    delete fleet.health[RELAY65]
    vi.unstubAllGlobals()
  }
})

const isThere = {}
const [noOther, nobody] = [{ transcribe: false }, { transcribe: false, gemini: false }]

/** A number is the status of a failure. */
test.each<[who: object, gemini: string | number, other: string | number, text: string, why: string]>([
  [isThere, 'Hello.', 503, 'Hello.', ''],
  [isThere, '', 'Hello.', 'Hello.', ''],
  [isThere, 503, '', '', 'groq-empty'],
  [isThere, 503, 502, '', 'both-down'],
  [isThere, 503, 429, '', 'groq-rate-limited'],
  [noOther, 503, 502, '', 'gemini-down'],
  [noOther, '', 502, '', ''],
  [nobody, 503, 502, '', 'groq-no-key'],
])('with %j, where Gemini says %j and the other service %j, it is %j %j', async (who, gemini, other, text, why) => {
  fleet.health[RELAY65] = { ok: true, providers: { ...who } }
  vi.stubGlobal('fetch', async (address: string) => {
    const isGemini = address.includes('/gemini/')
    const said = isGemini ? gemini : other
    // The body is empty here, so the reason has to come from the status alone.
    if (typeof said === 'number') return Response.json({}, { status: said })
    return Response.json(isGemini ? { candidates: [{ content: { parts: [{ text: said }] } }] } : { text: said })
  })
  expect(await transcribeAudioRelay65('aGk=')).toMatchObject({ text, why })
})
