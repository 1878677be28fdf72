/*
 * Stores a finished PDF as base64 text under an id that its message carries. The message gets the
 * id at once, while encoding and storing run on behind; if they yield nothing, the message is
 * marked and says so in its own text.
 */
import { blobToBase6476 } from '#chats/sharing/shared-link'
import { guard } from '#core/guard'
import type { Message } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { filesSays } from '#files/says'
import { fileStore20 } from '#files/store'

/** Keeps a PDF that was made, so that its card works after a reload too. The card doesn't wait for it. */
export function storePdfDurable185(message: Message | null, blob: Blob | null, chatId: string): void {
  // An empty blob is passed over without a word in the chat.
  if (!message || !blob?.size) return
  // The clock steps in only where the message has no time of its own.
  const id = `pdf76:${chatId}:${message.ts || Date.now()}`
  message.pdfStoreId76 = id
  void guard('Storing a PDF that was made', () => store(message, blob, id, chatId), undefined)
}

async function store(message: Message, blob: Blob, id: string, chatId: string): Promise<void> {
  const text = await blobToBase6476(blob)
  const name = message.pdfName || 'document.pdf'
  const record = {
    text: text ?? '',
    name,
    type: 'application/pdf',
    size: blob.size,
    status: 'read',
    readStatus: 'complete',
  }
  // No text from the encoding and a refusal by the store both lead on to the notice below.
  if (text && (await fileStore20.put(id, record))) return
  message.pdfStoreFailed76 = true
  message.content += `\n\n${filesSays(state.chats[chatId])('onlyNow')}`
  save()
}
