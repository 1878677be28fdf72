import type { Chat } from '#core/records'
import { resolveImageDisplay76 } from '#render/file-cards'

export interface FoundImage {
  /** A data URL, or an address that this page can show. */
  dataUrl: string
  name: string
}

/** The newest picture of a chat, or why the newest one can't be opened. */
export async function lastImage({ messages }: Chat): Promise<{ image: FoundImage | null; failed: string }> {
  let failed = ''
  /** Null for an address that nobody could open. */
  const open = async (source: string): Promise<string | null> => {
    const shown = await resolveImageDisplay76(source)
    return shown && (shown !== source || source.startsWith('data:')) ? shown : null
  }
  for (const message of messages.toReversed()) {
    const { role, files = [], localImage40, madePicture, imageUrl, imageSourceUrl, imageName } = message
    const sent = role === 'user' && files.findLast(({ dataUrl, type }) => dataUrl && type?.startsWith('image/'))
    if (sent) return { image: { dataUrl: sent.dataUrl!, name: sent.name || 'photo' }, failed }
    if (role !== 'assistant') continue
    const made = localImage40?.blobUrl || madePicture?.dataUrl
    if (made) {
      const dataUrl = await open(made)
      if (dataUrl) return { image: { dataUrl, name: localImage40?.name || madePicture?.name || 'image' }, failed }
      failed = 'the image Imagine made is stored as a local file I couldn’t open'
    }
    const address = imageUrl || imageSourceUrl
    if (address) {
      const dataUrl = await open(address)
      if (dataUrl) return { image: { dataUrl, name: imageName || 'image' }, failed }
      failed ||= `the image Imagine made is at an address I couldn’t fetch (${address.slice(0, 80)})`
    }
  }
  return { image: null, failed }
}

/** The same for whoever calls it by its name alone. */
export async function findLastImage51(chat: Chat): Promise<FoundImage | null> {
  const { image, failed } = await lastImage(chat)
  findLastImage51.lastFail51 = failed
  return image
}
findLastImage51.lastFail51 = ''
