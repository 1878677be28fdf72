import { postAssistant20 } from '#chats/post'
import type { Chat, Message } from '#core/records'
import type { MadePicture } from '#documents/offers'
import { trackBlob } from '#files/blobs'

/** The caption never stands there without its picture. */
export async function postLocalImage724(chat: Chat, { blob, name }: MadePicture, caption: string): Promise<Message> {
  if (!blob?.size) throw new Error('the image could not be attached')
  const blobUrl = trackBlob(URL.createObjectURL(blob), blob)
  return postAssistant20(chat, caption, { localImage40: { blobUrl, name: name || 'image.png' } })
}
