/*
 * Posts a made picture as an assistant message: the original is stored, the message appears with a
 * local address, and a smaller copy is added afterwards.
 */
import { postAssistant20 } from '#chats/post'
import { guard } from '#core/guard'
import type { Chat, Message } from '#core/records'
import { save } from '#core/storage'
import { trackBlob } from '#files/blobs'
import { blobToDataUrl } from '#files/downloads'
import type { MadePicture } from '#photos/offers'
import { keepOriginal } from '#photos/originals'
import { downscaleImageDataUrl76 } from '#photos/pictures'

/** The caption never stands there without its picture, which is therefore stored first. */
export async function postLocalImage724(
  chat: Chat,
  picture: MadePicture,
  caption: string,
  more: Pick<Message, 'photoHistory'> = {},
): Promise<Message> {
  const { blob, name = 'image.png' } = picture
  // A missing or zero-byte blob stops here, before anything is stored or posted.
  if (!blob?.size) throw new Error('the image could not be attached')
  const originalId = await keepOriginal(blob, name)
  const blobUrl = trackBlob(URL.createObjectURL(blob), blob)
  const madePicture = { name, type: blob.type, size: blob.size, originalId }
  const message = await postAssistant20(chat, caption, { localImage40: { blobUrl, name }, madePicture, ...more })
  // Not awaited, so the caller has the message before its `dataUrl` exists. If the copy fails, the
  // message stays as posted.
  void guard('Making a small copy of a picture', () => addCopy(chat, message, blob), undefined)
  return message
}

/** For the user's other devices, which have the chat alone. */
async function addCopy(chat: Chat, { madePicture }: Message, blob: Blob): Promise<void> {
  const whole = await blobToDataUrl(blob)
  const smaller = await downscaleImageDataUrl76(whole)
  // Without a smaller version the whole picture is used and `isReduced` stays unset, since
  // `Object.assign` skips null and undefined.
  Object.assign(madePicture!, { dataUrl: smaller ?? whole }, smaller && { isReduced: true })
  // The copy is added after the message was posted, so it needs a save of its own.
  save(chat)
}
