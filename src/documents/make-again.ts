import type { Chat, Message } from '#core/records'
import { repaint } from '#core/shows'
import { makePaper, paperKindOf } from '#documents/make-document'
import { trackBlob } from '#files/blobs'

/**
 * A document whose chat has come from another device is made of its text once more. Answers its address, or nothing where
 * that can't be done.
 */
export async function remakeFile(message: Message, chat: Chat): Promise<string> {
  const { pdfName, fileName, bareText } = message
  const name = pdfName || fileName || ''
  const kind = paperKindOf(name)
  const made = kind && bareText ? await makePaper(kind, bareText, name, chat) : null
  if (!made || 'error' in made) return ''
  const address = trackBlob(URL.createObjectURL(made.blob), made.blob)
  message[pdfName ? 'pdfBlobUrl' : 'fileBlobUrl'] = address
  repaint()
  return address
}
