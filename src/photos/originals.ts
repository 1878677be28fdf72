import type { SentFile } from '#chats/messages/message-fields'
import { isTemporary } from '#core/temporary'
import { newAttachmentId20 } from '#files/attachment'
import { fileStore20 } from '#files/store'

/**
 * Keeps a picture as it was sent or made, and names it: a chat only has room for small copies. It joins the text that was
 * read from it, where there is one.
 */
export async function keepOriginal(picture: Blob, name: string, textId?: string): Promise<string> {
  const id = textId ?? newAttachmentId20()
  const record = { text: '', name, type: picture.type, size: picture.size }
  const isKept = !isTemporary() && (textId !== undefined || (await fileStore20.put(id, record)))
  await fileStore20.keepFile(id, picture, isKept)
  return id
}

/** Null on a device that never had it. */
export async function originalOf({ originalId: id }: Pick<SentFile, 'originalId'>): Promise<Blob | null> {
  const picture = id ? await fileStore20.fileOf(id) : null
  if (!picture || picture.type) return picture
  return new Blob([picture], { type: (await fileStore20.get(id!))?.type ?? '' })
}
