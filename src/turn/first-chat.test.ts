/*
 * Checks how addChat names a chat: by a long message shortened at the end of a word, as files when
 * there is no text, and as temporary whatever the message says.
 */
import { beforeEach, expect, test } from 'vitest'
import { session } from '#core/state'
import { addChat } from '#turn/first-chat'
import { freshState } from '../../tests/support/fresh-state'

beforeEach(freshState)

test('a first chat is called by its message, without a word cut in two', () => {
  const text = 'Please put two litres of milk and some bread on my shopping list for tomorrow'
  expect(addChat(text).title).toBe('Please put two litres of milk and some bread on my shopping…')
  expect(addChat('').title).toBe('Files')
  session.isTemporary = true
  expect(addChat(text).title).toBe('Temporary chat')
})
