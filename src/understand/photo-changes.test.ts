/*
 * Checks that drawAnew orders no picture when the photo sent along can't be read, and names that
 * photo in the chat.
 */
import { expect, test, vi } from 'vitest'
import { newChat } from '#chats/new-chat'
import type { Attachment } from '#files/attachment'
import { orderInChat } from '#studio/chat-order'
import type { Asked } from '#talk/asked'
import { drawAnew } from '#understand/photo-changes'
import { freshState } from '../../tests/support/fresh-state'

// The mock also holds for the dynamic import inside drawAnew, so the order can be watched without
// anything being drawn.
vi.mock('#studio/chat-order', () => ({ orderInChat: vi.fn() }))

test('a photo that can’t be read is asked for once more, and no other picture made up in its place', async () => {
  freshState()
  vi.spyOn(console, 'warn').mockReturnValue()
  const chat = newChat()
  const text = 'Take the man out of it'
  const understanding = { what_user_wants: text, intent: 'photo_edit', requirements: [] }
  const files = [{ name: 'beach.heic', dataUrl: 'data:image/heic;base64,AAAA' } as Attachment]
  await drawAnew({ chat, said: text, text, understanding, files } as unknown as Asked)
  // Checked after drawAnew has been awaited, when an order would already have been placed.
  expect(orderInChat).not.toHaveBeenCalled()
  expect(chat.messages.at(-1)?.content).toContain('I couldn’t open beach.heic')
})
