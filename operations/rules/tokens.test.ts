/*
 * Holds the token estimates and the reading of a usage record to exact numbers. Pictures are
 * priced alone first and then as blocks of a message, so the 656 of a 1024 × 1024 image is its own
 * 652 plus 4 for the message.
 */
import { expect, test } from 'vitest'
import { deepSeekImageTokens, deriveTurnTokenUsage, estimateTurnTokens, priceMessage } from '#operations/rules/tokens'

test.each([
  [0, 0, 184],
  [544, 544, 184],
  [800, 600, 302],
  [1024, 768, 496],
  [1280, 720, 578],
  [1024, 1024, 652],
  [4000, 3000, 1024],
])('a picture of %i × %i costs %i tokens', (width, height, tokens) => {
  expect(deepSeekImageTokens(width, height)).toBe(tokens)
})

const image = (source: object) => [{ type: 'image', source }]

// Ten characters make 3 tokens, with 4 more for the block and 4 for the message: 11. An uploaded
// file and a thinking block add nothing to the 4 of the message.
test.each([
  ['0123456789', 11],
  ['', 8],
  [image({ type: 'file_id', file_id: 'f' }), 4],
  [image({ width: 1024, height: 1024 }), 656],
  [image({ data: 'aGk=' }), 10],
  [[{ type: 'tool_use', input: {} }], 9],
  [[{ type: 'tool_result' }], 9],
  [[{ type: 'thinking', thinking: 'long' }], 4],
])('%o costs %i tokens', (content, tokens) => {
  expect(priceMessage({ role: 'user', content })).toBe(tokens)
  // The second message has no content and still costs 8, as much as one with empty text.
  expect(estimateTurnTokens([{ role: 'user', content }, { role: 'user' }])).toBe(tokens + 8)
})

test('a count that is broken, or of another request, is none', () => {
  const usage = { input_tokens: 10, output_tokens: 5 }
  expect(deriveTurnTokenUsage(usage)).toEqual({ input: 10, output: 5, cacheRead: 0, cacheWrite: 0, total: 15 })
  expect(deriveTurnTokenUsage({ ...usage, cache_read_input_tokens: 3 }, 'a')).toMatchObject({ cacheRead: 3, total: 15 })
  const broken = [
    { input_tokens: 10.5 },
    { input_tokens: -1 },
    { input_tokens: '10' },
    { cache_read_input_tokens: null },
  ]
  // One bad field is enough to lose the whole result, though the other counts are good.
  for (const more of broken) expect(deriveTurnTokenUsage({ ...usage, ...more })).toBeUndefined()
  expect(deriveTurnTokenUsage(usage, 'a', 'b')).toBeUndefined()
  expect(estimateTurnTokens('none')).toBe(0)
})
