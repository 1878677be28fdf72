import { beforeEach, expect, test, vi } from 'vitest'
import { wavFile } from '#rules/media/wav'
import { filenameFor105, renderVoiceNote105 } from '#voice/notes/make'

/** What the voice gives for each piece, until there is no more. */
let clips: (number | null)[] = []
const asked: string[] = []
vi.mock('#voice/speech/clip', () => ({
  ttsServer20: async (text: string) => {
    asked.push(text)
    const samples = clips.shift()
    return samples
      ? `data:audio/wav;base64,${Buffer.from(wavFile(new Int16Array(samples), 24_000)).toString('base64')}`
      : null
  },
}))

beforeEach(() => {
  asked.length = 0
})

const said = 'Hello there, friend! Look at https://lake.example and at [this](https://hill.example).'

test('a note is one file of all that is said, with the addresses beside it', async () => {
  clips = [1000, 2000]
  const note = await renderVoiceNote105(said, 'vexo')
  expect(note).toMatchObject({ links: ['https://hill.example', 'https://lake.example'] })
  // One header of 44 bytes and two bytes for each of the 3000 samples: the second clip's own
  // header must be gone.
  expect(note).toHaveProperty('file.size', 44 + 2 * 3000)
  expect(asked.join(' ')).not.toContain('http')
})

test.each([
  ['```\nls\n```', [], 'empty'],
  [said, [null], 'no-tts'],
  [said, [1000, null], 'partial-render'],
])('of %j with the clips %j it is "%s"', async (text, there, failure) => {
  clips = there
  expect(await renderVoiceNote105(text, 'vexo')).toBe(failure)
})

test.each([
  ['Hello there, friend! How are you today?', 'hello-there-friend-how-are-you'],
  ['Schöne Grüße', 'schöne-grüße'],
  ['…!', 'voice-note'],
])('%j is named after its first words', (text, name) => {
  expect(filenameFor105(text, Date.parse('2026-12-20T12:00:00Z'))).toBe(`voice-note-2026-12-20-${name}.wav`)
})
