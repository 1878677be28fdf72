/*
 * Pins how options out of range are brought back: 500_000 ms becomes 120_000, 50 characters become
 * 1000, and an unsupported format falls back to Markdown.
 */
import { expect, test } from 'vitest'
import { oc2FetchOpts130 } from '#tools/search/read-page'
import { oc2SearchOpts130 } from '#tools/search/web'

test('options of a page and of a search stay within their limits', () => {
  expect(oc2FetchOpts130({ timeout: 500_000, format: 'pdf' })).toEqual({
    timeoutMs: 120_000,
    maxBytes: 5_242_880,
    format: 'markdown',
  })
  expect(oc2SearchOpts130({ type: 'fast', livecrawl: 'always', context_max_characters: 50 })).toEqual({
    type: 'fast',
    livecrawl: 'fallback',
    contextMaxCharacters: 1000,
  })
})
