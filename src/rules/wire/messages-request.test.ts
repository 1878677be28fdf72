/*
 * Pins down the request body: which defaults an empty wish yields, how an effort becomes a
 * thinking setting, and how odd token limits are corrected.
 */
import { expect, test } from 'vitest'
import { buildDeepSeekBody } from '#rules/wire/messages-request'

test('nothing but what is set is sent', () => {
  // An empty effort counts as off, while a temperature of 0 is still sent, because only its type
  // is checked.
  expect(buildDeepSeekBody({ effort: '', system: '', stopSequences: [], tools: [], temperature: 0 })).toEqual({
    model: 'deepseek-flash',
    stream: true,
    max_tokens: 256_000,
    messages: [],
    thinking: { type: 'disabled' },
    temperature: 0,
  })
  expect(() => buildDeepSeekBody({ effort: 'medium' })).toThrow(
    'Unknown reasoning effort: medium. The efforts are off, low, high, max.',
  )
})

test.each([
  ['low', { type: 'enabled' }],
  ['max', { type: 'enabled', budget_tokens: 1024 }],
])('with the effort "%s" the model thinks first', (effort, thinking) => {
  expect(buildDeepSeekBody({ effort })).toMatchObject({ thinking, output_config: { effort } })
})

test.each([
  [300_000, 256_000],
  [1000.9, 1000],
  [0, 256_000],
  [-5, 256_000],
  ['9', 256_000],
])('a limit of %o is sent as %i', (maxTokens, sent) => {
  expect(buildDeepSeekBody({ maxTokens: maxTokens as number }).max_tokens).toBe(sent)
})
