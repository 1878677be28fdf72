/*
 * Builds WAV headers byte by byte and checks what is read from them, then the arithmetic and
 * choices made for speech. Time is passed in as a plain number, so the cases about remembering a
 * voice need no clock.
 */
import { expect, test } from 'vitest'
import { acceptLanguage, micRms, pcmDurationMs, pickTtsVoice, wavInfo } from '#rules/media/audio'

/**
 * The size is written low byte first and is not compared with the content, so a header can
 * announce 32000 bytes of sound that never follow.
 */
const chunk = (name: string, size: number, content: number[] = []) => [
  ...Buffer.from(name, 'latin1'),
  ...[0, 8, 16, 24].map((shift) => (size >>> shift) & 255),
  ...content,
]
/**
 * The 36 stays the same whatever the chunks hold, because the reader looks only at the two names
 * around it.
 */
const riff = (...chunks: number[][]) => [...chunk('RIFF', 36), ...Buffer.from('WAVE'), ...chunks.flat()]
/** PCM, mono, 16000 Hz, 32000 bytes a second, 2 bytes a frame, 16 bits. */
const format = chunk('fmt ', 16, [1, 0, 1, 0, 0x80, 0x3e, 0, 0, 0, 0x7d, 0, 0, 2, 0, 16, 0])
const heard = { ok: true, sampleRate: 16000, channels: 1, bitsPerSample: 16, audioFormat: 1 }

// 32000 bytes at 32000 a second give 1000 ms. The LIST chunk starts at 12 and takes 8 + 3 + 1
// bytes, so the format is found at 24 only if the pad byte is counted. A size of 2 ** 31 or more
// ends the search before it is taken as a length.
test.each([
  ['a whole header', riff(format, chunk('data', 32000)), { ...heard, durationMs: 1000, partial: false }],
  ['a cut header', riff(format), { ...heard, durationMs: null, partial: true }],
  ['a size beyond reading', riff(format, chunk('data', 0xffffffff)), { ...heard, durationMs: null, partial: true }],
  [
    'an odd chunk with its pad byte',
    riff(chunk('LIST', 3, [1, 2, 3, 0]), format, chunk('data', 16000)),
    { ...heard, durationMs: 500, partial: false },
  ],
  ['the data chunk alone', riff(chunk('data', 8)), { ok: false, reason: 'no-fmt-chunk' }],
  ['eleven bytes', riff().slice(0, 11), { ok: false, reason: 'not-wav' }],
  ['big-endian RIFX', [...Buffer.from('RIFX'), ...riff(format).slice(4)], { ok: false, reason: 'not-wav' }],
])('%s', (_, bytes, info) => {
  expect(wavInfo(Uint8Array.from(bytes))).toEqual(info)
})

test('what is no list of bytes is unreadable', () => {
  expect(wavInfo(null as never)).toEqual({ ok: false, reason: 'unreadable' })
})

// 24000 samples of 2 bytes make 48000 bytes a second, as do two channels of 8 bits. A rate of 0
// gives Infinity or NaN, and both become 0. One byte at 2000 a second is 0.5 ms, rounded up to 1.
test.each([
  [48000, { sampleRate: 24000 }, 1000],
  [48000, { sampleRate: 24000, channels: 2, bitsPerSample: 8 }, 1000],
  [48000, { sampleRate: 0 }, 0],
  [0, { sampleRate: 0 }, 0],
  [1, { sampleRate: 1000 }, 1],
])('%i bytes of %j last %i ms', (bytes, pcm, duration) => {
  expect(pcmDurationMs(bytes, pcm)).toBe(duration)
})

// Both limits, 0.65 and 12, are inclusive and both must be met, unless no language is set yet.
test.each([
  ['en', 'fr', 0.9, 40, 'fr'],
  ['en', 'fr', 0.65, 12, 'fr'],
  ['en', 'fr', 0.9, 11, 'en'],
  ['en', 'fr', 0.6, 40, 'en'],
  ['', 'fr', 0.1, 1, 'fr'],
  ['en', '', 1, 40, 'en'],
])('speaking %j, hearing %j at %f over %i characters: %s', (current, detected, confidence, length, kept) => {
  expect(acceptLanguage(current, detected, confidence, length)).toBe(kept)
})

const voice = (lang: string, isDefault = false) => ({ lang, default: isDefault })

// The order is exact code, then same primary language, then the default voice, then the first. An
// empty language skips the second step.
test.each([
  ['en_GB', [voice('en-US'), voice('en-GB')], 1],
  ['pt-BR', [voice('en-US'), voice('pt-PT')], 1],
  ['ja', [voice('en-US'), voice('de', true)], 1],
  ['ja', [voice('en-US'), voice('de')], 0],
  ['', [voice('en-US'), voice('de', true)], 1],
])('the voice for %j', (wanted, voices, index) => {
  expect(pickTtsVoice(voices, wanted, 0, {})).toBe(voices[index])
})

test('a pick is remembered for five seconds, for the same language and number of voices', () => {
  const memory = {}
  const [first, second] = [voice('en'), voice('en')]
  expect(pickTtsVoice([first], 'en', 1000, memory)).toBe(first)
  expect(pickTtsVoice([second], 'EN', 5999, memory)).toBe(first)
  // 6000 - 1000 is exactly 5000, which is no longer remembered; the new pick is stored at 6000.
  expect(pickTtsVoice([second], 'en', 6000, memory)).toBe(second)
  // Only 1 ms has passed, but the count went from 1 to 2, so the search runs again.
  expect(pickTtsVoice([first, second], 'en', 6001, memory)).toBe(first)
  expect(pickTtsVoice([], 'en', 6002, memory)).toBeNull()
  expect(pickTtsVoice(null as never, 'en', 6002, memory)).toBeNull()
})

// No samples means 0 / 0, and that NaN is turned into 0 like the one from a broken sample.
test.each([
  [[0.5, -0.5], 0.5],
  [[], 0],
  [[Number.NaN], 0],
])('the loudness of %j is %f', (samples, level) => {
  expect(micRms(samples)).toBe(level)
})
