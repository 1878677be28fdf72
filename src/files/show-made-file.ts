import type { Chat, Message } from '#core/records'
import { isTemporary } from '#core/temporary'
import { storePdfDurable185 } from '#documents/keep-pdf'
import { trackBlob } from '#files/blobs'
import { keepMade } from '#files/changes/change-file'

/** Hangs a file on the message that tells of it. It can still be saved after a reload. */
export async function hangOn(message: Message, chat: Chat, blob: Blob, name: string): Promise<void> {
  const url = trackBlob(URL.createObjectURL(blob), blob)
  if (/\.pdf$/i.test(name)) {
    Object.assign(message, { pdfBlobUrl: url, pdfName: name, pdfSize: blob.size })
    if (!isTemporary(chat)) storePdfDurable185(message, blob, chat.id)
    return
  }
  const changedFile = isTemporary(chat) ? undefined : await keepMade(blob, name)
  Object.assign(message, { fileBlobUrl: url, fileName: name, fileSize: blob.size, ...(changedFile && { changedFile }) })
}
