/*
 * Runs the search for a chat's latest picture over made-up messages, with the opening of addresses
 * replaced, and reads the reason that a search leaves on the function.
 */
import { expect, test } from 'vitest'
import { newChat } from '#chats/new-chat'
import { late } from '#core/late'
import { findLastImage51 } from '#photos/latest-picture'
import { says } from '../../tests/support/conversation'

test('the newest picture that can be opened is found, and why a newer one is not', async () => {
  // The length tells which address was opened: that of the made picture has 26 characters, hence
  // "blob:26".
  late.getImageObjectUrl76 = async (source) => (source.includes('gone') ? null : `blob:${source.length}`)
  const photo = says('user', 'Look', {
    files: [{ name: 'a.jpg', type: 'image/jpeg', dataUrl: 'data:image/jpeg;base64,AA' }],
  })
  const gone = says('assistant', '', { imageUrl: 'https://gone.example/a.png' })
  const made = says('assistant', '', { imageUrl: 'https://made.example/a.png', imageName: 'b.png' })
  expect(await findLastImage51(newChat('Chat', { messages: [photo, gone] }))).toMatchObject({ name: 'a.jpg' })
  expect(findLastImage51.lastFail51).toContain('at an address I couldn’t fetch (https://gone.example/a.png)')
  expect(await findLastImage51(newChat('Chat', { messages: [photo, made] }))).toEqual({
    dataUrl: 'blob:26',
    name: 'b.png',
  })
  expect(await findLastImage51(newChat('Chat', { messages: [] }))).toBeNull()
  // A search replaces the reason left by an earlier one, even when it finds nothing.
  expect(findLastImage51.lastFail51).toBe('')
})
