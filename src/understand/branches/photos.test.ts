import { expect, test, vi } from 'vitest'
import { newChat } from '#chats/new-chat'
import type { Attachment } from '#files/attachment'
import { orderInChat } from '#studio/chat-order'
import type { Asked } from '#talk/given-to-branches'
import { changePhotos, drawAnew } from '#understand/branches/photos'
import { freshState } from '../../../tests/support/fresh-state'

vi.mock('#studio/chat-order', () => ({ orderInChat: vi.fn() }))

vi.mock('#files/desk/call', () => ({
  atDesk: async () => ({ blob: new Blob(), width: 768, height: 768, isReduced: false, isTooSmall: true }),
}))

test.each([
  ['make it 2000 px wide', /^oma\.jpg has only 768 × 768 pixels\. /],
  ['mach es 2000 px breit', /^oma\.jpg hat nur 768 × 768 Pixel\. /],
])('“%s”: a smaller photo stays as it is, and the chat says so', async (said, line) => {
  freshState()
  const chat = newChat()
  const files = [{ name: 'oma.jpg', dataUrl: 'data:image/jpeg;base64,AAAA' } as Attachment]
  const change = { gray: false, square: false, turn: 0, smaller: false, width: 2000 } as const
  await changePhotos(
    {
      chat,
      said,
      text: said,
      understanding: { what_user_wants: said },
      files,
      generation: { controller: new AbortController() },
    } as unknown as Asked,
    change,
  )
  expect(chat.messages.map(({ content }) => content)).toEqual([expect.stringMatching(line)])
})

test('a photo that can’t be read is asked for once more, and no other picture made up in its place', async () => {
  freshState()
  vi.spyOn(console, 'warn').mockReturnValue()
  const chat = newChat()
  const text = 'Take the man out of it'
  const understanding = { what_user_wants: text, intent: 'photo_edit', requirements: [] }
  const files = [{ name: 'beach.heic', dataUrl: 'data:image/heic;base64,AAAA' } as Attachment]
  await drawAnew({ chat, said: text, text, understanding, files } as unknown as Asked)
  expect(orderInChat).not.toHaveBeenCalled()
  expect(chat.messages.at(-1)?.content).toContain('I couldn’t open beach.heic')
})
