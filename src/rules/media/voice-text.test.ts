import { expect, test } from 'vitest'
import { cleanTranscript, ttsChunkSlices } from '#rules/media/voice-text'
import { expectQuick } from '../../../tests/support/hostile'

test.each([
  [' [BLANK_AUDIO] Call (wind blowing)  Ann ♪', 'Call Ann'],
  ['Call (555) 1234 [2]', 'Call (555) 1234 [2]'],
  [null, ''],
])('"%s" was heard as "%s"', (heard, said) => {
  expect(cleanTranscript(heard as string)).toBe(said)
})

test('the first sentence is spoken alone, the others together up to a limit', () => {
  const sentence = `${'word '.repeat(30)}end.`
  expect(ttsChunkSlices([sentence, sentence, sentence, sentence].join(' '))).toEqual([
    sentence,
    `${sentence} ${sentence}`,
    sentence,
  ])
  expect(ttsChunkSlices(' ')).toEqual([])
  const slices = ttsChunkSlices('港は再び開かれました。'.repeat(100))
  expect(slices[0]).toBe('港は再び開かれました。')
  expect(Math.max(...slices.map((slice) => slice.length))).toBeLessThanOrEqual(400)
})

test('hostile text takes no time', () => {
  expectQuick((text) => [cleanTranscript(text), ttsChunkSlices(text)], ['[a', '(a ', 'a. '])
})
