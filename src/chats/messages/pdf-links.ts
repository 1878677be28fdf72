import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { repaint } from '#core/shows'
import { state } from '#core/state'
import { trackBlob } from '#files/blobs'

/** By message: each file is asked for once in the life of the page, but when another version of an answer brings its own. */
const asked = new WeakMap<Message, string | undefined>()
/** Those that this device doesn't have, as where the chat has come from another one. */
const missing = new WeakMap<Message, string | undefined>()
const idOf = ({ pdfStoreId76, changedFile, madePicture }: Message) =>
  pdfStoreId76 || changedFile?.attachmentId20 || madePicture?.originalId

const lostPdf = ({ pdfStoreId76, pdfBlobUrl, pdfStoreFailed76 }: Message) =>
  pdfStoreId76 && !pdfBlobUrl && !pdfStoreFailed76
const lostFile = ({ changedFile, fileBlobUrl, zipBlobUrl }: Message) =>
  changedFile?.attachmentId20 && !fileBlobUrl && !zipBlobUrl
const lostPicture = ({ madePicture, localImage40 }: Message) => madePicture?.originalId && !localImage40

export function isFileMissing(message: Message): boolean {
  return missing.has(message) && missing.get(message) === idOf(message)
}

/** The address of a file made for the user ends with the page; its bytes lie in the file store. */
export function rehydratePdfCards185(chat: Chat): void {
  const store = late.fileStore20
  if (!store) return
  const lost = chat.messages.filter(
    (message) =>
      (lostPdf(message) || lostFile(message) || lostPicture(message)) && asked.get(message) !== idOf(message),
  )
  const links = lost.map(async (message) => {
    const id = idOf(message)
    asked.set(message, id)
    const bring = async () => {
      const text = lostPdf(message) && (await store.get(message.pdfStoreId76!))?.text
      const file = lostFile(message) ? await store.fileOf?.(message.changedFile!.attachmentId20!) : null
      const picture = lostPicture(message) ? await store.fileOf?.(id!) : null
      if (idOf(message) !== id) return true
      if (text) message.pdfBlobUrl = linkTo(fromBase64(text))
      if (file) message[message.zipName ? 'zipBlobUrl' : 'fileBlobUrl'] = linkTo(file)
      if (picture) message.localImage40 = { blobUrl: linkTo(picture), name: message.madePicture!.name }
      return Boolean(text || file || picture)
    }
    if (!(await guard('Bringing back a file', bring, false))) missing.set(message, id)
  })
  void Promise.all(links).then(() => {
    if (links.length > 0 && chat.id === state.currentChatId) repaint()
  })
}

function fromBase64(text: string): Blob {
  return new Blob([Uint8Array.from(atob(text), (sign) => sign.charCodeAt(0))], { type: 'application/pdf' })
}

function linkTo(blob: Blob): string {
  return trackBlob(URL.createObjectURL(blob), blob)
}
