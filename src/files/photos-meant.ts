import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import type { Attachment } from '#files/attachment'
import { blobRegistry } from '#files/blobs'
import { originalOf } from '#files/originals'

/** A picture of the conversation. */
export interface Photo {
  name: string
  /** The best comes first: not every browser opens what a camera has made. */
  forms: (() => Blob | null | undefined | Promise<Blob | null | undefined>)[]
  /** Only the small copy of the chat is left. */
  isCopy?: boolean
}

const isPicture = ({ dataUrl, videoFrames }: Pick<Attachment, 'dataUrl' | 'videoFrames'>) =>
  !videoFrames?.length && /^data:image\//i.test(dataUrl ?? '')
const read = (address: string) => async () => (await fetch(address)).blob()

/** What "this photo" means: what came with the message, else what was sent or shown last. */
export function photosMeant(chat: Chat, files: readonly Attachment[]): { photos: Photo[]; isAtHand: boolean } {
  const attached = files.filter(isPicture)
  if (attached.length === 0) return latestPhotos(chat)
  const photos = attached.map(({ name, file, dataUrl }) => ({ name, forms: [() => file, read(dataUrl!)] }))
  return { photos, isAtHand: true }
}

/** "It" is the picture only as long as nothing else was talked about. */
function latestPhotos({ messages }: Chat): { photos: Photo[]; isAtHand: boolean } {
  let photos: Photo[] = []
  let asked = 0
  for (const message of messages.toReversed()) {
    if (message.role !== 'user') {
      photos.unshift(...shownIn(message))
      continue
    }
    if (photos.length > 0) break
    asked += 1
    photos = sentWith(message)
    if (photos.length > 0) break
  }
  return { photos, isAtHand: photos.length > 0 && asked <= 2 }
}

function sentWith({ files = [] }: Message): Photo[] {
  return files.filter(isPicture).map(({ name, dataUrl, originalId, isReduced }) => {
    const original = originalOf(originalId)
    return { name, forms: [() => original, read(dataUrl!)], isCopy: !original && isReduced }
  })
}

function shownIn({ localImage40, imageUrl, imageSourceUrl, imageName }: Message): Photo[] {
  const made = blobRegistry.get(localImage40?.blobUrl ?? '')
  if (made) return [{ name: localImage40?.name || 'image.png', forms: [() => made] }]
  const address = imageUrl || imageSourceUrl
  return address ? [{ name: imageName || 'image.png', forms: [() => late.getImageBlob76?.(address)] }] : []
}
