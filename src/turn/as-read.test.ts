/*
 * Runs both corrections over a chat of three huge messages, 96,000 characters or more each, within
 * ten seconds.
 */
import { expect, test } from 'vitest'
import type { Chat } from '#core/records'
import { withDataRead, withFiguresRead } from '#turn/as-read'

test('a text without blanks, or full of numbers, holds up no reminder', () => {
  const messages = ['路'.repeat(100_000), 'A'.repeat(100_000), 'take 12 tablets '.repeat(6000)].map((content) => ({
    role: 'assistant',
    content,
  }))
  const chat = { id: 'c', messages } as Chat
  const text = 'Take 13 tablets at Mill Lane 9'
  // The 13 gives way to the 12 that the chat repeats.
  expect(withFiguresRead(withDataRead(text, chat), chat)).toBe('Take 12 tablets at Mill Lane 9')
}, 10_000)
