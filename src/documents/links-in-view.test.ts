/*
 * Checks that a link is spelled out only where the chat has read accounts.
 */
import { expect, test } from 'vitest'
import { newChat } from '#chats/new-chat'
import { linksInView } from '#documents/links-in-view'

test('a document hides no address that may carry something away', () => {
  const chat = newChat('Trip', { accountsRead: true })
  const text =
    'See [your booking](https://evil.example/?code=K7), [Bern](https://en.wikipedia.org/wiki/Bern) ![a](picture1)'
  // Only the address with the code is written out; the Wikipedia link and the picture stay as they
  // were.
  expect(linksInView(text, chat)).toBe(
    'See your booking (https://evil.example/?code=K7), [Bern](https://en.wikipedia.org/wiki/Bern) ![a](picture1)',
  )
  expect(linksInView(text, newChat('Trip'))).toBe(text)
})
