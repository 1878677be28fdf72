/*
 * Checks that a TikTok link comes back without trailing punctuation when the words around it ask
 * what happens in it, and null for a bare download, a mere mention or another site.
 */
import { expect, test } from 'vitest'
import { detectVideoExplain } from '#rules/asks/video-asks'

const link = 'https://www.tiktok.com/@ann/video/12'

test.each([
  [`Explain this video: ${link}.`, link],
  [`What’s happening in ${link}?x=1, please?`, `${link}?x=1`],
  [`Download ${link}`, null],
  [`Download ${link} and explain it`, link],
  [`Summarise ${link}`, link],
  [`Was passiert in ${link}`, link],
  [`Look: ${link}`, null],
  ['Explain https://www.youtube.com/watch?v=12', null],
])('%s: %s', (text, found) => {
  expect(detectVideoExplain(text)).toBe(found)
})
