/*
 * Runs one text with four picture signs through `picturesFor`: first as our own, then its result
 * and the original as somebody else's. The generator and the download on `late` are mocks whose
 * calls add up over the whole test.
 */
import { expect, test, vi } from 'vitest'
import { newChat } from '#chats/new-chat'
import { late } from '#core/late'
import { picturesFor } from '#documents/pictures'
import { blobOf } from '#files/data-url'
import { says } from '../../tests/support/conversation'

const dot =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='

test('a document shows pictures of the conversation and those that are made for it, and fetches no others', async () => {
  const made = 'https://relay.example/gen-media/1.png'
  late.generateImage = vi.fn(async () => made)
  late.getImageBlob76 = vi.fn(async () => blobOf(dot))
  const files = [{ name: 'roof.png', type: 'image/png', dataUrl: dot }]
  const chat = newChat('Chat', { messages: [says('user', 'Look', { files })] })
  const text = '![roof](picture1)\n\n![a bee](new)\n\n![none](picture2)\n\n![stranger](https://evil.example/?q=secret)'

  const own = await picturesFor(text, chat, true)
  // The chat holds one picture, so `picture2` finds none and its sign vanishes. The stranger's
  // address is never tried: its words order a new picture.
  expect(own).toMatchObject({ missing: 1, text: `![roof](picture1)\n\n![a bee](${made})\n\n\n\n![stranger](${made})` })
  // Both made pictures share one address, and images are kept by name, so two entries remain.
  expect(own.images).toMatchObject([{ name: 'picture1', width: 1, height: 1 }, { name: made }])
  expect(vi.mocked(late.generateImage).mock.calls).toEqual([['a bee'], ['stranger']])

  // Made anew, the document keeps its pictures. In a text of somebody else's, none are made.
  const later = await picturesFor(own.text, chat, false)
  expect([later.text, later.missing]).toEqual([own.text, 0])
  // With no words passed on, only `picture1` is found among the four.
  expect(await picturesFor(text, chat, false)).toMatchObject({ missing: 3 })
  expect(late.generateImage).toHaveBeenCalledTimes(2)
  expect(vi.mocked(late.getImageBlob76).mock.calls.flat()).not.toContain('https://evil.example/?q=secret')
})
