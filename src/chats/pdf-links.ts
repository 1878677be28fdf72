import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { trackBlob } from '#files/blobs'

/** Each PDF is asked for once in the life of the page. */
const asked = new WeakSet<Message>()

/** The address of a PDF made for the user ends with the page; its bytes lie in the file store. */
export function rehydratePdfCards185(chat: Chat): void {
  const store = late.fileStore20
  if (!store) return
  const lost = chat.messages.filter(
    (message) => message.pdfStoreId76 && !message.pdfBlobUrl && !message.pdfStoreFailed76 && !asked.has(message),
  )
  const links = lost.map((message) => {
    asked.add(message)
    return guard(
      'Bringing back a PDF',
      async () => {
        const text = (await store.get(message.pdfStoreId76!))?.text
        if (text) message.pdfBlobUrl = linkTo(text)
        return Boolean(text)
      },
      false,
    )
  })
  void Promise.all(links).then((found) => {
    if (found.includes(true) && chat.id === state.currentChatId) late.renderMessages?.()
  })
}

function linkTo(base64: string): string {
  const bytes = Uint8Array.from(atob(base64), (sign) => sign.charCodeAt(0))
  const blob = new Blob([bytes], { type: 'application/pdf' })
  const url = URL.createObjectURL(blob)
  return trackBlob(url, blob)
}
