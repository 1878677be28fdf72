/*
 * Checks both ends of long transcription: cutting a recording into overlapping pieces, and joining
 * the pieces' texts so that the overlap is said once.
 */
import { expect, test } from 'vitest'
import { chunkSamples117, joinTranscripts117 } from '#voice/transcribe/chunks'

// Pieces of 30 seconds start 25 apart, so 70 seconds give starts at 0, 25 and 50. A length of 45
// isn't offered and falls back to 30.
test.each([
  [70, 30, ['0-30', '25-55', '50-70']],
  [30, 30, ['0-30']],
  [31, 45, ['0-30', '25-31']],
  [0, 30, []],
  [20, 15, ['0-15', '10-20']],
])('%i seconds in pieces of %i', (seconds, length, pieces) => {
  const chunks = chunkSamples117(new Float32Array(seconds * 16_000), length)
  expect(chunks.map(({ startSample, endSample }) => `${startSample / 16_000}-${endSample / 16_000}`)).toEqual(pieces)
})

const twelve = 'one two three four five six seven eight nine ten eleven twelve'

// One shared word is too few, so “then” stays twice. A cut word may be skipped if three others
// match: “mi” is dropped, “at the old” is shared, and “mill yesterday” follows.
test.each([
  [['we went to the market and', 'market and bought bread'], 'we went to the market and bought bread', [2]],
  [['see you at the Station.', 'the station, then home'], 'see you at the Station. then home', [2]],
  [['good morning', '', 'the weather is fine'], 'good morning the weather is fine', [0]],
  [['and then', 'then we left'], 'and then then we left', [0]],
  [[`So ${twelve}`, `${twelve} and on`], `So ${twelve} and on`, [12]],
  [['we met at the old mi', 'at the old mill yesterday'], 'we met at the old mill yesterday', [3]],
  [['we met at the old mill', 'ond at the old mill yesterday'], 'we met at the old mill yesterday', [4]],
  [['она пришла домой поздно', 'домой поздно вечером'], 'она пришла домой поздно вечером', [2]],
  [['我们明天去北京，', '去北京，然后回家。'], '我们明天去北京，然后回家。', [4]],
  [['សួស្តី', 'ពិភពលោក'], 'សួស្តីពិភពលោក', [0]],
  [['— …', '— …'], '— …', [2]],
])('%j is one text', (pieces, text, shared) => {
  const joined = joinTranscripts117(pieces)
  expect(joined.text).toBe(text)
  expect(joined.boundaries.map((boundary) => boundary.shared)).toEqual(shared)
})
