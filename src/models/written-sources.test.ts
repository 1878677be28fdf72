/*
 * Pins down when a list of addresses below an answer becomes its sources, and when the message has
 * to stay as it was.
 */
import { expect, test } from 'vitest'
import type { Message } from '#core/records'
import { parseInlineSources114 } from '#models/written-sources'

const answer = (content: string): Message => ({ role: 'assistant', content, ts: 1 })

test('a list of sources below an answer is taken out of it', () => {
  const message = answer(`Tea is old. See https://tea.test/old.

Sources:
1. The history of tea - https://tea.test/history.

- [Mercury](https://planets.test/Mercury_(planet))
https://plain.test/a
`)
  parseInlineSources114(message)
  expect(message.content).toBe('Tea is old. See https://tea.test/old.')
  // A dash before an address stays in the title, since only a leading one is cut. A line with
  // nothing but an address is its own title.
  expect(message.sources).toEqual([
    { n: 1, url: 'https://tea.test/history', title: 'The history of tea -', isWritten: true },
    { n: 2, url: 'https://planets.test/Mercury_(planet)', title: 'Mercury', isWritten: true },
    { n: 3, url: 'https://plain.test/a', title: 'https://plain.test/a', isWritten: true },
  ])
})

// In turn: the heading is bold, there is no heading, no line stands above the address, no address
// is given.
test.each([
  'Tea is old.\n**Sources**\nhttps://tea.test',
  'Tea is old.\nhttps://tea.test',
  'https://tea.test',
  'Sources:\nnone',
])('%j stays as it is', (content) => {
  const message = answer(content)
  parseInlineSources114(message)
  expect(message).toEqual(answer(content))
})

test('sources that are there already stay', () => {
  // Sources set beforehand end the call before the text is looked at.
  const message = { ...answer('Old.\nSources\nhttps://tea.test'), sources: [{ url: 'https://a.test' }] }
  parseInlineSources114(message)
  expect(message.sources).toHaveLength(1)
  expect(message.content).toContain('https://tea.test')
})
