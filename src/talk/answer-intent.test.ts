/*
 * Checks what kind of answer is read from a message's own words, and when a wish for today's facts
 * conflicts with an order to write.
 */
import { expect, test } from 'vitest'
import { intentShape74 } from '#talk/answer-intent'

// In the first case "latest" comes after "that", so it belongs to the script; in the third it
// comes before.
test.each([
  ['Write a script that fetches the latest prices', { primary: 'code_generation', conflict: false, standDown: true }],
  ['Write about the latest prices', { primary: 'writing', conflict: true, standDown: false }],
  ['Write a report with the latest news that matter', { primary: 'writing', conflict: true, standDown: false }],
  ['Please write a poem about the sea', { primary: 'creative_writing', standDown: true, requires_live_data: false }],
  ['build me a website', { primary: 'code_generation', standDown: true }],
  ['draft a letter', { primary: 'writing', standDown: true }],
  ["what's the weather today", { primary: 'direct', conflict: false, requires_tools: null }],
  ['', { primary: 'direct' }],
])('"%s"', (message, intent) => {
  expect(intentShape74(message)).toMatchObject(intent)
})
